// Reads parameters one after the other, each with its default, and remembers whether all of them were in the file:
//
//     CParamReader reader(pcParamFile, "MACHINE_CONFIG");
//     psMachineConfig->Version = reader.read<u32>("Version", 1);
//     return reader.result();
//
// By value, because a field of a packed record has no address that a function could write to.
#pragma once

#include "CParamFile.h"
#include "driveunits.h"
#include "errorcodes.h"

class CParamReader
{
public:
    // What the file says beside a default that it gets. Only for i64 and double.
    struct Texts {
        const char* comment;
        const char* unit = "";
    };

    CParamReader(CParamFile* file, const QString& group) : mFile(file), mGroup(group) { }

    void setGroup(const QString& group) { mGroup = group; }

    // For keys that older files lack: they are added too, but the result doesn't tell of it.
    CParamReader optional() const { return *this; }

    template<typename T>
    T read(const char* key, std::common_type_t<T> defaultValue)
    {
        return number<T>(key, defaultValue, false, 1.0);
    }
    // The file holds value × scale.
    template<typename T>
    T readScaled(const char* key, std::common_type_t<T> defaultValue, double scale)
    {
        return number<T>(key, defaultValue, true, scale);
    }
    template<typename T>
    T read(const char* key, std::common_type_t<T> defaultValue, Texts texts)
    {
        return number<T>(key, defaultValue, QString::fromUtf8(texts.comment), QString::fromUtf8(texts.unit), false,
                         1.0);
    }
    template<typename T>
    T readScaled(const char* key, std::common_type_t<T> defaultValue, double scale, Texts texts)
    {
        return number<T>(key, defaultValue, QString::fromUtf8(texts.comment), QString::fromUtf8(texts.unit), true,
                         scale);
    }
    // For every length. Merely scaled, 200 mm come back as a hair less, which as a limit would refuse a move to 200 mm.
    i64 readLength(const char* key, i64 defaultValue, double scale)
    {
        return nearestPosition(static_cast<double>(readScaled<i64>(key, defaultValue, scale)));
    }
    i64 readLength(const char* key, i64 defaultValue, double scale, Texts texts)
    {
        return nearestPosition(static_cast<double>(readScaled<i64>(key, defaultValue, scale, texts)));
    }
    template<size_t size>
    void readText(const char* key, char (&text)[size], const char* defaultText)
    {
        get(key, text, defaultText, static_cast<int>(size));
    }
    template<size_t size>
    void readText(const char* key, u16 (&text)[size], const char16_t* defaultText)
    {
        get(key, text, reinterpret_cast<const u16*>(defaultText), static_cast<int>(size));
    }

    void reject() { mComplete = false; } // a value was there, but is of no use
    u32 result() const { return mComplete ? 0 : u32 { eERR_WrongParameterValue }; }

private:
    template<typename... Arguments>
    void get(const char* key, Arguments&&... arguments)
    {
        if (mFile == nullptr || !mFile->getValue(mGroup, QString::fromUtf8(key), arguments..., true))
            mComplete = false;
    }
    template<typename T, typename... Form>
    T number(const char* key, T defaultValue, const Form&... form)
    {
        T value {}; // stays 0 without a file
        get(key, value, defaultValue, form...);
        return value;
    }

    CParamFile* mFile;
    QString mGroup;
    bool mComplete = true;
};
