// A PC tool of the older drive family, and the settings of the gateway that it talks to.
#pragma once

#include "TestFiles.h"
#include "UdpPeer.h"

constexpr int cNever = 600000; // as a time-out

inline void setUpGateway(int execTimeoutMs, int acknTimeoutMs, bool checksums = false, const QByteArray& more = {})
{
    writeFile("/opt/QUILLON/etc/conf/vx2Dnc.xml",
              "<C_SETTINGS_FORMAT Version='1.0'><UDP><ExecTimeoutMs Type='INT32'>" + QByteArray::number(execTimeoutMs)
                  + "</ExecTimeoutMs><AcknTimeoutMs Type='INT32'>" + QByteArray::number(acknTimeoutMs)
                  + "</AcknTimeoutMs><IntegrityCheckRequired Type='BOOLEAN'>" + (checksums ? "TRUE" : "FALSE")
                  + "</IntegrityCheckRequired></UDP>" + more + "</C_SETTINGS_FORMAT>");
}

// Commands and responses are written from the command byte on: "0b 00 8f00 00".
class Vx2Tool : public UdpPeer
{
public:
    Vx2Tool() : UdpPeer(cGatewayPort) { }

    // As a new order, which the gateway must acknowledge.
    void give(u8 servo, const QByteArray& command) { order(0, moduleAddress(servo) + QByteArray::fromHex(command)); }

    // To the last order.
    std::string response(u8 servo)
    {
        const QByteArray body = takeResponse(0);
        EXPECT_EQ(body.left(4), moduleAddress(servo));
        return body.mid(4).toHex(' ').toStdString();
    }

    std::string command(u8 servo, const QByteArray& command)
    {
        give(servo, command);
        return response(servo);
    }

    std::string ping()
    {
        order(2, QByteArray("\x7f").leftJustified(132, '\0'));
        return takeResponse(2).mid(4).constData();
    }

private:
    static QByteArray moduleAddress(u8 servo) { return char(servo) + QByteArray::fromHex("01 02 03"); }

    QByteArray header(char type) const
    {
        return port() + type + QByteArray(3, '\0') + QByteArray(reinterpret_cast<const char*>(&mOkCnt), sizeof mOkCnt);
    }

    void order(char type, const QByteArray& body)
    {
        mOkCnt++;
        sendRaw(header(type) + body);
        EXPECT_EQ(receiveRaw().toHex(), header(6).toHex()) << "CMD-ACKN";
    }

    QByteArray takeResponse(char type)
    {
        const QByteArray datagram = receiveRaw();
        EXPECT_EQ(datagram.left(10).toHex(), header(type).toHex());
        sendRaw(header(8)); // RESP-ACKN
        return datagram.mid(10);
    }

    u32 mOkCnt = 0x1000;
};
