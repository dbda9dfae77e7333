// A settings file (see xml/ICXmlSettings.h) as a whole tree, for programs that show and edit files they don't know.
#pragma once

#include "ICSettingsTreeNode.h"

class ICLogfile;

class Z7_EXPORT ICSettingsFile
{
public:
    enum ESettingsError : i32 {
        eSettingsOk,
        eSettingsOpenError,
        eSettingsVersionError,
        eSettingsTypeAttrError, // a value without a known type
        eSettingsMissingValue,  // only texts may be empty
        eSettingsSaveError
    };

    static ICSettingsFile* create(ICLogfile* log); // the caller deletes it; the log may be null
    virtual ~ICSettingsFile();

    virtual QString errorMsg() const = 0;
    virtual void clear() = 0;

    // Takes any file of the same major version; an empty version takes all. A file that doesn't open leaves the old
    // tree, one with a faulty value leaves what stands before that. Either is renamed before its path is saved to.
    virtual ESettingsError load(const QString& path, const QString& version) = 0;
    virtual ESettingsError loadFromBuffer(const QByteArray& buffer, const QString& version) = 0;

    // The version is written as it is given; ICXmlSettings wants the very same text. Empty groups are left out. Fails
    // without a tree, and for an empty value that is no text.
    virtual ESettingsError save(const QString& path, const QString& version) = 0;
    virtual ESettingsError saveToBuffer(QByteArray& buffer, const QString& version) = 0;

    virtual ICSettingsTreeNode* root() = 0; // null without a tree
};
