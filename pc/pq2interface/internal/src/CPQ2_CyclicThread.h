// The connection to the controller: owns the client and the two images of the mailbox, and exchanges them every cycle.
// Other threads exchange through it whenever they need to. All results are 0 or PQ2_NO_CONNECTION.
//
//   idle --connect--> first read --> settle --> cyclic
//                         ^-------- a failure ----'
//
// The first read makes the controller's command image ours, so the first exchange starts nothing.
#pragma once

#include "CFairMutex.h"
#include "Images.h"

#include <QHostAddress>
#include <QThread>

#include <atomic>
#include <chrono>
#include <functional>
#include <memory>

class ICDncClient;
class ICLogfile;

// The last command of a drive. Whoever waits for its end keeps it: in the images, the next command of another thread may
// hide the end, and wipe the error or bring one of its own.
struct SRun {
    std::atomic<bool> hasEnded { false };
    std::atomic<u16> error { 0 }; // of the drive, from the end until the next command
};
using Runs = std::array<std::shared_ptr<SRun>, NLxc40::cMailboxDrives>; // null for a drive that was never busy

class CPQ2_CyclicThread : public QThread
{
    Q_OBJECT

public:
    explicit CPQ2_CyclicThread(std::shared_ptr<ICLogfile> log);
    ~CPQ2_CyclicThread() override;

    // Goes offline for a second, turns to the address, and answers the online flag a second later. The two bytes are
    // the deselections of the command image.
    bool connectToController(const char* address, u8 first, u8 second);
    void turnTo(const QHostAddress& address); // the same without waiting
    int disconnectFromController();
    void setCycleTime(u16 ms) { mCycleTime = ms; }
    void setTimeOut(std::chrono::milliseconds time) { mTimeOut = time; } // for tests on a busy machine

    // For the release: from now on nobody shall wait for the controller, although exchanges still work.
    void endWaits();
    bool waitsAreEnded() const { return mWaitsEnded; }
    void pause(std::chrono::milliseconds time); // unless waits are ended

    int exchangeImages();

    // Each changes the records of a set of drives and exchanges, in one step: no half-written record is ever sent. The
    // first two answer PQ2_PENDING, and change nothing, while one of the drives is being cancelled.
    int writeRecords(u16 drives, const NLxc40::tsPDO_SPT_DRV& record);
    // With the toggle of those that aren't busy. Also PQ2_PENDING when one of `free` is.
    int startRecords(u16 drives, const NLxc40::tsPDO_SPT_DRV& record, u16 free, Runs& runs);
    int cancelRecords(u16 drives, Runs& runs);

    void changeHeader(const std::function<void(NLxc40::tsPDO_SPT_HDR&)>& change); // goes with the next exchange

    int readObject(u8 subId, u32 index, u16 subIndex, u16 length, void* buffer);
    int writeObject(u8 subId, u32 index, u16 subIndex, u16 length, const void* buffer);

signals:
    // Only while the window is shown.
    void connectionChanged(bool aOn);
    void update(int aMode); // 1, after each pass

protected:
    void run() override;

private:
    using Clock = std::chrono::steady_clock;
    enum EState { eIdle, eFirstRead, eSettle, eCyclic };

    // These need mMutex.
    std::chrono::milliseconds doPass();
    bool readFirst();
    int exchange();
    void noteDelivery();
    void noteCycle();
    void updateRuns();
    bool holdsOurCommands();
    u8 lastStarted(u16 drive, const NLxc40::tsPDO_SPT_DRV& held) const;
    bool transfer(NLxc40::tsPDO_ACT& status);
    bool isStillRunning(const NLxc40::tsPDO_ACT& status);
    bool answersHeartBeat();
    void withdrawCommands();
    bool wouldLoseCancel(u16 drives, const NLxc40::tsPDO_SPT_DRV& record);
    void fillRecords(u16 drives, const NLxc40::tsPDO_SPT_DRV& record);
    void clearCodes(u16 drives);
    void enter(EState state);
    bool read(u8 subId, u32 index, u16 subIndex, u16 length, void* buffer);
    bool write(u8 subId, u32 index, u16 subIndex, u16 length, const void* buffer);

    void reportToWindow();
    void wake();

    const std::shared_ptr<ICLogfile> mpLogfile;
    std::atomic<u16> mCycleTime { 100 };                                                // ms
    std::atomic<std::chrono::milliseconds> mTimeOut { std::chrono::milliseconds(200) }; // of each call of the client
    std::mutex mStartStopMutex;

    CFairMutex mMutex; // for all of this block
    std::unique_ptr<ICDncClient> mpClient;
    QHostAddress mAddress;
    EState mState = eIdle;
    SImages mImages = {};
    Runs mRuns;
    bool mEchoes = false;                                // this controller was seen to echo the heartbeat
    Clock::time_point mLastEcho;                         // when it did so last
    SImages mSent = {};                                  // the last ones on their way: they may have arrived
    SImages mDelivered = {};                             // the last ones that surely have
    std::chrono::system_clock::time_point mLastDelivery; // the steady clock stands while the PC sleeps

    std::mutex mSleepMutex;
    std::condition_variable mWakeUp;
    bool mWoken = false;
    std::atomic<bool> mWaitsEnded { false };

    bool mReportedOnline = false; // these two are the thread's own
    Clock::time_point mLastUpdate;
};
