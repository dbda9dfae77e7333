// VX2 DNC messages: the command set of the older drive family. They read and write data memory, parameters and wide
// objects of one module on the drive bus, or start and poll an operation command.
//
// Commands and responses share one message type; the command type of a response has bit 7 set. Setters cut data to
// what fits, without a word. The checksum covers only the datagram header.
#pragma once

#include "CMsgBody.h"
#include "NDncComm.h"

class Z7_EXPORT CVx2DncCmdHdr : public CUdpDatagram
{
public:
    static constexpr u8 mToggleMask = 0x40; // in the command byte

    void writeToLittleEndianStream(QDataStream& stream) const override;
    bool readFromLittleEndianStream(QDataStream& stream, QString& errText) override = 0;
    int size() const override { return mcHeaderSize + 6; }
    E_UdpMsgType msgType() const override { return E_MSG_VX2_DNC; }
    virtual int cmdType() const = 0;

    u32 moduleAddr() const { return mModuleAddr; }
    void setModuleAddr(u32 addr) { mModuleAddr = addr; }
    u8 servoAddr() const { return static_cast<u8>(mModuleAddr & 0xFF); }
    u32 powerAddr() const { return mModuleAddr >> 8; }
    bool toggle() const { return mToggle; }
    void setToggle(bool toggle) { mToggle = toggle; }

    // How many of a parameter's value bytes count. Sizes without a code of their own get that of 4 bytes.
    static u8 SizeToSizeCode(int size);
    static int SizeCodeToSize(u8 sizeCode);

    // Makes the message whose header comes next in the stream; the parser then reads the rest.
    static CVx2DncCmdHdr* createFromLittleEndianStream(QDataStream& stream, QString& errText);

private:
    u32 mModuleAddr = 0;
    bool mToggle = false;
};

// ---- Commands ----

class Z7_EXPORT CVx2DncCmdReadDataMem : public CMsgBody<CVx2DncCmdReadDataMem, CVx2DncCmdHdr, 0x03>
{
public:
    static constexpr char mcName[] = "CVx2DncCmdReadDataMem";
    static constexpr u8 mcMaxWords = 24;

    u8 count() const { return mCount; } // words of 16 bits
    void setCount(u8 words) { mCount = qMin(words, mcMaxWords); }
    u16 addr() const { return mAddr; }
    void setAddr(u16 addr) { mAddr = addr; }

private:
    friend CMsgBody;
    template<class Wire, class Msg>
    static void body(Wire& wire, Msg& msg);

    u8 mCount = 0;
    u16 mAddr = 0;
};

class Z7_EXPORT CVx2DncCmdWriteDataMem : public CMsgBody<CVx2DncCmdWriteDataMem, CVx2DncCmdHdr, 0x04>
{
public:
    static constexpr char mcName[] = "CVx2DncCmdWriteDataMem";
    static constexpr int mcMaxWords = 24;

    u16 addr() const { return mAddr; }
    void setAddr(u16 addr) { mAddr = addr; }
    QByteArray data() const { return mData; }
    void setData(const QByteArray& data); // whole words of 16 bits

private:
    friend CMsgBody;
    template<class Wire, class Msg>
    static void body(Wire& wire, Msg& msg);

    u16 mAddr = 0;
    QByteArray mData;
};

// Starts an operation command; CheckOpCmd asks how it goes.
class Z7_EXPORT CVx2DncCmdExecOpCmd : public CMsgBody<CVx2DncCmdExecOpCmd, CVx2DncCmdHdr, 0x09>
{
public:
    static constexpr char mcName[] = "CVx2DncCmdExecOpCmd";
    static constexpr int mMaxData = 48;

    u8 cmd() const { return mCmd; }
    void setCmd(u8 cmd) { mCmd = cmd; }
    u8 opt() const { return mOpt; }
    void setOpt(u8 opt) { mOpt = opt; }
    QByteArray data() const { return mData; }
    void setData(const QByteArray& data) { mData = data.left(mMaxData); }

private:
    friend CMsgBody;
    template<class Wire, class Msg>
    static void body(Wire& wire, Msg& msg);

    u8 mCmd = 0;
    u8 mOpt = 0;
    QByteArray mData;
};

class Z7_EXPORT CVx2DncCmdCheckOpCmd : public CMsgBody<CVx2DncCmdCheckOpCmd, CVx2DncCmdHdr, 0x0A>
{
public:
    static constexpr char mcName[] = "CVx2DncCmdCheckOpCmd";
};

class Z7_EXPORT CVx2DncCmdReadParameter : public CMsgBody<CVx2DncCmdReadParameter, CVx2DncCmdHdr, 0x0B>
{
public:
    static constexpr char mcName[] = "CVx2DncCmdReadParameter";

    u16 index() const { return mIndex; }
    void setIndex(u16 index) { mIndex = index; }
    u8 subIndex() const { return mSubIndex; }
    void setSubIndex(u8 subIndex) { mSubIndex = subIndex; }

private:
    friend CMsgBody;
    template<class Wire, class Msg>
    static void body(Wire& wire, Msg& msg);

    u16 mIndex = 0;
    u8 mSubIndex = 0;
};

class Z7_EXPORT CVx2DncCmdWriteParameter : public CMsgBody<CVx2DncCmdWriteParameter, CVx2DncCmdHdr, 0x0C>
{
public:
    static constexpr char mcName[] = "CVx2DncCmdWriteParameter";
    static constexpr int mcValueLen = 8; // always sent whole; the size code says how many bytes count

    u16 index() const { return mIndex; }
    void setIndex(u16 index) { mIndex = index; }
    u8 subIndex() const { return mSubIndex; }
    void setSubIndex(u8 subIndex) { mSubIndex = subIndex; }
    u8 sizeCode() const { return mSizeCode; }
    QByteArray data() const { return mValue.left(SizeCodeToSize(mSizeCode)); }
    void setData(const QByteArray& data);

private:
    friend CMsgBody;
    template<class Wire, class Msg>
    static void body(Wire& wire, Msg& msg);

    u16 mIndex = 0;
    u8 mSubIndex = 0;
    u8 mSizeCode = 0;
    QByteArray mValue = QByteArray(mcValueLen, '\0');
};

class Z7_EXPORT CVx2DncCmdReadWideObject : public CMsgBody<CVx2DncCmdReadWideObject, CVx2DncCmdHdr, 0x0D>
{
public:
    static constexpr char mcName[] = "CVx2DncCmdReadWideObject";

    u16 index() const { return mIndex; }
    void setIndex(u16 index) { mIndex = index; }
    u32 subIndex() const { return mSubIndex; }
    void setSubIndex(u32 subIndex) { mSubIndex = subIndex; }

private:
    friend CMsgBody;
    template<class Wire, class Msg>
    static void body(Wire& wire, Msg& msg);

    u16 mIndex = 0;
    u32 mSubIndex = 0;
};

class Z7_EXPORT CVx2DncCmdWriteWideObject : public CMsgBody<CVx2DncCmdWriteWideObject, CVx2DncCmdHdr, 0x0E>
{
public:
    static constexpr char mcName[] = "CVx2DncCmdWriteWideObject";
    static constexpr int mMaxData = 48;

    u16 index() const { return mIndex; }
    void setIndex(u16 index) { mIndex = index; }
    u32 subIndex() const { return mSubIndex; }
    void setSubIndex(u32 subIndex) { mSubIndex = subIndex; }
    QByteArray data() const { return mData; }
    void setData(const QByteArray& data) { mData = data.left(mMaxData); }

private:
    friend CMsgBody;
    template<class Wire, class Msg>
    static void body(Wire& wire, Msg& msg);

    u16 mIndex = 0;
    u32 mSubIndex = 0;
    QByteArray mData;
};

// ---- Responses ----

class Z7_EXPORT CVx2DncRespHdr : public CVx2DncCmdHdr
{
public:
    void writeToLittleEndianStream(QDataStream& stream) const override;
    bool readFromLittleEndianStream(QDataStream& stream, QString& errText) override;
    int size() const override { return CVx2DncCmdHdr::size() + 2; }

    u8 dataLen() const { return mDataLen; } // kept by the setters of each response
    NDncComm::ECommError dncStatus() const { return mDncStatus; }
    void setDncStatus(NDncComm::ECommError status) { mDncStatus = status; }

protected:
    explicit CVx2DncRespHdr(u8 dataLen = 0) : mDataLen(dataLen) { }
    void setDataLen(int dataLen) { mDataLen = static_cast<u8>(dataLen); }

private:
    u8 mDataLen;
    NDncComm::ECommError mDncStatus = NDncComm::E_COMM_NONE;
};

class Z7_EXPORT CVx2DncRespReadDataMem : public CMsgBody<CVx2DncRespReadDataMem, CVx2DncRespHdr, 0x83>
{
public:
    static constexpr char mcName[] = "CVx2DncRespReadDataMem";
    static constexpr int mcMaxData = 48;

    QByteArray data() const { return mData; }
    void setData(const QByteArray& data);

private:
    friend CMsgBody;
    template<class Wire, class Msg>
    static void body(Wire& wire, Msg& msg);

    QByteArray mData;
};

class Z7_EXPORT CVx2DncRespWriteDataMem : public CMsgBody<CVx2DncRespWriteDataMem, CVx2DncRespHdr, 0x84>
{
public:
    static constexpr char mcName[] = "Cvx2DncRespWriteDataMem";
};

class Z7_EXPORT CVx2DncRespExecOpCmd : public CMsgBody<CVx2DncRespExecOpCmd, CVx2DncRespHdr, 0x89>
{
public:
    static constexpr char mcName[] = "CVx2DncRespExecOpCmd";
};

class Z7_EXPORT CVx2DncRespCheckOpCmd : public CMsgBody<CVx2DncRespCheckOpCmd, CVx2DncRespHdr, 0x8A>
{
public:
    static constexpr char mcName[] = "CVx2DncRespCheckOpCmd";

    CVx2DncRespCheckOpCmd() { setDataLen(4); }

    u8 cmd() const { return mCmd; }
    void setCmd(u8 cmd) { mCmd = cmd; }
    u8 opt() const { return mOpt; }
    void setOpt(u8 opt) { mOpt = opt; }
    u8 status() const { return mStatus; }
    void setStatus(u8 status) { mStatus = status; }
    u8 exStatus() const { return mExStatus; }
    void setExStatus(u8 status) { mExStatus = status; }

private:
    friend CMsgBody;
    template<class Wire, class Msg>
    static void body(Wire& wire, Msg& msg);

    u8 mCmd = 0;
    u8 mOpt = 0;
    u8 mStatus = 0;
    u8 mExStatus = 0;
};

// Carries either a value with its size code or an error code without a value.
class Z7_EXPORT CVx2DncRespReadParameter : public CMsgBody<CVx2DncRespReadParameter, CVx2DncRespHdr, 0x8B>
{
public:
    static constexpr char mcName[] = "CVx2DncRespReadParameter";
    static constexpr int mcMaxValueLen = 8;

    CVx2DncRespReadParameter() { setDataLen(1); }

    u8 sizeErrorCode() const { return mSizeErrorCode; }
    QByteArray data() const { return mValue; }
    void setData(const QByteArray& data); // 5 to 7 bytes are cut to 4, longer values to 8
    void setError(u8 errorCode);

private:
    friend CMsgBody;
    template<class Wire, class Msg>
    static void body(Wire& wire, Msg& msg);

    u8 mSizeErrorCode = 0;
    QByteArray mValue;
};

class Z7_EXPORT CVx2DncRespWriteParameter : public CMsgBody<CVx2DncRespWriteParameter, CVx2DncRespHdr, 0x8C>
{
public:
    static constexpr char mcName[] = "CVx2DncRespWriteParameter";

    CVx2DncRespWriteParameter() { setDataLen(1); }

    u8 errorCode() const { return mErrorCode; }
    void setError(u8 errorCode) { mErrorCode = errorCode; }

private:
    friend CMsgBody;
    template<class Wire, class Msg>
    static void body(Wire& wire, Msg& msg);

    u8 mErrorCode = 0;
};

class Z7_EXPORT CVx2DncRespReadWideObject : public CMsgBody<CVx2DncRespReadWideObject, CVx2DncRespHdr, 0x8D>
{
public:
    static constexpr char mcName[] = "CVx2DncRespReadWideObject";
    static constexpr int mMaxData = 48;

    CVx2DncRespReadWideObject() { setDataLen(2); }

    u8 errorCode() const { return mErrorCode; }
    void setError(u8 errorCode) { mErrorCode = errorCode; }
    QByteArray data() const { return mData; }
    void setData(const QByteArray& data);

private:
    friend CMsgBody;
    template<class Wire, class Msg>
    static void body(Wire& wire, Msg& msg);

    u8 mErrorCode = 0;
    QByteArray mData;
};

class Z7_EXPORT CVx2DncRespWriteWideObject : public CVx2DncRespWriteParameter
{
public:
    static constexpr int mcCmdType = 0x8E;

    QString msgStr() const override;
    int cmdType() const override { return mcCmdType; }
};
