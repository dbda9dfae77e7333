#include "CDatagramLog.h"

namespace {
constexpr int cPeriodMs = 10000;
constexpr int cLinesInAPeriod = 50;
} // namespace

CDatagramLog::~CDatagramLog()
{
    tellLeftOut();
}

void CDatagramLog::startLimit()
{
    const QMutexLocker lock(&mMutex);
    mSince.start();
}

bool CDatagramLog::mayWrite()
{
    const QMutexLocker lock(&mMutex);
    if (!mSince.isValid() || (mLog.mode() & ~eUsualMode) != 0)
        return true;
    if (mSince.hasExpired(cPeriodMs)) {
        tellLeftOut();
        mSince.start();
        mLines = 0;
    }
    return ++mLines <= cLinesInAPeriod;
}

void CDatagramLog::tellLeftOut()
{
    if (mLines > cLinesInAPeriod)
        mLog.writeText(QStringLiteral("%1 more lines were left out.").arg(mLines - cLinesInAPeriod));
}

bool CDatagramLog::offerText(const QString& text)
{
    return mayWrite() && mLog.offerText(text);
}

void CDatagramLog::traceAsciiData(const unsigned char* data, quint16 length, QString prefix)
{
    mLog.traceAsciiData(data, length, prefix);
}
