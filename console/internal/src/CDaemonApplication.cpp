#include "CDaemonApplication.h"

#include "CDaemonControlEvent.h"
#include "ICLogfile.h"
#include "SafeFile.h"

#include <QDateTime>
#include <QFile>
#include <QFileInfo>

#include <atomic>
#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <ctime>
#include <fcntl.h>
#include <limits>
#include <sys/file.h>
#include <unistd.h>

namespace {

// Where the signal handler writes; -1 while no application object takes signals.
std::atomic<int> signalPipe { -1 };
static_assert(std::atomic<int>::is_always_lock_free, "the signal handler must not wait for a lock");

// A program may be started with closed standard streams. Then its first files, sockets and pipes would take their
// numbers, receive what others print, and be closed on the way to the background.
int& withStandardStreams(int& argc)
{
    for (int descriptor = STDIN_FILENO; descriptor <= STDERR_FILENO; ++descriptor)
        if (::fcntl(descriptor, F_GETFD) < 0)
            ::open("/dev/null", O_RDWR); // takes the lowest free number, this one
    return argc;
}

// Empty when it can't be read, as that of another user's process.
QString executableOf(const QString& process)
{
    constexpr QLatin1String cDeleted(" (deleted)"); // by an update
    QString path = QFile::symLinkTarget(QStringLiteral("/proc/%1/exe").arg(process));
    if (path.endsWith(cDeleted))
        path.chop(cDeleted.size());
    return QFileInfo(path).fileName();
}

// It has ended and its parent doesn't ask for it, or it is a thread of the kernel.
bool hasNoProgram(int pid)
{
    char byte;
    return ::readlink(qPrintable(QStringLiteral("/proc/%1/exe").arg(pid)), &byte, 1) < 0 && errno == ENOENT;
}

// By the clock that dates files.
qint64 millisecondsNow()
{
    std::timespec now;
    ::clock_gettime(CLOCK_REALTIME_COARSE, &now);
    return now.tv_sec * 1000LL + now.tv_nsec / 1'000'000;
}
const qint64 timeOfStart = millisecondsNow();

// After a crash the number in the lock file may have gone to any other program, or to this process: where little else
// runs, as in a container, every start gets the same one.
bool isServer(int pid, const QString& pidFile)
{
    if (pid == ::getpid() && QFileInfo(pidFile).lastModified().toMSecsSinceEpoch() < timeOfStart)
        return false;
    if (::kill(pid, 0) == 0 ? hasNoProgram(pid) : errno != EPERM) // EPERM: it lives, but belongs to somebody else
        return false;
    const QString executable = executableOf(QString::number(pid));
    return executable.isEmpty() || executable == executableOf(QStringLiteral("self"));
}

// The process that a lock file names; 0 when the file can't be read or names none.
int recordedPid(const QString& path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return 0;
    const long long pid = std::strtoll(file.read(32).constData(), nullptr, 10);
    return pid > 0 && pid <= std::numeric_limits<pid_t>::max() ? static_cast<int>(pid) : 0;
}

// The file appears complete or not at all: an empty one would block every later start.
bool recordPid(const QString& path, int pid)
{
    QString error;
    return saveFileSafely(path, QByteArray::number(pid) + '\n',
                          QFile::ReadOwner | QFile::WriteOwner | QFile::ReadGroup | QFile::ReadOther, error);
}

// Held from reading the lock file to changing it. It lies on a file of its own, which stays, and which no stranger can
// open to keep the server from starting. Who can't make that file can't write the lock file either.
class CTurnAtLockFile
{
public:
    explicit CTurnAtLockFile(const QString& pidFile)
        : mFile(
            ::open(QFile::encodeName(pidFile + ".turn").constData(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600))
    {
        while (mFile >= 0 && ::flock(mFile, LOCK_EX) != 0 && errno == EINTR) { }
    }
    ~CTurnAtLockFile()
    {
        if (mFile >= 0)
            ::close(mFile);
    }
    CTurnAtLockFile(const CTurnAtLockFile&) = delete;
    CTurnAtLockFile& operator=(const CTurnAtLockFile&) = delete;

private:
    int mFile;
};

} // namespace

const QString CDaemonApplication::cPidFileDir = QStringLiteral("/var/run");

CDaemonApplication::CDaemonApplication(int& argc, char** argv) : QCoreApplication(withStandardStreams(argc), argv)
{
    systemInit();
}

CDaemonApplication::~CDaemonApplication()
{
    systemShutdown();
}

void CDaemonApplication::systemInit()
{
    mPidFile = QStringLiteral("%1/%2.pid").arg(cPidFileDir, QFileInfo(arguments().value(0)).fileName());
    openSignalPipe();
}

void CDaemonApplication::systemShutdown()
{
    closeSignalPipe();
    if (!mIsSingleInstance)
        return;
    const CTurnAtLockFile turn(mPidFile);
    if (recordedPid(mPidFile) == ::getpid())
        QFile::remove(mPidFile);
}

bool CDaemonApplication::makeSingleInstance()
{
    const CTurnAtLockFile turn(mPidFile);
    const bool existed = QFile::exists(mPidFile);
    if (existed) {
        const int pid = recordedPid(mPidFile);
        if (pid == 0 || isServer(pid, mPidFile))
            return false;
    }
    mIsSingleInstance = recordPid(mPidFile, ::getpid());
    // A machine without a writable lock directory still gets its server.
    return mIsSingleInstance || !existed;
}

// Both sides of the fork call this and the first one does it, so the file never names a process that has left.
void CDaemonApplication::unixUpdateLockfile(int startedPid, int daemonPid)
{
    if (!mIsSingleInstance)
        return;
    const CTurnAtLockFile turn(mPidFile);
    if (recordedPid(mPidFile) == startedPid)
        recordPid(mPidFile, daemonPid);
}

int CDaemonApplication::unixGetRunningInstancePid() const
{
    const int pid = recordedPid(mPidFile);
    return pid != 0 && isServer(pid, mPidFile) ? pid : 0;
}

bool CDaemonApplication::unixSendSignalToRunningInstance(int signal) const
{
    const int pid = unixGetRunningInstancePid();
    return pid != 0 && ::kill(pid, signal) == 0;
}

bool CDaemonApplication::quitRunningInstance() const
{
    return unixSendSignalToRunningInstance(SIGTERM);
}

void CDaemonApplication::logToFile(unsigned int mask, QString format, ...)
{
    if (!traces(mpLogfile, mask))
        return;
    va_list arguments;
    va_start(arguments, format);
    mpLogfile->vprintf(format, arguments);
    va_end(arguments);
}

// --- Unix signals: the handler writes the number into a pipe, the event loop reads it and makes an event of it.

void CDaemonApplication::openSignalPipe()
{
    if (::pipe2(mSignalFd, O_NONBLOCK | O_CLOEXEC) != 0)
        return;
    mpSignalNotifier = std::make_unique<QSocketNotifier>(mSignalFd[0], QSocketNotifier::Read);
    connect(mpSignalNotifier.get(), &QSocketNotifier::activated, this, [this] { postArrivedSignals(); });
    signalPipe = mSignalFd[1];
}

void CDaemonApplication::closeSignalPipe()
{
    signalPipe = -1;
    mpSignalNotifier.reset();
    for (int& descriptor : mSignalFd) {
        if (descriptor >= 0)
            ::close(descriptor);
        descriptor = -1;
    }
}

void CDaemonApplication::unixActivateSignalPassing(int signal)
{
    struct sigaction action = {};
    action.sa_handler = unixHandleSignal;
    ::sigemptyset(&action.sa_mask);
    ::sigaction(signal, &action, nullptr);
}

// Runs in the middle of anything: it may neither allocate nor lock, and must leave errno as it was.
void CDaemonApplication::unixHandleSignal(int signal)
{
    const int errnoBefore = errno;
    const int descriptor = signalPipe;
    if (descriptor >= 0 && ::write(descriptor, &signal, sizeof signal) < 0) {
        // The pipe is full: thousands of signals are waiting already.
    }
    errno = errnoBefore;
}

void CDaemonApplication::postArrivedSignals()
{
    int signal = 0;
    while (::read(mSignalFd[0], &signal, sizeof signal) == sizeof signal)
        postEvent(this, new CDaemonControlEvent(signal));
}

void CDaemonApplication::customEvent(QEvent* event)
{
    if (event->type() == CDaemonControlEvent::cType)
        daemonControlEvent(event);
    else
        QCoreApplication::customEvent(event);
}

void CDaemonApplication::daemonControlEvent(QEvent* event)
{
    if (const auto* control = dynamic_cast<CDaemonControlEvent*>(event))
        emit daemonControlActivated(control->signal());
}
