// Zor7 DNC messages: they read and write the objects of a device's dictionary, by name or by index.
//
// The sub-index is the place within the object's value at which an access begins; a response says at which sub-index
// the next access would go on, or 0. Setters cut names and data to what may be sent, without a word unless they return
// something.
#pragma once

#include "CMsgBody.h"
#include "NZor7Comm.h"

class Z7_EXPORT CZor7DncMsg : public CUdpDatagram
{
public:
    static constexpr int mMaxObjNameLen = 512; // with the terminating zero

    void writeToLittleEndianStream(QDataStream& stream) const override;
    int size() const override { return mcHeaderSize + 1; }
    u8 calcCheckSum() const override { return calcCheckSumWithBody(); }
    E_UdpMsgType msgType() const override { return E_MSG_ZOR7_DNC; }
    virtual int cmdType() const = 0;

    // Makes the message whose command type comes next in the stream; the parser then reads the rest.
    static CZor7DncMsg* createFromLittleEndianStream(QDataStream& stream, QString& errText);
};

// ---- Commands ----

class Z7_EXPORT CZor7DncCmdHdr : public CZor7DncMsg
{
public:
    void writeToLittleEndianStream(QDataStream& stream) const override;
    bool readFromLittleEndianStream(QDataStream& stream, QString& errText) override;
    int size() const override { return CZor7DncMsg::size() + 5; }

    // The addressed device and its sub-device, see CSubDeviceAddress. Serial number 0 is any device.
    u8 subId() const { return mSubId; }
    void setSubId(u8 subId) { mSubId = subId; }
    u32 serialNo() const { return mSerialNo; }
    void setSerialNo(u32 serialNo) { mSerialNo = serialNo; }

private:
    u8 mSubId = 0;
    u32 mSerialNo = 0;
};

class Z7_EXPORT CZor7DncCmdReadObjValByName : public CMsgBody<CZor7DncCmdReadObjValByName, CZor7DncCmdHdr, 0x01>
{
public:
    static constexpr char mcName[] = "Z7DncCmd_ReadObjValByName";

    u16 sizeWanted() const { return mSizeWanted; }
    void setSizeWanted(u16 size) { mSizeWanted = size; }
    u32 subIndex() const { return mSubIndex; }
    void setSubIndex(u32 subIndex) { mSubIndex = subIndex; }
    const char* name() const { return mName.constData(); } // never null
    void setName(const char* name);

private:
    friend CMsgBody;
    template<class Wire, class Msg>
    static void body(Wire& wire, Msg& msg);

    u16 mSizeWanted = 0;
    u32 mSubIndex = 0;
    QByteArray mName;
    int mMaxNameLen = qMin(mMaxObjNameLen, maxSendUdpBufferLen());
};

class Z7_EXPORT CZor7DncCmdWriteObjValByName : public CMsgBody<CZor7DncCmdWriteObjValByName, CZor7DncCmdHdr, 0x02>
{
public:
    static constexpr char mcName[] = "Z7DncCmd_WriteObjValByName";

    u32 subIndex() const { return mSubIndex; }
    void setSubIndex(u32 subIndex) { mSubIndex = subIndex; }
    const char* name() const { return mName.constData(); } // never null
    bool setName(const char* name);                        // false when the name was cut
    QByteArray data() const { return mData; }
    int setData(const QByteArray& data); // the number of bytes kept; the name takes its room first

private:
    friend CMsgBody;
    template<class Wire, class Msg>
    static void body(Wire& wire, Msg& msg);
    int maxDataLenBesideName() const { return maxSendUdpBufferLen() - mName.size() - 1; }

    u32 mSubIndex = 0;
    QByteArray mName;
    QByteArray mData;
    int mMaxNameLen = maxSendUdpBufferLen() >= mMaxObjNameLen + 8 ? mMaxObjNameLen : maxSendUdpBufferLen() - 8;
    int mMaxDataLen = maxSendUdpBufferLen() - mMaxNameLen;
};

class Z7_EXPORT CZor7DncCmdReadObjValByIndex : public CMsgBody<CZor7DncCmdReadObjValByIndex, CZor7DncCmdHdr, 0x03>
{
public:
    static constexpr char mcName[] = "Z7DncCmd_ReadObjValByIndex";

    u16 sizeWanted() const { return mSizeWanted; }
    void setSizeWanted(u16 size) { mSizeWanted = size; }
    u32 subIndex() const { return mSubIndex; }
    void setSubIndex(u32 subIndex) { mSubIndex = subIndex; }
    u32 index() const { return mIndex; }
    void setIndex(u32 index) { mIndex = index; }

private:
    friend CMsgBody;
    template<class Wire, class Msg>
    static void body(Wire& wire, Msg& msg);

    u16 mSizeWanted = 0;
    u32 mSubIndex = 0;
    u32 mIndex = 0;
};

class Z7_EXPORT CZor7DncCmdWriteObjValByIndex : public CMsgBody<CZor7DncCmdWriteObjValByIndex, CZor7DncCmdHdr, 0x04>
{
public:
    static constexpr char mcName[] = "Z7DncCmd_WriteObjValByIndex";

    u32 index() const { return mIndex; }
    void setIndex(u32 index) { mIndex = index; }
    u32 subIndex() const { return mSubIndex; }
    void setSubIndex(u32 subIndex) { mSubIndex = subIndex; }
    QByteArray data() const { return mData; }
    int setData(const QByteArray& data); // the number of bytes kept

private:
    friend CMsgBody;
    template<class Wire, class Msg>
    static void body(Wire& wire, Msg& msg);

    u32 mIndex = 0;
    u32 mSubIndex = 0;
    QByteArray mData;
};

// Writes one object and reads another in one exchange.
class Z7_EXPORT CZor7DncCmdWriteReadObjValByIndex
    : public CMsgBody<CZor7DncCmdWriteReadObjValByIndex, CZor7DncCmdHdr, 0x07>
{
public:
    static constexpr char mcName[] = "Z7DncCmd_WriteReadObjValByIndex";

    u32 wIndex() const { return mWIndex; }
    void setWIndex(u32 index) { mWIndex = index; }
    u32 wSubIndex() const { return mWSubIndex; }
    void setWSubIndex(u32 subIndex) { mWSubIndex = subIndex; }
    QByteArray wData() const { return mWData; }
    int setWData(const QByteArray& data); // the number of bytes kept
    u16 rSizeWanted() const { return mRSizeWanted; }
    void setRSizeWanted(u16 size) { mRSizeWanted = size; }
    u32 rSubIndex() const { return mRSubIndex; }
    void setRSubIndex(u32 subIndex) { mRSubIndex = subIndex; }
    u32 rIndex() const { return mRIndex; }
    void setRIndex(u32 index) { mRIndex = index; }

private:
    friend CMsgBody;
    template<class Wire, class Msg>
    static void body(Wire& wire, Msg& msg);

    u32 mWIndex = 0;
    u32 mWSubIndex = 0;
    QByteArray mWData;
    u16 mRSizeWanted = 0;
    u32 mRSubIndex = 0;
    u32 mRIndex = 0;
};

// ---- Responses ----

class Z7_EXPORT CZor7DncRespHdr : public CZor7DncMsg
{
public:
    static constexpr int mcMaxDataLen = 1280; // accepted from a server, whatever we may send ourselves

    void writeToLittleEndianStream(QDataStream& stream) const override;
    bool readFromLittleEndianStream(QDataStream& stream, QString& errText) override;
    int size() const override { return CZor7DncMsg::size() + 1; }

    NZor7Comm::EZor7Error status() const { return mStatus; }
    void setStatus(NZor7Comm::EZor7Error status) { mStatus = status; }

private:
    NZor7Comm::EZor7Error mStatus = NZor7Comm::E_NONE;
};

class Z7_EXPORT CZor7DncRespReadObjValByName : public CMsgBody<CZor7DncRespReadObjValByName, CZor7DncRespHdr, 0x81>
{
public:
    static constexpr char mcName[] = "Z7DncResp_ReadObjValByName";

    u32 index() const { return mIndex; } // of the object with that name
    void setIndex(u32 index) { mIndex = index; }
    u32 nextSubIndex() const { return mNextSubIndex; }
    void setNextSubindex(u32 subIndex) { mNextSubIndex = subIndex; }
    QByteArray data() const { return mData; }
    void setData(const QByteArray& data);

private:
    friend CMsgBody;
    template<class Wire, class Msg>
    static void body(Wire& wire, Msg& msg);

    u32 mIndex = 0;
    u32 mNextSubIndex = 0;
    QByteArray mData;
};

class Z7_EXPORT CZor7DncRespWriteObjValByName : public CMsgBody<CZor7DncRespWriteObjValByName, CZor7DncRespHdr, 0x82>
{
public:
    static constexpr char mcName[] = "Z7DncResp_WriteObjValByName";

    u32 index() const { return mIndex; } // of the object with that name
    void setIndex(u32 index) { mIndex = index; }
    u32 nextSubIndex() const { return mNextSubIndex; }
    void setNextSubindex(u32 subIndex) { mNextSubIndex = subIndex; }

private:
    friend CMsgBody;
    template<class Wire, class Msg>
    static void body(Wire& wire, Msg& msg);

    u32 mIndex = 0;
    u32 mNextSubIndex = 0;
};

class Z7_EXPORT CZor7DncRespReadObjValByIndex : public CMsgBody<CZor7DncRespReadObjValByIndex, CZor7DncRespHdr, 0x83>
{
public:
    static constexpr char mcName[] = "Z7DncResp_ReadObjValByIndex";

    u32 nextSubIndex() const { return mNextSubIndex; }
    void setNextSubindex(u32 subIndex) { mNextSubIndex = subIndex; }
    QByteArray data() const { return mData; }
    void setData(const QByteArray& data);

private:
    friend CMsgBody;
    template<class Wire, class Msg>
    static void body(Wire& wire, Msg& msg);

    u32 mNextSubIndex = 0;
    QByteArray mData;
};

class Z7_EXPORT CZor7DncRespWriteObjValByIndex : public CMsgBody<CZor7DncRespWriteObjValByIndex, CZor7DncRespHdr, 0x84>
{
public:
    static constexpr char mcName[] = "Z7DncResp_WriteObjValByIndex";

    u32 nextSubIndex() const { return mNextSubIndex; }
    void setNextSubindex(u32 subIndex) { mNextSubIndex = subIndex; }

private:
    friend CMsgBody;
    template<class Wire, class Msg>
    static void body(Wire& wire, Msg& msg);

    u32 mNextSubIndex = 0;
};

class Z7_EXPORT CZor7DncRespWriteReadObjValByIndex
    : public CMsgBody<CZor7DncRespWriteReadObjValByIndex, CZor7DncRespHdr, 0x87>
{
public:
    static constexpr char mcName[] = "Z7DncResp_WriteReadObjValByIndex";

    NZor7Comm::EZor7Error wStatus() const { return mWStatus; }
    void setWStatus(NZor7Comm::EZor7Error status) { mWStatus = status; }
    NZor7Comm::EZor7Error rStatus() const { return mRStatus; }
    void setRStatus(NZor7Comm::EZor7Error status) { mRStatus = status; }
    u32 nextWSubIndex() const { return mNextWSubIndex; }
    void setNextWSubindex(u32 subIndex) { mNextWSubIndex = subIndex; }
    u32 nextRSubIndex() const { return mNextRSubIndex; }
    void setNextRSubindex(u32 subIndex) { mNextRSubIndex = subIndex; }
    QByteArray rData() const { return mRData; }
    void setRData(const QByteArray& data);

private:
    friend CMsgBody;
    template<class Wire, class Msg>
    static void body(Wire& wire, Msg& msg);

    NZor7Comm::EZor7Error mWStatus = NZor7Comm::E_NONE;
    NZor7Comm::EZor7Error mRStatus = NZor7Comm::E_NONE;
    u32 mNextWSubIndex = 0;
    u32 mNextRSubIndex = 0;
    QByteArray mRData;
};

// The status says what went wrong.
class Z7_EXPORT CZor7DncRespError : public CMsgBody<CZor7DncRespError, CZor7DncRespHdr, 0xFF>
{
public:
    static constexpr char mcName[] = "Z7DncResp_Error";
};
