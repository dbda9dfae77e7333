// Runs scripts for the controller.
#include "CUtil.h"

#include "realtime.h"
#include "turn.h"

#include <atomic>
#include <cstdlib>
#include <cstring>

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
