#include "CZor7SrvMsg.h"

#include "CMsgBodyImpl.h"
#include "Fill.h"
#include "MessageLists.h"

#include <QCoreApplication>

// ---- Bodies, in the order of the wire ----

template<class Wire, class Msg>
void CZor7SrvCmdPing::body(Wire& wire, Msg& msg)
{
    wire.number(msg.mDeviceOffset, "Zor7SrvCmdPing::DeviceOffset");
}

template<class Wire, class Msg>
void CZor7SrvCmdSetUserLevel::body(Wire& wire, Msg& msg)
{
    wire.number(msg.mUserLevel, "CZor7SrvCmdSetUserLevel::UserLevel");
}

template<class Wire, class Msg>
void CZor7SrvRespGetUserLevel::body(Wire& wire, Msg& msg)
{
    wire.number(msg.mUserLevel, "CZor7SrvRespGetUserLevel::UserLevel");
}

// ---- Header ----

CZor7SrvMsg* CZor7SrvMsg::createFromLittleEndianStream(QDataStream& stream, QString& errText)
{
    u8 cmdType = 0;
    NZor7Comm::EZor7Error status = NZor7Comm::E_NONE;
    CWireReader wire(stream, errText);
    wire.number(cmdType, "CZor7SrvMsg::CmdType");
    wire.number(status, "CZor7SrvMsg::Status");
    if (!wire.ok())
        return nullptr;

    CZor7SrvMsg* message = CZor7SrvMessages::create(cmdType);
    if (message)
        message->setStatus(status);
    else
        errText = QCoreApplication::translate("CZor7SrvMsg", "Unknown Zor7 Server-Cmd 0x%1.").arg(hex(cmdType, 2));
    return message;
}

void CZor7SrvMsg::writeToLittleEndianStream(QDataStream& stream) const
{
    CUdpDatagram::writeToLittleEndianStream(stream);
    stream << static_cast<u8>(cmdType()) << static_cast<u8>(mStatus);
}

bool CZor7SrvMsg::readFromLittleEndianStream(QDataStream&, QString&)
{
    return true; // createFromLittleEndianStream has read the header
}

// ---- Ping response ----
//
//   u16 next device offset, u8 server type, u8 n, n * { u32 serial number, u8 sub-ids, u8 info mask },
//   u16 L, L * u16 (UTF-16 text without a terminating zero)

namespace {
constexpr int cDeviceBytes = 6;
constexpr int cFixedBytes = 6; // everything but devices and text
} // namespace

const CPingDevInfo CZor7SrvRespPing::mEmptyDev;

CZor7SrvRespPing::CZor7SrvRespPing()
    : mMaxIdLen(qMin(mMaxIdUtf16, (maxSendUdpBufferLen() - cDeviceBytes) / 2)),
      mMaxDevCnt(maxSendUdpBufferLen() / cDeviceBytes)
{
}

const CPingDevInfo& CZor7SrvRespPing::deviceInfo(int index) const
{
    return index >= 0 && index < devCnt() ? mDeviceInfos.at(index) : mEmptyDev;
}

bool CZor7SrvRespPing::addDevInfo(const CPingDevInfo& info)
{
    if (devCnt() >= mMaxDevCnt)
        return false;
    mDeviceInfos.append(info);
    return true;
}

void CZor7SrvRespPing::setIdString(const QString& text)
{
    mIdString = text.left(mMaxIdLen);
    mMaxDevCnt = maxDevCntBesideId();
    while (devCnt() > mMaxDevCnt)
        mDeviceInfos.removeLast();
}

int CZor7SrvRespPing::maxDevCntBesideId() const
{
    return (maxSendUdpBufferLen() - 2 * mIdString.size()) / cDeviceBytes;
}

void CZor7SrvRespPing::writeToLittleEndianStream(QDataStream& stream) const
{
    CZor7SrvMsg::writeToLittleEndianStream(stream);
    stream << mNextDevOffset << static_cast<u8>(mServerType) << static_cast<u8>(devCnt());
    for (const CPingDevInfo& device : mDeviceInfos)
        stream << device.mSerialNo << device.mSubIdCount << device.mInfoMask;
    stream << static_cast<u16>(mIdString.size());
    for (const QChar character : mIdString)
        stream << static_cast<u16>(character.unicode());
}

bool CZor7SrvRespPing::readFromLittleEndianStream(QDataStream& stream, QString& errText)
{
    u8 count = 0;
    CWireReader wire(stream, errText);
    wire.number(mNextDevOffset, "CZor7SrvRespPing::NextDeviceOffset");
    wire.number(mServerType, "CZor7SrvRespPing::ServerType");
    wire.number(count, "CZor7SrvRespPing::DeviceInfoCount");

    mDeviceInfos.clear();
    for (int i = 0; wire.ok() && i < count; ++i) {
        CPingDevInfo device;
        wire.number(device.mSerialNo, "CZor7SrvRespPing::DevInfo[%1].SerialNo", i);
        wire.number(device.mSubIdCount, "CZor7SrvRespPing::DevInfo[%1].SubIdCount", i);
        wire.number(device.mInfoMask, "CZor7SrvRespPing::DevInfo[%1].InfoMask", i);
        mDeviceInfos.append(device);
    }

    u16 length = 0;
    wire.number(length, "CZor7SrvRespPing::IdStringLength");
    mIdString.clear();
    for (int i = 0; wire.ok() && i < length; ++i) {
        u16 character = 0;
        wire.number(character, "CZor7SrvRespPing::IdString[%1]", i);
        mIdString.append(QChar(character));
    }
    mMaxDevCnt = maxDevCntBesideId();
    return wire.ok();
}

int CZor7SrvRespPing::size() const
{
    return CZor7SrvMsg::size() + cFixedBytes + cDeviceBytes * devCnt() + 2 * mIdString.size();
}

QString CZor7SrvRespPing::msgStr() const
{
    return QStringLiteral("Z7SrvResp_Ping");
}
