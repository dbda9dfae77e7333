// A client that knows nothing but bytes: what it sends and receives is written as it stands on the wire, without the
// first two bytes, its own return port.
//
//   message type, short cycle, checksum, 0, okCnt (4 bytes), body
#pragma once

#include "Ports.h"

#include <QByteArray>

#include <gtest/gtest.h>

#include <arpa/inet.h>
#include <poll.h>
#include <string>
#include <sys/socket.h>
#include <unistd.h>

class UdpPeer
{
public:
    explicit UdpPeer(u16 serverPort, const char* serverHost = "127.0.0.1") : mServer(address(serverHost, serverPort))
    {
        sockaddr_in own = address("127.0.0.1", 0);
        socklen_t size = sizeof own;
        EXPECT_EQ(::bind(mSocket, reinterpret_cast<const sockaddr*>(&own), size), 0);
        EXPECT_EQ(::getsockname(mSocket, reinterpret_cast<sockaddr*>(&own), &size), 0);
        mPort = ntohs(own.sin_port);
        const int yes = 1;
        EXPECT_EQ(::setsockopt(mSocket, SOL_SOCKET, SO_BROADCAST, &yes, sizeof yes), 0);
    }
    ~UdpPeer() { ::close(mSocket); }
    UdpPeer(const UdpPeer&) = delete;
    UdpPeer& operator=(const UdpPeer&) = delete;

    void send(const char* hex) { sendRaw(port() + QByteArray::fromHex(hex)); }

    void sendRaw(const QByteArray& datagram)
    {
        ::sendto(mSocket, datagram.constData(), size_t(datagram.size()), 0, reinterpret_cast<const sockaddr*>(&mServer),
                 sizeof mServer);
    }

    // "06 00 00 00 01 00 00 00"
    std::string receive(int timeoutMs = mcPatienceMs)
    {
        const QByteArray datagram = receiveRaw(timeoutMs);
        if (datagram.isNull())
            return "nothing";
        return (datagram.startsWith(port()) ? datagram.mid(2).toHex(' ') : "foreign port " + datagram.toHex(' '))
            .toStdString();
    }

    QByteArray receiveRaw(int timeoutMs = mcPatienceMs) // null: nothing came
    {
        pollfd waiting = { mSocket, POLLIN, 0 };
        if (::poll(&waiting, 1, timeoutMs) != 1)
            return {};
        QByteArray datagram(65536, Qt::Uninitialized);
        socklen_t size = sizeof mSender;
        datagram.resize(int(::recvfrom(mSocket, datagram.data(), size_t(datagram.size()), 0,
                                       reinterpret_cast<sockaddr*>(&mSender), &size)));
        return datagram;
    }

    std::string sender() const { return ::inet_ntoa(mSender.sin_addr); } // of what was received last

    std::string ask(const char* hex)
    {
        send(hex);
        return receive();
    }

    QByteArray port() const { return { reinterpret_cast<const char*>(&mPort), sizeof mPort }; }

private:
    static constexpr int mcPatienceMs = 60'000; // for what has to come, on any machine

    static sockaddr_in address(const char* host, u16 port)
    {
        sockaddr_in result = {};
        result.sin_family = AF_INET;
        result.sin_port = htons(port);
        result.sin_addr.s_addr = ::inet_addr(host);
        return result;
    }

    const int mSocket = ::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    const sockaddr_in mServer;
    sockaddr_in mSender = {};
    u16 mPort = 0;
};
