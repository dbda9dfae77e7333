// The states in which a drive follows the set point of another: gear and gantry. The pass takes the drives in order, so
// one with a lower number than its master is a cycle behind.
#include "sgstates.h"

#include "drivechecks.h"
#include "mathematics.h"

namespace SG {

using namespace TG;

namespace {

// Moves the starts of both drives on by whole periods, until the master is within the first. The result is its way there.
i64 wrapIntoPeriod(tsDriveData& drive, i64 way)
{
    const i64 period = drive.ipm_MPeriode;
    if (period <= 0 || (way >= 0 && way < period))
        return way;
    const i64 periods = way / period - (way % period < 0 ? 1 : 0);
    drive.ipm_s_MasterStart += periods * period;
    drive.ipm_s_Start += periods * drive.ipm_SPeriode;
    return way - periods * period;
}

} // namespace

void CmdGear()
{
    installSGFunction(DrNo, DoGear, SG_STATE_Gear);
    setFlag(*pmData, cDFR_InterpolationMode);
}

void DoGear()
{
    tsDriveData& drive = *pmData;
    const tsDriveData* master = DV::findDrive(drive.ipm_MasterAxis);
    if (master == nullptr)
        return standStill(drive);
    const i64 way = wrapIntoPeriod(drive, master->sg_s_out - drive.ipm_s_MasterStart);
    const i64 geared = static_cast<i64>(i128 { way } * drive.ipm_Scale >> cGearFractionBits);
    drive.test_1 = geared;
    putOutPosition(drive, drive.ipm_s_Start + geared);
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
