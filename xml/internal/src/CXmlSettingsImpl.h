// The settings file: finds and stores the entries of a document of groups and typed values.
#pragma once

#include <memory>

#include "CElementIndex.h"
#include "CXmlAbstractZor7File.h"
#include "ICLogfile.h"
#include "ICXmlSettings.h"

class CXmlSettingsImpl final : public ICXmlSettings
{
public:
    CXmlSettingsImpl(); // without a document, until load() has brought one
    CXmlSettingsImpl(const QString& fileName, const QString& version);
    CXmlSettingsImpl(const QByteArray& buffer, const QString& version);
    ~CXmlSettingsImpl() override;

    bool load(const QString& fileName, const QString& version);

    bool getValue(QString group, QString key, QString& value) override;
    bool getValue(QString group, QString key, u8& value) override;
    bool getValue(QString group, QString key, u16& value) override;
    bool getValue(QString group, QString key, u32& value) override;
    bool getValue(QString group, QString key, u64& value) override;
    bool getValue(QString group, QString key, i8& value) override;
    bool getValue(QString group, QString key, i16& value) override;
    bool getValue(QString group, QString key, i32& value) override;
    bool getValue(QString group, QString key, i64& value) override;
    bool getValue(QString group, QString key, double& value) override;
    bool getValue(QString group, QString key, bool& value) override;
    bool getValue(QString group, QString key, char* buffer, int size) override;
    bool getValue(QString group, QString key, unsigned short* buffer, int count) override;

    bool setValue(QString group, QString key, QString value, bool saveNow) override;
    bool setValue(QString group, QString key, const char* value, bool saveNow) override;
    bool setValue(QString group, QString key, const unsigned short* value, bool saveNow) override;
    bool setValue(QString group, QString key, u8 value, bool saveNow, bool hex) override;
    bool setValue(QString group, QString key, u16 value, bool saveNow, bool hex) override;
    bool setValue(QString group, QString key, u32 value, bool saveNow, bool hex) override;
    bool setValue(QString group, QString key, u64 value, bool saveNow, bool hex) override;
    bool setValue(QString group, QString key, i8 value, bool saveNow) override;
    bool setValue(QString group, QString key, i16 value, bool saveNow) override;
    bool setValue(QString group, QString key, i32 value, bool saveNow) override;
    bool setValue(QString group, QString key, i64 value, bool saveNow) override;
    bool setValue(QString group, QString key, double value, bool saveNow) override;
    bool setValue(QString group, QString key, bool value, bool saveNow) override;
    bool setValue(QString group, QString key, i64 value, const QString& comment, const QString& unit,
                  bool saveNow) override;
    bool setValue(QString group, QString key, double value, const QString& comment, const QString& unit,
                  bool saveNow) override;

    bool saveFileAs(QString fileName) override;
    bool saveFileToBuffer(QByteArray& buffer) override;

private:
    class CDocument : public CXmlAbstractZor7File
    {
    public:
        using CXmlAbstractZor7File::CXmlAbstractZor7File;
        bool handleVersionError(const QString&, const QString&) override { return false; }
    };

    struct SEntry {
        QString type;
        QString text;
        QString comment; // an empty comment or unit leaves the one in the file
        QString unit;
    };

    void startEmpty(const QString& version);
    CElementIndex* findGroup(const QString& path, bool create); // null: it is missing, or can't be created
    bool findText(const QString& group, const QString& key, const QString& type, QString& text);
    bool refuse(const QString& group, const QString& key, const QString& text) const;
    bool store(const QString& group, const QString& key, const SEntry& entry, bool saveNow);
    bool refusesChanges() const; // the file exists but can't be written to
    bool save();

    std::unique_ptr<ICLogfile> mBoard; // passes messages on to the message board of the program
    CDocument mFile;
    CElementIndex mRoot;                    // of mFile, from the first search on
    QHash<QString, CElementIndex*> mGroups; // those found so far, by their paths
    QString mFileName;                      // empty: in memory only
    bool mChanged = false;
};
