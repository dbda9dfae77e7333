#include "CDeviceSettingsFile.h"

#include "CDeviceSettingsFileV10.h"
#include "Nz7FileNames.h"
#include "Nz7eDeviceCore.h"

using namespace Nz7eDeviceCore;

namespace {

bool isSupported(const QString& version)
{
    return version == CDeviceSettingsFileV10::VERSIONSTRING;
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
    if (!isSupported(version) || !mFile->openFile(fileName))
        return eFileFailed;
    mSettings = mFile->deviceSettings();
    return eFileOk;
}

int CDeviceSettingsFile::openFromBuffer(const QByteArray& buffer, const QString& version)
{
    if (!isSupported(version))
        return eFileFailed;
    const int result = mFile->openBuffer(buffer);
    if (result == eFileOk)
        mSettings = mFile->deviceSettings();
    return result;
}

int CDeviceSettingsFile::save(const QString& fileName, const QString& version)
{
    if (!isSupported(version))
        return eFileFailed;
    mFile->setDeviceSettings(mSettings);
    QString error;
    return mFile->save(fileName, error) ? eFileOk : eFileFailed;
}

int CDeviceSettingsFile::saveToBuffer(QByteArray& buffer, const QString& version)
{
    if (!isSupported(version))
        return eFileFailed;
    mFile->setDeviceSettings(mSettings);
    QString error;
    return mFile->save(buffer, error) ? eFileOk : eFileFailed;
}
