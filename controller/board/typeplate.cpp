// The type plate of the unit and of its option board.
//
//   EEPROM <-> working copy (iCTypePlate) -> block "TYPEPLATE"
//                    ^ v
//               "eeprom.xml"
//
// At start the EEPROM counts, and the file is only written when it is missing. A service engineer edits the file; the
// type-plate command (or the option -tplate) then stores it in the EEPROM.
#include "typeplate.h"

#include "CParamFile.h"
#include "CStr.h"
#include "Nz7FileNames.h"
#include "commandline.h"
#include "eeprom.h"
#include "errorcodes.h"
#include "log.h"
#include "qn047100001.h"
#include "shmem.h"
#include "startstop.h"

#include <QDate>
#include <QFile>
#include <QNetworkInterface>

#include <algorithm>
#include <cstdio>
#include <cstring>

CTypePlate iCTypePlate;

namespace {

constexpr int cTextLength = 32; // of the texts in both records

const QString cFileGroup = "GENERAL";

struct Image {
    u8* bytes;
    int size; // with the two check bytes at the end
};

// No bytes for a device without a type plate.
Image imageOf(CTypePlate& plate, u8 device)
{
    switch (device) {
    case eDT_Unit:
        return { reinterpret_cast<u8*>(&plate.mUnit), sizeof plate.mUnit };
    case eDT_OptionA:
        return { reinterpret_cast<u8*>(&plate.mOption), sizeof plate.mOption };
    default:
        return { nullptr, 0 };
    }
}

bool isKnown(u8 device)
{
    return device == eDT_Unit || device == eDT_OptionA;
}

QString fileOf(u8 device)
{
    return device == eDT_Unit ? QString(Nz7FileNames::PQ2_TYPEPLATE_FILENAME) : "option.xml";
}

void stamp(CTypePlate& plate, u8 device)
{
    const Image image = imageOf(plate, device);
    const u8 sum = plate.computeCheckSum(device);
    image.bytes[image.size - 2] = sum;
    image.bytes[image.size - 1] = static_cast<u8>(~sum);
}

bool isStamped(CTypePlate& plate, u8 device)
{
    const Image image = imageOf(plate, device);
    const u8 sum = plate.computeCheckSum(device);
    return image.bytes[image.size - 2] == sum && image.bytes[image.size - 1] == static_cast<u8>(~sum);
}

u32 serialNumberFromNetwork()
{
    QString address = QNetworkInterface::interfaceFromName("eth0").hardwareAddress();
    return static_cast<u32>(address.remove(':').toULongLong(nullptr, 16));
}

template<size_t length>
void copyText(u16 (&field)[length], const char* text)
{
    CStr::toUtf16(text, field, sizeof field);
}

QByteArray printable(const u16 (&field)[cTextLength])
{
    return CStr::fromUtf16(field, sizeof field).toLocal8Bit();
}

// --- The record in the file. Packed fields can't be passed by reference, so they go by value. ---

template<class T>
T readEntry(CParamFile& file, const char* key, T present)
{
    volatile T value = present;
    file.getValue(cFileGroup, key, value, present, false, 1.0, true);
    return value;
}

// The PC tools write the parts of the date as floating-point numbers, the controller as whole ones.
template<class T>
T readDateEntry(CParamFile& file, const char* key, T present)
{
    volatile T value = present;
    return file.getValue(cFileGroup, key, value, present, true, 1.0, false) ? value : readEntry(file, key, present);
}

template<class T>
void writeEntry(CParamFile& file, const char* key, T value)
{
    file.setValue(cFileGroup, key, value, false, 1.0);
}

void readUnitEntries(CParamFile& file, NTypePlate::tsTypePlate& unit)
{
    unit.Version = readEntry(file, "Version", unit.Version);
    unit.SerialNumber = readEntry(file, "SerialNumber", unit.SerialNumber);
    u16 productId[cTextLength + 1] = {};
    std::memcpy(productId, unit.ProductID, sizeof unit.ProductID);
    file.getValue(cFileGroup, "ProductID", productId, productId, cTextLength + 1, true);
    std::memset(unit.ProductID, 0, sizeof unit.ProductID);
    std::copy(productId, std::find(productId, productId + cTextLength, 0), unit.ProductID);
    unit.HWVersion = readEntry(file, "HWVersion", unit.HWVersion);
    unit.FeatureSet = readEntry(file, "FeatureSet", unit.FeatureSet);
    unit.NoOfDrives = readEntry(file, "NoOfDrives", unit.NoOfDrives);
    unit.Day = readDateEntry(file, "Day", unit.Day);
    unit.Month = readDateEntry(file, "Month", unit.Month);
    unit.Year = readDateEntry(file, "Year", unit.Year);
}

void writeUnitEntries(CParamFile& file, const NTypePlate::tsTypePlate& unit)
{
    writeEntry(file, "Version", unit.Version);
    writeEntry(file, "SerialNumber", unit.SerialNumber);
    writeEntry(file, "HWIdNo", unit.HWIdNo);
    u16 productId[cTextLength + 1] = {};
    std::memcpy(productId, unit.ProductID, sizeof unit.ProductID);
    file.setValue(cFileGroup, "ProductID", productId, cTextLength + 1);
    writeEntry(file, "HWVersion", unit.HWVersion);
    writeEntry(file, "FeatureSet", unit.FeatureSet);
    writeEntry(file, "NoOfDrives", unit.NoOfDrives);
    writeEntry(file, "Day", unit.Day);
    writeEntry(file, "Month", unit.Month);
    writeEntry(file, "Year", unit.Year);
}

} // namespace

// --- Records ---

u32 CTypePlate::setDefaults(u8 device, u32)
{
    if (!isKnown(device))
        return 0;
    const Image image = imageOf(*this, device);
    std::memset(image.bytes, 0, static_cast<size_t>(image.size));
    const QDate today = QDate::currentDate();
    const auto setDate = [&](auto& record) {
        record.Day = static_cast<u8>(today.day());
        record.Month = static_cast<u8>(today.month());
        record.Year = static_cast<u16>(today.year());
    };
    if (device == eDT_Unit) {
        setDate(mUnit);
        mUnit.SerialNumber = serialNumberFromNetwork();
        mUnit.NoOfDrives = 1;
        mUnit.FeatureSet = 0x1307;
        mUnit.HWVersion = 0x102;
        mUnit.Version = 0x101;
        copyText(mUnit.ProductID, "047100011");
    } else {
        setDate(mOption);
        mOption.Version = 1;
        mOption.word4 = 1;
        mOption.ProductID = 12;
        mOption.SerialNumber = serialNumberFromNetwork();
        copyText(mOption.ProductName, "047100010");
        copyText(mOption.Features, "ECAT_Master/ECAT_Slave");
    }
    stamp(*this, device);
    return 0;
}

u8 CTypePlate::computeCheckSum(u8 device) const
{
    if (!isKnown(device))
        return 0;
    const Image image = imageOf(const_cast<CTypePlate&>(*this), device);
    return QN47100001::computeCheckSum(image.bytes, image.size - 2);
}

u8 CTypePlate::getHardwareVersion()
{
    static u8 version = 0; // not known yet
    if (version == 0)
        version = iCEEProm.isAvailable(eDT_Unit) ? 2 : 1;
    return version;
}

u32 CTypePlate::show(u8 device) const
{
    if (device == eDT_Unit) {
        std::printf("\n******* TYPEPLATE *********************************");
        std::printf("\n  VERSION:         %d.%d", mUnit.Version >> 8, mUnit.Version & 0xFF);
        std::printf("\n  SERIAL_NO:       %d, 0x%x", mUnit.SerialNumber, mUnit.SerialNumber);
        std::printf("\n  HWVersion:       %d.%d", mUnit.HWVersion >> 8, mUnit.HWVersion & 0xFF);
        std::printf("\n  Date:            %d.%d.%d", mUnit.Day, mUnit.Month, mUnit.Year);
        std::printf("\n  PRODUCT_ID:      %s", printable(mUnit.ProductID).constData());
        std::printf("\n  PRODUCT_VERSION: %llx", mUnit.FeatureSet);
        std::printf("\n  NOOFDRIVES:      %d", mUnit.NoOfDrives);
        std::printf("\n  HWIDNO:          %lld, 0x%llx", static_cast<i64>(mUnit.HWIdNo), mUnit.HWIdNo);
        std::printf("\n***************************************************");
    } else if (device == eDT_OptionA) {
        std::printf("\n******* OPTION-TYPEPLATE **************************");
        std::printf("\n  VERSION:          %d.%d", mOption.Version >> 8, mOption.Version & 0xFF);
        std::printf("\n  SERIAL_NO:        %d, 0x%x", mOption.SerialNumber, mOption.SerialNumber);
        std::printf("\n  PRODUCT_ID:       %d", mOption.ProductID);
        std::printf("\n  PRODUCT_VERSION:  %d", mOption.ProductVersion);
        std::printf("\n  PRODUCT_REVISION: %d", mOption.ProductRevision);
        std::printf("\n  PRODUCT_NAME:     %s", printable(mOption.ProductName).constData());
        std::printf("\n  FEATURE_SET:      0x%llx", mOption.FeatureSet);
        std::printf("\n  DATE:             %d.%d.%d", mOption.Day, mOption.Month, mOption.Year);
        std::printf("\n  MAC_ADDRESS:      ");
        for (int shift = 40; shift >= 0; shift -= 8)
            std::printf("%02llx%c", mOption.MacAddress >> shift & 0xFF, shift > 0 ? ':' : '.');
        std::printf("\n***************************************************");
    }
    return 0;
}

// --- EEPROM ---

u32 CTypePlate::read(u8 device)
{
    constexpr const char* cRule = "#########################################";
    std::printf("\nCTypePlate::read(). read. Device: %d %s", device, cRule);
    if (!isKnown(device))
        return eERR_EEPromWrongDevice;
    const char* deviceName = device == eDT_Unit ? "unit" : "option-a";

    // Wrong check bytes may come from a disturbed transfer. Only when they are wrong twice the content is given up.
    u32 result = eERR_EEPromCheckSum;
    for (int attempt = 0; attempt < 2 && result == eERR_EEPromCheckSum; ++attempt) {
        const Image image = imageOf(*this, device);
        result = iCEEProm.readBlock(device, 0, image.size, image.bytes);
        std::printf("\nCTypePlate::read(). readBlock-%s. result: %d %s",
                    device == eDT_Unit ? "eDT_Unit" : "eDT_OptionA", result, cRule);
        if (result == 0 && !isStamped(*this, device)) {
            std::printf("\nCTypePlate::read(%s). EEProm Check should: 0x%x, Check is: 0x%x, NCheck: 0x%x", deviceName,
                        computeCheckSum(device), image.bytes[image.size - 2], image.bytes[image.size - 1]);
            result = eERR_EEPromCheckSum;
        }
    }
    if (result != 0)
        setDefaults(device);
    if (result == eERR_EEPromCheckSum)
        write(device);
    show(device);
    return result;
}

u32 CTypePlate::write(u8 device)
{
    if (!isKnown(device))
        return eERR_EEPromWrongDevice;
    stamp(*this, device);
    const Image image = imageOf(*this, device);
    return iCEEProm.writeBlock(device, 0, image.size, image.bytes);
}

// --- Files. "option.xml" is reserved: it has no entries. ---

u32 CTypePlate::readFromFile(u8 device, const QString& fileName)
{
    if (!isKnown(device))
        return eERR_FileNotFound;
    setDefaults(device);
    if (device == eDT_OptionA)
        return 0;

    CParamFile file;
    file.openParamFile(false, fileName.isEmpty() ? fileOf(device) : fileName, true);
    readUnitEntries(file, mUnit);
    return 0;
}

u32 CTypePlate::writeToFile(u8 device, const QString& fileName, bool onlyIfMissing)
{
    if (!isKnown(device))
        return eERR_FileNotFound;
    const QString name = fileName.isEmpty() ? fileOf(device) : fileName;
    const QString path = CParamFile::path(false, name);
    if (onlyIfMissing && QFile::exists(path))
        return 0;
    if (device == eDT_OptionA) {
        QFile::remove(path);
        return setDefaults(device);
    }

    std::printf("\nI: TYPEPLATE, Writing Typeplate to File");
    CParamFile file; // over the old entries: they stay when the new ones can't be saved
    file.openParamFile(false, name, true);
    writeUnitEntries(file, mUnit);
    return 0;
}

namespace NTypePlate {

tsTypePlate* psTypePlate = nullptr;

namespace {

bool isOnBoard()
{
    return iCTypePlate.getHardwareVersion() == 1;
}

u32 writeUnit()
{
    if (isOnBoard())
        return static_cast<u32>(QN47100001::writeEEProm(&iCTypePlate.mUnit));
    return iCTypePlate.write(eDT_Unit);
}

u32 readUnit()
{
    if (!isOnBoard())
        return iCTypePlate.read(eDT_Unit);
    const int result = QN47100001::readEEProm(&iCTypePlate.mUnit);
    std::printf("\nloadDataFromFile(). readEEProm. result: %d", result);
    iCTypePlate.show(eDT_Unit);
    return static_cast<u32>(result);
}

u32 reportMemoryFault(u32 error)
{
    std::printf("\nE: TYPEPLATE, !!! Could not read non volatile memory !!! Error: %x", error);
    return eERR_EEProm;
}

// The option -tplate: the file becomes the type plate, with the serial number of the option -id.
u32 storeInitialPlate()
{
    const NCmdLine::tsCmdLine& options = NCmdLine::sCmdLine;
    std::printf("\nE: TYPEPLATE, Writing Initial Data, ID: %d", options.SerialNumber);
    iCTypePlate.readFromFile(eDT_Unit);
    if (options.bSerialNumber)
        iCTypePlate.mUnit.SerialNumber = options.SerialNumber;
    iCTypePlate.writeToFile(eDT_Unit);
    const u32 error = writeUnit();
    iCTypePlate.show(eDT_Unit);
    return error != 0 ? reportMemoryFault(error) : 0;
}

u32 loadStoredPlate(u64 boardSerialNumber)
{
    if (const u32 error = readUnit()) {
        const u32 result = reportMemoryFault(error);
        iCTypePlate.setDefaults(eDT_Unit);
        iCTypePlate.writeToFile(eDT_Unit, {}, true);
        return result;
    }
    iCTypePlate.writeToFile(eDT_Unit, {}, true);
    if (isOnBoard() || iCTypePlate.mUnit.HWIdNo == boardSerialNumber)
        return 0;

    std::printf("\nE: TYPEPLATE, !!! HW-ID-CODE !!! ID: %lld, 0x%llx", static_cast<i64>(boardSerialNumber),
                boardSerialNumber);
    const u32 error = NCmdLine::sCmdLine.bSerialNumber ? writeUnit() : 0;
    return error != 0 ? error : u32 { eERR_WrongHWIdCode };
}

} // namespace

void copyTypePlateToObjectDictionary()
{
    if (psTypePlate != nullptr)
        std::memcpy(psTypePlate, &iCTypePlate.mUnit, sizeof *psTypePlate);
}

u32 loadDataFromFile()
{
    iCTypePlate.setDefaults(eDT_Unit);
    iCTypePlate.setDefaults(eDT_OptionA);
    u64 boardSerialNumber = 0;
    QN47100001::readSerialNumber(boardSerialNumber); // when it fails, the number fits no type plate

    std::printf("\nloadDataFromFile(). %s detected!", isOnBoard() ? "47100005" : "47100011");
    const u32 result = NCmdLine::sCmdLine.bWriteTypeplate ? storeInitialPlate() : loadStoredPlate(boardSerialNumber);
    if (!isOnBoard() && iCEEProm.isAvailable(eDT_OptionA))
        iCTypePlate.read(eDT_OptionA);
    copyTypePlateToObjectDictionary();
    return result;
}

u32 writeTypePlateFromFile()
{
    u64 boardSerialNumber = 0;
    QN47100001::readSerialNumber(boardSerialNumber);
    iCTypePlate.readFromFile(eDT_Unit);
    iCTypePlate.mUnit.HWIdNo = boardSerialNumber;
    iCTypePlate.mUnit.NoOfDrives = 8;

    u32 result = isOnBoard() ? 0 : iCTypePlate.writeToFile(eDT_Unit);
    const auto keepFirstError = [&result](u32 error) { result = result != 0 ? result : error; };
    keepFirstError(writeUnit());
    if (!isOnBoard() && iCEEProm.isAvailable(eDT_OptionA)) {
        std::printf("\nwriteTypePlateFromFile() option-a <---------------------------------");
        iCTypePlate.readFromFile(eDT_OptionA);
        iCTypePlate.writeToFile(eDT_OptionA);
        keepFirstError(iCTypePlate.write(eDT_OptionA));
    }
    copyTypePlateToObjectDictionary();
    return result;
}

u32 initModule(void*)
{
    StartStop::QueueShutDownFunction(closeModule, "TypePlate");
    psTypePlate = NShMem::findBlock<tsTypePlate>(NShMem::eBlock_TypePlate);
    if (psTypePlate == nullptr)
        return eERR_ShmNotFound;
    if (loadDataFromFile() != 0)
        std::printf("\nI, TYPEPLATE, could not load Typeplate"); // the defaults do
    return 0;
}

// Without a serial number nobody has given this unit its type plate yet, or the type-plate command asks for a new one.
void closeModule()
{
    if (psTypePlate == nullptr || psTypePlate->SerialNumber != 0)
        return;
    Log::trace(NCmdLine::cDebugInformation, "\nI: TYPEPLATE, Writing Typeplate from File");
    writeTypePlateFromFile();
}

} // namespace NTypePlate
