#include "CDeviceSettingsFileV10.h"

#include <QDomDocument>

#include "CStr.h"
#include "NZor7XmlTags.h"
#include "Nz7eDeviceCore.h"

using namespace NZor7XmlTags;
using namespace Nz7eDeviceCore;

const QString CDeviceSettingsFileV10::VERSIONSTRING = QStringLiteral("1.0");

int CDeviceSettingsFileV10::openFile(const QString& fileName, const QString&)
{
    QString error;
    return CXmlAbstractZor7File::open(fileName, TAG_ROOT_DEVICESETTINGS, VERSIONSTRING, error) ? eFileOk : eFileFailed;
}

int CDeviceSettingsFileV10::saveFile(const QString& fileName, const QString&)
{
    QString error;
    return CXmlAbstractZor7File::save(fileName, error) ? eFileOk : eFileFailed;
}

int CDeviceSettingsFileV10::openBuffer(const QByteArray& buffer, const QString&)
{
    QString error;
    return CXmlAbstractZor7File::open(buffer, TAG_ROOT_DEVICESETTINGS, VERSIONSTRING, error);
}

int CDeviceSettingsFileV10::saveBuffer(QByteArray& buffer, const QString&)
{
    QString error;
    return CXmlAbstractZor7File::save(buffer, error) ? eFileOk : eFileFailed;
}

CDeviceSettings CDeviceSettingsFileV10::deviceSettings() const
{
    CDeviceSettings settings;
    const QDomElement device = existingDomElement(TAG_DEVICE, domDocument().documentElement());
    const QDomElement name = existingDomElement(TAG_NAME, device);
    if (name.isNull())
        return settings;
    settings.setDeviceName(getNodeValue(name));

    const QDomNodeList subDevices = device.elementsByTagName(TAG_SUB_DEVICE);
    for (int i = 0; i < subDevices.size(); i++) {
        const QDomElement subDevice = subDevices.at(i).toElement();
        u32 id = 0;
        if (CStr::strToU32(getNodeValue(existingDomElement(TAG_DRIVE_NO, subDevice)), id, 10)) {
            const QString subDeviceName = getNodeValue(existingDomElement(TAG_NAME, subDevice));
            settings.setSubDeviceName(subDeviceName, static_cast<u8>(id)); // existing files may rely on the low 8 bits
        }
    }
    return settings;
}

void CDeviceSettingsFileV10::setDeviceSettings(const CDeviceSettings& settings)
{
    QDomElement device = domElement(TAG_DEVICE, domDocument().documentElement());
    setNodeValue(domElement(TAG_NAME, device), settings.deviceName());

    const QMap<u8, QString> names = settings.subDeviceNameMap();
    for (auto it = names.begin(); it != names.end(); ++it) {
        QDomElement subDevice = domDocument().createElement(TAG_SUB_DEVICE);
        setNodeValue(domElement(TAG_DRIVE_NO, subDevice), u32 { it.key() });
        setNodeValue(domElement(TAG_NAME, subDevice), it.value());
        device.appendChild(subDevice);
    }
}
