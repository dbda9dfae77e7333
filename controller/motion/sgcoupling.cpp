// The states in which a drive follows the set point of another: gear and gantry. The pass takes the drives in order, so
// one with a lower number than its master is a cycle behind.
//
// The set point of a master may step: to where its axis is when it is stopped dead or switched on. A follower passes on
// what its own drive can follow. Else it holds where it is, and the coupling has ended.
#include "sgstates.h"

#include "drivechecks.h"
#include "errorcodes.h"
#include "mathematics.h"

namespace SG {

using namespace TG;

namespace {

// The follower's way for a way of its master. The periods are exact; `ipm_Scale` counts once a client has changed it.
i64 geared(const tsDriveData& drive, i64 way)
{
    if (drive.ipm_MPeriode > 0 && drive.ipm_Scale == scaleOfGear(drive))
        return static_cast<i64>(i128 { way } * drive.ipm_SPeriode / drive.ipm_MPeriode);
    return static_cast<i64>(i128 { way } * drive.ipm_Scale >> cGearFractionBits);
}

// Moves the starts of both drives on by whole periods, until the master is within the first. The result is its way there.
i64 wrapIntoPeriod(tsDriveData& drive, i64 way)
{
    const i64 period = drive.ipm_MPeriode;
    if (period <= 0 || (way >= 0 && way < period))
        return way;
    const i64 periods = way / period - (way % period < 0 ? 1 : 0);
    drive.ipm_s_MasterStart += periods * period;
    drive.ipm_s_Start += periods * geared(drive, period);
    return way - periods * period;
}

i64 lastStep(const tsDriveData& drive)
{
    const i64 before = drive.s_spt_history[(drive.s_spt_history_index + cHistoryLength - 1) % cHistoryLength];
    return drive.sg_s_out - before;
}

bool isTurning(const tsDriveData& drive, i64 position)
{
    return i128 { position - drive.sg_s_out } * lastStep(drive) < 0;
}

// As the drive itself decides. A step may be somewhat longer than the one before it, or lead back to where the axis is.
bool isJump(const tsDriveData& drive, i64 position)
{
    constexpr i64 cLargestGain = 500 * cIncrement; // 200 m/s²
    constexpr i64 cCyclesBehind = 8;               // the axis, as the controller sees it
    if (!hasFlag(drive, cDFR_OM_0))
        return false; // the drive doesn't follow its set points
    const i64 longest = (isTurning(drive, position) ? cCyclesBehind : 1) * magnitude(lastStep(drive)) + cLargestGain;
    return magnitude(position - drive.sg_s_out) > longest;
}

} // namespace

void CmdGear()
{
    installSGFunction(DrNo, DoGear, SG_STATE_Gear);
    setFlag(*pmData, cDFR_InterpolationMode);
}

void DoGear()
{
    if (!isGantryInWindow())
        return;
    tsDriveData& drive = *pmData;
    const tsDriveData* master = DV::findDrive(drive.ipm_MasterAxis);
    if (master == nullptr)
        return standStill(drive);
    const i64 way = geared(drive, wrapIntoPeriod(drive, master->sg_s_out - drive.ipm_s_MasterStart));
    drive.test_1 = way;
    if (isJump(drive, drive.ipm_s_Start + way))
        return stopWithFault(eERR_VelocityOutOfLimits);
    if (isTurning(drive, drive.ipm_s_Start + way))
        expectOvershoot(DrNo);
    putOutPosition(drive, drive.ipm_s_Start + way);
}

void CmdGantry()
{
    setFlag(*pmData, cDFR_Gantry);
    installSGFunction(DrNo, DoGantry, SG_STATE_Gantry);
}

void DoGantry()
{
    tsDriveData& drive = *pmData;
    const tsDriveData* master = DV::findDrive(drive.gantry_MasterAxis);
    if (master == nullptr)
        return standStill(drive);
    if (isJump(drive, master->sg_s_out))
        return stopWithFault(eERR_GantryOutOfWindow);
    if (isTurning(drive, master->sg_s_out))
        expectOvershoot(DrNo);
    drive.sg_a_out = master->sg_a_out;
    drive.sg_v_out = master->sg_v_out;
    drive.sg_s_out = master->sg_s_out;
    drive.s_dest = master->s_dest;
}

} // namespace SG
