// Whenever the sensor shows another deviation, the drive's destination is its position plus that deviation:
//
//   outside the window, or held back by host or input   nothing moves, and bit 0 of `result_2` says so
//   first one, first after the window, or a large one   a full positioning, which is waited for
//   a small one                                         the set point steps there, or a tenth of the way (interpolation)
//
// Lengths are in nm, in the direction of the sensor.
#include "focuscontrol.h"

#include "CECatMaster.h"
#include "commandline.h"
#include "drive.h"
#include "driveroutines.h"
#include "errorcodes.h"
#include "hostunits.h"
#include "log.h"
#include "machine.h"
#include "machinestop.h"
#include "mailbox.h"
#include "mathematics.h"
#include "realtime.h"

#include <utility>

namespace NLxc40 {

namespace {

using namespace DV;
using NCmdLine::cDebugErrors;
using NCmdLine::cDebugInformation;
using NECatMaster::Entry;
using RealTime::RT_waitNextNRTCycle;

constexpr i64 cNanometres = 100; // in a unit of the host
constexpr int cInterpolationSteps = 10;
constexpr int cSlowPass = 150; // ms
constexpr int cPassesPerMessage = 202;
constexpr i32 cResultIsSuppressed = 1 << 0;
constexpr i64 cNone = NTypes::I64_MIN;

// The host may change the options at any time.
bool hasOption(u16 mask)
{
    return (psQN_Lxc40->FOCUS_DEBUG & mask) != 0;
}

u8 enableInputOf(u16 drive)
{
    const u8 common = psQN_Lxc40->FOCUS_EN_INPUT_NO;
    return common != 0 ? common : InitPar[drive].FocusEnInputNo;
}

i64 product(i64 a, i64 b)
{
    return limited(i128 { a } * b);
}

u32 checkReady(u16 drive)
{
    const u32 error = hasOption(eFD_BN_DisableCheckTurnOn) ? 0 : DCMD_isReadyToGo(drive);
    if (error == 0)
        return 0;
    Log::trace(cDebugErrors, "\ndoCMD_adjustFocus(%d). not ready to go", drive);
    const u16 mask = static_cast<u16>(1 << drive);
    if (hasOption(eFD_BN_AutoEnable) && PQ2_isCalibrated(mask) != 0)
        Log::trace(cDebugInformation, "\ndoCMD_adjustFocus(). will calibrate: %d", drive);
    else if (hasOption(eFD_BN_AutoEnable) && PQ2_isTurnedOn(mask) != 0)
        Log::trace(cDebugInformation, "\ndoCMD_adjustFocus(). will turn on: %d", drive);
    return error;
}

u32 goToStart(u16 drive, i32 start)
{
    if (!hasOption(eFD_BN_EnableDelay | eFD_BN_PositioningOnly))
        return 0;
    Log::trace(cDebugInformation, "\ndoCMD_adjustFocus(%d). move to start: %d", drive, start);
    const std::optional<i64> target = toPosition(drive, start);
    const u32 result = target ? moveTo(drive, *target, eMachineStop_Heeded) : u32 { eERR_PositionOutOfLimits };
    RT_waitNextNRTCycle();
    return result;
}

class FocusControl
{
public:
    FocusControl(u16 drive, Entry sensor, Entry output)
        : mDrive(drive),
          mSensor(sensor),
          mOutput(output),
          mIncrementsInUnit(InitPar[drive].p_factor),
          mNanometresInUnit(product(cNanometres, psQN_Lxc40->FOCUS_POS_SCALE))
    {
    }

    bool hasScales() const { return mNanometresInUnit != 0; }

    u32 run(i32 reference)
    {
        const i64 start = toNanometres(dataOf(mDrive).s_act_0);
        mLowest = limited(i128 { start } + psQN_Lxc40->FOCUS_CORR_MIN);
        mHighest = limited(i128 { start } + psQN_Lxc40->FOCUS_CORR_MAX);
        restartInterpolation(start);
        traceSetUp(reference);
        for (;; pace()) {
            const i32 deviation = measure();
            if (const std::optional<u32> end = findEnd())
                return stop(*end);
            const i64 position = publishPosition(hasOption(eFD_BN_UseFilteredPosition));
            if (deviation != mLastDeviation)
                correct(deviation, position);
            else if (hasOption(eFD_BN_EnableInterpolation) && !mIsSuppressed && !isHeldBack())
                stepTo(mInterpolated);
        }
    }

private:
    // Both divide last. A rounded factor would put every target off by a share of the whole position.
    i64 toNanometres(i64 position) const
    {
        return limited(i128 { wholeIncrements(position) } * mNanometresInUnit / mIncrementsInUnit);
    }
    i64 toTarget(i64 nanometres) const
    {
        return limited(i128 { product(nanometres, mIncrementsInUnit) } * cIncrement / mNanometresInUnit);
    }

    i32 measure() const
    {
        const long double deviation = static_cast<long double>(psQN_Lxc40->FOCUS_PH_SCALE) * mSensor.read();
        return statusOf(mDrive).result_1 = saturated<i32>(deviation);
    }

    i64 publishPosition(bool isFiltered) const
    {
        const i64 position = toNanometres(isFiltered ? dataOf(mDrive).s_act_filtered : dataOf(mDrive).s_act_0);
        mOutput.write(position);
        return position;
    }

    bool isHeldBack() const
    {
        return (controlWord(mDrive) & eCTRL_CmdDisable) != 0
               || (hasOption(eFD_BN_UseEnableInput) && NMachine::MCMD_getInput(enableInputOf(mDrive), 1) == 0);
    }

    bool isInWindow(i64 destination) const
    {
        return hasOption(eFD_BN_DisablePositionLimits) ? DCMD_isValidPosition(mDrive, toTarget(destination)) == 0
                                                       : destination >= mLowest && destination <= mHighest;
    }

    void pace()
    {
        mPass = (mPass + 1) % cPassesPerMessage;
        if (hasOption(eFD_BN_EnableDelay))
            RealTime::RT_sleepMS(cSlowPass);
        else
            RT_waitNextNRTCycle();
    }

    // --- Corrections ---

    // Steps start from where the drive is, not from a destination to which it never went.
    void restartInterpolation(i64 position)
    {
        mLastDestination = mInterpolated = position;
        mStepDeviation = 0;
    }

    void interpolate(i64 destination, i32 deviation)
    {
        const i64 lead = hasOption(eFD_BN_EnableVelCompensation) ? i64 { deviation } - mStepDeviation : 0;
        mInterpolated =
            limited(mLastDestination + (i128 { destination } - mLastDestination + lead) / cInterpolationSteps);
        mLastDestination = destination;
        mStepDeviation = deviation;
    }

    void correct(i32 deviation, i64 position)
    {
        const i64 destination = limited(i128 { position } + deviation);
        Log::trace(messages(), "\ndoCMD_adjustFocus(%d). PH: %d nm, S_Act: %lld nm, Dest: %lld nm", mDrive, deviation,
                   position, destination);
        mLastDeviation = deviation;

        const bool isOutside = !isInWindow(destination);
        mNeedsPositioning |= isOutside;
        mIsSuppressed = isOutside || isHeldBack();
        i32& flags = statusOf(mDrive).result_2;
        flags = mIsSuppressed ? flags | cResultIsSuppressed : flags & ~cResultIsSuppressed;

        const i64 distance = magnitude(deviation);
        const bool isLarge = distance > psQN_Lxc40->FOCUS_PROFILE_LEVEL;
        if (isLarge || mIsSuppressed || hasOption(eFD_BN_DisablePositioning))
            restartInterpolation(position);
        else
            interpolate(destination, deviation);
        if (mIsSuppressed || std::exchange(mLastSent, destination) == destination)
            return;

        const bool isFull = std::exchange(mNeedsPositioning, false) || isLarge || hasOption(eFD_BN_PositioningOnly);
        if (hasOption(eFD_BN_DisablePositioning))
            return;
        const u32 result =
            isFull ? goTo(destination) : stepTo(hasOption(eFD_BN_EnableInterpolation) ? mInterpolated : destination);
        Log::trace(messages(), "\ndoCMD_adjustFocus(%d). %s position: %lld. result: %d, delta: %lld", mDrive,
                   isFull ? "go" : "adjust", wholeIncrements(toTarget(destination)), result, distance);
    }

    u32 stepTo(i64 destination) const
    {
        return hasOption(eFD_BN_DisablePositioning) ? 0 : DCMD_setTargetPosition(mDrive, toTarget(destination));
    }

    u32 goTo(i64 destination)
    {
        const u32 result = DCMD_startPositioning(mDrive, toTarget(destination), 0);
        for (RT_waitNextNRTCycle(); DCMD_isInPosition(mDrive) == eERR_False && !findEnd(); RT_waitNextNRTCycle()) {
            measure();
            publishPosition(true);
        }
        restartInterpolation(result == 0 ? destination : toNanometres(dataOf(mDrive).sg_s_out));
        return result;
    }

    // --- The end ---

    std::optional<u32> findEnd() const
    {
        if (isMachineStop(mDrive))
            return eERR_MachineStop;
        if (commandCode(mDrive) != eCMD_doFocusControl)
            return eERR_None;
        if (const u32 error = DCMD_getError(mDrive))
            return error;
        if (piCECatMaster->getState() != NECatMaster::eECM_Operating)
            return eERR_EtherCatInactive;
        return {};
    }

    u32 stop(u32 result) const
    {
        if (result == eERR_MachineStop) {
            traceMachineStop();
            Log::trace(cDebugErrors, "\ndoCMD_adjustFocus(%d). Machine Stopp", mDrive);
            startStop(mDrive, eStop_Standard); // first: afterwards it would end the way to the park position
            doFaultReaction(mDrive);
            return result;
        }
        if (result == eERR_None)
            Log::trace(cDebugErrors, "\ndoCMD_adjustFocus(%d). Command canceled", mDrive);
        else if (result == eERR_EtherCatInactive)
            Log::trace(cDebugErrors, "\ndoCMD_adjustFocus(%d). Drive Fault. EtherCAT inactive.", mDrive);
        else
            Log::trace(cDebugErrors, "\ndoCMD_adjustFocus(%d). Drive Fault. Result: %d", mDrive, result);
        stopAndWait({ mDrive }, eStop_Standard);
        return result;
    }

    // --- Messages ---

    u64 messages() const
    {
        return hasOption(eFD_BN_EnableMessages) && (hasOption(eFD_BN_EnableDelay) || mPass == 0) ? cDebugDetails : 0;
    }

    void traceSetUp(i32 reference) const
    {
        const i64 scale = psQN_Lxc40->FOCUS_PH_SCALE;
        Log::trace(cDebugInformation, "\ndoCMD_adjustFocus(%d). PH_ActScale: %lld, PosActScale: %lld", mDrive, scale,
                   psQN_Lxc40->FOCUS_POS_SCALE);
        Log::trace(cDebugInformation, "\ndoCMD_adjustFocus(%d). ScaleActToNm: %lld, ScaleNmToDest: %lld", mDrive,
                   toNanometres(cIncrement), toTarget(1));
        Log::trace(cDebugInformation, "\ndoCMD_adjustFocus(%d). PH_ACT: %lld nm, PH_REF: %lld nm", mDrive,
                   scale * mSensor.read(), scale * reference);
        Log::trace(cDebugInformation, "\ndoCMD_adjustFocus(%d). s_min: %lld nm, s_max: %lld nm", mDrive, mLowest,
                   mHighest);
    }

    const u16 mDrive;
    const Entry mSensor, mOutput;
    const i64 mIncrementsInUnit, mNanometresInUnit; // of the host
    i64 mLowest = 0, mHighest = 0;                  // the window

    i64 mLastDeviation = cNone;
    i64 mLastSent = cNone; // destination
    bool mIsSuppressed = false;
    bool mNeedsPositioning = true;
    int mPass = 1;

    i64 mLastDestination = 0, mInterpolated = 0;
    i32 mStepDeviation = 0; // that of `mLastDestination`
};

} // namespace

u32 doCMD_adjustFocus(u16 drive, Entry sensor, Entry output, i32 start)
{
    FocusControl control(drive, sensor, output);
    if (!control.hasScales())
        return eERR_ParameterError;
    if (hasOption(eFD_BN_UseEnableInput))
        reserveOutput(enableInputOf(drive));
    if (const u32 error = checkReady(drive))
        return error;
    if (!isMachineStop(drive)) // that ends the control at once, and nothing may move before
        if (const u32 error = goToStart(drive, start))
            return error;
    return control.run(start);
}

} // namespace NLxc40
