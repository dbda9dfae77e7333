#include "CNetworkSettingsFile.h"

#include <QTextStream>

#include "KeyValueText.h"
#include "Nz7FileNames.h"
#include "Nz7eDeviceCore.h"

using namespace Nz7eDeviceCore;

CNetworkSettingsFile::CNetworkSettingsFile() = default;

CNetworkSettingsFile::CNetworkSettingsFile(const QString& fileName)
{
    open(fileName);
}

CNetworkSettingsFile::~CNetworkSettingsFile() = default;

QString CNetworkSettingsFile::defaultFileName() const
{
    return Nz7FileNames::DEFAULT_DEVICE_NETWORK_CONF;
}

CNetworkSettings CNetworkSettingsFile::networkSettings() const
{
    return mSettings;
}

void CNetworkSettingsFile::setNetworkSettings(const CNetworkSettings& settings)
{
    mSettings = settings;
}

int CNetworkSettingsFile::open(const QString& fileName)
{
    mFileName = fileName;
    QByteArray bytes;
    if (!readTextFile(fileName, bytes))
        return eFileFailed;
    const QHash<QString, QString> values = keyValues(bytes);
    const QString noAddress = QStringLiteral("0.0.0.0");
    mSettings.setModeStr(values.value("MODE", "DISABLED"));
    mSettings.setAddress(values.value("ADDRESS", noAddress));
    mSettings.setSubnetMask(values.value("SUBNETMASK", "255.255.0.0"));
    mSettings.setGateway(values.value("GATEWAY", noAddress));
    mSettings.setSyslogAddress(values.value("SYSLOGTARGET", noAddress));
    mSettings.setNtpAddress(values.value("NTP_TIMESERVER", noAddress));
    mSettings.setNtpModeStr(values.value("NTP_MODE", "NTP_DISABLE"));
    mSettings.setNetConsoleAddress(values.value("NETCON_TARGET", noAddress));
    mSettings.setNetConsolePort(values.value("NETCON_PORT", "6666").toUInt());
    mSettings.setKernelLogLevel(values.value("KERNEL_LOGLEVEL", "4"));
    return eFileOk;
}

int CNetworkSettingsFile::save()
{
    return mFileName.isEmpty() ? eFileFailed : save(mFileName);
}

int CNetworkSettingsFile::save(const QString& fileName)
{
    mFileName = fileName;
    QByteArray bytes;
    saveToBuffer(bytes);
    return saveTextFile(fileName, bytes) ? eFileOk : eFileFailed;
}

int CNetworkSettingsFile::saveToBuffer(QByteArray& buffer)
{
    buffer.clear();
    QTextStream stream(&buffer, QIODevice::WriteOnly);
    stream.setCodec("UTF-8");
    write(stream);
    return eFileOk;
}

void CNetworkSettingsFile::write(QTextStream& stream) const
{
    stream << "# VX3/PQ2 Ethernet configuration\n"
           << "\n"
           << "# Mode: Mode of IP-Setting\n"
           << "# Available options: STATIC, DHCP, DISABLED (default), ID_SWITCH\n"
           << "MODE=" << mSettings.modeStr() << "\n"
           << "\n"
           << "# Address, subnet mask and gateway are only relevant in STATIC or ID_SWITCH mode\n"
           << "ADDRESS=" << oneLine(mSettings.address()) << "\n"
           << "SUBNETMASK=" << oneLine(mSettings.subnetMask()) << "\n"
           << "GATEWAY=" << oneLine(mSettings.gateway()) << "\n"
           << "\n"
           << "# Syslog Receiver IP Address\n"
           << "SYSLOGTARGET=" << oneLine(mSettings.syslogAddress()) << "\n"
           << "\n"
           << "\n"
           << "# NTP Time Server\n"
           << "NTP_TIMESERVER=" << oneLine(mSettings.ntpAddress()) << "\n"
           << "\n"
           << "# Available modes are:\n"
           << "#   NTP_DISABLE, Disable (default)\n"
           << "#   NTP_DAEMON, Run as daemon\n"
           << "#   NTP_SET_ON_STARTUP, Set time on system start up\n"
           << "NTP_MODE=" << mSettings.ntpModeStr() << "\n"
           << "\n"
           << "# Network Console Receiver IP and Port\n"
           << "NETCON_TARGET=" << oneLine(mSettings.netConsoleAddress()) << "\n"
           << "NETCON_PORT=" << mSettings.netConsolePort() << "\n"
           << "\n"
           << "# Kernel log\n"
           << "KERNEL_LOGLEVEL=" << oneLine(mSettings.kernelLogLevel()) << "\n"
           << "\n";
}
