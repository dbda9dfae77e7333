#include "CZor7DeviceListConfig.h"

#include "Fill.h"
#include "NZor7XmlTags.h"

using namespace NZor7XmlTags;

QString CZor7DeviceListConfig::rootTag() const
{
    return TAG_ROOT_DRIVE_LIST;
}

bool CZor7DeviceListConfig::evaluateDomTree(const QDomDocument& document)
{
    const QDomElement root = verifiedRootElement(document);
    if (root.isNull())
        return false;
    evaluateHeader(root);

    NZor7Config::TDeviceMap devices;
    const QDomElement list = root.firstChildElement(TAG_DEVICE_LIST);
    const bool complete = forEachChild(list, TAG_DEVICE, [&](const QDomElement& element) {
        NZor7Config::SDevice device;
        if (!evaluateDevice(element, device))
            return false;
        devices.insert(device.serialNumber, device);
        return true;
    });
    if (complete)
        mDevices = devices;
    return complete;
}

bool CZor7DeviceListConfig::evaluateDevice(const QDomElement& element, NZor7Config::SDevice& device)
{
    if (!readId(element, ATTR_SERIAL_NO, tr("Device must have %1 attribute"), device.serialNumber)
        || !readText(element, TAG_NAME, device.name) || !readText(element, TAG_HOST, device.host)) {
        return false;
    }
    const QDomElement port = element.firstChildElement(TAG_PORT);
    if (port.isNull())
        return fail(element, tr("no child element %1 found").arg(TAG_PORT));
    if (!readPort(port, device.port))
        return false;

    const bool complete = forEachChild(element, TAG_SUB_DEVICE, [&](const QDomElement& child) {
        NZor7Config::SSubDevice subDevice;
        if (!evaluateSubDevice(child, subDevice))
            return false;
        if (subDevice.port == 0)
            subDevice.port = device.port;
        device.subDevices.insert(subDevice.id, subDevice);
        return true;
    });
    if (!complete)
        return false;
    if (!device.subDevices.isEmpty() && !device.subDevices.contains(0))
        return fail(element, tr("subId 0 ist missing in sub device list"));
    return true;
}

bool CZor7DeviceListConfig::evaluateSubDevice(const QDomElement& element, NZor7Config::SSubDevice& subDevice)
{
    u32 id = 0;
    if (!readId(element, ATTR_ID, tr("SubDevice must have %1 attribute"), id))
        return false;
    if (id > 255)
        return fail(element, fill(tr("Value of %1 attribute is %2 and exceeds u8 limit."), ATTR_ID, id));
    subDevice.id = static_cast<u8>(id);
    if (!readText(element, TAG_NAME, subDevice.name))
        return false;
    const QDomElement port = element.firstChildElement(TAG_PORT);
    return port.isNull() || readPort(port, subDevice.port);
}

bool CZor7DeviceListConfig::readId(const QDomElement& element, const QString& attribute, const QString& missingText,
                                   u32& id) const
{
    const QString text = element.attribute(attribute);
    bool ok = false;
    id = text.toUInt(&ok, 0);
    if (ok)
        return true;
    return fail(element, element.hasAttribute(attribute)
                             ? tr("Specified %1 attribute has non-numeric value %2").arg(attribute, text)
                             : missingText.arg(attribute));
}

bool CZor7DeviceListConfig::readText(const QDomElement& element, const QString& tag, QString& text) const
{
    const QDomElement child = element.firstChildElement(tag);
    if (child.isNull())
        return fail(element, tr("no child element %1 found").arg(tag));
    text = child.text();
    return true;
}

bool CZor7DeviceListConfig::readPort(const QDomElement& element, u16& port) const
{
    bool ok = false;
    port = element.text().toUShort(&ok, 0);
    return ok || fail(element, tr("non-numeric port %1 specified").arg(element.text()));
}
