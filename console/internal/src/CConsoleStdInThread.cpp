#include "CConsoleStdInThread.h"

#include "ICLogfile.h"

#include <QElapsedTimer>

#include <csignal>
#include <unistd.h>

namespace {

constexpr int cReadLimitMs = 500; // a read without a key press returns after this time
constexpr int cStopLimitMs = 2000;

// Then the terminal is the shell's: whoever reads or changes it is stopped.
bool isInBackground()
{
    const pid_t foreground = ::tcgetpgrp(STDIN_FILENO);
    return foreground >= 0 && foreground != ::getpgrp();
}

} // namespace

CConsoleStdInThread::CConsoleStdInThread(ICLogfile* log) : mpLogfile(log)
{
    if (enable_cbreak()) {
        mpLogfile->printf(eTraceStart,
                          "CConsoleStdInThread::constructor() : cbreak mode is enabled. Starting thread ...");
        setObjectName("StdIn");
        start();
    } else if (isInBackground()) {
        mpLogfile->printf("CConsoleStdInThread::constructor() : started in the background. Keys wait for \"fg\".");
        setObjectName("StdIn");
        start();
    } else {
        mpLogfile->printf("CConsoleStdInThread::constructor() : cbreak mode failed. thread is not started.");
    }
    mpLogfile->printf(eTraceSteps, "CConsoleStdInThread::constructor() : Finished, leaving constructor.");
}

CConsoleStdInThread::~CConsoleStdInThread()
{
    if (isRunning())
        stop();
    else
        logText(mpLogfile, eTraceStart,
                tr("CConsoleStdInThread::destructor() : Thread is not running. Exit is skipped."));
    if (restore_cbreak())
        logText(mpLogfile, eTraceStart, tr("CConsoleStdInThread::destructor(): cbreak mode is restored."));
    else
        logText(mpLogfile, tr("CConsoleStdInThread::destructor() ERROR: cbreak mode cannot be restored."));
    logText(mpLogfile, eTraceSteps, tr("CConsoleStdInThread::destructor() : Leaving destructor."));
}

void CConsoleStdInThread::stop()
{
    mStop = true;
    mStopRequest.release();
    logText(mpLogfile, eTraceStart,
            tr("CConsoleStdInThread::destructor() : Thread is running. I will try to exit it now ..."));
    exit(0);
    if (wait(cStopLimitMs))
        return;

    logText(mpLogfile, tr("CConsoleStdInThread::destructor() ERROR: Thread is not finished within %1 ms! "
                          "I will terminate it now ...")
                           .arg(cStopLimitMs));
    terminate();
    if (wait(cStopLimitMs)) {
        logText(mpLogfile, tr("CConsoleStdInThread::destructor() : Thread is terminated now."));
    } else {
        logText(mpLogfile, tr("CConsoleStdInThread::destructor() ERROR: Thread is not terminated within %1 ms! "
                              "I will give up.")
                               .arg(cStopLimitMs));
    }
}

bool CConsoleStdInThread::enable_cbreak()
{
    if (isInBackground() || ::tcgetattr(STDIN_FILENO, &mOrgTermios) != 0)
        return false;
    mTermiosSaved = true;

    termios settings = mOrgTermios;
    settings.c_lflag &= ~static_cast<tcflag_t>(ICANON | ECHO);
    settings.c_cc[VMIN] = 0;
    settings.c_cc[VTIME] = cReadLimitMs / 100;
    return ::tcsetattr(STDIN_FILENO, TCSAFLUSH, &settings) == 0;
}

bool CConsoleStdInThread::restore_cbreak()
{
    return !mTermiosSaved || isInBackground() || ::tcsetattr(STDIN_FILENO, TCSAFLUSH, &mOrgTermios) == 0;
}

int CConsoleStdInThread::myGetch()
{
    signed char byte = 0;
    return ::read(STDIN_FILENO, &byte, 1) == 1 ? byte : 0;
}

void CConsoleStdInThread::run()
{
    mpLogfile->printf(eTraceStart, "CConsoleStdInThread::run() I am the console stdin thread ! PID = %li",
                      static_cast<long>(::getpid()));
    // In the background a read fails at once, and doesn't stop the whole program.
    sigset_t stop;
    ::sigemptyset(&stop);
    ::sigaddset(&stop, SIGTTIN);
    ::pthread_sigmask(SIG_BLOCK, &stop, nullptr);

    while (!mTermiosSaved && !mStop && !enable_cbreak())
        mStopRequest.tryAcquire(1, cReadLimitMs);

    while (!mStop) {
        QElapsedTimer timer;
        timer.start();
        const int key = myGetch();
        mpLogfile->printf(eTraceConsole, "CConsoleStdInThread::run() myGetch() = %i, '%c'", key, key);
        if (mStop)
            break;
        if (key >= 0x20 && key <= 0x7F)
            emit sigCharReceived(QChar(key));

        // Reads of a terminal that is gone return at once; without a pause the loop would take a whole core.
        const int rest = cReadLimitMs - static_cast<int>(timer.elapsed());
        if (key == 0 && rest > 0)
            mStopRequest.tryAcquire(1, rest);
    }
    mpLogfile->printf(eTraceStart, "CConsoleStdInThread::run() Finished !");
}
