// Start and release in hosts of all kinds, and the shared library as a host sees it.
#include "CMessageBox.h"
#include "LibraryTest.h"
#include "RunProgram.h"

#include <QAbstractButton>
#include <QApplication>
#include <QPlainTextEdit>
#include <QRegularExpression>

#include <future>

using testing::HasSubstr;

namespace {

using Library = Installation;
using Host = WithController;

int argc = 3;
char arguments[][10] = { "host", "-platform", "offscreen" };
char* argv[] = { arguments[0], arguments[1], arguments[2], nullptr };

QWidgetList shownWindows()
{
    QWidgetList windows = QApplication::topLevelWidgets();
    windows.erase(std::remove_if(windows.begin(), windows.end(), std::mem_fn(&QWidget::isHidden)), windows.end());
    return windows;
}

QStringList matchesOf(const char* pattern, const QString& text)
{
    QStringList found;
    for (auto matches = QRegularExpression(pattern).globalMatch(text); matches.hasNext();)
        found += matches.next().captured(1);
    found.removeDuplicates();
    found.sort();
    return found;
}

} // namespace

TEST_F(Library, ExportsWhatItsHeaderDeclaresAndNothingElse)
{
    const QString symbols = runProgram("nm", { "--dynamic", "--defined-only", LIBRARY_FILE }).output;
    const QStringList declared = matchesOf(R"(\b(PQ2_\w+)[(\[])", readFile(TEST_DATA_DIR "/../../PQ2_Interface.h"));
    EXPECT_GT(declared.size(), 80);
    EXPECT_EQ(matchesOf(R"((\S+)\n)", symbols).join(' '), declared.join(' '));
}

TEST_F(Library, StartsWithoutADisplayAndSavesItsOptionsAtTheRelease)
{
    qputenv("DISPLAY", ":77"); // which isn't there
    qunsetenv("QT_QPA_PLATFORM");
    writeFile(configurationFile(), "<C><EnableGUI>0</EnableGUI><WINDOW>10 20 900 700</WINDOW></C>");
    initialize({ "-gui", "-ip", "10.1.2.3", "-ip" });
    EXPECT_TRUE(pq2Data().guiActive);
    EXPECT_TRUE(QFile::exists(path("etc/log/PQ2.log")) && QFile::exists(path("etc/txt/PQ2_MESSAGES.int")));
    PQ2_log8(0, "from the host");
    EXPECT_TRUE(eventually([] { return pq2Data().newMessage.load(); }));

    PQ2_releaseLibrary();
    EXPECT_EQ(QCoreApplication::instance(), nullptr);
    EXPECT_THAT(contentOf(configurationFile()), testing::AllOf(HasSubstr(">10.1.2.3<"), HasSubstr("<WINDOW>10 20 ")));
    EXPECT_EQ(PQ2_doProgramCommand(PQ2_START), PQ2_WRONG_STATE);
}

TEST_F(Library, AHostEndsWellAndKeepsItsSettingsWithOrWithoutARelease)
{
    for (const bool releases : { true, false }) {
        writeFile(configurationFile(), "<C/>");
        const auto host = [&] {
            initialize({ "-gui" });
            pq2Data().cyclicThread.get()->turnTo(QHostAddress::LocalHost);
            PQ2_setFlyVelocity(47.11);
            const auto paint = [] { shownWindows().at(0)->grab(); }; // which makes caches of Qt
            QMetaObject::invokeMethod(qApp, paint, Qt::BlockingQueuedConnection);
            if (releases)
                PQ2_releaseLibrary();
            std::exit(0);
        };
        EXPECT_EXIT(host(), testing::ExitedWithCode(0), "") << releases;
        EXPECT_THAT(contentOf(configurationFile()), HasSubstr("47.11"));
    }
}

TEST_F(Library, AHostWithAnApplicationOfItsOwnEndsWellAfterTheFileDialog)
{
    const auto start = [] {
        new QApplication(argc, argv); // which lives on
        initialize({ "-gui" });
    };
    const auto startWithStaticApplication = [] {
        static const QApplication application(argc, argv);
        initialize({ "-gui" });
    };
    const auto startInAnotherThread = [] {
        new QApplication(argc, argv);
        std::thread([] { initialize({ "-gui" }); }).join();
        QApplication::processEvents();
    };
    const auto end = [] { std::exit(0); };
    const auto endInAnotherThread = [=] {
        std::thread(end).detach();
        QApplication::exec();
    };
    const auto endWhileMainWaits = [=] { std::thread(end).join(); };
    const auto endInCallback = [] {
        tPQ2_Callbacks callbacks = {};
        callbacks.preprocessing = [](u16, u32) -> int { std::exit(0); };
        PQ2_installOemCallBackFunctions(&callbacks);
        PQ2_doProgramCommand(PQ2_START);
        QApplication::exec();
    };
    const struct {
        const char* name;
        std::function<void()> start, end;
    } hosts[] = {
        { "usual", start, end },
        { "static application", startWithStaticApplication, end },
        { "started in another thread", startInAnotherThread, end },
        { "ended by another thread", start, endInAnotherThread },
        { "ended by a thread that main() waits for", start, endWhileMainWaits },
        { "ended by a callback", start, endInCallback },
    };
    for (const auto& host : hosts) {
        SCOPED_TRACE(host.name);
        writeFile(configurationFile(), "<C/>");
        const auto run = [&] {
            host.start();
            std::atexit([] { PQ2_setFlyVelocity(47.11); });
            for (QAbstractButton* const button : shownWindows().at(0)->findChildren<QAbstractButton*>()) {
                if (button->toolTip() == "load programm")
                    button->click();
            }
            QApplication::activeModalWidget()->close();
            host.end();
        };
        EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
        EXPECT_THAT(contentOf(configurationFile()), HasSubstr("47.11"));
    }
}

TEST_F(Host, WithACoreApplicationRunsWithoutTheWindow)
{
    const QCoreApplication application(argc, argv);
    initialize({ "-gui" });
    EXPECT_FALSE(pq2Data().guiActive);
    connect();
    EXPECT_EQ(PQ2_doHoming(1), PQ2_OK);
    PQ2_releaseLibrary();
}

TEST_F(Library, PutsItsWindowIntoTheThreadOfAHostsApplication)
{
    const QApplication application(argc, argv);
    initialize({ "-gui" });
    ASSERT_EQ(shownWindows().size(), 1);
    shownWindows()[0]->move(33, 44);
    const QRect place = shownWindows()[0]->geometry();
    PQ2_releaseLibrary();
    EXPECT_EQ(shownWindows().size(), 0);
    EXPECT_EQ(pq2Data().configuration.get().WINDOW[0], place.x());

    // From another thread, while the host's loop doesn't run.
    std::async(std::launch::async, [] { initialize({ "-gui" }); }).get();
    QApplication::processEvents();
    EXPECT_EQ(shownWindows().size(), 1);
    std::async(std::launch::async, PQ2_releaseLibrary).get();
    QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_EQ(shownWindows().size(), 0);

    initialize({ "-gui" }); // and the application ends before the library
}

TEST_F(Host, AReleaseEndsTheWaitsOfOtherThreads)
{
    initialize();
    connect();
    peer.hanging = true;
    PQ2_startMeanderCommand(0);
    auto waiting = std::async(std::launch::async, PQ2_waitCommandReady, 1);
    letCyclesPass(20);
    PQ2_releaseLibrary();
    EXPECT_EQ(waiting.get(), PQ2_NO_CONNECTION);
}

TEST_F(Library, TheMessageLogStartsAnewWhenItIsFull)
{
    const QApplication application(argc, argv);
    const CMessageBox log("", nullptr);
    std::async(std::launch::async, [] {
        for (int i = 1; i <= 502; ++i)
            showMessage(eInformation, QString::number(i));
    }).get();
    EXPECT_EQ(log.pane().toPlainText(), "MessageBox"); // only its own thread touches it
    QApplication::processEvents();
    EXPECT_EQ(log.pane().toPlainText(), "501\n502");
}
