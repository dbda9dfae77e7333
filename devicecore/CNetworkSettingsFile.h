// The file "network.conf" of a device: lines of KEY=VALUE that its start scripts read as well.
#pragma once

#include "CNetworkSettings.h"
#include "z7Export.h"

#include <QByteArray>
#include <QString>

class QTextStream;

class Z7_EXPORT CNetworkSettingsFile
{
public:
    CNetworkSettingsFile();
    explicit CNetworkSettingsFile(const QString& fileName); // reads it
    virtual ~CNetworkSettingsFile();

    QString defaultFileName() const;
    CNetworkSettings networkSettings() const;
    void setNetworkSettings(const CNetworkSettings& settings);

    // 0 is success. 1: the file is missing or can't be read, and the settings are as before; or it can't be written,
    // and the old file is still there.
    int open(const QString& fileName);
    int save(const QString& fileName);
    int save(); // to the file last opened or saved, whether that succeeded or not
    int saveToBuffer(QByteArray& buffer);
    void write(QTextStream& stream) const;

private:
    CNetworkSettings mSettings;
    QString mFileName;
};
