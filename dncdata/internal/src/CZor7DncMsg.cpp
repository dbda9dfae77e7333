#include "CZor7DncMsg.h"

#include "CMsgBodyImpl.h"
#include "Fill.h"
#include "MessageLists.h"

#include <QCoreApplication>

// ---- Bodies of the commands, in the order of the wire ----

template<class Wire, class Msg>
void CZor7DncCmdReadObjValByName::body(Wire& wire, Msg& msg)
{
    wire.number(msg.mSizeWanted, "Zor7DncCmdReadObjValByName::SizeWanted");
    wire.number(msg.mSubIndex, "Zor7DncCmdReadObjValByName::SubIndex");
    wire.name(msg.mName, "Zor7DncCmdReadObjValByName::NameLen", "Zor7DncCmdReadObjValByName::Name");
}

template<class Wire, class Msg>
void CZor7DncCmdWriteObjValByName::body(Wire& wire, Msg& msg)
{
    wire.number(msg.mSubIndex, "CZor7DncCmdWriteObjValByName::SubIndex");
    wire.name(msg.mName, "CZor7DncCmdWriteObjValByName::NameLen", "CZor7DncCmdWriteObjValByName::Name");
    if constexpr (Wire::mcReads)
        msg.mMaxDataLen = msg.maxDataLenBesideName();
    wire.count16(msg.mData, "CZor7DncCmdWriteObjValByName::DataLen", msg.mMaxDataLen);
    wire.bytes(msg.mData, "CZor7DncCmdWriteObjValByName::Data");
}

template<class Wire, class Msg>
void CZor7DncCmdReadObjValByIndex::body(Wire& wire, Msg& msg)
{
    wire.number(msg.mSizeWanted, "CZor7DncCmdReadObjValByIndex::SizeWanted");
    wire.number(msg.mSubIndex, "CZor7DncCmdReadObjValByIndex::SubIndex");
    wire.number(msg.mIndex, "CZor7DncCmdReadObjValByIndex::Index");
}

template<class Wire, class Msg>
void CZor7DncCmdWriteObjValByIndex::body(Wire& wire, Msg& msg)
{
    wire.number(msg.mIndex, "CZor7DncCmdWriteObjValByIndex::Index");
    wire.number(msg.mSubIndex, "CZor7DncCmdWriteObjValByIndex::SubIndex");
    wire.count16(msg.mData, "CZor7DncCmdWriteObjValByIndex::DataLen", maxSendUdpBufferLen());
    wire.bytes(msg.mData, "CZor7DncCmdWriteObjValByIndex::Data");
}

template<class Wire, class Msg>
void CZor7DncCmdWriteReadObjValByIndex::body(Wire& wire, Msg& msg)
{
    wire.number(msg.mWIndex, "CZor7DncCmdWriteReadObjValByIndex::mWIndexStr");
    wire.number(msg.mWSubIndex, "CZor7DncCmdWriteReadObjValByIndex::mWSubIndexStr");
    wire.count16(msg.mWData, "CZor7DncCmdWriteReadObjValByIndex::mWDataLenStr", maxSendUdpBufferLen(),
                 CWireReader::mcWriteDataTooLong);
    wire.number(msg.mRSizeWanted, "CZor7DncCmdWriteReadObjValByIndex::mRSizeWantedStr");
    wire.number(msg.mRSubIndex, "CZor7DncCmdWriteReadObjValByIndex::mRSubIndexStr");
    wire.number(msg.mRIndex, "CZor7DncCmdWriteReadObjValByIndex::mRIndexStr");
    wire.bytes(msg.mWData, "CZor7DncCmdWriteReadObjValByIndex::mWDataStr");
}

// ---- Bodies of the responses ----

template<class Wire, class Msg>
void CZor7DncRespReadObjValByName::body(Wire& wire, Msg& msg)
{
    wire.count16(msg.mData, "Zor7DncRespReadObjValByName::DataLen", mcMaxDataLen);
    wire.number(msg.mIndex, "Zor7DncRespReadObjValByName::Index");
    wire.number(msg.mNextSubIndex, "Zor7DncRespReadObjValByName::NextSubIndex");
    wire.bytes(msg.mData, "Zor7DncRespReadObjValByName::Data");
}

template<class Wire, class Msg>
void CZor7DncRespWriteObjValByName::body(Wire& wire, Msg& msg)
{
    wire.number(msg.mIndex, "CZor7DncRespWriteObjValByName::Index");
    wire.number(msg.mNextSubIndex, "CZor7DncRespWriteObjValByName::NextSubIndex");
}

template<class Wire, class Msg>
void CZor7DncRespReadObjValByIndex::body(Wire& wire, Msg& msg)
{
    wire.count16(msg.mData, "CZor7DncRespReadObjValByIndex::DataLen", mcMaxDataLen);
    wire.number(msg.mNextSubIndex, "CZor7DncRespReadObjValByIndex::NextSubIndex");
    wire.bytes(msg.mData, "CZor7DncRespReadObjValByIndex::Data");
}

template<class Wire, class Msg>
void CZor7DncRespWriteObjValByIndex::body(Wire& wire, Msg& msg)
{
    wire.number(msg.mNextSubIndex, "CZor7DncRespWriteObjValByIndex::NextSubIndex");
}

template<class Wire, class Msg>
void CZor7DncRespWriteReadObjValByIndex::body(Wire& wire, Msg& msg)
{
    wire.number(msg.mWStatus, "CZor7DncRespReadObjValByIndex::WStatus");
    wire.number(msg.mRStatus, "CZor7DncRespReadObjValByIndex::RSTatus");
    wire.number(msg.mNextWSubIndex, "CZor7DncRespReadObjValByIndex::NextWSubIndex");
    wire.count16(msg.mRData, "CZor7DncRespReadObjValByIndex::RDataLen", mcMaxDataLen);
    wire.number(msg.mNextRSubIndex, "CZor7DncRespReadObjValByIndex::NextRSubIndex");
    wire.bytes(msg.mRData, "CZor7DncRespReadObjValByIndex::RData");
}

// ---- Headers ----

CZor7DncMsg* CZor7DncMsg::createFromLittleEndianStream(QDataStream& stream, QString& errText)
{
    u8 cmdType = 0;
    CWireReader wire(stream, errText);
    wire.number(cmdType, "Zor7DncHeader::DncCmd");
    if (!wire.ok())
        return nullptr;

    CZor7DncMsg* message = CZor7DncMessages::create(cmdType);
    if (!message)
        errText = QCoreApplication::translate("CZor7DncMsg", "Unknown Zor7 DNC-Cmd 0x%1.").arg(hex(cmdType, 2));
    return message;
}

void CZor7DncMsg::writeToLittleEndianStream(QDataStream& stream) const
{
    CUdpDatagram::writeToLittleEndianStream(stream);
    stream << static_cast<u8>(cmdType());
}

void CZor7DncCmdHdr::writeToLittleEndianStream(QDataStream& stream) const
{
    CZor7DncMsg::writeToLittleEndianStream(stream);
    stream << mSubId << mSerialNo;
}

bool CZor7DncCmdHdr::readFromLittleEndianStream(QDataStream& stream, QString& errText)
{
    CWireReader wire(stream, errText);
    wire.number(mSubId, "Zor7DncHeader::SubId");
    wire.number(mSerialNo, "Zor7DncHeader::SerialNo");
    return wire.ok();
}

void CZor7DncRespHdr::writeToLittleEndianStream(QDataStream& stream) const
{
    CZor7DncMsg::writeToLittleEndianStream(stream);
    stream << static_cast<u8>(mStatus);
}

bool CZor7DncRespHdr::readFromLittleEndianStream(QDataStream& stream, QString& errText)
{
    CWireReader wire(stream, errText);
    wire.number(mStatus, "Zor7DncHeader::Status");
    return wire.ok();
}

// ---- Names and data, cut to what may be sent ----

void CZor7DncCmdReadObjValByName::setName(const char* name)
{
    mName = QByteArray(name).left(mMaxNameLen - 1);
}

bool CZor7DncCmdWriteObjValByName::setName(const char* name)
{
    const QByteArray whole(name);
    mName = whole.left(mMaxNameLen - 1);
    mMaxDataLen = maxDataLenBesideName();
    mData.truncate(mMaxDataLen);
    return mName.size() == whole.size();
}

int CZor7DncCmdWriteObjValByName::setData(const QByteArray& data)
{
    mData = data.left(mMaxDataLen);
    return mData.size();
}

int CZor7DncCmdWriteObjValByIndex::setData(const QByteArray& data)
{
    mData = data.left(maxSendUdpBufferLen());
    return mData.size();
}

int CZor7DncCmdWriteReadObjValByIndex::setWData(const QByteArray& data)
{
    mWData = data.left(maxSendUdpBufferLen());
    return mWData.size();
}

void CZor7DncRespReadObjValByName::setData(const QByteArray& data)
{
    mData = data.left(maxSendUdpBufferLen());
}

void CZor7DncRespReadObjValByIndex::setData(const QByteArray& data)
{
    mData = data.left(maxSendUdpBufferLen());
}

void CZor7DncRespWriteReadObjValByIndex::setRData(const QByteArray& data)
{
    mRData = data.left(maxSendUdpBufferLen());
}
