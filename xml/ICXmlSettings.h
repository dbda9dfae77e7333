// The settings file of every program: typed values under a group and a key.
//
//   <C_SETTINGS_FORMAT Version="1.0">
//      <DATE Type="STRING">26.12.2026 07:16:00</DATE>                 group "", key "DATE"
//      <SERVER>
//         <UDP>
//            <PORT Type="UINT16">0x00003603</PORT>                    group "SERVER/UDP", key "PORT"
//            <CYCLE Type="REAL64" unit="ms" comment="...">0.5</CYCLE>
//
// Groups nest by "/" or a backslash. A value is found only under the type that it was stored with; one without a type
// (written by hand) is found under every type that its text fits.
#pragma once

#include <QByteArray>
#include <QString>

#include "NTypes.h"
#include "z7Export.h"

class Z7_EXPORT ICXmlSettings
{
public:
    // Never null; the caller deletes it. A missing file is created at once. If a file can't be read, the settings start
    // empty, the reason goes to the system log, and the file is renamed before anything is written to its path. If it
    // was mended by then, it stays, and these settings are no longer written to it.
    // Without a file name the settings live in memory only.
    static ICXmlSettings* createXmlSettings(QString fileName, QString version);
    static ICXmlSettings* createXmlSettings(const QByteArray& buffer, const QString& version);

    // For a change to a file that others edit, too. Null when it is missing or can't be read: then it stays as it is, and
    // the reason goes to the system log.
    static ICXmlSettings* openXmlSettings(const QString& fileName, const QString& version);

    // Writes the settings to their file when they have one and were changed.
    virtual ~ICXmlSettings() = default;

    // True when there is such a value; otherwise the variable is untouched.
    virtual bool getValue(QString group, QString key, QString& value) = 0;
    virtual bool getValue(QString group, QString key, u8& value) = 0;
    virtual bool getValue(QString group, QString key, u16& value) = 0;
    virtual bool getValue(QString group, QString key, u32& value) = 0;
    virtual bool getValue(QString group, QString key, u64& value) = 0;
    virtual bool getValue(QString group, QString key, i8& value) = 0;
    virtual bool getValue(QString group, QString key, i16& value) = 0;
    virtual bool getValue(QString group, QString key, i32& value) = 0;
    virtual bool getValue(QString group, QString key, i64& value) = 0;
    virtual bool getValue(QString group, QString key, double& value) = 0;
    virtual bool getValue(QString group, QString key, bool& value) = 0;
    // Texts, cut to the buffer and always terminated: `size` bytes in the local encoding, `count` UTF-16 units.
    virtual bool getValue(QString group, QString key, char* buffer, int size) = 0;
    virtual bool getValue(QString group, QString key, unsigned short* buffer, int count) = 0;

    // True when the value is stored and, with `saveNow`, the file is written. With `saveNow`, a file that can't be
    // written to refuses the change. Group and key must be names that XML allows.
    virtual bool setValue(QString group, QString key, QString value, bool saveNow) = 0;
    virtual bool setValue(QString group, QString key, const char* value, bool saveNow) = 0;
    virtual bool setValue(QString group, QString key, const unsigned short* value, bool saveNow) = 0;
    virtual bool setValue(QString group, QString key, u8 value, bool saveNow, bool hex) = 0;
    virtual bool setValue(QString group, QString key, u16 value, bool saveNow, bool hex) = 0;
    virtual bool setValue(QString group, QString key, u32 value, bool saveNow, bool hex) = 0;
    virtual bool setValue(QString group, QString key, u64 value, bool saveNow, bool hex) = 0;
    virtual bool setValue(QString group, QString key, i8 value, bool saveNow) = 0;
    virtual bool setValue(QString group, QString key, i16 value, bool saveNow) = 0;
    virtual bool setValue(QString group, QString key, i32 value, bool saveNow) = 0;
    virtual bool setValue(QString group, QString key, i64 value, bool saveNow) = 0;
    virtual bool setValue(QString group, QString key, double value, bool saveNow) = 0; // 15 significant digits
    virtual bool setValue(QString group, QString key, bool value, bool saveNow) = 0;
    virtual bool setValue(QString group, QString key, i64 value, const QString& comment, const QString& unit,
                          bool saveNow) = 0;
    virtual bool setValue(QString group, QString key, double value, const QString& comment, const QString& unit,
                          bool saveNow) = 0;

    // After a successful save the settings belong to that file. When the save fails, their file stays the old one.
    virtual bool saveFileAs(QString fileName) = 0;
    // The bytes that would be written to a file. The settings count as saved then.
    virtual bool saveFileToBuffer(QByteArray& buffer) = 0;
};
