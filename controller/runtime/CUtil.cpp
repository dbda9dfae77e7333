// Small services of the controller: scripts, pipes to ordinary processes, console input, version texts.
#include "CUtil.h"

#include "Fill.h"
#include "realtime.h"
#include "turn.h"

#include <QStringList>

#include <atomic>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

CUtil iCUtil;

// --- Scripts ---

namespace {

constexpr int cNotRun = -1;
constexpr int cPollTime = 10; // ms

// One script at a time, in a thread of its own: the shell may take long, and the caller can be a real-time task.
char command[256];
int status;
std::atomic<bool> isRunning { false };
std::atomic<bool> isTaken { false };

// Nobody deletes this thread: a shell can't be ended halfway, and whoever has asked for it may be gone before it is done.
void CommandThread(void*)
{
    status = std::system(command);
    isRunning = false;
}

void waitForScript()
{
    while (isRunning)
        RealTime::RT_sleepMS(cPollTime);
}

} // namespace

int CUtil::executeScript(const QString& commandLine)
{
    const QByteArray text = commandLine.toLocal8Bit();
    if (text.size() >= static_cast<int>(sizeof command))
        return cNotRun;

    const RealTime::Turn turn(isTaken);
    waitForScript();     // of a caller that was ended
    std::fflush(stdout); // the script prints there, too
    std::strcpy(command, text.constData());
    isRunning = true;
    if (RealTime::RT_createThread("Cmd", 10, false, true, CommandThread, nullptr, false, false) == 0) {
        isRunning = false;
        return cNotRun;
    }
    waitForScript();
    return status;
}

// --- Pipes ---

int CUtil::NRT_openPipe(int number, bool blocking)
{
    char path[32];
    std::snprintf(path, sizeof path, "/dev/rtp%d", number);
    const int pipe = open(path, O_RDWR | O_CLOEXEC | (blocking ? 0 : O_NONBLOCK));
    if (pipe < 0)
        std::printf("\nCUtil::NRT_openPipe(). Open Pipe '%s' failed. Error: %d ....", path, pipe);
    return pipe;
}

int CUtil::NRT_closePipe(int pipe)
{
    close(pipe);
    return 0;
}

int CUtil::NRT_readPipe(int pipe, void* buffer, int length)
{
    return static_cast<int>(read(pipe, buffer, static_cast<size_t>(length)));
}

int CUtil::NRT_writePipe(int pipe, const void* data, int length)
{
    return static_cast<int>(write(pipe, data, static_cast<size_t>(length)));
}

// --- Console ---

namespace {

// As poll(): above 0 when something can be read, 0 after the time-out, below 0 for an error.
int waitForInput(int file, int timeoutUs)
{
    pollfd input { file, POLLIN, 0 };
    const timespec timeout { timeoutUs / 1'000'000, timeoutUs % 1'000'000 * 1000L };
    return ppoll(&input, 1, &timeout, nullptr);
}

} // namespace

bool CUtil::isKeyPressed()
{
    return waitForInput(STDIN_FILENO, 100) > 0;
}

int CUtil::getLine(char** line, size_t* size, std::FILE* stream, int timeoutUs)
{
    constexpr int cStep = 2'000'000; // µs
    for (;;) {
        const int result = waitForInput(fileno(stream), timeoutUs != 0 ? timeoutUs : cStep);
        if (result < 0) {
            std::printf("\n[%s:] select fault, result=%i, %s\n", "getLine", result, std::strerror(errno));
            if (errno != EINTR)
                return 0;
        } else if (result > 0) {
            return static_cast<int>(std::max<ssize_t>(getline(line, size, stream), 0)); // 0 at the end of the input
        } else if (timeoutUs != 0) {
            return 0;
        }
    }
}

// --- Versions ---

QString CUtil::VersionToStr(u32 value, u32 divisor)
{
    return fill("%1.%2", value / divisor, value % divisor);
}

u32 CUtil::StrToVersion(const QString& text, u32 factor)
{
    const QStringList parts = text.split('.');
    if (parts.size() == 1)
        return parts[0].toUInt();
    return parts.size() == 2 ? parts[0].toUInt() * factor + parts[1].toUInt() : 0;
}
