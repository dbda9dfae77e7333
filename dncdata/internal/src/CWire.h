// Three ways through the fields of a message: write them, count their bytes, or read them. Every message lists its
// fields once in terms of these operations, each with the label that names the field when reading fails:
//
//   number           u8, u16 or u32; status codes and other enumerations travel as one byte
//   count8, count16  how many bytes of `data` follow further on, refused above the limit (with a text of its own)
//   words8           the same in words of 16 bits
//   countInHeader    the same when the header has already said it; `others` bytes of it belong to other fields
//   bytes            the data whose count came before
//   fixed            data of a length that never changes
//   name             u16 length, characters, terminating zero; the length counts the zero
#pragma once

#include "NTypes.h"

#include <QByteArray>
#include <QDataStream>
#include <QString>

#include <type_traits>

template<class T>
using WireNumber = std::conditional_t<std::is_enum_v<T>, u8, T>;

class CWireWriter
{
public:
    static constexpr bool mcReads = false;

    explicit CWireWriter(QDataStream& stream) : mStream(stream) { }

    template<class T>
    void number(T value, const char*)
    {
        mStream << static_cast<WireNumber<T>>(value);
    }
    void count8(const QByteArray& data, const char*, int) { mStream << static_cast<u8>(data.size()); }
    void count16(const QByteArray& data, const char*, int, const char* = nullptr)
    {
        mStream << static_cast<u16>(data.size());
    }
    void words8(const QByteArray& data, const char*, int) { mStream << static_cast<u8>(data.size() / 2); }
    void countInHeader(int, const char*, int, int) { }
    void bytes(const QByteArray& data, const char*) { mStream.writeRawData(data.constData(), data.size()); }
    void fixed(const QByteArray& data, int, const char* label) { bytes(data, label); }
    void name(const QByteArray& name, const char*, const char*)
    {
        mStream << static_cast<u16>(name.size() + 1);
        mStream.writeRawData(name.constData(), name.size() + 1); // a QByteArray ends with a zero
    }

private:
    QDataStream& mStream;
};

class CWireSizer
{
public:
    static constexpr bool mcReads = false;

    template<class T>
    void number(T, const char*)
    {
        mSize += static_cast<int>(sizeof(WireNumber<T>));
    }
    void count8(const QByteArray&, const char*, int) { mSize += 1; }
    void count16(const QByteArray&, const char*, int, const char* = nullptr) { mSize += 2; }
    void words8(const QByteArray&, const char*, int) { mSize += 1; }
    void countInHeader(int, const char*, int, int) { }
    void bytes(const QByteArray& data, const char*) { mSize += data.size(); }
    void fixed(const QByteArray&, int len, const char*) { mSize += len; }
    void name(const QByteArray& name, const char*, const char*) { mSize += 2 + name.size() + 1; }

    int size() const { return mSize; }

private:
    int mSize = 0;
};

// Stops at the first fault, with one text that tells it; all later reads do nothing.
class CWireReader
{
public:
    static constexpr bool mcReads = true;

    static const char* const mcDataTooLong;
    static const char* const mcWriteDataTooLong;
    static const char* const mcTooManyWords;

    CWireReader(QDataStream& stream, QString& errText) : mStream(stream), mErrText(errText) { }

    bool ok() const { return mOk; }

    template<class T>
    void number(T& value, const char* label, int index = 0) // the index replaces a %1 in the label
    {
        if (!mOk)
            return;
        WireNumber<T> raw = 0;
        mStream >> raw;
        if (mStream.status() == QDataStream::Ok)
            value = static_cast<T>(raw);
        else
            streamFault(label, index);
    }
    void count8(const QByteArray&, const char* label, int limit) { count<u8>(label, limit, 1, mcDataTooLong); }
    void count16(const QByteArray&, const char* label, int limit, const char* faultText = mcDataTooLong)
    {
        count<u16>(label, limit, 1, faultText);
    }
    void words8(const QByteArray&, const char* label, int limit) { count<u8>(label, limit, 2, mcTooManyWords); }
    void countInHeader(int len, const char* label, int limit, int others);
    void bytes(QByteArray& data, const char* label) { fixed(data, mCount, label); }
    void fixed(QByteArray& data, int len, const char* label);
    void name(QByteArray& name, const char* lenLabel, const char* nameLabel);

private:
    template<class T>
    void count(const char* label, int limit, int unit, const char* faultText)
    {
        T len = 0;
        number(len, label);
        if (mOk && withinLimit(len, label, limit, faultText))
            mCount = len * unit;
    }
    bool withinLimit(int len, const char* label, int limit, const char* faultText);
    void streamFault(const char* label, int index);

    QDataStream& mStream;
    QString& mErrText;
    bool mOk = true;
    int mCount = 0; // bytes of data announced
};
