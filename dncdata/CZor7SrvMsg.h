// Zor7 server messages: they address a command server as a whole. Ping, user level, and the error response.
#pragma once

#include "CMsgBody.h"
#include "CPingDevInfo.h"
#include "NZor7Comm.h"

#include <QList>

class Z7_EXPORT CZor7SrvMsg : public CUdpDatagram
{
public:
    void writeToLittleEndianStream(QDataStream& stream) const override;
    bool readFromLittleEndianStream(QDataStream& stream, QString& errText) override = 0;
    int size() const override { return mcHeaderSize + 2; }
    u8 calcCheckSum() const override { return calcCheckSumWithBody(); }
    E_UdpMsgType msgType() const override { return E_MSG_ZOR7_SRV; }
    virtual int cmdType() const = 0;

    NZor7Comm::EZor7Error status() const { return mStatus; }
    void setStatus(NZor7Comm::EZor7Error status) { mStatus = status; }

    // Makes the message whose command type comes next in the stream; the parser then reads its body.
    static CZor7SrvMsg* createFromLittleEndianStream(QDataStream& stream, QString& errText);

private:
    NZor7Comm::EZor7Error mStatus = NZor7Comm::E_NONE;
};

// Which devices does the server serve? The checksum of a Ping and of its answer is always 0, so that a client can ask
// before it knows whether the server wants checksums.
class Z7_EXPORT CZor7SrvCmdPing : public CMsgBody<CZor7SrvCmdPing, CZor7SrvMsg, 0x01>
{
public:
    static constexpr char mcName[] = "Z7SrvCmd_Ping";

    u8 calcCheckSum() const override { return 0; }

    // Index of the first device wanted.
    u16 deviceOffset() const { return mDeviceOffset; }
    void setDeviceOffset(u16 offset) { mDeviceOffset = offset; }

private:
    friend CMsgBody;
    template<class Wire, class Msg>
    static void body(Wire& wire, Msg& msg);

    u16 mDeviceOffset = 0;
};

class Z7_EXPORT CZor7SrvRespPing : public CZor7SrvMsg
{
public:
    static constexpr int mcCmdType = 0x81;
    static constexpr int mMaxIdUtf16 = 128;
    static const CPingDevInfo mEmptyDev;

    CZor7SrvRespPing();

    void writeToLittleEndianStream(QDataStream& stream) const override;
    bool readFromLittleEndianStream(QDataStream& stream, QString& errText) override;
    int size() const override;
    u8 calcCheckSum() const override { return 0; }
    QString msgStr() const override;
    int cmdType() const override { return mcCmdType; }

    // The offset for the next Ping when not all devices fitted, else 0.
    u16 nextDevOffset() const { return mNextDevOffset; }
    void setNextDevOffset(u16 offset) { mNextDevOffset = offset; }

    NZor7Comm::EServerType serverType() const { return mServerType; }
    void setServerType(NZor7Comm::EServerType type) { mServerType = type; }

    int devCnt() const { return mDeviceInfos.size(); }
    const CPingDevInfo& deviceInfo(int index) const; // mEmptyDev when there is none
    QList<CPingDevInfo> deviceInfos() const { return mDeviceInfos; }
    bool addDevInfo(const CPingDevInfo& info); // false when the datagram is full

    // A longer text is cut; devices that no longer fit beside it are dropped from the end.
    QString idString() const { return mIdString; }
    void setIdString(const QString& text);

private:
    int maxDevCntBesideId() const;

    int mMaxIdLen;
    int mMaxDevCnt;
    u16 mNextDevOffset = 0;
    NZor7Comm::EServerType mServerType = NZor7Comm::E_TYPE_UNKNOWN;
    QList<CPingDevInfo> mDeviceInfos;
    QString mIdString;
};

// Sets the user level under which the client's later accesses are checked.
class Z7_EXPORT CZor7SrvCmdSetUserLevel : public CMsgBody<CZor7SrvCmdSetUserLevel, CZor7SrvMsg, 0x03>
{
public:
    static constexpr char mcName[] = "Z7SrvCmd_SetUserLevel";

    u16 userLevel() const { return mUserLevel; }
    void setUserLevel(u16 level) { mUserLevel = level; }

private:
    friend CMsgBody;
    template<class Wire, class Msg>
    static void body(Wire& wire, Msg& msg);

    u16 mUserLevel = 0;
};

class Z7_EXPORT CZor7SrvRespSetUserLevel : public CMsgBody<CZor7SrvRespSetUserLevel, CZor7SrvMsg, 0x83>
{
public:
    static constexpr char mcName[] = "Z7SrvResp_SetUserLevel";
};

class Z7_EXPORT CZor7SrvCmdGetUserLevel : public CMsgBody<CZor7SrvCmdGetUserLevel, CZor7SrvMsg, 0x04>
{
public:
    static constexpr char mcName[] = "Z7SrvCmd_GetUserLevel";
};

class Z7_EXPORT CZor7SrvRespGetUserLevel : public CMsgBody<CZor7SrvRespGetUserLevel, CZor7SrvMsg, 0x84>
{
public:
    static constexpr char mcName[] = "Z7SrvResp_GetUserLevel";

    u16 userLevel() const { return mUserLevel; }
    void setUserLevel(u16 level) { mUserLevel = level; }

private:
    friend CMsgBody;
    template<class Wire, class Msg>
    static void body(Wire& wire, Msg& msg);

    u16 mUserLevel = 0;
};

// The status says what went wrong.
class Z7_EXPORT CZor7SrvRespError : public CMsgBody<CZor7SrvRespError, CZor7SrvMsg, 0xFF>
{
public:
    static constexpr char mcName[] = "Z7SrvResp_Error";
};
