// Acts on the command line, and fills the record that describes the running program.
#include "program.h"

#include "CDeviceSettingsFile.h"
#include "CParamFile.h"
#include "CPath.h"
#include "Nz7FileNames.h"
#include "commandline.h"
#include "copytext.h"
#include "dictionaryexport.h"
#include "target.h"

#include <QDateTime>
#include <QFileInfo>
#include <QNetworkInterface>

#include <cstdio>

using namespace NCmdLine;

namespace {

// From the device settings. A machine without them gets a name after its network address, and settings with it. Those
// that can't be read are kept by the save: all names of the sub-devices stand in there, too.
QString findMachineName()
{
    const QString path = CPath::configPath(true) + Nz7FileNames::DEVICE_SETTINGS_FILENAME;
    CDeviceSettingsFile file(nullptr);
    if (file.open(path, "1.0") == 0)
        return file.deviceSettings().deviceName("MOTIONCTL_L");

    const QList<QNetworkAddressEntry> addresses = QNetworkInterface::interfaceFromName("eth0").addressEntries();
    const QString name = "PQ2_" + (addresses.isEmpty() ? QString() : addresses.first().ip().toString());
    CDeviceSettings settings;
    settings.setDeviceName(name);
    file.setDeviceSettings(settings);
    file.save(path, "1.0");
    return name;
}

// What the program was started with, without the project and the parameter file: they have fields of their own.
QByteArray optionsAsText(int argc, char** argv)
{
    QByteArray text;
    for (int i = 1; i < argc; ++i) {
        if (qstrcmp(argv[i], "-p") == 0 || qstrcmp(argv[i], "-f") == 0)
            ++i;
        else
            text.append(argv[i]).append(' ');
    }
    return text;
}

void describeParameterFile(TG::tsParamFileInfo& info, const char* name, u32 version)
{
    copyText(info.FileName, name);
    info.Version = version;
    info.DateTime = getFileDate(QFile::encodeName(CParamFile::path(true, name)).constData());
}

} // namespace

bool executeCommandLine(int argc, char** argv, u32& exportResult)
{
    if (!readOptions(argc, argv))
        return false;
    sCmdLine.MachineName = findMachineName();

    std::printf("\nMachine: %s", sCmdLine.MachineName.toLocal8Bit().constData());
    if (sCmdLine.bPQ2)
        std::printf("\nPQ2-Hardware detected");
    std::printf("\nProjektname: %s", sCmdLine.ProjectName);
    std::printf("\nDebug-Level: %llx", sCmdLine.DebugLevel);

    if (sCmdLine.bExport)
        exportResult = static_cast<u32>(NShMem::writeObjDictionary());
    return sCmdLine.bExport;
}

void insertProgramInformations(int argc, char** argv)
{
    constexpr u32 cProgramVersion = 0x030003;
    TG::tsProgramConfig& config = *TG::psProgramConfig;
    copyText(config.ConfiguationName, sCmdLine.ProjectName);
    copyText(config.PROGRAM.FileName, argv[0]);
    copyText(config.PROGRAM.Options, optionsAsText(argc, argv).constData());
    config.PROGRAM.Version = cProgramVersion;
    config.PROGRAM.DateTime = getFileDate("/proc/self/exe"); // argv[0] may be relative to another folder

    describeParameterFile(config.PARAMFILES[0], Nz7FileNames::PQ2_COMMON_PARAMETER_FILENAME.latin1(), 0x103);
    if (sCmdLine.ParameterFile[0] != '\0')
        describeParameterFile(config.PARAMFILES[1], sCmdLine.ParameterFile, 0x102);
}

u64 getFileDate(const char* path)
{
    const QDateTime changed = QFileInfo(QFile::decodeName(path)).lastModified();
    if (!changed.isValid())
        return 0;
    const QDate date = changed.date();
    const QTime time = changed.time();
    const int fields[] = { time.second(), time.minute(), time.hour(), date.day(), date.month() - 1, date.year() };
    u64 packed = 0;
    int shift = 8;
    for (const int field : fields) {
        packed |= static_cast<u64>(field) << shift;
        shift += 8;
    }
    return packed;
}
