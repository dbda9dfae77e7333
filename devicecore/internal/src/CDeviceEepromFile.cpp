#include "CDeviceEepromFile.h"

#include "ICXmlSettings.h"
#include "Nz7eDeviceCore.h"

using namespace Nz7eDeviceCore;

namespace {

const QString cGroup = QStringLiteral("GENERAL");
const QString cNoGroup;

// A value of another type than the one asked for counts as missing.
template<typename T>
T read(const std::unique_ptr<ICXmlSettings>& settings, const char* key, T defaultValue, const QString& inGroup = cGroup)
{
    if (settings)
        settings->getValue(inGroup, QLatin1String(key), defaultValue);
    return defaultValue;
}

// This class writes the parts of the date as floating-point numbers, the controller as the whole ones of its record.
template<typename Whole>
double readDatePart(const std::unique_ptr<ICXmlSettings>& settings, const char* key)
{
    return read<double>(settings, key, read<Whole>(settings, key, 0));
}

template<typename T>
void write(const std::unique_ptr<ICXmlSettings>& settings, const char* key, const T& value,
           const QString& inGroup = cGroup)
{
    if (!settings)
        return;
    if constexpr (std::is_integral_v<T>)
        settings->setValue(inGroup, QLatin1String(key), value, false, true);
    else
        settings->setValue(inGroup, QLatin1String(key), value, false);
}

} // namespace

CDeviceEepromFile::CDeviceEepromFile(ICLogfile*) { }

CDeviceEepromFile::CDeviceEepromFile(const QString& fileName, const QString& version, ICLogfile*)
{
    open(fileName, version);
}

CDeviceEepromFile::CDeviceEepromFile(const QByteArray& buffer, const QString& version, ICLogfile*)
{
    openFromBuffer(buffer, version);
}

CDeviceEepromFile::~CDeviceEepromFile() = default;

void CDeviceEepromFile::create(const QString& version)
{
    mSettings.reset(ICXmlSettings::createXmlSettings(QByteArray(), version));
}

int CDeviceEepromFile::open(const QString& fileName, const QString& version)
{
    mSettings.reset(); // writes its changes, maybe to the very file that is read next
    if (fileName.isEmpty())
        return eFileNotRead;
    mSettings.reset(ICXmlSettings::createXmlSettings(fileName, version));
    return eFileOk;
}

int CDeviceEepromFile::openFromBuffer(const QByteArray& buffer, const QString& version)
{
    mSettings.reset();
    if (buffer.isEmpty())
        return eFileNotRead;
    mSettings.reset(ICXmlSettings::createXmlSettings(buffer, version));
    return eFileOk;
}

int CDeviceEepromFile::save(const QString& fileName)
{
    return mSettings && !fileName.isEmpty() && mSettings->saveFileAs(fileName) ? eFileOk : eFileNotWritten;
}

int CDeviceEepromFile::saveToBuffer(QByteArray& buffer)
{
    return mSettings && mSettings->saveFileToBuffer(buffer) ? eFileOk : eFileNotWritten;
}

u32 CDeviceEepromFile::version() const
{
    return read(mSettings, "Version", NTypes::U32_MAX);
}

void CDeviceEepromFile::setVersion(u32 version)
{
    write(mSettings, "Version", version);
}

u32 CDeviceEepromFile::serial() const
{
    return read(mSettings, "SerialNumber", u32 { 0 });
}

void CDeviceEepromFile::setSerial(u32 serial)
{
    write(mSettings, "SerialNumber", serial);
}

u64 CDeviceEepromFile::hardwareId() const
{
    return read(mSettings, "HWIdNo", NTypes::U64_MAX);
}

void CDeviceEepromFile::setHardwareId(u64 id)
{
    write(mSettings, "HWIdNo", id);
}

QString CDeviceEepromFile::productId() const
{
    return read(mSettings, "ProductID", QString());
}

void CDeviceEepromFile::setProductId(const QString& id)
{
    write(mSettings, "ProductID", id);
}

u32 CDeviceEepromFile::hardwareVersion() const
{
    return read(mSettings, "HWVersion", NTypes::U32_MAX);
}

void CDeviceEepromFile::setHardwareVersion(u32 version)
{
    write(mSettings, "HWVersion", version);
}

u64 CDeviceEepromFile::featureSet() const
{
    return read(mSettings, "FeatureSet", u64 { 0 });
}

void CDeviceEepromFile::setFeatureSet(u64 features)
{
    write(mSettings, "FeatureSet", features);
}

u32 CDeviceEepromFile::noOfDrives() const
{
    return read(mSettings, "NoOfDrives", u32 { 0 });
}

void CDeviceEepromFile::setNoOfDrives(u32 count)
{
    write(mSettings, "NoOfDrives", count);
}

double CDeviceEepromFile::day() const
{
    return readDatePart<u8>(mSettings, "Day");
}

void CDeviceEepromFile::setDay(double day)
{
    write(mSettings, "Day", day);
}

double CDeviceEepromFile::month() const
{
    return readDatePart<u8>(mSettings, "Month");
}

void CDeviceEepromFile::setMonth(double month)
{
    write(mSettings, "Month", month);
}

double CDeviceEepromFile::year() const
{
    return readDatePart<u16>(mSettings, "Year");
}

void CDeviceEepromFile::setYear(double year)
{
    write(mSettings, "Year", year);
}

// The controller stamps the settings file outside of all groups.
QString CDeviceEepromFile::date() const
{
    return read(mSettings, "DATE", QString(), cNoGroup);
}

void CDeviceEepromFile::setDate(const QString& date)
{
    write(mSettings, "DATE", date, cNoGroup);
}
