// A program of ours that runs beside a test. It stays in the foreground, so that its exit status also tells of leaks and
// the like. What it prints goes to a file: a pipe that nobody reads would stop it.
#pragma once

#include "Eventually.h"
#include "TestFiles.h"

#include <QProcess>

#include <csignal>

class RunningProgram
{
public:
    RunningProgram(const QString& name, const QStringList& arguments) : mName(name)
    {
        mProcess.setStandardOutputFile(outputFile(name));
        mProcess.start(PROGRAM_DIR "/" + name, arguments);
    }

    qint64 pid() const { return mProcess.processId(); }
    void signal(int number) const { ::kill(pid_t(pid()), number); }

    static QByteArray outputOf(const QString& name) { return readFile(outputFile(name)).replace('\0', ""); }

    // Waits for the text. False when the program ends without it.
    bool printed(const QByteArray& text)
    {
        const auto isThere = [&] { return outputOf(mName).contains(text); };
        eventually([&] { return isThere() || hasEnded(0); });
        return isThere();
    }

protected:
    bool hasEnded(int timeoutMs)
    {
        return mProcess.state() == QProcess::NotRunning || mProcess.waitForFinished(timeoutMs);
    }
    void terminate() { mProcess.terminate(); }
    void kill()
    {
        mProcess.kill();
        mProcess.waitForFinished();
    }

    void expectRegularEnd()
    {
        EXPECT_TRUE(hasEnded(60000)) << mName;
        EXPECT_EQ(mProcess.exitStatus(), QProcess::NormalExit) << mName;
        EXPECT_EQ(mProcess.exitCode(), 0) << mName << mProcess.readAllStandardError().toStdString();
    }

private:
    static QString outputFile(const QString& name) { return "/tmp/" + name + ".out"; }

    const QString mName;
    QProcess mProcess;
};

// vx3Dnc, vx2Dnc or krt88Dnc, from the moment it serves.
class RunningServer : public RunningProgram
{
public:
    explicit RunningServer(const QString& name, const QStringList& arguments = {}) : RunningProgram(name, arguments)
    {
        EXPECT_TRUE(printed("'q' to quit.")) << outputOf(name).toStdString();
    }
    ~RunningServer()
    {
        if (mIsKilled)
            return;
        terminate();
        expectRegularEnd();
    }

    void kill()
    {
        EXPECT_FALSE(hasEnded(0)) << "a server has ended by itself";
        RunningProgram::kill();
        mIsKilled = true;
    }

private:
    bool mIsKilled = false;
};
