// The name of a file that belongs to an option module, a board in one of the device's slots:
//
//     OM1_AI_H2_V1_3_beta.bin
//     slot 1, analog interface, hardware 2, software 1.3, a free text that may be missing, and the suffix
//
// The parts are kept as they stand in the name, the text without its "_" and the suffix without its dot.
#pragma once

#include "z7Export.h"

#include <QRegularExpression>
#include <QString>

class QDataStream;

class Z7_EXPORT COptionModuleFileName
{
public:
    struct SOMFileName {
        QString slot;
        QString interface;
        QString hardwareVersion;
        QString softwareVersion;
        QString text;
        QString suffix;
    };

    COptionModuleFileName() = default;
    COptionModuleFileName(const QString& path) { setFileName(path); }
    COptionModuleFileName(const COptionModuleFileName&) = default;
    COptionModuleFileName& operator=(const COptionModuleFileName&) = default;
    COptionModuleFileName& operator=(const QString& path);
    virtual ~COptionModuleFileName();

    bool operator==(const COptionModuleFileName& other) const;
    bool operator!=(const COptionModuleFileName& other) const { return !(*this == other); }
    operator QString() const { return fileName(); }

    static QRegularExpression fullRegExp(); // of the whole name, in any case
    static bool isValid(const QString& path);
    static QString standardSuffix(); // "bin", for a name without one

    bool isValid() const { return isValid(fileName()); }
    bool isEmpty() const;
    bool isNull() const { return isEmpty(); }
    void clear() { mName = {}; }

    // Any other name leaves this one empty, and that is no error: ask isValid(). False only when the name as a whole is
    // right but one of its parts isn't ("om1_..."); the parts in front of it are stored then.
    bool setFileName(const QString& path);
    QString fileName() const;

    // The setters that return a bool refuse what doesn't belong in the name, and keep the old part.
    bool setSlot(const QString& slot);
    QString slot() const { return mName.slot; }
    bool setInterface(const QString& interface);
    QString interface() const { return mName.interface; }
    bool setHardwareVersion(const QString& version);
    QString hardwareVersion() const { return mName.hardwareVersion; }
    bool setSoftwareVersion(const QString& version);
    QString softwareVersion() const { return mName.softwareVersion; }
    void setText(const QString& text) { mName.text = text; }
    QString text() const { return mName.text; }
    void setSuffix(const QString& suffix); // takes what is behind the last dot
    QString suffix() const { return mName.suffix; }

    // -1 when there is none, or when its letter isn't a capital.
    int hardwareVersionAsInt() const;
    int softwareMajorVersionAsInt() const;
    int softwareMinorVersionAsInt() const;

    // Texts for the user. The static forms without "For" give an empty text for what can't stand in a name.
    QString slotDescription() const { return descriptionForSlot(slot()); }
    static QString slotDescription(const QString& slot);
    static QString descriptionForSlot(const QString& slot);
    QString interfaceDescription() const { return descriptionForInterface(interface()); }
    static QString interfaceDescription(const QString& interface);
    static QString descriptionForInterface(const QString& interface);

    friend Z7_EXPORT QDataStream& operator<<(QDataStream& stream, const COptionModuleFileName& name);
    friend Z7_EXPORT QDataStream& operator>>(QDataStream& stream, COptionModuleFileName& name);

private:
    SOMFileName mName;
};

Z7_EXPORT QDataStream& operator<<(QDataStream& stream, const COptionModuleFileName& name);
Z7_EXPORT QDataStream& operator>>(QDataStream& stream, COptionModuleFileName& name);
