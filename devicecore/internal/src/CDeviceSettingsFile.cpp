#include "CDeviceSettingsFile.h"

#include "CDeviceSettingsFileV10.h"
#include "NZor7XmlTags.h"
#include "Nz7FileNames.h"
#include "Nz7eDeviceCore.h"

using namespace Nz7eDeviceCore;

namespace {

bool isSupported(const QString& version)
{
    return version == CDeviceSettingsFileV10::VERSIONSTRING;
}

void makeDocument(CDeviceSettingsFileBase& file, const QString& version, const CDeviceSettings& settings)
{
    file.createNewDocument(NZor7XmlTags::TAG_ROOT_DEVICESETTINGS, version);
    file.setMetaData(CXMLMetaData(QDate::currentDate(), QStringLiteral("Application"),
                                  QStringLiteral("This file contains global device settings")));
    file.setDeviceSettings(settings);
}

} // namespace

CDeviceSettingsFile::CDeviceSettingsFile(ICLogfile* logfile) : mFile(std::make_unique<CDeviceSettingsFileV10>(logfile))
{
}

CDeviceSettingsFile::~CDeviceSettingsFile() = default;

QString CDeviceSettingsFile::defaultFileName() const
{
    return Nz7FileNames::DEVICE_SETTINGS_FILENAME;
}

CDeviceSettings CDeviceSettingsFile::deviceSettings() const
{
    return mSettings;
}

void CDeviceSettingsFile::setDeviceSettings(const CDeviceSettings& settings)
{
    mSettings = settings;
}

int CDeviceSettingsFile::open(const QString& fileName, const QString& version)
{
    if (!isSupported(version) || mFile->open(fileName, version) != eFileOk)
        return eFileFailed;
    mSettings = mFile->deviceSettings();
    return eFileOk;
}

int CDeviceSettingsFile::openFromBuffer(const QByteArray& buffer, const QString& version)
{
    if (!isSupported(version))
        return eFileFailed;
    const int result = mFile->openFromBuffer(buffer, version);
    if (result == eFileOk)
        mSettings = mFile->deviceSettings();
    return result;
}

int CDeviceSettingsFile::save(const QString& fileName, const QString& version)
{
    if (!isSupported(version))
        return eFileFailed;
    makeDocument(*mFile, version, mSettings);
    return mFile->save(fileName, version);
}

int CDeviceSettingsFile::saveToBuffer(QByteArray& buffer, const QString& version)
{
    if (!isSupported(version))
        return eFileFailed;
    makeDocument(*mFile, version, mSettings);
    return mFile->saveToBuffer(buffer, version);
}
