// The states in which a drive follows the set point of another: gear and gantry. The pass takes the drives in order, so
// one with a lower number than its master is a cycle behind.
#include "sgstates.h"

#include "drivechecks.h"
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

// A master at its own limit may be a rounding above it, and a follower with the same limit has to keep up.
bool isTooFast(const tsDriveData& drive, i64 velocity)
{
    const i64 speed = magnitude(velocity);
    return DV::limitedSpeed(drive, speed) < speed - speed / 128;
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
    if (isTooFast(drive, geared(drive, master->sg_v_out)))
        return stopWithFault(eERR_VelocityOutOfLimits);
    const i64 way = geared(drive, wrapIntoPeriod(drive, master->sg_s_out - drive.ipm_s_MasterStart));
    drive.test_1 = way;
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
    drive.sg_a_out = master->sg_a_out;
    drive.sg_v_out = master->sg_v_out;
    drive.sg_s_out = master->sg_s_out;
    drive.s_dest = master->s_dest;
}

} // namespace SG
