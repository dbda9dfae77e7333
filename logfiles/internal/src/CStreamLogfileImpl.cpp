#include "CStreamLogfileImpl.h"

#include "CMessageBoard.h"
#include "CPath.h"
#include "ForeignLink.h"
#include "Iso8859_15.h"

#include <QFile>
#include <QFileInfo>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <fcntl.h>
#include <pthread.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

constexpr int cBytesOfADumpLine = 16;
constexpr off_t cMaxFileSize = 20'000'000; // then the file becomes the old one, and a new one begins
constexpr int cBytesBetweenLooks = 65'536; // looking at the file takes longer than writing a line

// Kept, since asking for it would be a second system call a line. It changes when a daemon goes to the background.
std::atomic<int> processId { ::getpid() };
[[maybe_unused]] const int keptTrue = ::pthread_atfork(nullptr, nullptr, [] { processId = ::getpid(); });

// The mode is explicit because daemons run with a file mask of 0.
int openToAppend(const QByteArray& path, int flags)
{
    return ::open(path.constData(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC | flags, 0644);
}

QString dumpLine(const unsigned char* data, int length, const QString& prefix)
{
    QString line = prefix + QLatin1String("HEX :");
    for (int i = 0; i < cBytesOfADumpLine; ++i)
        line += i < length ? QString::asprintf(" %02x", data[i]) : QStringLiteral("   ");
    line += QLatin1String(" , ASCII : '");
    for (int i = 0; i < length; ++i) {
        const bool printable = data[i] >= 32 && data[i] <= 126;
        line += QLatin1Char(printable ? static_cast<char>(data[i]) : '.');
    }
    return line + QLatin1Char('\'');
}

} // namespace

CStreamLogfileImpl* CStreamLogfileImpl::openFile(const QString& fileName, unsigned int mode)
{
    const QString path = fileName.contains(QLatin1Char('/')) ? fileName : CPath::logPath(true) + fileName;
    CPath::createDirectory(QFileInfo(path).path());
    const bool isForeign = isForeignLink(path);
    const int descriptor = isForeign ? -1 : openToAppend(QFile::encodeName(path), O_TRUNC);
    if (descriptor < 0)
        std::fprintf(stderr, "Cannot write the log file %s: %s\n", qPrintable(path),
                     isForeign ? "It is a link of another user" : std::strerror(errno));
    auto* log = new CStreamLogfileImpl(descriptor, path, Encoding::Iso8859_15, mode);
    log->writeText(QStringLiteral("Tracelog started."));
    return log;
}

CStreamLogfileImpl* CStreamLogfileImpl::openStdErr(unsigned int mode)
{
    return new CStreamLogfileImpl(STDERR_FILENO, QString(), Encoding::Utf8, mode);
}

CStreamLogfileImpl::CStreamLogfileImpl(int descriptor, const QString& fileName, Encoding encoding, unsigned int mode)
    : mDescriptor(descriptor), mFileName(fileName), mEncoding(encoding), mMode(mode)
{
    mLines.reserve(1024); // from now on it keeps its memory when it is emptied
    if (const QFileInfo file(fileName); descriptor >= 0 && file.isFile())
        mPath = QFile::encodeName(file.canonicalFilePath());
}

CStreamLogfileImpl::~CStreamLogfileImpl()
{
    if (mDescriptor > STDERR_FILENO)
        ::close(mDescriptor);
}

void CStreamLogfileImpl::setNewMode(unsigned int mode)
{
    const std::lock_guard lock(mMutex);
    mMode = mode;
}

void CStreamLogfileImpl::writeText(const QString& text)
{
    const std::lock_guard lock(mMutex);
    appendLine(text);
    flush();
}

void CStreamLogfileImpl::traceAsciiData(const unsigned char* data, quint16 length, QString prefix)
{
    const std::lock_guard lock(mMutex);
    for (int begin = 0; begin < length; begin += cBytesOfADumpLine)
        appendLine(dumpLine(data + begin, qMin(cBytesOfADumpLine, length - begin), prefix));
    flush();
}

void CStreamLogfileImpl::postText(const QString& text)
{
    writeText(text);
    CMessageBoard::post(text);
}

void CStreamLogfileImpl::appendLine(const QString& text)
{
    if (mMode & eShowTime)
        appendTimeStamp();
    if (mMode & eShowProcessId) {
        char pid[32];
        mLines.append(pid, std::snprintf(pid, sizeof pid, "PID %d : ", processId.load()));
    }
    const int begin = mLines.size();
    if (mEncoding == Encoding::Utf8)
        mLines += text.toUtf8();
    else
        appendIso8859_15(mLines, text);
    // An entry is one line, whatever its text holds.
    while (mLines.size() > begin && (mLines.endsWith('\n') || mLines.endsWith('\r')))
        mLines.chop(1);
    std::replace_if(
        mLines.begin() + begin, mLines.end(), [](char byte) { return byte == '\n' || byte == '\r' || byte == '\0'; },
        ' ');
    mLines += '\n';
}

// "26.12.26 07:15:01.042 "; the part down to the second is made once a second.
void CStreamLogfileImpl::appendTimeStamp()
{
    std::timespec now;
    ::clock_gettime(CLOCK_REALTIME, &now);
    if (now.tv_sec != mStampSecond) {
        std::tm local;
        ::localtime_r(&now.tv_sec, &local);
        std::snprintf(mStamp, sizeof mStamp, "%02d.%02d.%02d %02d:%02d:%02d.", local.tm_mday, local.tm_mon + 1,
                      local.tm_year % 100, local.tm_hour, local.tm_min, local.tm_sec);
        mStampSecond = now.tv_sec;
    }
    const auto ms = static_cast<int>(now.tv_nsec / 1'000'000);
    const char digits[] = { static_cast<char>('0' + ms / 100), static_cast<char>('0' + ms / 10 % 10),
                            static_cast<char>('0' + ms % 10), ' ' };
    mLines.append(mStamp).append(digits, sizeof digits);
}

bool CStreamLogfileImpl::isAtItsPath(struct stat& file) const
{
    struct stat found;
    return ::fstat(mDescriptor, &file) == 0 && ::stat(mPath.constData(), &found) == 0 && found.st_ino == file.st_ino
           && found.st_dev == file.st_dev;
}

// Other log objects and processes may write to the same file. Whoever finds it full renames it, under a lock on the
// file itself, and the others notice when they look next: once a second, or more often if they write much. Nobody waits
// for that lock: any reader of the file could hold it.
void CStreamLogfileImpl::leaveFullFile()
{
    mBytesSinceLook += mLines.size();
    const std::time_t second = std::time(nullptr);
    if (mPath.isEmpty() || (second == mSecondOfLook && mBytesSinceLook < cBytesBetweenLooks))
        return;
    mSecondOfLook = second;
    mBytesSinceLook = 0;

    struct stat file;
    if (isAtItsPath(file)) {
        if (file.st_size < cMaxFileSize || ::flock(mDescriptor, LOCK_EX | LOCK_NB) != 0)
            return;
        const bool stays = isAtItsPath(file) && std::rename(mPath.constData(), (mPath + ".old").constData()) != 0;
        ::flock(mDescriptor, LOCK_UN);
        if (stays)
            return;
    } else if (file.st_size >= cMaxFileSize) {
        // Somebody has deleted it, maybe with its folder.
        CPath::createDirectory(QFileInfo(QFile::decodeName(mPath)).path());
    }
    const int next = openToAppend(mPath, O_NOFOLLOW | O_NONBLOCK); // it may be a pipe by now
    if (next < 0)
        return; // better in the old file than nowhere
    const int result = ::fchown(next, file.st_uid, file.st_gid);
    Q_UNUSED(result) // fails for everybody but root, whose files these are anyway
    ::fchmod(next, file.st_mode);
    ::dup3(next, mDescriptor, O_CLOEXEC);
    ::close(next);
}

// Every line goes straight to the kernel, so that the last words of a program that crashes are in its log.
void CStreamLogfileImpl::flush()
{
    leaveFullFile();
    const char* rest = mLines.constData();
    auto length = static_cast<size_t>(mLines.size());
    while (mDescriptor >= 0 && length > 0) {
        const ssize_t written = ::write(mDescriptor, rest, length);
        if (written < 0 && errno == EINTR)
            continue;
        if (written <= 0)
            break; // a full disk costs log lines, never the program
        rest += written;
        length -= static_cast<size_t>(written);
    }
    mLines.resize(0);
}
