// The scripts of the EtherCAT driver, and the way from the bus to its description: scan -> XML file -> cache.
#include "CECatBase.h"

#include "CECatMaster.h"
#include "CUtil.h"
#include "Nz7eGlobal.h"
#include "SafeFile.h"
#include "ecatreader.h"
#include "errorcodes.h"
#include "realtime.h"

#include <QDateTime>
#include <QFileInfo>

#include <cstdio>

using namespace NECatMaster;

namespace {

constexpr int cDriverPause = 100; // ms

QString quotedForShell(QString text)
{
    return '\'' + text.replace('\'', QLatin1String("'\\''")) + '\'';
}

void say(const char* text)
{
    std::printf("\nCECatBase::parseECatConfigurationFile(). %s", text);
}

void say(const char* before, const QString& file, const char* after)
{
    say(before);
    std::printf(" '%s'%s", qPrintable(file), after);
}

i64 modificationTime(const QString& file)
{
    return QFileInfo(file).lastModified().toMSecsSinceEpoch();
}

} // namespace

// --- Scripts ---

u32 CECatBase::loadDeviceDriver()
{
    if (mDriverLoaded) {
        std::printf("\nCECatBase::loadDeviceDriver(). driver already loaded. ");
        return 0;
    }
    if (const int status = CUtil::executeScript("ethercatQN.sh start")) {
        std::printf("\nCECatBase::loadDeviceDriver(). Script returns with fault. Result: 0x%x", status);
        return eERR_EtherCatScript;
    }
    mDriverLoaded = true;
    return 0;
}

u32 CECatBase::unloadDeviceDriver()
{
    mDriverLoaded = false;
    stopCycle();
    std::puts("\nCECatBase::unloadDeviceDriver(). unloading ...");
    std::fflush(stdout); // the script may have to wait for a scan
    releaseMaster();
    RealTime::RT_sleepMS(cDriverPause);
    const int status = CUtil::executeScript("ethercatQN.sh stop");
    if (status != 0)
        std::printf("\nCECatBase::unloadDeviceDriver(). Script returns with fault. Result: 0x%x", status);
    RealTime::RT_sleepMS(cDriverPause);
    return status != 0 ? u32 { eERR_EtherCatScript } : 0;
}

u32 CECatBase::getConfigurationFromBus(QString file)
{
    stopCycle();
    enableMaster(false);
    u32 result = unloadDeviceDriver();

    if (file.isEmpty())
        file = QStringLiteral("ECatBusConfiguration.xml");
    const QString command = "start_ECScan.sh -rescan " + quotedForShell(file);
    std::printf("\nCECatBase::getConfigurationFromBus(). get bus configuration. %s", qPrintable(command));
    if (const int status = CUtil::executeScript(command)) {
        std::printf("\nCECatBase::getConfigurationFromBus(). Script returns with fault. Result: 0x%x\n", status);
        result = eERR_EtherCatScript;
    }

    loadDeviceDriver(); // when it fails, configureDevices() tries again and tells
    std::printf("\nCECatBase::getConfigurationFromBus(). get bus configuration. >>>");
    return result;
}

// --- Files ---

u32 CECatBase::parseECatConfigurationFile(int mode, const QString& file)
{
    const QString xmlFile = file + ".xml";
    const QString cacheFile = file + ".7ec";
    mConfigured = false;
    say("parsing configuration file ...\n");

    u32 driverResult = 0;
    if (mode == eEC_ScanBus) {
        say("call unloadDeviceDriver ...\n");
        driverResult = unloadDeviceDriver();
        QFile::remove(xmlFile);
        QFile::remove(cacheFile);
        say("removing configuration files ...\n");
    } else {
        driverResult = loadDeviceDriver();
        if (mode == eEC_LoadXmlFile)
            QFile::remove(cacheFile);
    }

    if (!QFile::exists(xmlFile)) {
        say("scanning bus...");
        const u32 error = scanIfMissing(xmlFile, cacheFile);
        return error != 0 ? error : readXml(xmlFile, cacheFile);
    }
    if (QFile::exists(cacheFile) && modificationTime(xmlFile) >= modificationTime(cacheFile)) {
        QFile::remove(cacheFile);
        say("'xml'-file newer than 'bin' file.");
    }
    const u32 error = QFile::exists(cacheFile) ? readCache(xmlFile, cacheFile) : readXml(xmlFile, cacheFile);
    return error != 0 ? error : driverResult;
}

// A scan that ends well without a file gets a second chance.
u32 CECatBase::scanIfMissing(const QString& xmlFile, const QString& cacheFile)
{
    for (int attempt = 0; attempt < 2 && !QFile::exists(xmlFile); ++attempt) {
        QFile::remove(cacheFile);
        if (const u32 error = getConfigurationFromBus(xmlFile)) {
            say("Fault while scanning bus!");
            return error;
        }
    }
    if (QFile::exists(xmlFile))
        return 0;
    say("File", xmlFile, " does not exist.");
    return eERR_EtherCatFile;
}

u32 CECatBase::readCache(const QString& xmlFile, const QString& cacheFile)
{
    QFile cache(cacheFile);
    if (!cache.open(QFile::ReadOnly)) {
        say("Could not open", xmlFile, ".");
        return eERR_EtherCatFile;
    }
    const std::optional<tsConfFile> bus = readBusCache(cache.read(sizeof(tsConfFile) + 1));
    if (!bus) {
        say("Could not read", xmlFile, ".");
        return eERR_FileNotFound;
    }
    mConfiguration = *bus;
    say("'.7ec'-file successfully loaded.");
    return 0;
}

u32 CECatBase::readXml(const QString& xmlFile, const QString& cacheFile)
{
    QFile xml(xmlFile);
    if (!xml.open(QFile::ReadOnly)) {
        say("Could not open", xmlFile, ".");
        return eERR_EtherCatFile;
    }
    say("Open File", xmlFile, ".");
    const std::optional<tsConfFile> bus = readBusXml(xml.readAll());
    if (!bus)
        return eERR_EtherCatFile;
    mConfiguration = *bus;

    const QByteArray bytes(reinterpret_cast<const char*>(&mConfiguration), sizeof mConfiguration);
    QString reason;
    if (!saveFileSafely(cacheFile, bytes, Nz7eGlobal::FILE_PERMISSIONS, reason)) {
        say("Could not open", cacheFile, " for writing.");
        return eERR_EtherCatFile;
    }
    say("Configuration successfully loaded.");
    std::printf(" No of devices: %d", mConfiguration.noOfDevices);
    return 0;
}
