#include "CWirelessSettingsFile.h"

#include <QTextStream>

#include "KeyValueText.h"
#include "Nz7FileNames.h"
#include "Nz7eDeviceCore.h"

using namespace Nz7eDeviceCore;

CWirelessSettingsFile::CWirelessSettingsFile() = default;

CWirelessSettingsFile::CWirelessSettingsFile(const QString& fileName)
{
    open(fileName);
}

CWirelessSettingsFile::~CWirelessSettingsFile() = default;

QString CWirelessSettingsFile::defaultFileName() const
{
    return Nz7FileNames::DEFAULT_DEVICE_WLAN_CONF;
}

CWirelessSettings CWirelessSettingsFile::wirelessSettings() const
{
    return mSettings;
}

void CWirelessSettingsFile::setWirelessSettings(const CWirelessSettings& settings)
{
    mSettings = settings;
}

int CWirelessSettingsFile::open(const QString& fileName)
{
    mFileName = fileName;
    QByteArray bytes;
    if (!readTextFile(fileName, bytes))
        return eFileFailed;
    const QHash<QString, QString> values = keyValues(bytes);
    mSettings.setAddress(values.value("ADDRESS")); // the setters know the defaults
    mSettings.setSubnetMask(values.value("SUBNETMASK"));
    mSettings.setDhcpStartAddress(values.value("DHCPSTART"));
    mSettings.setDhcpEndAddress(values.value("DHCPEND"));
    mSettings.setChannel(values.value("CHANNEL", QString::number(CWirelessSettings::mDEFAULTCHANNEL)).toInt());
    mSettings.setSSID(values.value("SSID", CWirelessSettings::mDEFAULTSSID));
    return eFileOk;
}

int CWirelessSettingsFile::save()
{
    return mFileName.isEmpty() ? eFileFailed : save(mFileName);
}

int CWirelessSettingsFile::save(const QString& fileName)
{
    mFileName = fileName;
    QByteArray bytes;
    saveToBuffer(bytes);
    return saveTextFile(fileName, bytes) ? eFileOk : eFileFailed;
}

int CWirelessSettingsFile::saveToBuffer(QByteArray& buffer)
{
    buffer.clear();
    QTextStream stream(&buffer, QIODevice::WriteOnly);
    stream.setCodec("UTF-8");
    write(stream);
    return eFileOk;
}

void CWirelessSettingsFile::write(QTextStream& stream) const
{
    stream << "# VX3/PQ2 WLAN configuration\n"
           << "\n"
           << "# Address and subnet mask of the WLAN adapter\n"
           << "ADDRESS=" << oneLine(mSettings.address()) << "\n"
           << "SUBNETMASK=" << oneLine(mSettings.subnetMask()) << "\n"
           << "\n"
           << "# Address range of the WLAN DHCP server\n"
           << "DHCPSTART=" << oneLine(mSettings.dhcpStartAddress()) << "\n"
           << "DHCPEND=" << oneLine(mSettings.dhcpEndAddress()) << "\n"
           << "\n"
           << "\n"
           << "# WLAN radio channel\n"
           << "CHANNEL=" << mSettings.channel() << "\n"
           << "\n"
           << "# optional: WLAN visible Name\n"
           << "SSID=" << oneLine(mSettings.ssid()) << "\n"
           << "\n";
}
