#include "CClientLog.h"

namespace {
constexpr int periodMs = 10000;
constexpr int linesInAPeriod = 50;
constexpr unsigned int usualMode = 0x7; // without any trace of datagrams
} // namespace

CClientLog::~CClientLog()
{
    tellLeftOut();
}

void CClientLog::startLimit()
{
    const QMutexLocker lock(&mMutex);
    mSince.start();
}

bool CClientLog::mayWrite()
{
    const QMutexLocker lock(&mMutex);
    if (!mSince.isValid() || (mLog.mode() & ~usualMode) != 0)
        return true;
    if (mSince.hasExpired(periodMs)) {
        tellLeftOut();
        mSince.start();
        mLines = 0;
    }
    return ++mLines <= linesInAPeriod;
}

void CClientLog::tellLeftOut()
{
    if (mLines > linesInAPeriod)
        mLog.writeText(QStringLiteral("%1 more lines were left out.").arg(mLines - linesInAPeriod));
}

void CClientLog::writeText(const QString& text)
{
    if (mayWrite())
        mLog.writeText(text);
}

void CClientLog::vprintf(QString format, va_list arguments)
{
    if (mayWrite())
        mLog.vprintf(format, arguments);
}

void CClientLog::printf(QString format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    vprintf(format, arguments);
    va_end(arguments);
}

void CClientLog::printf(unsigned int mask, QString format, ...)
{
    if (!doTrace(mask))
        return;
    va_list arguments;
    va_start(arguments, format);
    vprintf(format, arguments);
    va_end(arguments);
}

void CClientLog::traceAsciiData(const unsigned char* data, quint16 length, QString prefix)
{
    mLog.traceAsciiData(data, length, prefix);
}

void CClientLog::printfMessageBoard(QString format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    mLog.postText(QString::vasprintf(format.toUtf8().constData(), arguments));
    va_end(arguments);
}
