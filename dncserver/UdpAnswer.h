// How all servers answer.
#pragma once

#include "NTypes.h"
#include "z7Export.h"

class QByteArray;
class QHostAddress;
class QUdpSocket;

// Sends from the address that was asked, since clients take an answer from no other; after a broadcast, from the one
// that the system picks. The result is that of writeDatagram().
Z7_EXPORT i64 writeAnswer(QUdpSocket& socket, const QByteArray& bytes, const QHostAddress& askedHost,
                          const QHostAddress& host, u16 port);
