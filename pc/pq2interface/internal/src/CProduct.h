// The production engine: holds the loaded product, takes the program commands, and drills in a thread of its own.
// Every function is safe from all threads.
#pragma once

#include "CGerberReader.h"
#include "Guarded.h"
#include "NTypes.h"
#include "PQ2_Interface.h"

#include <QThread>

#include <condition_variable>
#include <memory>

class CProduct : public QThread
{
    Q_OBJECT

public:
    enum EButton { eStartButton = 1, eRewindButton = 2, eLoadButton = 4 };

    CProduct(); // starts the thread
    ~CProduct() override;

    // Ends a production as a stage fault, and then the thread; returns when it has ended.
    void stop();

    // Replaces the product. `nx` and `ny` count further copies; offset and angle are the configured ones. 0, or
    // eERR_FileNotFound (the old product stays in sight), eERR_ParameterError (there is none now), eERR_SG_CmdBusy (not
    // idle: nothing has changed). After the first two nothing can be started.
    int loadGerberFile(const QString& fileName, const QString& directory, int swapXY, int nx, int ny, double stepX,
                       double stepY);
    std::shared_ptr<const SLayout> layout() const { return mLayout.get(); } // never null
    SDrillFileAttributes attributes() const { return mAttributes.get(); }

    int doProgramCommand(u16 command);
    u16 programState() const { return mState; }
    // Of a stage that is waited for; for tests.
    void setLongestStandstill(std::chrono::milliseconds time) { mLongestStandstill = time; }

public slots:
    void changeState(tPQ2_u16 aState);

signals:
    void updateButtons(int aClicked, int aEnabled); // sets of EButton
    void layoutChanged();

protected:
    void run() override;

private:
    friend class CProcess;

    // For the running production.
    u16 pendingCommand() const { return mPending; }
    void pauseUnlessCommanded();
    int askForDecision(); // in a break: 0 while the host stays in it
    void endBreak();      // without a decision
    void rest(std::chrono::microseconds time);
    std::chrono::milliseconds longestStandstill() const { return mLongestStandstill; }
    bool isStopped() const { return mStopped; }

    bool isToEnd() const;
    bool beginLoading();
    bool waitForStart();
    void showButtons(u16 state);
    void showProduct(SLayout layout, const std::map<int, double>& diameters);

    Guarded<std::shared_ptr<const SLayout>> mLayout;
    Guarded<SDrillFileAttributes> mAttributes;
    std::atomic<std::chrono::milliseconds> mLongestStandstill { std::chrono::seconds(35) };

    std::mutex mMutex; // for changing all below
    std::condition_variable mChanged;
    std::atomic<u16> mState { PQ2_IDLE };
    std::atomic<u16> mPending { PQ2_CLEAR }; // a command that the production hasn't acted on yet
    std::atomic<bool> mStopped { false };
    std::atomic<bool> mIsStartable { true }; // false while a file is loaded, and after one that failed
    bool mIsBreakOver = false;               // although the state still says "paused"
};
