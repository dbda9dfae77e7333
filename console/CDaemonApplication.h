// The application object of the server daemons: one instance, a start in the background, signals as events.
#pragma once

#include "z7Export.h"

#include <QCoreApplication>
#include <QSocketNotifier>

#include <cstdio>
#include <memory>

class ICLogfile;

// A server uses it in this order, all in its main thread:
//
//   CDaemonApplication application(argc, argv);
//   ... quitRunningInstance(), unixSendSignalToRunningInstance(): talk to a running server and end
//   makeSingleInstance()          false: another one is running
//   setLogfile(log)
//   daemonize(10, QString())      only the child comes back; no thread and no server object may exist before
//   ... start the server
//   setDaemonChildResult(0, "")   becomes the exit code of the process that the user started
//   unixActivateSignalPassing(SIGTERM), exec()
//
// In the background the file mask is 0: whoever creates files there gives them an explicit mode.
class Z7_EXPORT CDaemonApplication : public QCoreApplication
{
    Q_OBJECT

public:
    static const QString cPidFileDir; // "/var/run"

    CDaemonApplication(int& argc, char** argv);
    ~CDaemonApplication() override; // removes the lock file if it names this process

    // Where the application object itself reports; not owned, null for nothing.
    void setLogfile(ICLogfile* log) { mpLogfile = log; }

    bool isDaemon() const { return mIsDaemon; }                 // this process went to the background
    bool isSingleInstance() const { return mIsSingleInstance; } // this process wrote the lock file

    // False when the lock file names a live process of this program, or when it can't be read or names no process. True
    // otherwise, also when the lock directory isn't writable.
    bool makeSingleInstance();
    int unixGetRunningInstancePid() const; // 0 when there is none
    bool unixSendSignalToRunningInstance(int signal) const;
    bool quitRunningInstance() const; // with SIGTERM

    // Continues as a daemon: without a terminal, in "/", standard streams on /dev/null. Standard output and error go to
    // `outputFile` in the log directory when it isn't empty. The calling process never returns: it waits up to
    // `timeoutSeconds` for setDaemonChildResult() and exits with that result, or at once with 0 when the time is 0.
    void daemonize(int timeoutSeconds, QString outputFile);
    void setDaemonChildResult(int result, QString message);
    int waitForChildStatus(int childPid, int timeoutSeconds);

    // From now on the Unix signal arrives as daemonControlActivated(signal) in the main thread.
    void unixActivateSignalPassing(int signal);
    static void unixHandleSignal(int signal);

    // printf-style, written when the log traces the mask.
    void logToFile(unsigned int mask, QString format, ...);

signals:
    void daemonControlActivated(int signal);

protected:
    void customEvent(QEvent* event) override;
    virtual void daemonControlEvent(QEvent* event);

private:
    void systemInit();
    void systemShutdown();
    void unixUpdateLockfile(int startedPid, int daemonPid);
    bool createChildResultPipe();
    void openSignalPipe();
    void closeSignalPipe();
    void postArrivedSignals();
    void becomeDaemon(const QString& outputFile);
    int childResult(const QByteArray& record);
    void report(std::FILE* stream, const QString& who, const QString& text);

    bool mIsDaemon = false;
    bool mIsSingleInstance = false;
    ICLogfile* mpLogfile = nullptr;
    QString mPidFile;
    int mPipeFd[2] = { -1, -1 };   // start-up result from the daemon to the waiting process: read end, write end
    int mSignalFd[2] = { -1, -1 }; // numbers of arrived signals, from the handler to the event loop
    std::unique_ptr<QSocketNotifier> mpSignalNotifier;
};
