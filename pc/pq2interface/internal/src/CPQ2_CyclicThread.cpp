// A controller that starts anew has forgotten its toggles, and would run whatever our image holds. Four things
// prevent that:
//  - A code leaves the image as soon as it is acknowledged.
//  - After a failure nothing is written until the controller's image is read again.
//  - The object server answers from the memory of a killed controller, too, so exchanges may never fail. Then the
//    heartbeat's echo stands still; and after a very quick start the drives show that they have no parameters yet.
//  - A whole start fits into a long cycle, or into the time that a host is suspended. After such a gap we look whether
//    the controller still holds our commands before we write.
#include "CPQ2_CyclicThread.h"

#include "CPQ2_Data.h"
#include "ICDncClient.h"
#include "NServerPorts.h"

#include <algorithm>
#include <cstring>
#include <thread>

using namespace NLxc40;
using namespace std::chrono_literals;

namespace {

constexpr u16 cServerPort = NServerPorts::cObjectServer;
constexpr u32 cAnySerial = 0;
constexpr bool cNoChecksum = false;

constexpr auto cOfflinePause = 100ms; // between the passes before the cyclic ones
constexpr auto cConnectPause = 1s;
constexpr auto cOnlinePause = 2s;       // of PQ2_connect
constexpr auto cSuspectSilence = 300ms; // of the heartbeat's echo
constexpr auto cSuspectGap = 500ms;     // between two exchanges
constexpr auto cUpdatePause = 10ms;     // a short cycle must not flood the window

// Of the controller, from a new record to a status that shows what the drive does with it: more than it ever takes.
constexpr u8 cCyclesToNotice = 20;

int resultOf(bool success)
{
    return success ? PQ2_OK : PQ2_NO_CONNECTION;
}

// The controller changes nothing in the image but the codes, which it clears when it acknowledges them.
bool isSame(tsPDO_SPT_DRV held, const tsPDO_SPT_DRV& ours)
{
    held.Command = ours.Command;
    return std::memcmp(&held, &ours, sizeof held) == 0;
}

} // namespace

CPQ2_CyclicThread::CPQ2_CyclicThread(std::shared_ptr<ICLogfile> log) : mpLogfile(std::move(log))
{
    pq2Data().images.set(mImages);
}

CPQ2_CyclicThread::~CPQ2_CyclicThread()
{
    if (mpClient)
        disconnectFromController();
}

// --- Connecting ---

bool CPQ2_CyclicThread::connectToController(const char* address, u8 first, u8 second)
{
    changeHeader([&](tsPDO_SPT_HDR& header) {
        header.PDO_SPT_DRV_DESEL_SET = first;
        header.PDO_SPT_HDR_DESEL_SET = second;
        enter(eIdle);
    });
    pause(cConnectPause);
    turnTo(QHostAddress(QString::fromLatin1(address)));
    pause(cConnectPause);
    return pq2Data().online;
}

void CPQ2_CyclicThread::turnTo(const QHostAddress& address)
{
    const std::scoped_lock startStop(mStartStopMutex);
    const std::scoped_lock lock(mMutex);
    if (mWaitsEnded)
        return;
    if (!mpClient) {
        mpClient.reset(ICDncClient::createClient(mpLogfile.get()));
        mpClient->incUseCount();
    }
    mAddress = address;
    mEchoes = false;
    enter(eFirstRead);
    wake();
    start();
}

int CPQ2_CyclicThread::disconnectFromController()
{
    const std::scoped_lock startStop(mStartStopMutex);
    requestInterruption();
    wake();
    wait();

    const std::scoped_lock lock(mMutex);
    enter(eIdle);
    if (mpClient)
        mpClient->decUseCount();
    mpClient.reset();
    reportToWindow();
    return PQ2_OK;
}

void CPQ2_CyclicThread::enter(EState state)
{
    mState = state;
    pq2Data().online = false; // until an exchange succeeds
}

void CPQ2_CyclicThread::endWaits()
{
    mWaitsEnded = true;
    wake();
}

void CPQ2_CyclicThread::pause(std::chrono::milliseconds time)
{
    std::unique_lock lock(mSleepMutex);
    mWakeUp.wait_for(lock, time, [&] { return mWaitsEnded.load(); });
}

void CPQ2_CyclicThread::wake()
{
    const std::lock_guard lock(mSleepMutex);
    mWoken = true;
    mWakeUp.notify_all();
}

// --- The thread ---

void CPQ2_CyclicThread::run()
{
    while (!isInterruptionRequested()) {
        std::unique_lock lock(mMutex);
        const std::chrono::milliseconds rest = doPass();
        lock.unlock();
        reportToWindow();

        std::unique_lock sleep(mSleepMutex);
        mWakeUp.wait_for(sleep, rest, [&] { return std::exchange(mWoken, false); });
    }
}

// Answers how long to rest.
std::chrono::milliseconds CPQ2_CyclicThread::doPass()
{
    switch (mState) {
    case eIdle:
        break;
    case eFirstRead:
        if (readFirst())
            mState = eSettle;
        break;
    case eSettle:
        mState = eCyclic;
        break;
    case eCyclic:
        if (exchange() == PQ2_OK)
            return std::chrono::milliseconds(mCycleTime);
    }
    return cOfflinePause;
}

void CPQ2_CyclicThread::reportToWindow()
{
    if (!pq2Data().guiActive)
        return;
    const bool online = pq2Data().online;
    if (std::exchange(mReportedOnline, online) != online)
        emit connectionChanged(online);
    if (Clock::now() - mLastUpdate >= cUpdatePause) {
        mLastUpdate = Clock::now();
        emit update(1);
    }
}

// --- The exchange ---

bool CPQ2_CyclicThread::readFirst()
{
    SImages images = {};
    if ((mEchoes && !answersHeartBeat()) || !read(0, eOBJ_PDO_SPT, 0, sizeof images.command, &images.command)
        || !read(0, eOBJ_PDO_ACT, 0, sizeof images.status, &images.status))
        return false;
    const tsPDO_SPT_HDR ours = mImages.command.HDR;
    const tsPDO_SPT_HDR delivered = mDelivered.command.HDR;
    images.command.HDR.PDO_SPT_DRV_DESEL_SET = ours.PDO_SPT_DRV_DESEL_SET;
    images.command.HDR.PDO_SPT_HDR_DESEL_SET = ours.PDO_SPT_HDR_DESEL_SET;
    images.oldErrors = mImages.oldErrors & images.led() & images.with(eFLG_Err);
    for (u16 drive = 0; drive < cMailboxDrives; ++drive)
        images.started[drive] = lastStarted(drive, images.command.DRV[drive]);
    mImages = mSent = images;
    noteDelivery();
    // The host was told that the next exchange takes its scales along. Without them, its moves would be too fast.
    for (const auto scale : { &tsPDO_SPT_HDR::v_scale, &tsPDO_SPT_HDR::a_scale, &tsPDO_SPT_HDR::j_scale }) {
        if (ours.*scale != delivered.*scale)
            mImages.command.HDR.*scale = ours.*scale;
    }
    clearCodes(u8(~mImages.busy()));
    updateRuns();
    pq2Data().images.set(mImages);
    return true;
}

int CPQ2_CyclicThread::exchange()
{
    if (mState != eCyclic)
        return PQ2_NO_CONNECTION;
    tsPDO_ACT status;
    if (!holdsOurCommands() || !transfer(status) || !isStillRunning(status)) {
        enter(eFirstRead);
        wake();
        return PQ2_NO_CONNECTION;
    }
    const u16 wereCancelled = mDelivered.cancelled();
    noteDelivery();
    const u16 wereBusy = mImages.busy();
    const bool hasCycled = !mEchoes || (status.HDR.state ^ mImages.status.HDR.state) & ePSTATE_HeartBeat;
    if (hasCycled)
        noteCycle();
    mImages.heldCancels = wereCancelled | (hasCycled ? u16 {} : mImages.heldCancels);
    mImages.status = status;
    clearCodes(wereBusy & ~mImages.busy());
    if (hasCycled) // a drive at rest has heard its cancel, and would take the next one for the same
        clearCodes(wereCancelled & mImages.cancelled() & ~mImages.busy());
    updateRuns();
    mImages.oldErrors &= mImages.led() & mImages.with(eFLG_Err);
    pq2Data().images.set(mImages);
    pq2Data().online = true;
    return PQ2_OK;
}

void CPQ2_CyclicThread::noteDelivery()
{
    mDelivered = mSent;
    mLastDelivery = std::chrono::system_clock::now();
}

// The controller has been through a cycle, or more, since the last exchange.
void CPQ2_CyclicThread::noteCycle()
{
    for (u8& cycles : mImages.cyclesToNotice)
        cycles -= cycles > 0;
}

void CPQ2_CyclicThread::updateRuns()
{
    const u16 busy = mImages.busy();
    for (u16 drive = 0; drive < cMailboxDrives; ++drive) {
        std::shared_ptr<SRun>& run = mRuns[drive];
        if (busy & setOf(drive)) {
            if (!run || run->hasEnded)
                run = std::make_shared<SRun>();
        } else if (run) {
            const tsPDO_ACT_DRV status = mImages.status.DRV[drive];
            run->error = status.State & eFLG_Err ? status.Error : 0;
            run->hasEnded = true;
        }
    }
}

bool CPQ2_CyclicThread::holdsOurCommands()
{
    if (std::chrono::abs(std::chrono::system_clock::now() - mLastDelivery) < cSuspectGap)
        return true;
    tsPDO_SPT held = {};
    if (!read(0, eOBJ_PDO_SPT, 0, sizeof held, &held))
        return false;
    mImages.command.HDR.Control |= held.HDR.Control & ePCTRL_MoveOnMachineFaults; // somebody has armed it meanwhile
    const tsPDO_SPT& ours = mDelivered.command;
    return std::equal(std::begin(held.DRV), std::end(held.DRV), ours.DRV, isSame)
           && std::memcmp(held.HDR.Outputs, ours.HDR.Outputs, sizeof held.HDR.Outputs) == 0;
}

// After an outage: which of our commands has the controller got last? If it holds another one, it has started anew, or
// listens to another host.
u8 CPQ2_CyclicThread::lastStarted(u16 drive, const tsPDO_SPT_DRV& held) const
{
    for (const SImages* const known : { &mSent, &mDelivered }) {
        if (isSame(held, known->command.DRV[drive]))
            return known->started[drive];
    }
    return held.Command;
}

bool CPQ2_CyclicThread::transfer(tsPDO_ACT& status)
{
    using NZor7Comm::E_NONE;
    mImages.command.HDR.Control ^= ePCTRL_HeartBeat;
    mSent = mImages;
    NZor7Comm::EZor7Error written = E_NONE;
    NZor7Comm::EZor7Error read = E_NONE;
    int size = 0;
    const NZor7Comm::EZor7Error sent = mpClient->setAndGetArrayValuesByIndexRaw(
        { cAnySerial, 0 }, mAddress, cServerPort, eOBJ_PDO_SPT, 0, reinterpret_cast<const char*>(&mImages.command),
        sizeof mImages.command, eOBJ_PDO_ACT, 0, sizeof status, &status, sizeof status, cNoChecksum,
        mTimeOut.load().count(), written, read, size);
    return sent == E_NONE && written == E_NONE && read == E_NONE && size == sizeof status;
}

// Is this the controller that gave the last status, and is it alive? One that has never echoed isn't watched.
bool CPQ2_CyclicThread::isStillRunning(const tsPDO_ACT& status)
{
    if (mImages.with(eFLG_Init) & ~SImages { {}, status }.with(eFLG_Init)) {
        withdrawCommands();
        return false;
    }
    if ((status.HDR.state ^ mImages.status.HDR.state) & ePSTATE_HeartBeat) {
        mEchoes = true;
        mLastEcho = Clock::now();
    }
    return !mEchoes || Clock::now() - mLastEcho < cSuspectSilence || answersHeartBeat();
}

// Exchanges in quick pairs can hide the echo, so silence proves nothing: this asks for one and waits. It writes no
// more than the heartbeat's own byte.
bool CPQ2_CyclicThread::answersHeartBeat()
{
    u8 control = 0;
    u8 before = 0;
    if (!read(0, eOBJ_PDO_SPT, 0, 1, &control) || !read(0, eOBJ_PDO_ACT, 0, 1, &before))
        return false;
    control = before & ePSTATE_HeartBeat ? control & ~ePCTRL_HeartBeat : control | ePCTRL_HeartBeat;
    if (!write(0, eOBJ_PDO_SPT, 0, 1, &control))
        return false;

    const Clock::time_point deadline = Clock::now() + mTimeOut.load();
    for (u8 state = 0; read(0, eOBJ_PDO_ACT, 0, 1, &state); std::this_thread::sleep_for(1ms)) {
        if ((state ^ before) & ePSTATE_HeartBeat) {
            mLastEcho = Clock::now();
            return true;
        }
        if (Clock::now() > deadline || mWaitsEnded)
            break;
    }
    return false;
}

// The exchange that showed the new start has already delivered our old image. The drives don't look at it before they
// have their parameters.
void CPQ2_CyclicThread::withdrawCommands()
{
    tsPDO_SPT blank = { mImages.command.HDR, {} };
    std::fill(std::begin(blank.HDR.Outputs), std::end(blank.HDR.Outputs), 0);
    write(0, eOBJ_PDO_SPT, 0, sizeof blank, &blank);
}

void CPQ2_CyclicThread::clearCodes(u16 drives)
{
    for (const u16 drive : drivesIn(drives))
        mImages.command.DRV[drive].Command = eCMD_doNothing;
}

// The running command would go on for ever. Another exchange shows whether it has ended.
bool CPQ2_CyclicThread::wouldLoseCancel(u16 drives, const tsPDO_SPT_DRV& record)
{
    const auto isCancelled = [&] {
        const auto beingCancelled = drivesIn(drives & mImages.busy());
        return std::any_of(beingCancelled.begin(), beingCancelled.end(),
                           [&](u16 drive) { return mImages.command.DRV[drive].Command == eCMD_cancelCommand; });
    };
    return record.Command != eCMD_cancelCommand && isCancelled() && exchange() == PQ2_OK && isCancelled();
}

void CPQ2_CyclicThread::fillRecords(u16 drives, const tsPDO_SPT_DRV& record)
{
    for (const u16 drive : drivesIn(drives)) {
        mImages.cyclesToNotice[drive] = cCyclesToNotice;
        tsPDO_SPT_DRV& target = mImages.command.DRV[drive];
        target.Command = record.Command;
        target.Parameter_0 = record.Parameter_0;
        target.Parameter_1 = record.Parameter_1;
        target.Parameter_2 = record.Parameter_2;
        target.Parameter_3 = record.Parameter_3;
    }
}

// --- For other threads ---

int CPQ2_CyclicThread::exchangeImages()
{
    const std::scoped_lock lock(mMutex);
    return exchange();
}

int CPQ2_CyclicThread::writeRecords(u16 drives, const tsPDO_SPT_DRV& record)
{
    const std::scoped_lock lock(mMutex);
    if (wouldLoseCancel(drives, record))
        return PQ2_PENDING;
    fillRecords(drives, record);
    return exchange();
}

int CPQ2_CyclicThread::startRecords(u16 drives, const tsPDO_SPT_DRV& record, u16 free, Runs& runs)
{
    const std::scoped_lock lock(mMutex);
    if (mImages.busy() & free || wouldLoseCancel(drives, record))
        return PQ2_PENDING;
    const u16 ledBefore = mImages.led();
    fillRecords(drives, record);
    for (const u16 drive : drivesIn(drives)) {
        if (mImages.busy() & setOf(drive)) {
            print("\ncmd busy drive[%d]", drive);
            continue;
        }
        mImages.command.DRV[drive].Control ^= eCTRL_CmdToggle;
        mImages.started[drive] = record.Command;
    }
    updateRuns();
    runs = mRuns;
    mImages.oldErrors |= mImages.led() & ~ledBefore & mImages.with(eFLG_Err);
    return exchange();
}

int CPQ2_CyclicThread::cancelRecords(u16 drives, Runs& runs)
{
    const std::scoped_lock lock(mMutex);
    runs = mRuns;
    for (const u16 drive : drivesIn(drives))
        mImages.command.DRV[drive].Command = eCMD_cancelCommand;
    return exchange();
}

void CPQ2_CyclicThread::changeHeader(const std::function<void(tsPDO_SPT_HDR&)>& change)
{
    const std::scoped_lock lock(mMutex);
    change(mImages.command.HDR);
    pq2Data().images.set(mImages);
}

int CPQ2_CyclicThread::readObject(u8 subId, u32 index, u16 subIndex, u16 length, void* buffer)
{
    const std::scoped_lock lock(mMutex);
    return resultOf(read(subId, index, subIndex, length, buffer));
}

int CPQ2_CyclicThread::writeObject(u8 subId, u32 index, u16 subIndex, u16 length, const void* buffer)
{
    const std::scoped_lock lock(mMutex);
    return resultOf(write(subId, index, subIndex, length, buffer));
}

bool CPQ2_CyclicThread::read(u8 subId, u32 index, u16 subIndex, u16 length, void* buffer)
{
    int size = 0;
    return mpClient
           && mpClient->getArrayValueByIndexRaw({ cAnySerial, subId }, mAddress, cServerPort, index, subIndex, length,
                                                buffer, length, cNoChecksum, mTimeOut.load().count(), size)
                  == NZor7Comm::E_NONE;
}

bool CPQ2_CyclicThread::write(u8 subId, u32 index, u16 subIndex, u16 length, const void* buffer)
{
    return mpClient
           && mpClient->setArrayValueByIndexRaw({ cAnySerial, subId }, mAddress, cServerPort, index, subIndex,
                                                static_cast<const char*>(buffer), length, cNoChecksum,
                                                mTimeOut.load().count())
                  == NZor7Comm::E_NONE;
}

// --- For the host ---

int PQ2_connect(const char* ipAddress)
{
    CPQ2_Data& data = pq2Data();
    if (ipAddress && *ipAddress)
        data.configuration.change([&](SConfiguration& values) { values.IP_Address = ipAddress; });

    if (const auto thread = data.cyclicThread.get()) {
        const QByteArray address = ipAddress ? QByteArray(ipAddress) : data.configuration.get().IP_Address.toLatin1();
        print("\nPQ2_connect(). connecting to '%s'", address.constData());
        const tsPDO_SPT_HDR header = data.images.get().command.HDR;
        thread->connectToController(address.constData(), header.PDO_SPT_DRV_DESEL_SET, header.PDO_SPT_HDR_DESEL_SET);
        thread->pause(cOnlinePause);
    } else {
        std::this_thread::sleep_for(cOnlinePause);
    }

    if (!data.online)
        return refuse(PQ2_NO_CONNECTION);
    print("\nPQ2_connect(). is online");
    return PQ2_OK;
}

int PQ2_disconnect()
{
    if (const auto thread = pq2Data().cyclicThread.get())
        thread->disconnectFromController();
    return PQ2_OK;
}

int PQ2_setCycleTime(uint16_t ms)
{
    if (const auto thread = pq2Data().cyclicThread.get())
        thread->setCycleTime(ms);
    return PQ2_OK;
}
