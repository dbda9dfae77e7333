// The slots in which a program on the PC gets the outcomes of its requests.
#pragma once

#include "ICDncClient.h"
#include "QUrlInfo.h"
#include "TestApplication.h"

#include <QThread>

#include <gtest/gtest.h>

#include <atomic>

using namespace NZor7Comm;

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
        return soon([this] { return outcomes > mTaken; }) ? (mTaken++, int(status)) : -1;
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
