// Version 1.0 of the device settings file.
#pragma once

#include "CDeviceSettings.h"
#include "CXmlAbstractZor7File.h"

class CDeviceSettingsFileV10 : public CXmlAbstractZor7File
{
public:
    static const QString VERSIONSTRING;

    using CXmlAbstractZor7File::CXmlAbstractZor7File;

    bool openFile(const QString& fileName);
    int openBuffer(const QByteArray& buffer);

    CDeviceSettings deviceSettings() const;
    void setDeviceSettings(const CDeviceSettings& settings); // begins a new document

    bool handleVersionError(const QString& requiredVersion, const QString& fileVersion) override;
};
