// Every cycle, for every drive: gantry, latch, following errors, windows of position and velocity.
#include "driveflagevaluation.h"

#include "drivechecks.h"
#include "fpga.h"
#include "mathematics.h"

namespace DV {

namespace {

using namespace TG;

constexpr int cFollowingDelay = 8;      // cycles that an axis may be behind its set point
constexpr u8 cTraceInPosition = 1 << 5; // bits of SG_JL_toggle, for the oscilloscope
constexpr u8 cTraceSettling = 1 << 6;

// A window counts when the value has stayed in it for a time.
struct Settling {
    i16 timer;
    bool isSettled;
};
Settling settle(bool isInside, i16 timer, i16 time)
{
    if (!isInside)
        return { time, false };
    return { static_cast<i16>(timer == 0 ? 0 : timer - 1), timer == 0 };
}

// --- Gantry. The master carries the flag; a slave has it only from its master's turn to its own. While both are off it
// stays as it is, so that the host can see why. ---

bool areApart(const tsDriveData& drive, const tsDriveData& other)
{
    return magnitude(drive.s_act_0 - other.s_act_0) > drive.PositionErrorWindowSize;
}

void watchMaster(const tsDriveData& slave)
{
    tsDriveData* master = findDrive(slave.gantry_MasterAxis);
    if (master != nullptr && areApart(slave, *master))
        setFlag(*master, cDFR_GantryOutOfWindow);
}

// The slave is off, or something else has stopped it. In the search of a homing that is how a limit switch is found.
bool isDragged(const tsDriveData& slave, const tsDriveData& master)
{
    if (hasFlag(slave, cDFR_PowerStageOff))
        return !hasFlag(master, cDFR_PowerStageOff);
    return slave.sg_function != SG_STATE_Gantry && master.sg_v_out != 0 && hasFlag(master, cDFR_IsCalibrated);
}

void watchSlave(tsDriveData& master)
{
    tsDriveData* slave = findDrive(master.gantry_SlaveAxis);
    if (slave == nullptr)
        return;
    const bool isApart = areApart(master, *slave);
    if (!isApart && !isDragged(*slave, master)) {
        if (!hasFlag(*slave, cDFR_PowerStageOff))
            clearFlag(master, cDFR_GantryOutOfWindow);
        return;
    }
    for (tsDriveData* drive : { &master, slave }) {
        setFlag(*drive, cDFR_GantryOutOfWindow);
        if (!isApart)
            clearFlag(*drive, cDFR_IsCalibrated);
    }
}

void watchGantry(tsDriveData& drive)
{
    if (hasFlag(drive, cDFR_Gantry))
        watchMaster(drive);
    if (hasFlag(drive, cDFR_GantryMaster))
        watchSlave(drive);
    else
        clearFlag(drive, cDFR_GantryOutOfWindow);
}

// --- One drive ---

void latch(tsDriveData& drive)
{
    const bool was = (NFPGA::psFPGA->lastDigitalIn & drive.LatchInputMask) != 0;
    const bool is = (NFPGA::psFPGA->DigitalIn[0] & drive.LatchInputMask) != 0;
    const bool isPositive = is == (drive.cal_InputPolarity == 0);
    const u64 flag = isPositive ? cDFR_Latched_P : cDFR_Latched_N;
    if (was == is || hasFlag(drive, flag))
        return;
    if (isPositive)
        drive.s_latched_P = drive.s_act_0;
    else
        drive.s_latched_N = drive.s_act_0;
    setFlag(drive, flag);
}

void watchFollowingErrors(tsDriveData& drive)
{
    const u16 newest = ++drive.s_spt_history_index;
    drive.s_spt_history[newest % cHistoryLength] = drive.sg_s_out;
    drive.s_error = drive.s_spt_history[(newest + cHistoryLength - cFollowingDelay) % cHistoryLength] - drive.s_act_0;
    drive.v_error = drive.sg_v_out - drive.v_act_0;
    setFlag(drive, cDFR_PositionErrorOutLimits, magnitude(drive.s_error) > drive.PositionErrorWindowSize);
    setFlag(drive, cDFR_VelocityErrorOutLimits, magnitude(drive.v_error) > drive.VelocityErrorWindowSize);
}

void watchPosition(tsDriveData& drive)
{
    const i64 position = drive.s_act_0;
    const i64 destination = drive.pg_s_dest;
    const bool hasArrived = drive.sg_function == SG_STATE_Hold && drive.sg_s_out == destination
                            && magnitude(position - destination) <= drive.PositionWindowSize;
    const Settling window = settle(hasArrived, drive.PositionWindowTimer, drive.PositionWindowTime);
    drive.PositionWindowTimer = window.timer;
    setFlag(drive, cDFR_InPosition, window.isSettled);
    if (hasArrived)
        drive.SG_JL_toggle |= window.isSettled ? cTraceInPosition : cTraceSettling;

    setFlag(drive, cDFR_PositionOutLimits, !isWithin(position, drive.LowerPositionLimit, drive.UpperPositionLimit));
    setFlag(drive, cDFR_PositionTreshold, position >= drive.PositionThreshold);
}

void watchVelocity(tsDriveData& drive)
{
    const i64 velocity = drive.v_act_0;
    setFlag(drive, cDFR_VelocityOutLimits, !isWithin(velocity, drive.LowerVelocityLimit, drive.UpperVelocityLimit));
    setFlag(drive, cDFR_VelocityTreshold, velocity >= drive.VelocityThreshold);

    const Settling window = settle(magnitude(velocity) < drive.sg_v_window_add + drive.VelocityWindowSize,
                                   drive.VelocityWindowTimer, drive.VelocityWindowTime);
    drive.VelocityWindowTimer = window.timer;
    setFlag(drive, cDFR_InVelocityWindow, window.isSettled);

    const Settling standstill = settle(magnitude(velocity) <= drive.VelocityZeroWindowSize,
                                       drive.VelocityZeroWindowTimer, drive.VelocityZeroWindowTime);
    drive.VelocityZeroWindowTimer = standstill.timer;
    setFlag(drive, cDFR_VelocityZero, standstill.isSettled);
}

} // namespace

void DoRT_e_error()
{
    const u16 drives = driveCount();
    for (u16 number = 0; number < drives; ++number) {
        tsDriveData& drive = *getDriveDataPointer(number);
        watchGantry(drive);
        latch(drive);
        watchFollowingErrors(drive);
        watchPosition(drive);
        watchVelocity(drive);
    }
}

} // namespace DV
