#include "CDeviceSettingsFileV10.h"

#include <QCoreApplication>
#include <QDomDocument>

#include "CMessageBoardHelper.h"
#include "CStr.h"
#include "Fill.h"
#include "NZor7XmlTags.h"

using namespace NZor7XmlTags;

const QString CDeviceSettingsFileV10::VERSIONSTRING = QStringLiteral("1.0");

bool CDeviceSettingsFileV10::openFile(const QString& fileName)
{
    QString error;
    return open(fileName, TAG_ROOT_DEVICESETTINGS, VERSIONSTRING, error);
}

int CDeviceSettingsFileV10::openBuffer(const QByteArray& buffer)
{
    QString error;
    return open(buffer, TAG_ROOT_DEVICESETTINGS, VERSIONSTRING, error);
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
    createNewDocument(TAG_ROOT_DEVICESETTINGS, VERSIONSTRING);
    setMetaData(CXMLMetaData(QDate::currentDate(), QStringLiteral("Application"),
                             QStringLiteral("This file contains global device settings")));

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

bool CDeviceSettingsFileV10::handleVersionError(const QString& requiredVersion, const QString& fileVersion)
{
    u32 required = 0;
    u32 existing = 0;
    CStr::stringToRevision(requiredVersion, required);
    CStr::stringToRevision(fileVersion, existing);
    const QString text = QCoreApplication::translate("CDeviceSettingsFileBase",
                                                     "Device settings file version error: required %1, existing %2");
    CMessageBoardHelper::setDebugCritical(fill(text, required, existing), logfile());
    return false;
}
