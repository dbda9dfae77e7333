// One datagram of every message, with its bytes written down as they must stand on the wire.
#pragma once

#include "CUdpDatagram.h"

#include <memory>
#include <string>
#include <vector>

struct Sample {
    QByteArray wire;
    std::shared_ptr<CUdpDatagram> message;
};

std::vector<Sample> samples();

// "0336 0a" as bytes; blanks are for the reader.
inline QByteArray bytes(const char* hex)
{
    return QByteArray::fromHex(hex);
}

// The parser's result and its text, in a form that tests like.
struct Parsed {
    std::unique_ptr<CUdpDatagram> message;
    std::string error;
};

inline Parsed parse(const QByteArray& wire, bool integrityCheck = true)
{
    QString error;
    std::unique_ptr<CUdpDatagram> message(CUdpDatagram::createFromLittleEndianBuffer(wire, error, integrityCheck));
    return { std::move(message), error.toStdString() };
}
