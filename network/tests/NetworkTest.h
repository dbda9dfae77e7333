// What the tests of the library share: an event loop, a log to look into, and blocks as bytes.
#pragma once

#include "Streamed.h"
#include "TestApplication.h"
#include "TestLog.h"

#include <gmock/gmock.h>

class NetworkTest : public testing::Test
{
protected:
    static constexpr quint16 mcPort = 0x3610;
    static constexpr int mcPatienceMs = 60'000;

    static QByteArray block(quint32 type, const QByteArray& payload = {})
    {
        return "z7dl" + streamed(payload.size() + 4, type) + payload;
    }

    TestApplication application;
    const TestLog log;
};
