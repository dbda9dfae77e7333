// Opens the controller's parameter files, reads and completes their values, and saves them.
#include "CParamFile.h"

#include "CDeviceFileSystem.h"
#include "ICXmlSettings.h"
#include "Nz7FileNames.h"
#include "commandline.h"
#include "saturated.h"

#include <QDateTime>
#include <QFileInfo>

#include <algorithm>
#include <cstdio>
#include <vector>

namespace {

constexpr char cVersion[] = "1.0";
constexpr bool cSaveLater = false;
constexpr bool cHexadecimal = true;

// The division needs more digits than a double has: the quotient is cut off, not rounded, and 7.999... is not 8.
template<typename T>
T unscaled(double fileValue, double scale)
{
    const long double quotient = static_cast<long double>(fileValue) / static_cast<long double>(scale);
    if constexpr (std::is_floating_point_v<T>)
        return static_cast<T>(quotient);
    else
        return saturated<T>(quotient);
}

template<typename T>
bool store(ICXmlSettings& settings, const QString& group, const QString& key, T value)
{
    if constexpr (std::is_unsigned_v<T>)
        return settings.setValue(group, key, value, cSaveLater, cHexadecimal);
    else
        return settings.setValue(group, key, value, cSaveLater);
}

// Read one value; `store` adds the default to the file.
template<typename T, typename Store>
bool read(ICXmlSettings* settings, const QString& group, const QString& key, volatile T& value, T defaultValue,
          bool scaled, double scale, bool writeDefault, Store storeDefault)
{
    if (settings == nullptr)
        return false;
    double fileValue = 0;
    T plainValue {};
    if (scaled && settings->getValue(group, key, fileValue)) {
        value = unscaled<T>(fileValue, scale);
        return true;
    }
    if (!scaled && settings->getValue(group, key, plainValue)) {
        value = plainValue;
        return true;
    }
    value = defaultValue;
    if (writeDefault)
        storeDefault();
    return false;
}

// The buffer may be shared memory, and the default may be the buffer itself: everything happens in a copy.
template<typename Character>
bool readText(ICXmlSettings& settings, const QString& group, const QString& key, volatile Character* text,
              const Character* defaultText, size_t size, std::vector<Character>& copy)
{
    copy.assign(size, 0);
    const bool found = settings.getValue(group, key, copy.data(), static_cast<int>(size));
    if (!found) {
        const Character* end = std::find(defaultText, defaultText + size - 1, 0);
        std::copy(defaultText, end, copy.begin());
    }
    std::copy(copy.begin(), copy.end(), text);
    return found;
}

} // namespace

CParamFile::CParamFile() = default;

CParamFile::~CParamFile()
{
    if (mSettings == nullptr || !mModified)
        return;
    std::printf("\nModified set, deleting-1: \n");
    const QString now = QDateTime::currentDateTime().toString(QStringLiteral("dd.MM.yyyy hh:mm:ss"));
    mSettings->setValue(QString(), QStringLiteral("DATE"), now, true);
}

QString CParamFile::path(bool parameterFolder, const QString& name)
{
    const QString project = QString::fromLocal8Bit(NCmdLine::sCmdLine.ProjectName);
    const bool ofTheUnit = name == Nz7FileNames::PQ2_TYPEPLATE_FILENAME || name == QLatin1String("option.xml");
    if (project.isEmpty() || ofTheUnit) {
        return (parameterFolder ? CDeviceFileSystem::qnPath() + CDeviceFileSystem::qnRelDeviceParamPath()
                                : CDeviceFileSystem::optQNEtcConfPath())
               + name;
    }
    return (parameterFolder ? CDeviceFileSystem::qnDeviceParamPath(project)
                            : CDeviceFileSystem::optQNDeviceConfPath(project))
           + name;
}

bool CParamFile::isUnreadable(bool parameterFolder, const QString& name)
{
    const QString file = path(parameterFolder, name);
    if (!QFileInfo::exists(file))
        return false;
    const std::unique_ptr<ICXmlSettings> settings(ICXmlSettings::openXmlSettings(file, cVersion));
    return settings == nullptr;
}

bool CParamFile::openParamFile(bool parameterFolder, QString name, bool mayBeMissing)
{
    mSettings.reset(ICXmlSettings::createXmlSettings(path(parameterFolder, name), cVersion));
    return mSettings != nullptr || mayBeMissing;
}

// --- Reading ---

template<typename T>
bool CParamFile::getValue(QString group, QString key, volatile T& value, std::common_type_t<T> defaultValue,
                          bool scaled, double scale, bool writeDefault)
{
    return read<T>(mSettings.get(), group, key, value, defaultValue, scaled, scale, writeDefault,
                   [&] { setValue<T>(group, key, defaultValue, scaled, scale); });
}

bool CParamFile::getValue(QString group, QString key, volatile i64& value, i64 defaultValue, const QString& comment,
                          const QString& unit, bool scaled, double scale, bool writeDefault)
{
    return read<i64>(mSettings.get(), group, key, value, defaultValue, scaled, scale, writeDefault,
                     [&] { setValue(group, key, defaultValue, comment, unit, scaled, scale); });
}

bool CParamFile::getValue(QString group, QString key, volatile double& value, double defaultValue,
                          const QString& comment, const QString& unit, bool scaled, double scale, bool writeDefault)
{
    return read<double>(mSettings.get(), group, key, value, defaultValue, scaled, scale, writeDefault,
                        [&] { setValue(group, key, defaultValue, comment, unit, scaled, scale); });
}

bool CParamFile::getValue(QString group, QString key, volatile bool& value, bool defaultValue, bool writeDefault)
{
    return read<bool>(mSettings.get(), group, key, value, defaultValue, false, 1.0, writeDefault,
                      [&] { setValue(group, key, defaultValue); });
}

bool CParamFile::getValue(QString group, QString key, volatile char* text, const char* defaultText, int size,
                          bool writeDefault)
{
    if (mSettings == nullptr || size <= 0)
        return false;
    std::vector<char> copy;
    const bool found = readText(*mSettings, group, key, text, defaultText, static_cast<size_t>(size), copy);
    if (!found && writeDefault)
        setValue(group, key, copy.data(), size);
    return found;
}

bool CParamFile::getValue(QString group, QString key, volatile u16* text, const u16* defaultText, int size,
                          bool writeDefault)
{
    if (mSettings == nullptr || size <= 0)
        return false;
    std::vector<u16> copy;
    const bool found = readText(*mSettings, group, key, text, defaultText, static_cast<size_t>(size), copy);
    if (!found && writeDefault)
        setValue(group, key, copy.data(), size);
    return found;
}

// --- Writing ---

template<typename T>
bool CParamFile::setValue(QString group, QString key, T value, bool scaled, double scale)
{
    if (mSettings == nullptr)
        return false;
    mModified = true;
    if (scaled)
        return store(*mSettings, group, key, static_cast<double>(value) * scale);
    return store(*mSettings, group, key, value);
}

bool CParamFile::setValue(QString group, QString key, i64 value, const QString& comment, const QString& unit,
                          bool scaled, double scale)
{
    if (scaled)
        return setValue(group, key, static_cast<double>(value), comment, unit, true, scale);
    if (mSettings == nullptr)
        return false;
    mModified = true;
    return mSettings->setValue(group, key, value, comment, unit, cSaveLater);
}

bool CParamFile::setValue(QString group, QString key, double value, const QString& comment, const QString& unit,
                          bool scaled, double scale)
{
    if (mSettings == nullptr)
        return false;
    mModified = true;
    return mSettings->setValue(group, key, scaled ? value * scale : value, comment, unit, cSaveLater);
}

bool CParamFile::setValue(QString group, QString key, bool value)
{
    if (mSettings == nullptr)
        return false;
    mModified = true;
    return mSettings->setValue(group, key, value, cSaveLater);
}

bool CParamFile::setValue(QString group, QString key, const char* text, int)
{
    if (mSettings == nullptr)
        return false;
    mModified = true;
    return mSettings->setValue(group, key, text, cSaveLater);
}

bool CParamFile::setValue(QString group, QString key, const u16* text, int)
{
    if (mSettings == nullptr)
        return false;
    mModified = true;
    return mSettings->setValue(group, key, text, cSaveLater);
}

#define Z7_PARAMETER_TYPE(T)                                                                  \
    template bool CParamFile::getValue(QString, QString, volatile T&, T, bool, double, bool); \
    template bool CParamFile::setValue(QString, QString, T, bool, double);
Z7_PARAMETER_TYPE(u8)
Z7_PARAMETER_TYPE(u16)
Z7_PARAMETER_TYPE(u32)
Z7_PARAMETER_TYPE(u64)
Z7_PARAMETER_TYPE(i8)
Z7_PARAMETER_TYPE(i16)
Z7_PARAMETER_TYPE(i32)
Z7_PARAMETER_TYPE(i64)
Z7_PARAMETER_TYPE(double)
#undef Z7_PARAMETER_TYPE
