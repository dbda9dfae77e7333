// What a program on the PC has around its clients: an event loop, a log, and slots for the results.
#pragma once

#include "CPath.h"
#include "ICDncClient.h"
#include "ICLogfile.h"
#include "QUrlInfo.h"
#include "TestFiles.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QThread>
#include <QTimer>

#include <atomic>
#include <memory>
#include <random>

using namespace NZor7Comm;

inline const QHostAddress localhost(QHostAddress::LocalHost);
constexpr int patienceMs = 30000; // where time isn't what is tested

// Runs the event loop meanwhile.
template<class Condition>
bool waitUntil(Condition condition)
{
    QTimer lookAgain;
    lookAgain.start(5);
    const QDeadlineTimer limit(2 * patienceMs);
    while (!condition()) {
        if (limit.hasExpired())
            return false;
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
    return true;
}

inline QByteArray randomBytes(int size, unsigned seed)
{
    std::mt19937 random(seed);
    QByteArray bytes(size, Qt::Uninitialized);
    std::generate(bytes.begin(), bytes.end(), [&] { return char(random()); });
    return bytes;
}

class Receiver : public QObject
{
    Q_OBJECT

public:
    static constexpr const char* mcStatus = "1takeStatus(NZor7Comm::EZor7Error, NTypes::u32)";
    static constexpr const char* mcValue = "1takeValue(NZor7Comm::EZor7Error, QByteArray, NTypes::u32)";
    static constexpr const char* mcWriteRead =
        "1takeWriteRead(NZor7Comm::EZor7Error, NZor7Comm::EZor7Error, NZor7Comm::EZor7Error, QByteArray)";
    static constexpr const char* mcPing = "1takePing(NZor7Comm::EZor7Error, ICDncClient::CPingResult)";
    static constexpr const char* mcPings = "1takePings(NZor7Comm::EZor7Error, QList<ICDncClient::CPingResult>)";
    static constexpr const char* mcEntries = "1takeEntries(NZor7Comm::EZor7Error, QList<QUrlInfo>)";

    // Waits for the next outcome; -1 when none comes.
    int next()
    {
        return waitUntil([this] { return outcomes > mTaken; }) ? (mTaken++, int(status)) : -1;
    }

    std::atomic<int> outcomes = 0;
    EZor7Error status = E_NONE;
    EZor7Error wStatus = E_NONE;
    EZor7Error rStatus = E_NONE;
    u32 index = 0;
    QByteArray value;
    QList<ICDncClient::CPingResult> pings;
    QList<QUrlInfo> entries;

public slots:
    void takeStatus(NZor7Comm::EZor7Error aStatus, NTypes::u32 aIndex)
    {
        EXPECT_EQ(QThread::currentThread(), thread());
        status = aStatus;
        index = aIndex;
        outcomes++;
    }
    void takeValue(NZor7Comm::EZor7Error aStatus, QByteArray aValue, NTypes::u32 aIndex)
    {
        value = aValue;
        takeStatus(aStatus, aIndex);
    }
    void takeWriteRead(NZor7Comm::EZor7Error aStatus, NZor7Comm::EZor7Error aWStatus, NZor7Comm::EZor7Error aRStatus,
                       QByteArray aValue)
    {
        wStatus = aWStatus;
        rStatus = aRStatus;
        takeValue(aStatus, aValue, 0);
    }
    void takePing(NZor7Comm::EZor7Error aStatus, ICDncClient::CPingResult aResult) { takePings(aStatus, { aResult }); }
    void takePings(NZor7Comm::EZor7Error aStatus, QList<ICDncClient::CPingResult> aResults)
    {
        pings = aResults;
        takeStatus(aStatus, 0);
    }
    void takeEntries(NZor7Comm::EZor7Error aStatus, QList<QUrlInfo> aEntries)
    {
        entries = aEntries;
        takeStatus(aStatus, 0);
    }

private:
    int mTaken = 0;
};

class PcProgram
{
public:
    // A client that waits so long for an acknowledgement, and repeats so often.
    std::unique_ptr<ICDncClient> dncClient(int acknTimeoutMs = patienceMs, int repeats = 2)
    {
        writeFile(CPath::configPath(false) + "dncClient.xml",
                  "<C_SETTINGS_FORMAT Version='1.0'><Repeats><MaxCmdRepeat>" + QByteArray::number(repeats)
                      + "</MaxCmdRepeat></Repeats><Timing><AcknTimeoutMs>" + QByteArray::number(acknTimeoutMs)
                      + "</AcknTimeoutMs></Timing></C_SETTINGS_FORMAT>");
        return std::unique_ptr<ICDncClient>(ICDncClient::createClient(log.get()));
    }

    std::string logged() const { return contentOf(log->fileName()); }

private:
    int mArgc = 1;
    char mName[5] = "test";
    char* mpArgv = mName;
    const QCoreApplication mApplication { mArgc, &mpArgv };

public:
    const std::unique_ptr<ICLogfile> log { ICLogfile::createLogfile(ICLogfile::E_FileLog, "pc.log",
                                                                    0xC000011C) }; // all traces
    Receiver receiver;
};
