// The library's texts, and the exports that hand them to the host.
#include "Messages.h"

#include "CPQ2_Data.h"

#include <cstdarg>
#include <cstdio>
#include <cstring>

uint16_t PQ2_MessageUtf16[1024];

namespace {

// A host can't ask how large its buffer must be, and some functions append without ever clearing.
constexpr int cLastMessageLength = 1023;
constexpr int cErrorMessageLength = 255;

constexpr struct {
    int bit;
    const char* text;
} cCardErrors[] = {
    { 0, "(00) no RTC5 found\n" },
    { 1, "(01) access denied\n" },
    { 2, "(02) send error\n" },
    { 3, "(03) timeout\n" },
    { 4, "(04) wrong parameter\n" },
    { 5, "(05) RTC5 busy\n" },
    { 6, "(06) list command rejected\n" },
    { 7, "(07) ignored\n" },
    { 8, "(08) RTC5 version mismatch\n" },
    { 9, "(09) verify error\n" },
    { 10, "(10) DSP version fault\n" },
    { 11, "(11) out of memory\n" },
    { 12, "(12) eeprom read fault\n" },
    { 16, "(16) config error\n" },
};

QString errorMessage(u32 number)
{
    return pq2Data().catalogue.getMessage(number).left(cErrorMessageLength);
}

int copyUtf16(const QString& text, uint16_t* buffer)
{
    if (buffer)
        std::memcpy(buffer, text.utf16(), (size_t(text.size()) + 1) * sizeof *buffer);
    return text.size();
}

} // namespace

void print(const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    std::vprintf(format, arguments);
    va_end(arguments);
    std::fflush(stdout);
}

void showMessage(int level, const QString& text)
{
    pq2Data().messageLog.change([&](const MessageLog& log) {
        if (log)
            log(level, text);
    });
}

void setMessageLog(MessageLog log)
{
    pq2Data().messageLog.set(std::move(log));
}

QString lastMessage()
{
    return pq2Data().lastMessage.get();
}

void clearLastMessage()
{
    pq2Data().lastMessage.set({});
}

void appendLastMessage(const QString& text)
{
    pq2Data().lastMessage.change([&](QString& message) { message = (message + text).right(cLastMessageLength); });
}

int refuse(int number, const QString& detail)
{
    appendLastMessage(pq2Data().catalogue.getMessage(u32(number)) + detail);
    print("\n%s", qPrintable(lastMessage()));
    return number;
}

int PQ2_getErrorMessageU8(uint32_t number, char* buffer)
{
    QString text = errorMessage(number);
    while (text.toLocal8Bit().size() > cErrorMessageLength) // a character may take several bytes
        text.chop(1);
    qstrcpy(buffer, qPrintable(text));
    return text.size();
}

int PQ2_getErrorMessageU16(uint32_t number, uint16_t* buffer)
{
    return copyUtf16(errorMessage(number), buffer);
}

int PQ2_getLastMessageU16(uint16_t* buffer)
{
    return copyUtf16(lastMessage(), buffer);
}

const char* PQ2_getLastMessageU8()
{
    thread_local char buffer[cLastMessageLength + 1];
    return qstrncpy(buffer, qPrintable(lastMessage()), sizeof buffer);
}

int PQ2_getRTC5_ErrorFlagMessageU8(uint32_t flags, char* buffer)
{
    QByteArray texts;
    for (const auto& error : cCardErrors) {
        if (flags >> error.bit & 1)
            texts += error.text;
    }
    if (!texts.isEmpty())
        qstrcpy(buffer, texts.constData());
    return PQ2_OK;
}

void PQ2_log8(int level, const char* text)
{
    if (pq2Data().guiActive)
        showMessage(level, QString::fromLatin1(text));
    else if (text)
        print("%s", text);
}

void PQ2_log16(int level, const uint16_t* text)
{
    if (pq2Data().guiActive)
        showMessage(level, QString::fromUtf16(text));
    else
        print("%s", qPrintable(QString::fromUtf16(text)));
}
