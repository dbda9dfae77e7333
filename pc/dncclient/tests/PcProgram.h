// What a program on the PC has around its clients: an event loop, a log, and slots for the results.
#pragma once

#include "DncClientSettings.h"
#include "Ports.h"
#include "Receiver.h"
#include "TestLog.h"

#include <memory>
#include <random>

inline const QHostAddress cLocalhost(QHostAddress::LocalHost);

inline QByteArray randomBytes(int size, unsigned seed)
{
    std::mt19937 random(seed);
    QByteArray bytes(size, Qt::Uninitialized);
    std::generate(bytes.begin(), bytes.end(), [&] { return char(random()); });
    return bytes;
}

class PcProgram
{
public:
    // A client that waits so long for an acknowledgement, and repeats so often.
    std::unique_ptr<ICDncClient> dncClient(int acknTimeoutMs = cPatienceMs, int repeats = 2)
    {
        setUpDncClient(acknTimeoutMs, repeats);
        return std::unique_ptr<ICDncClient>(ICDncClient::createClient(log.get()));
    }

    TestApplication application;
    const TestLog log { 0xC000011C }; // all traces
    Receiver receiver;
};
