// Asks a command server and waits for the answer, by the rules of the protocol: a command is repeated until it is
// acknowledged or answered, and tried again when the server is busy.
#pragma once

#include "CUdpDatagram.h"

#include <QUdpSocket>

#include <memory>

class Client
{
public:
    Client(const QHostAddress& server, u16 port);

    // Null when no answer came; error() says why. The answer has the message type of the command.
    std::unique_ptr<CUdpDatagram> ask(CUdpDatagram& command);
    QString error() const { return mError; }

private:
    std::unique_ptr<CUdpDatagram> receive(u32 okCnt, int timeoutMs);
    bool send(CUdpDatagram& datagram);

    const QHostAddress mServer;
    const u16 mPort;
    QUdpSocket mSocket;
    u32 mOkCnt = 0;
    QString mError;
};
