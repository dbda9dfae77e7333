// Keys from a terminal, also from one that goes away or was never there.
#include "CConsoleStdInThread.h"
#include "TestLog.h"
#include "TestTools.h"

#include <gmock/gmock.h>
#include <memory>
#include <mutex>
#include <pty.h>
#include <unistd.h>

using testing::HasSubstr;

namespace {

// A key reader on a pseudo-terminal that takes the place of standard input.
class KeyReader : public testing::Test
{
protected:
    void SetUp() override
    {
        int terminal = -1;
        ASSERT_EQ(::openpty(&keyboard, &terminal, nullptr, nullptr, nullptr), 0);
        ::dup2(terminal, STDIN_FILENO);
        ::close(terminal);
    }

    void start()
    {
        reader = std::make_unique<CConsoleStdInThread>(log.get());
        QObject::connect(
            reader.get(), &CConsoleStdInThread::sigCharReceived, reader.get(),
            [this](QChar key) {
                const std::lock_guard lock(mutex);
                keys += key;
            },
            Qt::DirectConnection);
    }

    void press(const std::string& text)
    {
        ASSERT_EQ(::write(keyboard, text.data(), text.size()), static_cast<ssize_t>(text.size()));
    }

    std::string pressed()
    {
        const std::lock_guard lock(mutex);
        return keys.toStdString();
    }

    int keyboard = -1;
    const TestLog log { 0x80000000 };
    std::unique_ptr<CConsoleStdInThread> reader;
    std::mutex mutex;
    QString keys;
};

int readsOf(const std::string& text)
{
    int count = 0;
    for (size_t at = 0; (at = text.find("myGetch()", at)) != std::string::npos; ++at)
        ++count;
    return count;
}

} // namespace

TEST_F(KeyReader, EmitsPrintableKeysWithoutEchoAndRestoresTheTerminal)
{
    termios before;
    ASSERT_EQ(::tcgetattr(STDIN_FILENO, &before), 0);
    start();
    press("a\t\n\x1b[A\xc3\xa4%\x7fq");
    EXPECT_TRUE(eventually([&] { return !pressed().empty() && pressed().back() == 'q'; }));
    EXPECT_EQ(pressed(), "a[A%\x7fq");

    termios during;
    ::tcgetattr(STDIN_FILENO, &during);
    EXPECT_EQ(during.c_lflag & (ECHO | ICANON), 0u);
    reader.reset();
    termios after;
    ::tcgetattr(STDIN_FILENO, &after);
    EXPECT_EQ(after.c_lflag, before.c_lflag);
}

TEST_F(KeyReader, RestsWhenItsTerminalIsGone)
{
    start();
    press("x");
    ASSERT_TRUE(eventually([&] { return pressed() == "x"; }));
    ::close(keyboard);
    const int reads = readsOf(log.text());
    const auto begin = std::chrono::steady_clock::now();
    ASSERT_TRUE(eventually([&] { return readsOf(log.text()) >= reads + 3; }));
    EXPECT_GE(std::chrono::steady_clock::now() - begin, std::chrono::milliseconds(500));
}

TEST_F(KeyReader, DoesNotStartWithoutATerminal)
{
    int pipe[2];
    ASSERT_EQ(::pipe(pipe), 0);
    ::dup2(pipe[0], STDIN_FILENO);
    start();
    EXPECT_FALSE(reader->isRunning());
    EXPECT_THAT(log.text(), HasSubstr("cbreak mode failed. thread is not started."));
}
