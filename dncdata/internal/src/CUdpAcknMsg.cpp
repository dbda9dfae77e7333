#include "CUdpAcknMsg.h"

bool CUdpAcknMsg::readFromLittleEndianStream(QDataStream&, QString&)
{
    return true;
}

QString CUdpAcknMsg::msgStr() const
{
    switch (mMsgType) {
    case E_MSG_CMD_ACKN:
        return QStringLiteral("CMD-ACKN");
    case E_MSG_CMD_NACK:
        return QStringLiteral("CMD-NACK");
    case E_MSG_RESP_ACKN:
        return QStringLiteral("RESP-ACKN");
    default:
        return QStringLiteral("msgType = %1").arg(mMsgType);
    }
}
