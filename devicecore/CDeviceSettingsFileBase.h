// What all versions of the device settings file have in common. Most programs want CDeviceSettingsFile.
#pragma once

#include "CDeviceSettings.h"
#include "CXmlAbstractZor7File.h"

class Z7_EXPORT CDeviceSettingsFileBase : public CXmlAbstractZor7File
{
public:
    explicit CDeviceSettingsFileBase(ICLogfile* logfile) : CXmlAbstractZor7File(logfile) { }

    bool handleVersionError(const QString& requiredVersion, const QString& fileVersion) override; // refuses the file

    // With the results of CDeviceSettingsFile. Pass the version to save() as a constant.
    virtual int open(const QString& fileName, const QString& version);
    virtual int save(const QString& fileName, const QString& version) { return saveFile(fileName, version); }
    int openFromBuffer(const QByteArray& buffer, const QString& version);
    int saveToBuffer(QByteArray& buffer, const QString& version) { return saveBuffer(buffer, version); }

    // 0 unless the last opening refused the file's version: then 4, or 1 when that version is no number.
    int openResult() const { return mOpenResult; }

    // Into the document, which was opened or created before, and out of it.
    virtual void setDeviceSettings(const CDeviceSettings&) { }
    virtual CDeviceSettings deviceSettings() const { return {}; }

    virtual int openFile(const QString& fileName, const QString& version) = 0;
    virtual int saveFile(const QString& fileName, const QString& version) = 0;
    virtual int openBuffer(const QByteArray& buffer, const QString& version) = 0;
    virtual int saveBuffer(QByteArray& buffer, const QString& version) = 0;

private:
    // Not for callers: the inherited save() would take a version that isn't const for its error text.
    using CXmlAbstractZor7File::open;
    using CXmlAbstractZor7File::save;

    int mOpenResult = 0;
};
