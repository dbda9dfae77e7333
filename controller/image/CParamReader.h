// Reads parameters one after the other, each with its default, and remembers whether all of them were in the file:
//
//     CParamReader reader(pcParamFile, "MACHINE_CONFIG");
//     psMachineConfig->Version = reader.read<u32>("Version", 1);
//     return reader.result();
//
// By value, because a field of a packed record has no address that a function could write to.
#pragma once

#include "CParamFile.h"
#include "errorcodes.h"

class CParamReader
{
public:
    CParamReader(CParamFile* file, const QString& group) : mFile(file), mGroup(group) { }

    void setGroup(const QString& group) { mGroup = group; }

    template<typename T>
    T read(const char* key, std::common_type_t<T> defaultValue)
    {
        return read<T>(key, defaultValue, false, 1.0);
    }
    // The file holds value × scale.
    template<typename T>
    T readScaled(const char* key, std::common_type_t<T> defaultValue, double scale)
    {
        return read<T>(key, defaultValue, true, scale);
    }
    template<size_t size>
    void readText(const char* key, u16 (&text)[size], const char16_t* defaultText)
    {
        const auto* standard = reinterpret_cast<const u16*>(defaultText);
        const bool found =
            mFile != nullptr && mFile->getValue(mGroup, QString::fromUtf8(key), text, standard, size, true);
        mComplete = mComplete && found;
    }

    u32 result() const { return mComplete ? 0 : u32 { eERR_WrongParameterValue }; }

private:
    template<typename T>
    T read(const char* key, T defaultValue, bool scaled, double scale)
    {
        T value {}; // stays 0 without a file
        const bool found = mFile != nullptr
                           && mFile->getValue(mGroup, QString::fromUtf8(key), value, defaultValue, scaled, scale, true);
        mComplete = mComplete && found;
        return value;
    }

    CParamFile* mFile;
    QString mGroup;
    bool mComplete = true;
};
