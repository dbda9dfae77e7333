// What the tests of the library share: an event loop, a log to look into, and blocks as bytes.
#pragma once

#include "ICLogfile.h"
#include "Streamed.h"
#include "TestFiles.h"

#include <QCoreApplication>
#include <QtCore/qtestsupport_core.h>

#include <gmock/gmock.h>

#include <memory>

class NetworkTest : public testing::Test
{
protected:
    static constexpr quint16 port = 0x3610;
    static constexpr int patienceMs = 60'000;

    // Runs the event loop until the condition holds.
    template<typename Condition>
    static bool eventually(Condition condition)
    {
        return QTest::qWaitFor(condition, patienceMs);
    }

    static QByteArray block(quint32 type, const QByteArray& payload = {})
    {
        return "z7dl" + streamed(payload.size() + 4, type) + payload;
    }

    static std::string logged() { return contentOf("/tmp/network.log"); }

    int argc = 0;
    QCoreApplication application { argc, nullptr };
    const std::unique_ptr<ICLogfile> log { ICLogfile::createLogfile(ICLogfile::E_FileLog, "/tmp/network.log", 0) };
};
