// The command that runs a jump cut (jumpcutrecord.h).
//
//   check -> drives on, Z up, Y to the start -> the cuts -> wait for all drives -> Z up
//
// In the continuous mode Y travels in one move, and its set point triggers Z. In the step mode only one of them moves at a
// time. After an error all drives stop where they are.
#include "jobs.h"

#include "commandline.h"
#include "drive.h"
#include "driveroutines.h"
#include "errorcodes.h"
#include "jumpcutplan.h"
#include "log.h"
#include "mathematics.h"
#include "realtime.h"

namespace NLxc40 {

using namespace NJumpCut;
using NCmdLine::cDebugErrors;
using NCmdLine::cDebugInformation;

namespace {

constexpr u32 cErrorDriveFault = eERR_False;

struct Height {
    const char* name;
    i32 z, a;
};

class JumpCutJob
{
public:
    JumpCutJob(tsJumpCut& record, u16 y) : mRecord(record), mPlan(record), mY(y)
    {
        mRecord.JC_PAR.JC_ID_Y = mPlan.JC_PAR.JC_ID_Y = static_cast<u8>(y);
    }

    u32 run()
    {
        Log::trace(
            cDebugInformation,
            "\n--- doCMD_JumpCut(Y: %d, X: %d, Z: %d, A: %d) -------------------------------------------------\n", mY,
            mX, mZ, mA);
        saveVelocityReferences();
        u32 result = checkParameter(mPlan, NoOfLXC40Drives);
        mRecord.JC_ACT = mPlan.JC_ACT;
        if (result != 0)
            return result;
        if (const u32 refusal = mLead.emplace(mY, allDrives(), eFor_Job).refusal())
            return refusal;
        result = doJC_EnableDrives();
        if (result == 0)
            result = hasOption(mPlan, eJC_BN_CTRL_Continous) ? doContinousMode() : doStepMode();
        statusOf(mY).result_2 = 0;
        if (result == 0)
            result = waitForAllDrives();
        if (result == 0)
            result = go(up());
        if (result != 0)
            stopDrives();

        restoreVelocityReferences();
        forEachDrive(holdTarget);
        return resultOfJob(mY, mReaction->faultOr(result));
    }

private:
    // --- Before the cuts ---

    void saveVelocityReferences()
    {
        const auto velocityOf = [](u16 drive) { return isServed(drive) ? DV::DCMD_getTargetVelocity(drive) : 0; };
        mPlan.JC_ACT.JC_V_REF_Y = velocityOf(mY);
        mPlan.JC_ACT.JC_V_REF_X = velocityOf(mX);
        mPlan.JC_ACT.JC_V_REF_Z = velocityOf(mZ);
        mPlan.JC_ACT.JC_V_REF_A = velocityOf(mA);
    }

    // A drive that the job names without using it may have got another velocity from its own task meanwhile.
    void restoreVelocityReferences() const
    {
        const auto restore = [&](u16 drive, i64 velocity) {
            if (mLead->has(drive))
                DV::DCMD_setTargetVelocity(drive, velocity);
        };
        restore(mY, mPlan.JC_ACT.JC_V_REF_Y);
        restore(mX, mPlan.JC_ACT.JC_V_REF_X);
        restore(mZ, mPlan.JC_ACT.JC_V_REF_Z);
        restore(mA, mPlan.JC_ACT.JC_V_REF_A);
    }

    u32 doJC_EnableDrives()
    {
        clearFaultsForJob(mY, allDrives());
        mReaction.emplace(mY, allDrives());
        const u32 error = mReaction->faultOr(getReady());
        if (error == 0) {
            Log::trace(cDebugInformation,
                       "\ndoEnableDrives(). all drives successfully enabled! z in up-position!, yx in start position!");
            return 0;
        }
        Log::trace(cDebugErrors, "\ndoEnableDrives(). could not enable drives! Result: %d", error);
        stopDrives(); // a drive that is switched off on its way would coast
        forEachDrive(PQ2_turnOff);
        return error;
    }

    u32 getReady()
    {
        if (hasOption(mPlan, eJC_BN_CTRL_AutoEnable))
            if (const u32 error =
                    enableDrives(mY, { { mZ, "-Z" }, { mA, "-A", mHasA }, { mY, "-Y" }, { mX, "-X", mHasX } }))
                return error;
        if (PQ2_isCalibrated(allDrives()) != 0 || PQ2_isTurnedOn(allDrives()) != 0) {
            Log::trace(cDebugErrors, "\ndoEnableDrives(). drives not ready!");
            return eERR_NotOperationEnabled;
        }
        if (const u32 error = go(up())) {
            Log::trace(cDebugErrors, "\ndoEnableDrives(). could not lift Z/A!");
            return error;
        }

        const NJumpCut::tsParameters& way = mPlan.JC_PAR;
        const i64 velocity = mPlan.JC_ACT.JC_V_Y;
        const u32 error = mHasX
                              ? PQ2_doVector(mY, mX, aim(mY, way.JC_S_START_Y), aim(mX, way.JC_S_START_X), velocity, mY)
                              : goY(way.JC_S_START_Y, velocity);
        if (error != 0)
            Log::trace(cDebugErrors, "\ndoEnableDrives(). could not move y/x to start!");
        return error;
    }

    u32 goToStart()
    {
        countCuts(0);
        const u32 error = go(up());
        return error != 0 ? error : goY(mPlan.JC_PAR.JC_S_START_Y, mPlan.JC_ACT.JC_V_REF_Y);
    }

    // --- The continuous mode ---

    u32 doContinousMode()
    {
        Log::trace(cDebugInformation, "\n--- doContinousMode(). Dir: %d ---\n", mPlan.JC_ACT.JC_DIR);
        u32 result = goToStart();
        if (result == 0)
            result = go(bridge());
        if (result == 0)
            result = DV::DCMD_startPositioningAt(mY, aim(mY, mPlan.JC_PAR.JC_S_END_Y), mPlan.JC_ACT.JC_V_Y);
        if (result == 0)
            result = followTable();
        countCuts(0);
        return result;
    }

    u32 followTable()
    {
        for (bool isCutting = false; hasCutsLeft(); RealTime::RT_waitNextNRTCycle()) {
            statusOf(mY).result_2 = mCut + 1;
            if (const u32 error = findTrouble())
                return error;
            const tsCut cut = mPlan.JC_BUFFER[mCut];
            if (isBehind(mPlan, wholeIncrements(DV::DCMD_getSetPointPosition(mY)), isCutting ? cut.end : cut.start)) {
                if (const u32 error = changeHeight(isCutting))
                    return error;
                countCuts(isCutting ? mCut + 1 : mCut);
                isCutting = !isCutting;
            }
            if (DV::DCMD_isInPosition(mY) == 0) {
                Log::trace(cDebugInformation, "\ndoContinousMode(). y in position!");
                break;
            }
        }
        return 0;
    }

    u32 changeHeight(bool isCutting)
    {
        // Backwards Z needn't have settled; a drive that is still on its way refuses by itself.
        if (mPlan.JC_ACT.JC_DIR != cDirNegative && PQ2_isInPosition(mPlan.JC_ACT.JC_ZA_SET) != 0) {
            Log::trace(cDebugErrors, "\ndoContinousMode(%d). new z position while command running!", mCut);
            return eERR_ChangeOnTheFly;
        }
        Log::trace(cDebugInformation, "\ndoContinousMode(%d). start z-%s!", mCut, isCutting ? "bridge" : "cut");
        const u32 error = start(isCutting ? bridge() : depth());
        if (error != 0)
            Log::trace(cDebugErrors, "\ndoContinousMode(%d). drive_y fault: %d", mCut, error);
        return error;
    }

    // Why the drives won't all arrive.
    u32 findTrouble() const
    {
        const u32 error = PQ2_isFaulty(allDrives()) ? 0 : outcomeOfMoves().value_or(0); // asking for a fault takes time
        if (PQ2_isFaulty(allDrives())) {
            Log::trace(cDebugErrors, "\ndoContinousMode(). not all drives without faults!");
            return cErrorDriveFault;
        }
        if (isWithdrawn(mY, eCMD_doJumpCut)) {
            Log::trace(cDebugInformation, "\ndoContinousMode(). canceled!");
            return eERR_CommandCanceled;
        }
        return error;
    }

    u32 waitForAllDrives() const
    {
        for (;; RealTime::RT_waitNextNRTCycle()) {
            if (const u32 error = findTrouble())
                return error;
            if (outcomeOfMoves() == 0)
                return 0;
        }
    }

    std::optional<u32> outcomeOfMoves() const
    {
        return outcomeOfMove({ goalOf(mY), goalOf(mHasX ? mX : mY), goalOf(mZ), goalOf(mHasA ? mA : mZ) });
    }

    // --- The step mode ---

    u32 doStepMode()
    {
        Log::trace(cDebugInformation, "\n--- doStepMode(). Dir: %d ---\n", mPlan.JC_ACT.JC_DIR);
        u32 result = goToStart();
        while (result == 0 && hasCutsLeft())
            result = doCut(mPlan.JC_BUFFER[mCut]);
        if (result == 0)
            result = go(up());
        if (result != 0)
            Log::trace(cDebugErrors, "\ndoStepMode(). Result: %d!", result);
        return result;
    }

    u32 doCut(tsCut cut)
    {
        const auto failed = [&](const char* drive, u32 error) {
            Log::trace(cDebugErrors, "\ndoStepMode(%d). drive_%s fault: %d", mCut, drive, error);
            return error;
        };
        statusOf(mY).result_2 = mCut + 1;
        if (const u32 error = go(bridge()))
            return failed("y", error);
        if (const u32 error = goY(cut.start, mPlan.JC_ACT.JC_V_Y))
            return failed("y", error);
        if (const u32 error = go(depth()))
            return failed("z/a", error);
        if (const u32 error = goY(cut.end, mPlan.JC_ACT.JC_V_Y))
            return failed("y", error);
        countCuts(mCut + 1);
        return 0;
    }

    // --- Moves ---

    Height up() const { return { "Up", mPlan.JC_PAR.JC_S_UP_Z0, mPlan.JC_PAR.JC_S_UP_Z1 }; }
    Height bridge() const { return { "Bridge", mPlan.JC_PAR.JC_S_BRIDGE_Z0, mPlan.JC_PAR.JC_S_BRIDGE_Z1 }; }
    Height depth() const { return { "Cut", mPlan.JC_PAR.JC_S_CUT_Z0, mPlan.JC_PAR.JC_S_CUT_Z1 }; }

    // Notes where a drive is sent, and gives that as a target.
    i64 aim(u16 drive, i32 position) { return mTargets[drive] = position * cIncrement; }
    Goal goalOf(u16 drive) const { return { drive, mTargets[drive] }; }

    u32 start(const Height& height)
    {
        Log::trace(cDebugInformation, "\n--- startZ%s(). S: %d", height.name, height.z);
        const i64 velocity = mPlan.JC_ACT.JC_V_Z;
        const u32 error = mHasA ? DV::startVector(mZ, mA, aim(mZ, height.z), aim(mA, height.a), velocity)
                                : DV::DCMD_startPositioningAt(mZ, aim(mZ, height.z), velocity);
        if (error != 0)
            Log::trace(cDebugErrors, "\n--- startZ%s(). fault: %d", height.name, error);
        return error;
    }

    u32 go(const Height& height)
    {
        Log::trace(cDebugInformation, "\n--- goZ%s(). S: %d", height.name, height.z);
        const i64 velocity = mPlan.JC_ACT.JC_V_Z;
        return mHasA ? PQ2_doVector(mZ, mA, aim(mZ, height.z), aim(mA, height.a), velocity, mY)
                     : PQ2_doPositioning(mZ, aim(mZ, height.z), velocity, mY);
    }

    // The tool may be in the work.
    u32 goY(i32 position, i64 velocity)
    {
        return PQ2_doPositioning(mY, aim(mY, position), velocity, mY, { goalOf(mZ), goalOf(mHasA ? mA : mZ) });
    }

    void stopDrives() const
    {
        forEachDrive([](u16 drive) { PQ2_stopDrives(maskOf(drive)); });
    }

    // Those that the job uses and hasn't lost.
    template<typename Action>
    void forEachDrive(Action action) const
    {
        for (const auto& [drive, isUsed] : { std::pair { mY, true }, { mZ, true }, { mA, mHasA }, { mX, mHasX } })
            if (isUsed && mLead->has(drive))
                action(drive);
    }

    u16 allDrives() const { return mPlan.JC_ACT.JC_ALL_SET; }
    bool hasCutsLeft() const { return mCut < mPlan.JC_PAR.JC_NO_CUTS; }
    void countCuts(int done) { mRecord.JC_ACT.JC_CUT_NO = mCut = static_cast<u16>(done); }

    tsJumpCut& mRecord;
    tsJumpCut mPlan;
    const u16 mY;
    const u16 mX = mPlan.JC_PAR.JC_ID_X, mZ = mPlan.JC_PAR.JC_ID_Z, mA = mPlan.JC_PAR.JC_ID_A;
    const bool mHasX = hasOption(mPlan, eJC_BN_CTRL_Enable_X), mHasA = hasOption(mPlan, eJC_BN_CTRL_Enable_A);
    std::optional<Lead> mLead; // once the plan has been checked
    std::optional<SharedReaction> mReaction;
    i64 mTargets[cMailboxDrives] {};
    u16 mCut = 0; // the one under way
};

} // namespace

u32 doCMD_JumpCut(const Command& command)
{
    Log::trace(cDebugErrors, "\neCMD_doJumpCut(). ParSetId: %d\n", command.P0);
    clearResults(command.drive);
    if (command.P0 != 0)
        return eERR_ParameterError;
    const u32 result = JumpCutJob(psQN_Lxc40->JC, command.drive).run();
    Log::trace(cDebugErrors, "\neCMD_doJumpCut(). result: %d, 0x%x\n", result, result);
    return result;
}

} // namespace NLxc40
