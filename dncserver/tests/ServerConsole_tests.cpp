// The keys that every server obeys, and its settings file.
#include "CPath.h"
#include "CServerConsole.h"
#include "TestApplication.h"
#include "TestFiles.h"

#include <QRegularExpression>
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

TEST(ServerConsole, ChangesOnlyTheTraceInTheSettingsOfToday)
{
    const QString path = CPath::constConfigPath(true) + "console.xml";
    const auto settings = [](const char* required) {
        return QByteArray("<C_SETTINGS_FORMAT Version=\"1.0\">") + "<UDP><IntegrityCheckRequired Type=\"BOOLEAN\">"
               + required + "</IntegrityCheckRequired></UDP></C_SETTINGS_FORMAT>";
    };
    const auto values = [&] { return QString(readFile(path)).remove(QRegularExpression("<[^>]*>|\\s")); };
    writeFile(path, settings("TRUE"));
    Console console;
    writeFile(path, settings("FALSE")); // by a person, while the server runs
    console.toggleDncTrace();
    EXPECT_EQ(values(), "FALSETRUE");

    for (const char* halfWritten : { "", "<C_SETTINGS_FORMAT Version=\"1.0\"><UDP>" }) {
        writeFile(path, halfWritten);
        console.toggleDncTrace();
        EXPECT_EQ(readFile(path), halfWritten);
    }
    QFile::remove(path);
    console.toggleDncTrace();
    EXPECT_EQ(QDir(CPath::constConfigPath(false)).entryList(QDir::Files), QStringList());
    EXPECT_EQ(console.done, "on off on off ");
}
