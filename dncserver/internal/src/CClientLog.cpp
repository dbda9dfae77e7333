#include "CClientLog.h"

namespace {
constexpr int periodMs = 10000;
constexpr int linesInAPeriod = 50;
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
    if (!mSince.isValid() || (mLog.mode() & ~eUsualMode) != 0)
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

bool CClientLog::offerText(const QString& text)
{
    return mayWrite() && mLog.offerText(text);
}

void CClientLog::traceAsciiData(const unsigned char* data, quint16 length, QString prefix)
{
    mLog.traceAsciiData(data, length, prefix);
}
