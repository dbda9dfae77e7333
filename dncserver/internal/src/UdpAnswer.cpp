#include "UdpAnswer.h"

#include <QNetworkDatagram>
#include <QUdpSocket>

i64 writeAnswer(QUdpSocket& socket, const QByteArray& bytes, const QHostAddress& askedHost, const QHostAddress& host,
                u16 port)
{
    // Only the system knows the broadcast addresses of its networks, and it refuses to send from them.
    QNetworkDatagram answer(bytes, host, port);
    answer.setSender(askedHost);
    QSignalBlocker refusalIsNoError(socket);
    const i64 written = socket.writeDatagram(answer);
    refusalIsNoError.unblock();
    return written >= 0 ? written : socket.writeDatagram(bytes, host, port);
}
