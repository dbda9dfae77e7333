// Keys from a terminal, also from one that goes away or was never there.
#include "CConsoleStdInThread.h"
#include "TestLog.h"
#include "TestTools.h"

#include <csignal>
#include <gmock/gmock.h>
#include <memory>
#include <mutex>
#include <pty.h>
#include <sys/ioctl.h>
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

tcflag_t localFlags()
{
    termios settings;
    ::tcgetattr(STDIN_FILENO, &settings);
    return settings.c_lflag;
}

// Runs the program as a shell does: in a process group of its own, which begins in the background. False when the
// terminal stops it, or when it fails.
template<class Program>
bool endsAsJob(Program program)
{
    const pid_t shell = ::fork();
    if (shell == 0) {
        ::setsid();
        ::ioctl(STDIN_FILENO, TIOCSCTTY, 0);
        const pid_t job = ::fork();
        if (job == 0) {
            ::setpgid(0, 0);
            program();
            ::_exit(testing::Test::HasFailure());
        }
        int status = 0;
        ::waitpid(job, &status, WUNTRACED);
        if (WIFSTOPPED(status))
            ::kill(job, SIGKILL);
        ::_exit(status != 0);
    }
    int status = 0;
    ::waitpid(shell, &status, 0);
    return status == 0;
}

// As the shell does for "fg".
void comeToTheFront()
{
    std::signal(SIGTTOU, SIG_IGN);
    ::tcsetpgrp(STDIN_FILENO, ::getpgrp());
    std::signal(SIGTTOU, SIG_DFL);
}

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
    const tcflag_t before = localFlags();
    start();
    press("a\t\n\x1b[A\xc3\xa4%\x7fq");
    EXPECT_TRUE(eventually([&] { return !pressed().empty() && pressed().back() == 'q'; }));
    EXPECT_EQ(pressed(), "a[A%\x7fq");

    EXPECT_EQ(localFlags() & (ECHO | ICANON), 0u);
    reader.reset();
    EXPECT_EQ(localFlags(), before);
}

TEST_F(KeyReader, RestsWhenItsTerminalIsGone)
{
    start();
    press("x");
    ASSERT_TRUE(eventually([&] { return pressed() == "x"; }));
    ::close(keyboard);
    const auto begin = std::chrono::steady_clock::now();
    const int reads = readsOf(log.text());
    ASSERT_TRUE(eventually([&] { return readsOf(log.text()) >= reads + 3; }));
    EXPECT_GE(std::chrono::steady_clock::now() - begin, std::chrono::milliseconds(500));
}

TEST_F(KeyReader, LeavesTheTerminalAloneWhileItIsInTheBackground)
{
    EXPECT_TRUE(endsAsJob([this] {
        const tcflag_t before = localFlags();
        start();
        EXPECT_EQ(localFlags(), before);
        reader.reset();

        start();
        comeToTheFront();
        EXPECT_TRUE(eventually([] { return (localFlags() & ICANON) == 0; }));
        press("q");
        EXPECT_TRUE(eventually([this] { return pressed() == "q"; }));
        reader.reset();
        EXPECT_EQ(localFlags(), before);
    }));
}

TEST_F(KeyReader, IsNotStoppedWhenItIsPutIntoTheBackground)
{
    EXPECT_TRUE(endsAsJob([this] {
        comeToTheFront();
        start();
        ::tcsetpgrp(STDIN_FILENO, ::getppid());
        const int reads = readsOf(log.text());
        EXPECT_TRUE(eventually([&] { return readsOf(log.text()) >= reads + 2; }));
        reader.reset();
    }));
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
