// One datagram between the PC tools and the command servers: the header that all messages share, and the parser.
//
//   offset   0             2          3             4          5   6       10
//            return port   msg type   short cycle   checksum   0   okCnt   body of the message
//            u16           u8         u8            u8         u8  u32
//
// All numbers are little-endian. The bodies are listed in internal/src, a file for each family.
#pragma once

#include "CBenchmarkTimer.h"
#include "NTypes.h"
#include "z7Export.h"

#include <QByteArray>
#include <QHostAddress>
#include <QString>

class QDataStream;

class Z7_EXPORT CUdpDatagram
{
public:
    enum E_UdpMsgType : int {
        E_MSG_VX2_DNC = 0,
        E_MSG_VX2_SRV = 2,
        E_MSG_CMD_ACKN = 6,
        E_MSG_CMD_NACK = 7,
        E_MSG_RESP_ACKN = 8,
        E_MSG_ZOR7_SRV = 9,
        E_MSG_ZOR7_DNC = 10,
    };

    static constexpr int mcHeaderSize = 10;

    CUdpDatagram() = default;

    // Header and body on the wire. The stream is little-endian; reading begins behind what the parser has read.
    virtual void writeToLittleEndianStream(QDataStream& stream) const;
    virtual bool readFromLittleEndianStream(QDataStream& stream, QString& errText) = 0;

    virtual ~CUdpDatagram() = default;

    virtual int size() const; // bytes on the wire
    virtual u8 calcCheckSum() const;
    virtual E_UdpMsgType msgType() const = 0;
    virtual QString msgStr() const = 0; // name of the message for traces

    // The UDP port at which the sender expects the answer, whatever port the datagram came from.
    u16 returnPort() const { return mReturnPort; }
    void setReturnPort(u16 port) { mReturnPort = port; }

    // Counts the orders of one client; acknowledgements and response carry the number of their command.
    u32 okCnt() const { return mOkCnt; }
    void setOkCnt(u32 okCnt) { mOkCnt = okCnt; }

    // A response in short cycle isn't acknowledged with RESP-ACKN.
    bool shortCycle() const { return mShortCycle != 0; }
    void setShortCycle(bool shortCycle) { mShortCycle = shortCycle; }
    void setShortCycle(u8 shortCycle) { mShortCycle = shortCycle; }

    // The byte in the header. Whoever protects a datagram stores calcCheckSum() here after everything else is set.
    u8 checkSum() const { return mCheckSum; }
    void setCheckSum(u8 checkSum) { mCheckSum = checkSum; }

    // The peer: sender of a received datagram, destination of one to send. Held as IPv4 wherever it is one, see
    // plainHost().
    QHostAddress host() const { return mHost; }
    void setHost(const QHostAddress& host) { mHost = plainHost(host); }
    u16 port() const { return mPort; }
    void setPort(u16 port) { mPort = port; }

    // In a server: the address to which a command was sent. Null in all other datagrams.
    QHostAddress askedHost() const { return mAskedHost; }
    void setAskedHost(const QHostAddress& host) { mAskedHost = host; }

    QByteArray toLittleEndianBuffer() const;

    // Parses one received datagram. The caller owns the result. Null and exactly one text when the buffer isn't a whole
    // datagram of a known message, or when the integrity check is on and the checksum is wrong.
    static CUdpDatagram* createFromLittleEndianBuffer(const QByteArray& buffer, QString& errText, bool integrityCheck);

    // Limits names, data and texts when messages are built (32 to 1280; other values are ignored). Set once at start.
    static void setMaxSendUdpBufferLen(int len);
    static int maxSendUdpBufferLen() { return mMaxSendUdpDataLen; }

    // A socket bound to any address reports the sender 10.0.0.2 as ::ffff:10.0.0.2; this makes it 10.0.0.2 again.
    static QHostAddress plainHost(const QHostAddress& host);

    // Byte sums modulo 256.
    u8 sum(i8 value) const { return static_cast<u8>(value); }
    u8 sum(i16 value) const { return sum(&value, sizeof value); }
    u8 sum(u16 value) const { return sum(&value, sizeof value); }
    u8 sum(i32 value) const { return sum(&value, sizeof value); }
    u8 sum(u32 value) const { return sum(&value, sizeof value); }
    u8 sum(const void* data, int len) const;

    // Status of the stream after reading the field `label`: true, or false with a text that names the field.
    static bool inStreamStatus(const QDataStream& stream, const QString& label, QString& errText);
    // Reads exactly `len` bytes, or none: a length that the stream doesn't hold is refused before memory is taken.
    static bool readStreamRawData(QDataStream& stream, QByteArray& out, int len, const QString& label,
                                  QString& errText);

    // For the servers' and clients' statistics; not on the wire. Ticks count from the start of the stopwatch.
    CBenchmarkTimer mStopwatch;    // runs since the command was received (server) or sent (client)
    double mTicksToExecute = 0.0;  // command taken by the executer
    double mTicksToResponse = 0.0; // response made
    double mTicksToSent = 0.0;     // response sent (server) or received (client)

protected:
    CUdpDatagram(const CUdpDatagram&) = default;
    CUdpDatagram& operator=(const CUdpDatagram&) = default;

    // The checksum of the Zor7 messages, which covers the body as well.
    u8 calcCheckSumWithBody() const;

private:
    QHostAddress mHost;
    QHostAddress mAskedHost;
    u16 mPort = 0;
    u16 mReturnPort = 0;
    u32 mOkCnt = 0;
    u8 mShortCycle = 0;
    u8 mCheckSum = 0;

    static int mMaxSendUdpDataLen;
};
