// The drive commands that make one drive follow another: gear and gantry.
#include "drive.h"

#include "commandline.h"
#include "drivechecks.h"
#include "log.h"
#include "mathematics.h"
#include "realtime.h"
#include "sgstates.h"
#include "steps.h"

namespace DV {

using namespace TG;
using NCmdLine::cDebugMoves;

namespace {

// --- Gear ---

u32 releaseGear(tsDriveData& data)
{
    clearFlag(data, cDFR_InterpolationMode);
    const u32 result = giveCommand(data, SG::eCmd_Hold);
    RealTime::RT_waitNextNRTCycle();
    RealTime::RT_sleepMS(4);
    return result;
}

void traceGear(const tsDriveData& data)
{
    const i64 masterStart = data.ipm_s_MasterStart;
    Log::trace(cDebugMoves, "\nI: DRIVE.Gear, Scale  : 0x%08x:%08x", upperHalf(data.ipm_Scale),
               lowerHalf(data.ipm_Scale));
    Log::trace(cDebugMoves, "\nI: DRIVE.Gear, sStart : 0x%08x:%08x", upperHalf(data.ipm_s_Start),
               lowerHalf(data.ipm_s_Start));
    Log::trace(cDebugMoves, "\nI: DRIVE.Gear, mStart : 0x%08x:%08x", upperHalf(masterStart), lowerHalf(masterStart));
    Log::trace(cDebugMoves, "\nI: DRIVE.Gear, mStart : 0x%08x:%08x, s_out : 0x%08x:%08x", upperHalf(masterStart),
               lowerHalf(masterStart), upperHalf(data.sg_s_out), lowerHalf(data.sg_s_out));
}

// --- Gantry ---

u32 couple(u16 masterNo, tsDriveData& master, u16 slaveNo, tsDriveData& slave)
{
    if (master.sg_function != SG_STATE_Hold || slave.sg_function != SG_STATE_Hold)
        return eERR_NotInHoldMode;
    if (master.sg_s_out != slave.sg_s_out)
        return eERR_GantryPositionsNotEqual;
    master.gantry_MasterAxis = slave.gantry_MasterAxis = masterNo;
    master.gantry_SlaveAxis = slave.gantry_SlaveAxis = slaveNo;
    setFlag(master, cDFR_GantryMaster);
    setFlag(slave, cDFR_Gantry);
    forceCommand(slave, SG::eCmd_Gantry);
    return 0;
}

void uncouple(tsDriveData& master, tsDriveData& slave)
{
    clearFlag(master, cDFR_GantryMaster);
    clearFlag(slave, cDFR_Gantry);
}

} // namespace

u32 DCMD_setGearMode(int mode, int drive, u32 objectId, u32 master, u32, i64 masterPeriod, i64 slavePeriod,
                     double offset)
{
    tsDriveData* data = findDrive(drive);
    const tsDriveData* masterData = findDrive(master);
    if (data == nullptr || masterData == nullptr)
        return eERR_IllegalDriveNo;
    const i64 masterIncrements = static_cast<i32>(masterPeriod);
    const i64 slaveIncrements = static_cast<i32>(slavePeriod);
    if (mode != 0 && masterIncrements <= 0)
        return eERR_DriveParameterFault;

    if (DCMD_isReadyToGo(drive) != 0)
        clearFlag(*data, cDFR_InterpolationMode);
    if (DCMD_isReadyToGo(static_cast<int>(master)) != 0)
        releaseGear(*data);
    if (mode == 0)
        return releaseGear(*data);

    Log::trace(cDebugMoves, "\nI: DRIVE.Gear, ********* Gear ********************************");
    Log::trace(cDebugMoves, "\nI: DRIVE.Gear, Mode: %d, Drive: %d, OId: %d, OSubId: %d", mode, drive, objectId, master);
    Log::trace(cDebugMoves, "\nI: DRIVE.Gear, aMPeriode: %llx, aSPeriode: %llx, Offset: %lf\n", masterPeriod,
               slavePeriod, offset);
    data->ipm_MasterAxis = static_cast<u16>(master);
    data->ipm_SlaveAxis = static_cast<u16>(drive);
    data->ipm_MPeriode = masterIncrements * cIncrement;
    data->ipm_SPeriode = slaveIncrements * cIncrement;
    data->ipm_pMasterPosition = 1;
    data->ipm_Scale = SG::scaleOfGear(*data);
    data->ipm_s_Start = data->sg_s_out;
    data->ipm_s_MasterStart = masterData->sg_s_out;
    data->ipm_Mode = eIPM_NoInterpolation;
    traceGear(*data);
    forceCommand(*data, SG::eCmd_Gear);
    return 0;
}

u32 DCMD_setGantryMode(int mode, int master, int slave)
{
    tsDriveData* masterData = findDrive(master);
    tsDriveData* slaveData = findDrive(slave);
    if (masterData == nullptr || slaveData == nullptr)
        return eERR_IllegalDriveNo;

    switch (mode) {
    case eGantry_Couple:
        return couple(static_cast<u16>(master), *masterData, static_cast<u16>(slave), *slaveData);
    case eGantry_Release:
        uncouple(*masterData, *slaveData);
        giveCommand(*masterData, SG::eCmd_Hold);
        giveCommand(*slaveData, SG::eCmd_Hold);
        return 0;
    case eGantry_SwitchOff: {
        uncouple(*masterData, *slaveData);
        const u32 masterError = DCMD_turnOff(master);
        const u32 slaveError = DCMD_turnOff(slave);
        return slaveError != 0 ? slaveError : masterError;
    }
    default:
        return 0;
    }
}

u32 DCMD_isGantryOk(int master, int slave)
{
    Steps steps;
    for (const int drive : { master, slave })
        steps.then(DCMD_getError, drive).then(DCMD_isBusy, drive);
    return steps.result();
}

} // namespace DV
