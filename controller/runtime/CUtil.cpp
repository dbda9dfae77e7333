// Runs scripts for the controller.
#include "CUtil.h"

#include "realtime.h"
#include "turn.h"

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>
#include <sys/mman.h>
#include <unistd.h>

namespace {

constexpr int cNotRun = -1;
constexpr int cPollTime = 10; // ms

// One script at a time, in a thread of its own: the shell may take long, and the caller can be a real-time task.
char command[256];
int status;
std::atomic<bool> isRunning { false };
std::atomic<bool> isTaken { false };

// What scripts print goes into memory, and from there through the controller's own output: that waits for no reader who
// has stopped, and doesn't end with one who has gone.
int printed()
{
    static const int memory = memfd_create("script", 0);
    return memory;
}
off_t passedOn = 0;

void passOnOutput()
{
    char text[1024];
    for (;;) {
        const ssize_t length = pread(printed(), text, sizeof text, passedOn);
        if (length <= 0)
            return;
        passedOn += length;
        std::fwrite(text, 1, static_cast<size_t>(length), stdout);
        std::fflush(stdout);
    }
}

// Nobody deletes this thread: a shell can't be ended halfway, and whoever has asked for it may be gone before it is done.
void CommandThread(void*)
{
    const std::string redirection = "exec >>/proc/self/fd/" + std::to_string(printed()) + " 2>&1; ";
    status = std::system((redirection + command).c_str());
    isRunning = false;
}

void waitForScript()
{
    while (isRunning) {
        passOnOutput();
        RealTime::RT_sleepMS(cPollTime);
    }
    passOnOutput();
}

} // namespace

int CUtil::executeScript(const QString& commandLine)
{
    const QByteArray text = commandLine.toLocal8Bit();
    if (text.size() >= static_cast<int>(sizeof command))
        return cNotRun;

    const RealTime::Turn turn(isTaken);
    waitForScript();     // of a caller that was ended
    std::fflush(stdout); // it may take long
    std::strcpy(command, text.constData());
    isRunning = true;
    if (RealTime::RT_createThread("Cmd", 10, false, true, CommandThread, nullptr, false, false) == 0) {
        isRunning = false;
        return cNotRun;
    }
    waitForScript();
    return status;
}
