// The keys that every server obeys.
#include "CServerConsole.h"
#include "TestApplication.h"

#include <QTimer>

#include <gtest/gtest.h>

namespace {

struct Console : CServerConsole {
    Console() : CServerConsole("console.xml", nullptr) { }

    int initResult() override { return 0; }
    QString initError() override { return {}; }
    bool isListening() override { return true; }
    void statisticInfos() override { done += "statistics "; }
    void dncTrace() override { done += mTraceEnabled ? "on " : "off "; }

    std::string done;
};

} // namespace

TEST(ServerConsole, ObeysItsKeysInBothCasesAndNoOthers)
{
    TestApplication application;
    Console console;
    QTimer::singleShot(0, [&] {
        for (const QChar key : QStringLiteral("sxT\u0173tSQ"))
            console.StdInReceived(key);
    });
    EXPECT_EQ(QCoreApplication::exec(), 0);
    EXPECT_EQ(console.done, "statistics on off statistics ");
}
