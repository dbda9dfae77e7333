#include "CWire.h"

#include "CUdpDatagram.h"
#include "CZor7DncMsg.h"
#include "Fill.h"

#include <QCoreApplication>

namespace {
class CText
{
    Q_DECLARE_TR_FUNCTIONS(CUdpDatagram)
};
} // namespace

const char* const CWireReader::mcDataTooLong = QT_TRANSLATE_NOOP(
    "CUdpDatagram", "Stream ERROR while reading value \"%1\" : The data length %2 exceeds the maximum length of %3.");
const char* const CWireReader::mcWriteDataTooLong = QT_TRANSLATE_NOOP(
    "CUdpDatagram", "Stream ERROR while reading value \"%1\" : The wdata length %2 exceeds the maximum length of %3.");
const char* const CWireReader::mcTooManyWords = QT_TRANSLATE_NOOP(
    "CUdpDatagram", "Stream ERROR while reading value \"%1\" : The data count %2 exceeds the maximum length of %3.");

void CWireReader::countInHeader(int len, const char* label, int limit, int others)
{
    if (mOk && withinLimit(len, label, limit, mcDataTooLong))
        mCount = qMax(0, len - others);
}

void CWireReader::fixed(QByteArray& data, int len, const char* label)
{
    if (mOk)
        mOk = CUdpDatagram::readStreamRawData(mStream, data, len, QLatin1String(label), mErrText);
}

void CWireReader::name(QByteArray& name, const char* lenLabel, const char* nameLabel)
{
    u16 len = 0;
    number(len, lenLabel);
    if (!mOk)
        return;
    if (len < 1 || len > CZor7DncMsg::mMaxObjNameLen) {
        mErrText =
            fill(CText::tr("Stream ERROR while reading value \"%1\" : The name length is %2 but it should be between "
                           "1 and %3."),
                 lenLabel, len, CZor7DncMsg::mMaxObjNameLen);
        mOk = false;
        return;
    }
    fixed(name, len - 1, nameLabel);
    u8 end = 0;
    number(end, nameLabel);
    if (mOk && end != 0) {
        mErrText = CText::tr("Stream ERROR while reading value \"%1\" : The termination byte is not 0.")
                       .arg(QLatin1String(nameLabel));
        mOk = false;
    }
}

bool CWireReader::withinLimit(int len, const char* label, int limit, const char* faultText)
{
    if (len <= limit)
        return true;
    mErrText = fill(CText::tr(faultText), label, len, limit);
    return mOk = false;
}

void CWireReader::streamFault(const char* label, int index)
{
    QString field = QLatin1String(label);
    mOk = CUdpDatagram::inStreamStatus(mStream, field.replace(QLatin1String("%1"), QString::number(index)), mErrText);
}
