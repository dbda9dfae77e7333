#include "ServerMain.h"

#include "CConsoleDncServer.h"
#include "CConsoleStdInThread.h"
#include "CDaemonApplication.h"
#include "CStr.h"

#include <csignal>

namespace NDncServer {

int serverMain(int argc, char* argv[], const TStartServer& startServer)
{
    constexpr int cStartLimitSeconds = 5;
    CDaemonApplication application(argc, argv);

    int exitCode = 0;
    bool daemon = false;
    QString debugFile;
    QString odictFile; // these two are accepted and not used
    bool dummyExecuter = false;
    if (!CConsoleDncServer::processArguments(application, false, exitCode, daemon, odictFile, debugFile, dummyExecuter))
        return exitCode;

    return runSingleInstance(application, "main", [&](ICLogfile* log) {
        if (daemon)
            application.daemonize(cStartLimitSeconds, debugFile);
        return serve(application, log, startServer);
    });
}

int runSingleInstance(CDaemonApplication& application, const char* translationContext,
                      const std::function<int(ICLogfile*)>& run)
{
    if (!application.makeSingleInstance()) {
        QTextStream(stderr) << QCoreApplication::translate(translationContext,
                                                           "Another instance is running, use -k to kill the instance.")
                            << '\n';
        return 1;
    }
    const std::unique_ptr<ICLogfile> log(
        ICLogfile::createLogfile(ICLogfile::E_FileLog, CStr::createLogFileName(QString(), false), eUsualMode));
    application.setLogfile(log.get());
    const int exitCode = run(log.get());
    application.setLogfile(nullptr);
    return exitCode;
}

int serve(CDaemonApplication& application, ICLogfile* log, const TStartServer& startServer)
{
    // Before anybody learns that the server runs: a signal that isn't passed on yet would end it.
    for (const int signal : { SIGTERM, SIGINT, SIGHUP })
        application.unixActivateSignalPassing(signal);
    std::signal(SIGPIPE, SIG_IGN); // whoever reads the output may go away
    std::unique_ptr<CServerConsole> server = startServer(log);
    QObject::connect(&application, &CDaemonApplication::daemonControlActivated, server.get(),
                     &CServerConsole::handleDaemonControl);

    std::unique_ptr<CConsoleStdInThread> keyboard;
    if (application.isDaemon()) {
        application.setDaemonChildResult(server->initResult(), server->initError());
    } else {
        if (server->initResult() != 0)
            QTextStream(stderr) << server->initError() << '\n';
        keyboard = std::make_unique<CConsoleStdInThread>(log);
        QObject::connect(keyboard.get(), &CConsoleStdInThread::sigCharReceived, server.get(),
                         &CServerConsole::StdInReceived);
    }

    // A daemon without its port would only keep the next one from starting.
    const int exitCode = application.isDaemon() && !server->isListening() ? 1 : application.exec();

    if (keyboard) {
        logText(log, eTraceSteps, QStringLiteral("main() :  Deleting ConsoleStdInThread ..."));
        keyboard.reset();
    }
    logText(log, eTraceSteps, QStringLiteral("main() :  Deleting ConsoleDncServer ..."));
    server.reset();
    return exitCode;
}

} // namespace NDncServer
