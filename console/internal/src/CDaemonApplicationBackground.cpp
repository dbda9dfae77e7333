// CDaemonApplication's way to the background.
//
//   started process             daemon
//     daemonize() --- fork ---> daemonize() returns
//     waits                     starts its server
//     exits with the result <-- setDaemonChildResult()    through a pipe, up to its end
//                               runs on
#include "CDaemonApplication.h"
#include "CPath.h"
#include "Fill.h"
#include "ForeignLink.h"
#include "ICLogfile.h"

#include <QDataStream>

#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <poll.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

constexpr unsigned int cAlways = 0;

void closeAndForget(int& descriptor)
{
    if (descriptor >= 0)
        ::close(descriptor);
    descriptor = -1;
}

// Only the low 8 bits of an exit code reach the caller: a failure such as 256 must not arrive as success.
int exitCode(int result)
{
    return result != 0 && (result & 0xFF) == 0 ? 1 : result;
}

// Ends this process without destroying its application object, which would remove the daemon's lock file.
[[noreturn]] void leave(int code)
{
    std::fflush(nullptr);
    ::_exit(code);
}

void redirectStandardStreams(const QString& outputFile)
{
    const int null = ::open("/dev/null", O_RDWR);
    int output = -1;
    const QString path = outputFile.isEmpty() ? QString() : CPath::logPath(true) + outputFile;
    if (!path.isEmpty() && !isForeignLink(path))
        output = ::open(path.toLocal8Bit().constData(), O_RDWR | O_CREAT | O_TRUNC, 0644);
    ::dup2(null, STDIN_FILENO);
    ::dup2(output >= 0 ? output : null, STDOUT_FILENO);
    ::dup2(STDOUT_FILENO, STDERR_FILENO);
    for (const int descriptor : { null, output })
        if (descriptor > STDERR_FILENO)
            ::close(descriptor);
}

} // namespace

// A finished text, for the user's terminal and the log.
void CDaemonApplication::report(std::FILE* stream, const QString& who, const QString& text)
{
    std::fprintf(stream, "%s\n", text.toLocal8Bit().constData());
    logText(mpLogfile, cAlways, who + text);
}

bool CDaemonApplication::createChildResultPipe()
{
    const QString who = QStringLiteral("daemonize() : ");
    if (::pipe2(mPipeFd, O_CLOEXEC) != 0) {
        report(
            stderr, who,
            tr("Cannot create pipe : %1. Parent process will not wait for child result.").arg(qt_error_string(errno)));
        return false;
    }
    // Without O_NONBLOCK the time-out doesn't work, but the result still arrives.
    const int flags = ::fcntl(mPipeFd[0], F_GETFL);
    if (flags < 0) {
        report(stderr, who,
               fill(tr("::fcntl(mPipeFd[0],F_GETFL) failed. errno = %1. -> %2"), errno, qt_error_string(errno)));
    } else if (::fcntl(mPipeFd[0], F_SETFL, flags | O_NONBLOCK) < 0) {
        report(stderr, who,
               fill(tr("::fcntl(mPipeFd[0],F_SETFL) failed. errno = %1. -> %2"), errno, qt_error_string(errno)));
    }
    return true;
}

void CDaemonApplication::daemonize(int timeoutSeconds, QString outputFile)
{
    const bool waitForResult = timeoutSeconds > 0 && createChildResultPipe();

    std::fflush(nullptr); // or both processes would print what is still buffered
    const pid_t started = ::getpid();
    const pid_t child = ::fork();
    if (child < 0) {
        report(stderr, QStringLiteral("daemonize() : "),
               fill(tr("Could not fork process. errno = %1. -> %2"), errno, qt_error_string(errno)));
        leave(EXIT_FAILURE);
    }
    unixUpdateLockfile(started, child > 0 ? child : ::getpid());
    if (child > 0) {
        closeAndForget(mPipeFd[1]);
        leave(waitForResult ? exitCode(waitForChildStatus(child, timeoutSeconds)) : EXIT_SUCCESS);
    }
    closeAndForget(mPipeFd[0]);
    becomeDaemon(outputFile);
}

void CDaemonApplication::becomeDaemon(const QString& outputFile)
{
    // The waiting process may have given up; reporting to it must not kill the daemon.
    std::signal(SIGPIPE, SIG_IGN);
    // Its signals are its own from now on, not those that the started process still gets.
    closeSignalPipe();
    openSignalPipe();

    ::umask(0);
    if (::setsid() < 0 || ::chdir("/") != 0)
        leave(EXIT_FAILURE);

    redirectStandardStreams(outputFile);

    mIsDaemon = true;
}

void CDaemonApplication::setDaemonChildResult(int result, QString message)
{
    logToFile(eTraceStart, tr("Child: Sending init result to waiting parent process. Result=%i, Msg=\"%s\"."), result,
              message.toUtf8().constData());
    QByteArray record;
    QDataStream(&record, QIODevice::WriteOnly) << static_cast<qint32>(result) << message;

    const ssize_t written = ::write(mPipeFd[1], record.constData(), static_cast<size_t>(record.size()));
    const int error = errno;
    if (written == record.size()) {
        logToFile(eTraceSteps, tr("Child: All %i bytes are written into the pipe."), record.size());
    } else if (written < 0) {
        logToFile(cAlways, tr("Child: Error %i while writing into the pipe. -> %s"), error, std::strerror(error));
    } else {
        logToFile(cAlways, tr("Child: Only %i bytes are written into the pipe but %i should be."),
                  static_cast<int>(written), record.size());
    }
    closeAndForget(mPipeFd[1]);
}

int CDaemonApplication::waitForChildStatus(int childPid, int timeoutSeconds)
{
    const QString who = QStringLiteral("Parent: ");
    int result = EXIT_FAILURE;
    QByteArray record;
    for (;;) {
        unsigned char bytes[64];
        const ssize_t count = ::read(mPipeFd[0], bytes, sizeof bytes);
        const int error = errno;
        if (count > 0) {
            record.append(reinterpret_cast<const char*>(bytes), static_cast<int>(count));
            if (traces(mpLogfile, eTraceSteps)) {
                mpLogfile->printf(tr("Parent: Read %i bytes from pipe."), static_cast<int>(count));
                mpLogfile->traceAsciiData(bytes, static_cast<quint16>(count), who);
            }
        } else if (count == 0) {
            logToFile(eTraceStart, tr("Parent: Pipe EOF, Buffer contails %i bytes."), record.size());
            result = childResult(record);
            break;
        } else if (error == EAGAIN) {
            if (timeoutSeconds <= 0) {
                report(stdout, who, tr("Timeout wihle waiting for init result of child."));
                break;
            }
            logToFile(eTraceStart, "Parent: Waiting up to %i seconds for init result of child process with pid %i.",
                      timeoutSeconds, childPid);
            // Only a second without news counts: a report in the last one still has to come to its end.
            pollfd pipe = { mPipeFd[0], POLLIN, 0 };
            if (::poll(&pipe, 1, 1000) == 0)
                --timeoutSeconds;
        } else if (error != EINTR) {
            report(stdout, who, fill(tr("Error %1 while reading from pipe. -> %2"), error, qt_error_string(error)));
            break;
        }
    }
    closeAndForget(mPipeFd[0]);
    logToFile(eTraceStart, "Parent: I will exit now with result %i. The child deamon process keeps running.", result);
    return result;
}

// What the daemon reported, told to the user when it is a failure.
int CDaemonApplication::childResult(const QByteArray& record)
{
    const QString who = QStringLiteral("Parent: ");
    QDataStream stream(record);
    qint32 result = 0;
    stream >> result;
    if (stream.status() != QDataStream::Ok) {
        report(stdout, who, tr("Stream Error while reading Result."));
        return EXIT_FAILURE;
    }
    QString message;
    stream >> message;
    if (stream.status() != QDataStream::Ok) {
        report(stdout, who, tr("Stream Error while reading Message."));
        return EXIT_FAILURE;
    }
    const QString text = fill(tr("Child Result = %1, Message = \"%2\"."), result, message);
    if (result != 0)
        std::printf("%s\n", text.toLocal8Bit().constData());
    logText(mpLogfile, eTraceStart, who + text);
    return result;
}
