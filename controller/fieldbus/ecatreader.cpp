// Reads the description of an EtherCAT bus. Elements count wherever they stand; a scan writes them like this:
//
//   EtherCATInfoList > EtherCATInfo > Id, Type, Name, Sm..., RxPdo..., TxPdo... > Index, Name, Entry...
#include "ecatreader.h"

#include "Fill.h"
#include "copytext.h"

#include <QXmlStreamReader>

#include <algorithm>
#include <cstdio>
#include <cstring>

namespace NECatMaster {

namespace {

// --- Bounds ---

bool isCount(int count, int max)
{
    return count >= 0 && count <= max;
}

bool isName(const char (&name)[cNameSize])
{
    return std::memchr(name, '\0', cNameSize) != nullptr;
}

bool isSound(const tsConfPdo& pdo, int noOfObjects)
{
    if (!isName(pdo.name) || pdo.noOfObjects > cMaxEntries)
        return false;
    for (int entry = 0; entry < pdo.noOfObjects; ++entry)
        if (pdo.objects[entry] >= noOfObjects)
            return false;
    return true;
}

bool isSound(const tsConfDevice& device, int noOfObjects)
{
    return isName(device.productName) && isName(device.typeName) && isCount(device.noOfSyncs, cMaxSyncs)
           && isCount(device.noOfPdos, 2) && isCount(device.noOfRxPdos, 1) && isCount(device.noOfTxPdos, 1)
           && isCount(device.noOfEntries, 2 * cMaxEntries)
           && (device.noOfRxPdos == 0 || isSound(device.rxPdos[0], noOfObjects))
           && (device.noOfTxPdos == 0 || isSound(device.txPdos[0], noOfObjects));
}

bool isSound(const tsConfFile& bus)
{
    const auto isSoundDevice = [&](const tsConfDevice& device) { return isSound(device, bus.noOfObjects); };
    const auto isSoundObject = [&](const tsConfObject& object) {
        return isCount(object.device, bus.noOfDevices - 1) && isName(object.name);
    };
    return isCount(bus.noOfDevices, cMaxDevices) && isCount(bus.noOfObjects, cMaxObjects)
           && std::all_of(bus.devices, bus.devices + bus.noOfDevices, isSoundDevice)
           && std::all_of(bus.objects, bus.objects + bus.noOfObjects, isSoundObject);
}

// --- Values ---

// "#x1A00": the first two characters are dropped, whatever they are.
u32 fromHex(const QStringRef& text)
{
    return (text.size() == 1 ? text : text.mid(2)).toUInt(nullptr, 16);
}

u32 fromDecimal(const QStringRef& text)
{
    const i64 number = text.toLongLong(); // vendor ids come with and without a sign
    return number >= INT32_MIN && number <= UINT32_MAX ? static_cast<u32>(number) : 0;
}

void setName(char (&field)[cNameSize], const QString& name)
{
    QString fitting = name.left(cNameSize - 1);
    while (fitting.toLocal8Bit().size() >= cNameSize) // never half a character
        fitting.chop(1);
    std::memset(field, 0, cNameSize);
    copyText(field, fitting.toLocal8Bit().constData());
    if (fitting != name)
        std::printf("\nCECatBase::parseECatConfigurationFile(). Name is cut to '%s'.", field);
}

void setDataType(tsConfObject& object, const QStringRef& name)
{
    constexpr struct {
        const char* name;
        u8 code;
        u16 size;
    } cTypes[] = { { "UINT8", 1, 1 }, { "UINT16", 3, 2 }, { "UINT32", 5, 4 }, { "BOOL", 84, 1 } };
    const auto type = std::find_if(std::begin(cTypes), std::end(cTypes), [&](auto& t) { return name == t.name; });
    object.dataType = type != std::end(cTypes) ? type->code : 0;
    object.byteSize = type != std::end(cTypes) ? type->size : 1;
}

// --- The document ---

class CBusReader
{
public:
    CBusReader(const QString& document, tsConfFile& bus) : mXml(document), mBus(bus) { }

    bool read()
    {
        while (getTag()) {
            if (mXml.isStartElement())
                readDeviceElement();
            else if (isEndOf("EtherCATInfo"))
                closeDevice();
            else if (isEndOf("EtherCATInfoList"))
                std::printf("\nclose EtherCATInfoList: %d", mBus.noOfDevices);
        }
        if (!mXml.hasError() && !isSound(mBus))
            mXml.raiseError(QStringLiteral("entries outside of a device"));
        if (mXml.hasError())
            std::printf("\nCECatBase::getTag(). Parsing Error: '%s', row: %lld, col: %lld",
                        qPrintable(mXml.errorString()), mXml.lineNumber(), mXml.columnNumber());
        return !mXml.hasError();
    }

private:
    // False at the end of the document, and after an error.
    bool getTag() { return !mXml.atEnd() && mXml.readNext() != QXmlStreamReader::Invalid; }
    bool isStartOf(const char* name) const { return mXml.isStartElement() && mXml.name() == QLatin1String(name); }
    bool isEndOf(const char* name) const { return mXml.isEndElement() && mXml.name() == QLatin1String(name); }
    QStringRef nextText() { return getTag() ? mXml.text() : QStringRef(); }

    bool hasRoom(int count, int max, const char* what)
    {
        if (count >= max)
            mXml.raiseError(fill("more than %1 %2", max, what));
        return count < max;
    }

    void readDeviceElement()
    {
        const QXmlStreamAttributes attributes = mXml.attributes();
        if (isStartOf("EtherCATInfo")) {
            mDevice = {};
        } else if (isStartOf("Id")) {
            mDevice.vendorId = fromDecimal(nextText());
        } else if (isStartOf("Type")) {
            if (attributes.hasAttribute("ProductCode"))
                mDevice.productCode = fromHex(attributes.value("ProductCode"));
            if (attributes.hasAttribute("RevisionNo"))
                mDevice.revisionNo = fromHex(attributes.value("RevisionNo"));
            setName(mDevice.typeName, nextText().toString());
        } else if (isStartOf("Name")) {
            setName(mDevice.productName, mXml.readElementText());
        } else if (isStartOf("Sm")) {
            addSync(attributes);
        } else if (isStartOf("RxPdo") || isStartOf("TxPdo")) {
            addPdo(isStartOf("RxPdo"), attributes);
        }
    }

    void addSync(const QXmlStreamAttributes& attributes)
    {
        if (!hasRoom(mDevice.noOfSyncs, cMaxSyncs, "sync managers of a device"))
            return;
        tsConfSync& sync = mDevice.syncs[mDevice.noOfSyncs++];
        sync.enable = fromDecimal(attributes.value("Enable"));
        sync.startAddress = fromHex(attributes.value("StartAddress"));
        sync.defaultSize = fromDecimal(attributes.value("DefaultSize"));
        sync.controlByte = fromHex(attributes.value("ControlByte"));
    }

    // Only the first PDO of each direction is exchanged, so those beyond the record are missed by nobody.
    void addPdo(bool isRx, const QXmlStreamAttributes& attributes)
    {
        if ((isRx ? mDevice.noOfTxPdos : mDevice.noOfRxPdos) == 0)
            mDevice.rxPdoFirst = isRx;
        const int number = isRx ? mDevice.noOfRxPdos : mDevice.noOfTxPdos;

        tsConfPdo pdo {};
        pdo.type = isRx ? eRxPdo : eTxPdo;
        pdo.syncManager = fromDecimal(attributes.value("Sm"));
        pdo.fixed = fromHex(attributes.value("Fixed"));
        pdo.mandatory = fromHex(attributes.value("Mandatory"));
        parsePdo(pdo, number == 0);

        if (number == cMaxPdos) {
            std::printf("\nCECatBase::parseECatConfigurationFile(). No room for PDO 0x%04x.", pdo.index);
            return;
        }
        if (isRx)
            mDevice.rxPdos[mDevice.noOfRxPdos++] = pdo;
        else
            mDevice.txPdos[mDevice.noOfTxPdos++] = pdo;
        ++mDevice.noOfPdos;
    }

    void parsePdo(tsConfPdo& pdo, bool keepsEntries)
    {
        while (getTag() && !isEndOf("RxPdo") && !isEndOf("TxPdo")) {
            if (isStartOf("Index")) {
                pdo.index = static_cast<u16>(fromHex(nextText()));
            } else if (isStartOf("Name")) {
                setName(pdo.name, mXml.readElementText());
            } else if (isStartOf("Entry")) {
                const tsConfObject object = parseEntry(pdo.type == eRxPdo ? eOutput : eInput);
                if (keepsEntries)
                    addObject(pdo, object);
            }
        }
    }

    tsConfObject parseEntry(EDirection direction)
    {
        tsConfObject object {};
        object.device = mBus.noOfDevices;
        object.direction = direction;
        while (getTag() && !isEndOf("Entry")) {
            if (isStartOf("Index"))
                object.index = static_cast<u16>(fromHex(nextText()));
            else if (isStartOf("SubIndex"))
                object.subIndex = static_cast<i16>(fromDecimal(nextText()));
            else if (isStartOf("BitLen"))
                object.bitSize = static_cast<i16>(fromDecimal(nextText()));
            else if (isStartOf("Name"))
                setName(object.name, mXml.readElementText().replace(' ', '_'));
            else if (isStartOf("DataType"))
                setDataType(object, nextText());
        }
        return object;
    }

    void addObject(tsConfPdo& pdo, const tsConfObject& object)
    {
        if (!hasRoom(pdo.noOfObjects, cMaxEntries, "entries of a PDO")
            || !hasRoom(mBus.noOfObjects, cMaxObjects, "entries"))
            return;
        pdo.objects[pdo.noOfObjects++] = static_cast<u16>(mBus.noOfObjects);
        mBus.objects[mBus.noOfObjects++] = object;
    }

    void closeDevice()
    {
        if (!hasRoom(mBus.noOfDevices, cMaxDevices, "devices"))
            return;
        mDevice.noOfPdos = mDevice.noOfPdos > 2 ? 2 : mDevice.noOfPdos;
        mDevice.noOfRxPdos = mDevice.noOfRxPdos > 0;
        mDevice.noOfTxPdos = mDevice.noOfTxPdos > 0;
        if (mDevice.noOfSyncs > cSyncsOfThatVendor && mDevice.vendorId == cTwoSyncsVendor) {
            std::printf("\nCECatBase::parseECatConfigurationFile(). NoOfSyncs > 2. No: %d ", mDevice.noOfSyncs);
            mDevice.noOfSyncs = cSyncsOfThatVendor;
        }
        mBus.devices[mBus.noOfDevices++] = mDevice;
        mDevice = {};
        std::printf("\nclose EtherCATInfo. Devices: %d", mBus.noOfDevices);
    }

    QXmlStreamReader mXml;
    tsConfFile& mBus;
    tsConfDevice mDevice {}; // the one that is being read
};

} // namespace

std::optional<tsConfFile> readBusXml(const QByteArray& bytes)
{
    // Decoded first: slaves have their names in any encoding, and such bytes would be an error to the XML reader.
    tsConfFile bus {};
    if (!CBusReader(QString::fromLocal8Bit(bytes.constData()), bus).read())
        return {};
    return bus;
}

std::optional<tsConfFile> readBusCache(const QByteArray& bytes)
{
    tsConfFile bus;
    if (bytes.size() != sizeof bus)
        return {};
    std::memcpy(&bus, bytes.constData(), sizeof bus);
    if (!isSound(bus))
        return {};
    return bus;
}

} // namespace NECatMaster
