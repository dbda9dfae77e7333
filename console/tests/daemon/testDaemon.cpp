// The smallest server that the daemon frame carries.
//
//   testDaemon start RESULT MESSAGE       goes to the background and reports; runs on when the result is 0
//   testDaemon startLate RESULT MESSAGE   the same, but reports only after the started process gave up
//   testDaemon startSlow RESULT MESSAGE   reports in the last second, and the end of its report takes a moment longer
//   testDaemon die                        goes to the background and ends without a report
//   testDaemon SIGNAL                     sends the signal to the running one
//
// Its log shows the signals that arrive. SIGTERM ends it.
#include "CDaemonApplication.h"
#include "ICLogfile.h"

#include <csignal>
#include <memory>
#include <unistd.h>

int main(int argc, char** argv)
{
    CDaemonApplication application(argc, argv);
    const QStringList arguments = application.arguments();
    const QString what = arguments.value(1);
    if (const int signal = what.toInt())
        return application.unixSendSignalToRunningInstance(signal) ? 0 : 1;

    if (!application.makeSingleInstance()) {
        std::puts("already running");
        return 7;
    }
    const std::unique_ptr<ICLogfile> log(ICLogfile::createLogfile(ICLogfile::E_FileLog, "testDaemon.log", 0xC));
    application.setLogfile(log.get());

    const pid_t started = ::getpid();
    application.daemonize(what == "startLate" || what == "startSlow" ? 1 : 30, "testDaemon.out");
    std::puts("printed by the daemon");
    std::fflush(stdout);
    if (what == "die")
        return 0;
    while (what == "startLate" && ::getppid() == started)
        ::usleep(1000);
    if (what == "startSlow") {
        ::usleep(50'000);    // the started process waits already
        if (::fork() == 0) { // holds the pipe open
            ::usleep(100'000);
            ::_exit(0);
        }
    }
    application.setDaemonChildResult(arguments.value(2).toInt(), arguments.value(3));
    if (arguments.value(2).toInt() != 0)
        return 1;

    QObject::connect(&application, &CDaemonApplication::daemonControlActivated, [&](int signal) {
        log->printf("signal %i", signal);
        if (signal == SIGTERM)
            application.quit();
    });
    for (const int signal : { SIGTERM, SIGINT, SIGHUP })
        application.unixActivateSignalPassing(signal);
    log->printf("running");
    return application.exec();
}
