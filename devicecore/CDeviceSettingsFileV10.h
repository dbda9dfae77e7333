// Version 1.0 of the device settings file. It requires that version of a file, whichever the caller names.
#pragma once

#include "CDeviceSettingsFileBase.h"

class Z7_EXPORT CDeviceSettingsFileV10 : public CDeviceSettingsFileBase
{
public:
    static const QString VERSIONSTRING;

    using CDeviceSettingsFileBase::CDeviceSettingsFileBase;

    void setDeviceSettings(const CDeviceSettings& settings) override; // the drives come behind those that are there
    CDeviceSettings deviceSettings() const override;

    int openFile(const QString& fileName, const QString& version) override;
    int saveFile(const QString& fileName, const QString& version) override;
    int openBuffer(const QByteArray& buffer, const QString& version) override;
    int saveBuffer(QByteArray& buffer, const QString& version) override;
};
