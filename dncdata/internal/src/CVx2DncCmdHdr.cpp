#include "CVx2DncCmdHdr.h"

#include "CMsgBodyImpl.h"
#include "Fill.h"
#include "MessageLists.h"

#include <QCoreApplication>

// ---- Bodies of the commands, in the order of the wire ----

template<class Wire, class Msg>
void CVx2DncCmdReadDataMem::body(Wire& wire, Msg& msg)
{
    wire.number(msg.mCount, "CVx2DncCmdReadDataMem::Count");
    wire.number(msg.mAddr, "CVx2DncCmdReadDataMem::Addr");
}

template<class Wire, class Msg>
void CVx2DncCmdWriteDataMem::body(Wire& wire, Msg& msg)
{
    wire.words8(msg.mData, "CVx2DncCmdReadDataMem::Count", mcMaxWords);
    wire.number(msg.mAddr, "CVx2DncCmdReadDataMem::Addr");
    wire.bytes(msg.mData, "CVx2DncCmdReadDataMem::Data");
}

template<class Wire, class Msg>
void CVx2DncCmdExecOpCmd::body(Wire& wire, Msg& msg)
{
    wire.count8(msg.mData, "CVx2DncCmdExecOpCmd::Count", mMaxData);
    wire.number(msg.mCmd, "CVx2DncCmdExecOpCmd::Cmd");
    wire.number(msg.mOpt, "CVx2DncCmdExecOpCmd::Opt");
    wire.bytes(msg.mData, "CVx2DncCmdExecOpCmd::Data");
}

template<class Wire, class Msg>
void CVx2DncCmdReadParameter::body(Wire& wire, Msg& msg)
{
    wire.number(msg.mIndex, "CVx2DncCmdReadParameter::Index");
    wire.number(msg.mSubIndex, "CVx2DncCmdReadParameter::SubIndex");
}

template<class Wire, class Msg>
void CVx2DncCmdWriteParameter::body(Wire& wire, Msg& msg)
{
    wire.number(msg.mIndex, "CVx2DncCmdWriteParameter::Index");
    wire.number(msg.mSubIndex, "CVx2DncCmdWriteParameter::SubIndex");
    wire.number(msg.mSizeCode, "CVx2DncCmdWriteParameter::SizeCode");
    wire.fixed(msg.mValue, mcValueLen, "CVx2DncCmdWriteParameter::Data");
}

template<class Wire, class Msg>
void CVx2DncCmdReadWideObject::body(Wire& wire, Msg& msg)
{
    wire.number(msg.mIndex, "CVx2DncCmdReadWideObject::Index");
    wire.number(msg.mSubIndex, "CVx2DncCmdReadWideObject::SubIndex");
}

template<class Wire, class Msg>
void CVx2DncCmdWriteWideObject::body(Wire& wire, Msg& msg)
{
    wire.number(msg.mIndex, "CVx2DncCmdWriteWideObject::Index");
    wire.number(msg.mSubIndex, "CVx2DncCmdWriteWideObject::SubIndex");
    wire.count8(msg.mData, "CVx2DncCmdWriteWideObject::Count", mMaxData);
    wire.bytes(msg.mData, "CVx2DncCmdWriteWideObject::Data");
}

// ---- Bodies of the responses; the data length stands in their header ----

namespace {
constexpr char cDataLenLabel[] = "Vx2DncHdr::DataLen";
constexpr char cResponseDataLabel[] = "CVx2DncRespReadParameter::Data"; // shared by all three that carry data
} // namespace

template<class Wire, class Msg>
void CVx2DncRespReadDataMem::body(Wire& wire, Msg& msg)
{
    wire.countInHeader(msg.dataLen(), cDataLenLabel, mcMaxData, 0);
    wire.bytes(msg.mData, cResponseDataLabel);
}

template<class Wire, class Msg>
void CVx2DncRespCheckOpCmd::body(Wire& wire, Msg& msg)
{
    wire.number(msg.mCmd, "");
    wire.number(msg.mOpt, "");
    wire.number(msg.mStatus, "");
    wire.number(msg.mExStatus, "");
}

template<class Wire, class Msg>
void CVx2DncRespReadParameter::body(Wire& wire, Msg& msg)
{
    wire.number(msg.mSizeErrorCode, "CVx2DncRespReadParameter::SizeErrorCode");
    wire.countInHeader(msg.dataLen(), cDataLenLabel, mcMaxValueLen + 1, 1); // the size code counts as well
    wire.bytes(msg.mValue, cResponseDataLabel);
}

template<class Wire, class Msg>
void CVx2DncRespWriteParameter::body(Wire& wire, Msg& msg)
{
    wire.number(msg.mErrorCode, "CVx2DncRespWriteParameter::ErrorCode");
}

template<class Wire, class Msg>
void CVx2DncRespReadWideObject::body(Wire& wire, Msg& msg)
{
    wire.count8(msg.mData, "CVx2DncRespReadParameter::Count", mMaxData);
    wire.number(msg.mErrorCode, "CVx2DncRespReadParameter::ErrorCode");
    wire.bytes(msg.mData, cResponseDataLabel);
}

// ---- Headers ----

CVx2DncCmdHdr* CVx2DncCmdHdr::createFromLittleEndianStream(QDataStream& stream, QString& errText)
{
    u32 moduleAddr = 0;
    u8 cmdByte = 0;
    u8 reserved = 0;
    CWireReader wire(stream, errText);
    wire.number(moduleAddr, "Vx2DncHdr::Module");
    wire.number(cmdByte, "Vx2DncHdr::Cmd");
    wire.number(reserved, "Vx2DncHdr::Res0");
    if (!wire.ok())
        return nullptr;

    const int cmdType = cmdByte & ~mToggleMask;
    CVx2DncCmdHdr* message = CVx2DncMessages::create(cmdType);
    if (message) {
        message->setModuleAddr(moduleAddr);
        message->setToggle((cmdByte & mToggleMask) != 0);
    } else {
        errText = QCoreApplication::translate("CVx2DncCmdHdr", "Unknown VX2 DNC-Cmd 0x%1.").arg(hex(cmdType, 2));
    }
    return message;
}

void CVx2DncCmdHdr::writeToLittleEndianStream(QDataStream& stream) const
{
    const u8 reserved = 0;
    CUdpDatagram::writeToLittleEndianStream(stream);
    stream << mModuleAddr << static_cast<u8>(cmdType() | (mToggle ? mToggleMask : 0)) << reserved;
}

bool CVx2DncCmdHdr::readFromLittleEndianStream(QDataStream&, QString&)
{
    return true; // createFromLittleEndianStream has read the header
}

void CVx2DncRespHdr::writeToLittleEndianStream(QDataStream& stream) const
{
    CVx2DncCmdHdr::writeToLittleEndianStream(stream);
    stream << mDataLen << static_cast<u8>(mDncStatus);
}

bool CVx2DncRespHdr::readFromLittleEndianStream(QDataStream& stream, QString& errText)
{
    CWireReader wire(stream, errText);
    wire.number(mDataLen, cDataLenLabel);
    wire.number(mDncStatus, "Vx2DncHdr::Status");
    return wire.ok();
}

// ---- Values ----

u8 CVx2DncCmdHdr::SizeToSizeCode(int size)
{
    switch (size) {
    case 1:
        return 0x0C;
    case 2:
        return 0x08;
    case 3:
        return 0x04;
    case 8:
        return 0x10;
    default:
        return 0x00;
    }
}

int CVx2DncCmdHdr::SizeCodeToSize(u8 sizeCode)
{
    switch (sizeCode) {
    case 0x0C:
        return 1;
    case 0x08:
        return 2;
    case 0x04:
        return 3;
    case 0x10:
        return 8;
    default:
        return 4;
    }
}

void CVx2DncCmdWriteDataMem::setData(const QByteArray& data)
{
    mData = data.left(2 * qMin(mcMaxWords, data.size() / 2));
}

void CVx2DncCmdWriteParameter::setData(const QByteArray& data)
{
    mSizeCode = SizeToSizeCode(data.size());
    mValue = data.leftJustified(mcValueLen, '\0', true);
}

void CVx2DncRespReadDataMem::setData(const QByteArray& data)
{
    mData = data.left(mcMaxData);
    setDataLen(mData.size());
}

void CVx2DncRespReadParameter::setData(const QByteArray& data)
{
    mValue = data.left(data.size() >= mcMaxValueLen ? mcMaxValueLen : 4);
    mSizeErrorCode = SizeToSizeCode(mValue.size());
    setDataLen(1 + mValue.size());
}

void CVx2DncRespReadParameter::setError(u8 errorCode)
{
    mValue.clear();
    mSizeErrorCode = errorCode;
    setDataLen(1);
}

void CVx2DncRespReadWideObject::setData(const QByteArray& data)
{
    mData = data.left(mMaxData);
    setDataLen(2 + mData.size());
}

QString CVx2DncRespWriteWideObject::msgStr() const
{
    return QStringLiteral("CVx2DncRespWriteWideObject");
}
