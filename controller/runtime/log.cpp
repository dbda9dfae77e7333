// Messages from real-time tasks. They go through byte queues in memory to two ordinary threads:
//
//   trace(), writeRT() -> console channel -> thread "LOG"  -> standard output
//   log()              -> file channel    -> thread "LOGF" -> log file
#include "log.h"

#include "CPath.h"
#include "ForeignLink.h"
#include "bytequeue.h"
#include "commandline.h"
#include "errorcodes.h"
#include "realtime.h"
#include "startstop.h"

#include <QDateTime>

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <mutex>

namespace Log {

namespace {

constexpr int cReadSize = 1024;

int LogFifoId = 0;
int LogFileFifoId = 1;
std::FILE* LogFile = nullptr;
std::mutex logFileMutex; // between the thread that writes and the main thread that closes
i64 startTime = -1;      // of the first line with a time, ns

void LogThread(void*)
{
    char text[cReadSize + 1];
    for (;;) {
        if (RealTime::RT_ReadRTF(LogFifoId, text, cReadSize) == 0)
            continue;
        std::fputs(text, stdout);
        std::fflush(stdout);
    }
}

void LogFileThread(void*)
{
    char text[cReadSize + 1];
    for (;;) {
        if (RealTime::RT_ReadRTF(LogFileFifoId, text, cReadSize) == 0)
            continue;
        const std::lock_guard<std::mutex> lock(logFileMutex);
        if (LogFile == nullptr)
            continue;
        std::fputs(text, LogFile);
        std::fflush(LogFile); // for those who follow the file, and for the time after a crash
    }
}

void logDate(u16 flags, const char* title)
{
    log(flags, title);
    log(0, QDateTime::currentDateTime().toString("dd.MM.yyyy hh:mm:ss").toLatin1().constData());
}

} // namespace

u32 initModule(void*)
{
    LogFifoId = RealTime::RT_OpenRTF();
    LogFileFifoId = RealTime::RT_OpenRTF();

    const QString path = CPath::logPath(true) + QString::fromUtf8(NCmdLine::sCmdLine.LogFile);
    LogFile = isForeignLink(path) ? nullptr : std::fopen(path.toLocal8Bit().constData(), "a");
    if (LogFile == nullptr) {
        std::fprintf(stderr, "Error opening '%s'\n", path.toLocal8Bit().constData());
        return eERR_LogFile;
    }
    logDate(cNewLine, "Starting Log at: ");
    RealTime::RT_createThread("LOG", 5, false, false, LogThread, nullptr, true, false);
    RealTime::RT_createThread("LOGF", 5, false, false, LogFileThread, nullptr, true, false);
    StartStop::QueueShutDownFunction(closeModule, "Log");
    return 0;
}

void closeModule()
{
    logDate(cNewLine | cNewLineWithTime, "Closing Log at: ");
    RealTime::RT_sleepMS(2000); // the file thread looks once a second
    const std::lock_guard<std::mutex> lock(logFileMutex);
    std::fclose(LogFile);
    LogFile = nullptr;
}

void writeRT(const void* data, u16 length)
{
    RealTime::RT_WriteRTF(LogFifoId, static_cast<const char*>(data), length);
}

void trace(u64 groups, const char* format, ...)
{
    if ((NCmdLine::sCmdLine.DebugLevel & groups) == 0)
        return;
    char line[512];
    va_list arguments;
    va_start(arguments, format);
    const int length = std::vsnprintf(line, sizeof line, format, arguments);
    va_end(arguments);
    writeRT(line, static_cast<u16>(std::clamp<int>(length, 0, sizeof line - 1)));
}

void log(u16 flags, const char* text)
{
    char time[48] = "";
    if ((flags & cNewLineWithTime) != 0) {
        const i64 now = RealTime::RT_getTimeNS();
        if (startTime < 0)
            startTime = now;
        const i64 us = (now - startTime) / 1000;
        const i64 seconds = us / 1'000'000;
        std::snprintf(time, sizeof time, "%04d %02d:%02d.%02d.%06d >", static_cast<int>(seconds / 86400),
                      static_cast<int>(seconds / 3600 % 24), static_cast<int>(seconds / 60 % 60),
                      static_cast<int>(seconds % 60), static_cast<int>(us % 1'000'000));
    }
    const char* lineBreak = (flags & (cNewLine | cNewLineWithTime)) != 0 ? "\n" : "";
    char line[512];
    const int length = std::snprintf(line, sizeof line, "%s%s%s", lineBreak, time, text);
    RealTime::RT_WriteRTF(LogFileFifoId, line, std::min<int>(length, sizeof line - 1));
}

} // namespace Log
