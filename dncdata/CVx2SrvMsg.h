// VX2 server messages, both 142 bytes long: the error report and the Ping, which is its own answer.
#pragma once

#include "CUdpDatagram.h"
#include "NDncComm.h"

class Z7_EXPORT CVx2SrvMsg : public CUdpDatagram
{
public:
    static constexpr int mMaxLen = 128; // bytes of every body

    void writeToLittleEndianStream(QDataStream& stream) const override;
    int size() const override { return mcHeaderSize + 4; }
    E_UdpMsgType msgType() const override { return E_MSG_VX2_SRV; }
    virtual int cmdType() const = 0;

    // Makes the message whose server command comes next in the stream; the parser then reads its body.
    static CVx2SrvMsg* createFromLittleEndianStream(QDataStream& stream, QString& errText);
};

class Z7_EXPORT CVx2SrvError : public CVx2SrvMsg
{
public:
    static constexpr int mcCmdType = 0x00;

    void writeToLittleEndianStream(QDataStream& stream) const override;
    bool readFromLittleEndianStream(QDataStream& stream, QString& errText) override;
    int size() const override { return CVx2SrvMsg::size() + mMaxLen; }
    QString msgStr() const override;
    int cmdType() const override { return mcCmdType; }

    NDncComm::ECommError status() const { return mStatus; }
    void setStatus(NDncComm::ECommError status) { mStatus = status; }

private:
    NDncComm::ECommError mStatus = NDncComm::E_COMM_NONE;
};

class Z7_EXPORT CVx2SrvPing : public CVx2SrvMsg
{
public:
    static constexpr int mcCmdType = 0x7F;

    void writeToLittleEndianStream(QDataStream& stream) const override;
    bool readFromLittleEndianStream(QDataStream& stream, QString& errText) override;
    int size() const override { return CVx2SrvMsg::size() + mMaxLen; }
    QString msgStr() const override;
    int cmdType() const override { return mcCmdType; }

    // Who answers; cut to 127 bytes when sent.
    QString designation() const { return mDesignation; }
    void setDesignation(const QString& text) { mDesignation = text; }

private:
    QString mDesignation = QStringLiteral("VX2 Server");
};
