// Typed reading of the controller's XML parameter files. A missing parameter gets its default and is added to the file.
#pragma once

#include "NTypes.h"

#include <QString>

#include <memory>
#include <type_traits>

class ICXmlSettings;

class CParamFile
{
public:
    CParamFile();
    virtual ~CParamFile(); // writes the file when values were set, with a new "DATE"
    CParamFile(const CParamFile&) = delete;
    CParamFile& operator=(const CParamFile&) = delete;

    // Where a parameter file of the present project is: in the parameter folder, or in that of the configurations. The
    // files of the unit itself ("eeprom.xml", "option.xml") are the same for all projects.
    static QString path(bool parameterFolder, const QString& name);

    // True for a file that is there but can't be read. It stays as it is, and the console tells why.
    static bool isUnreadable(bool parameterFolder, const QString& name);

    // A missing file is created, one that can't be read is renamed before anything is written. The folder must exist.
    bool openParamFile(bool parameterFolder, QString name, bool mayBeMissing);

    // Reading. True when the value came from the file; otherwise it is the default, which `writeDefault` adds to the
    // file. Without an open file the variable is untouched. A scaled value stands in the file as value × scale.
    // T is one of u8 u16 u32 u64 i8 i16 i32 i64 double. Fields of packed records are read into a local first.
    template<typename T>
    bool getValue(QString group, QString key, volatile T& value, std::common_type_t<T> defaultValue, bool scaled,
                  double scale, bool writeDefault);
    bool getValue(QString group, QString key, volatile i64& value, i64 defaultValue, const QString& comment,
                  const QString& unit, bool scaled, double scale, bool writeDefault);
    bool getValue(QString group, QString key, volatile double& value, double defaultValue, const QString& comment,
                  const QString& unit, bool scaled, double scale, bool writeDefault);
    bool getValue(QString group, QString key, volatile bool& value, bool defaultValue, bool writeDefault);
    // Texts are cut to `size` characters, the terminating 0 included. A text may be its own default.
    bool getValue(QString group, QString key, volatile char* text, const char* defaultText, int size,
                  bool writeDefault);
    bool getValue(QString group, QString key, volatile u16* text, const u16* defaultText, int size, bool writeDefault);

    // Writing. True when the value is stored; it reaches the disk when the object is deleted.
    template<typename T>
    bool setValue(QString group, QString key, T value, bool scaled, double scale);
    bool setValue(QString group, QString key, i64 value, const QString& comment, const QString& unit, bool scaled,
                  double scale);
    bool setValue(QString group, QString key, double value, const QString& comment, const QString& unit, bool scaled,
                  double scale);
    bool setValue(QString group, QString key, bool value);
    bool setValue(QString group, QString key, const char* text, int size);
    bool setValue(QString group, QString key, const u16* text, int size);

private:
    bool mModified = false;
    std::unique_ptr<ICXmlSettings> mSettings; // null until a file is open
};
