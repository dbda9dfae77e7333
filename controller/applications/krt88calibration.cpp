// Calibrating for the CNC: a drive or a gantry is switched off and on, homed without limits, and given its limits again.
#include "commandline.h"
#include "errorcodes.h"
#include "krt88drives.h"
#include "log.h"
#include "powerorders.h"
#include "sequence.h"
#include "target.h"

namespace NKrt88 {

namespace {

using namespace DV;
using NApplication::Sequence;

constexpr i32 cCalibrated = FLG_Cal | FLG_On | FLG_INPos;

void forgetCalibration(u16 drive)
{
    DCMD_clearFlags(drive, TG::cDFR_VelocityZero | TG::cDFR_InPosition | TG::cDFR_IsCalibrated | TG::cDFR_VX2Fault);
    changeFlags(drive, cCalibrated | FLG_Err);
}

u32 refuseForCover(u16 drive)
{
    Log::trace(NCmdLine::cDebugErrors, "\nI K88.Drv: %x, Cover Open", drive);
    return eRES_CoverOpen;
}

i64 setReference(u16 drive, i32 position, const tsKRT88& commanded)
{
    return TG::getDriveInitDataPointer(drive)->cal_ReferenceOffset = fromHost(position, commanded.S_FACTOR);
}

u32 turnOnAndHome(u16 drive)
{
    constexpr int cSettle = 15; // ms
    Log::trace(cDebugCommands, "\n  ... KRT88. Drive: %x, Clear Error", drive);
    Sequence steps;
    steps.then(DCMD_clearError, drive).setLimits(drive, 0, 0);
    Log::trace(cDebugCommands, "\n  ... KRT88. Drive: %x, Clear Pos Limits. Res: %x", drive, steps.result());
    setReference(drive, paKRT88[drive].N_DNC_PAR, paKRT88[drive]);

    if (steps.turnOn(drive).result() != 0)
        Log::trace(cDebugCommands, "\n  ... KRT88. Drive: %x, OnResult: %x", drive, steps.result());
    if (steps.then(DCMD_isReadyToMove, drive).home(drive).pause(cSettle).result() != 0)
        Log::trace(cDebugCommands, "\n  ... KRT88. Drive: %x, HomingResult: %x", drive, steps.result());
    return steps.result();
}

u32 calibrateSingle(u16 drive)
{
    if (paKRT88[drive].isGantrySlave != 0)
        return eRES_GantrySlave;
    const Order order;
    const u32 offError = DCMD_turnOff(drive);
    Log::trace(cDebugCommands, "\n  ... KRT88. Drive: %x, Cal", drive);
    if (offError != 0)
        Log::trace(cDebugCommands, "\n  ... KRT88. Drive: %x, OffResult: %x", drive, offError);
    forgetCalibration(drive);
    if (!isCoverClosed())
        return refuseForCover(drive);

    Sequence steps;
    if (steps.then(turnOnAndHome, drive).result() == 0)
        changeFlags(drive, 0, cCalibrated);
    steps.setLimits(drive, InitPar[drive].ip_s_limit_n, InitPar[drive].ip_s_limit_p).then(DCMD_isReadyToGo, drive);
    if (steps.result() != 0)
        changeFlags(drive, FLG_Cal | FLG_INPos);
    return steps.result();
}

u32 calibratePair(u16 master, u16 slave)
{
    constexpr int cSettle = 10; // ms
    tsKRT88& record = paKRT88[master];
    const Order order;
    Sequence steps;
    steps.then(DCMD_setGantryMode, eGantry_SwitchOff, master, slave).turnOff(master).turnOff(slave);
    steps.then(DCMD_clearError, master).then(DCMD_clearError, slave);
    forgetCalibration(master);
    forgetCalibration(slave);
    if (!isCoverClosed())
        return refuseForCover(master);

    steps.turnOnPair(master, slave).setLimits(master, 0, 0).setLimits(slave, 0, 0);
    setReference(master, record.N_DNC_PAR, record);
    steps.couplePair(master, slave).pause(cSettle);
    steps.then(DCMD_isCancel, master).home(master).pause(cSettle);
    for (const u16 drive : { master, slave })
        steps.setLimits(drive, InitPar[master].ip_s_limit_n, InitPar[master].ip_s_limit_p);
    steps.then(DCMD_isReadyToGo, master);

    for (const u16 drive : { master, slave })
        changeFlags(drive, cCalibrated, steps.result() == 0 ? cCalibrated : 0);
    showPosition(record, record.N_ADJUST, TG::getDriveDataPointer(master)->s_adjust);
    return steps.result();
}

} // namespace

u32 doCalibration(u16 drive)
{
    const std::optional<u16> slave = slaveOf(drive);
    if (!slave)
        return calibrateSingle(drive);
    const tsKRT88& record = paKRT88[drive];
    const i64 masterOffset = setReference(drive, record.N_DNC_PAR, record);
    const i64 slaveOffset = setReference(*slave, record.N_DNC_PAR1, record);
    Log::trace(cDebugCommands, "\n  ... KRT88. Offset Master: %llx", masterOffset);
    Log::trace(cDebugCommands, "\n  ... KRT88. Offset Slave: %llx", slaveOffset);
    return Calibrate(drive);
}

u32 Calibrate(u16 master, i64)
{
    const std::optional<u16> slave = slaveOf(master);
    return slave ? calibratePair(master, *slave) : u32 { eERR_IllegalDriveNo };
}

} // namespace NKrt88
