// The device settings file "settings.7conf": the controller takes its own name from it.
//
//   <Zor7DeviceSettings version="1.0">
//      <Head>...</Head>
//      <Device>
//         <Name>Press 3</Name>
//         <SubDevice> <DriveNo>0</DriveNo> <Name>Feeder</Name> </SubDevice>
#pragma once

#include "CDeviceSettings.h"
#include "z7Export.h"

#include <QByteArray>
#include <QString>

#include <memory>

class CDeviceSettingsFileBase;
class ICLogfile;

class Z7_EXPORT CDeviceSettingsFile
{
public:
    explicit CDeviceSettingsFile(ICLogfile* logfile); // not owned, may be null
    virtual ~CDeviceSettingsFile();

    QString defaultFileName() const;

    // What the last successful reading found, and what the next writing writes.
    CDeviceSettings deviceSettings() const;
    void setDeviceSettings(const CDeviceSettings& settings);

    // 0 is success, 1 any failure. The only version is "1.0". A reading that fails leaves the settings as they were;
    // the file that couldn't be read is renamed before this object saves to its path.
    int open(const QString& fileName, const QString& version);
    int save(const QString& fileName, const QString& version);

    // From a buffer also 2 for no XML, 3 for another kind of file, 4 for another version in it.
    int openFromBuffer(const QByteArray& buffer, const QString& version);
    int saveToBuffer(QByteArray& buffer, const QString& version);

private:
    std::unique_ptr<CDeviceSettingsFileBase> mFile;
    CDeviceSettings mSettings;
};
