// The commands that get a drive ready to move: they switch it, home it, give it its settings, or couple it to another.
#include "commands.h"

#include "axiscompensation.h"
#include "commandline.h"
#include "drive.h"
#include "driveroutines.h"
#include "errorcodes.h"
#include "hostunits.h"
#include "log.h"
#include "machinestop.h"
#include "mathematics.h"
#include "sg.h"
#include "vx2.h"

namespace NLxc40 {

namespace {

using NCmdLine::cDebugErrors;
using NCmdLine::cDebugInformation;

constexpr i32 cDefaultGearPeriod = 0x10000;

// A homed drive reads what a new homing would give; any other counts from the offset. The set point goes with it, and
// so does the slave of a gantry: else a drive that is switched on would jump.
void changeReference(u16 drive, i64 oldOffset, i64 offset)
{
    const TG::tsDriveData& data = dataOf(drive);
    const u16 slave = gantrySlaveOf(drive).value_or(drive);
    const bool isHomed = hasFlag(data, TG::cDFR_IsCalibrated);
    if (!isHomed)
        DV::DCMD_clearFlags(slave, TG::cDFR_IsCalibrated);
    SG::shiftPositions(drive, slave, limited(i128 { isHomed ? oldOffset : data.cal_ReferenceOffset } - offset));
}

} // namespace

// --- Power, homing and faults ---

u32 doHoming(const Command& command)
{
    const u16 drive = command.drive;
    if (isStopForHoming(drive)) {
        doFaultReaction(drive); // it may have been switched on in the stop
        return eERR_MachineStop;
    }
    switchGearOff(drive);
    if (const u32 error = Calibrate(drive, dataOf(drive).ParkPosition)) {
        const bool isStopped = error == eERR_CommandCanceled && isEndedByStop(drive) && !isAnyOffSince(maskOf(drive));
        return isStopped ? u32 { eERR_MachineStop } : error;
    }
    NVX2::setVX2Object(drive, eVX2_CompensationOn, u16 { 1 });
    if (!isStopForHoming(drive))
        return 0;
    PQ2_turnOff(drive); // the stop came behind the last move
    return eERR_MachineStop;
}

u32 doPowerOn(const Command& command)
{
    const bool isMaster = gantrySlaveOf(command.drive).has_value(); // then it moves its slave
    const Lead lead(command.drive, isMaster ? maskOf(command.drive) : 0, eFor_Command);
    if (lead.refusal() != 0)
        return lead.refusal();
    const u32 result = PQ2_turnOn(command.drive);
    if (!isMaster)
        setState(command.drive, eFLG_On); // after a failure the next cycle takes it back
    return result;
}

u32 doPowerOff(const Command& command)
{
    noteOffWithSlave(command.drive);
    return PQ2_turnOff(command.drive);
}

u32 resetFault(const Command& command)
{
    Log::trace(cDebugErrors, "\nCommand: Fault-Reset[%d]", command.drive);
    const u16 slave = gantrySlaveOf(command.drive).value_or(command.drive);
    for (const u16 drive : { command.drive, slave }) {
        clearShownFault(drive, command.drive);
        awaitNextStop(drive);
    }
    PQ2_clearFaults(maskOf(command.drive) | maskOf(slave), command.drive);
    return 0;
}

// --- Settings ---

u32 setPositionLimits(const Command& command)
{
    const std::optional<i64> lower = toPosition(command.drive, command.P1);
    const std::optional<i64> upper = toPosition(command.drive, command.P2);
    if (!lower || !upper)
        return eERR_PositionOutOfLimits;
    const u32 error = DV::DCMD_setLowerPositionLimit(command.drive, *lower);
    return error != 0 ? error : DV::DCMD_setUpperPositionLimit(command.drive, *upper);
}

u32 setVelocity(const Command& command)
{
    return DV::DCMD_setTargetVelocity(command.drive, toVelocity(command.drive, command.P1));
}

u32 setAcceleration(const Command& command)
{
    const i64 acceleration = toAcceleration(command.drive, command.P1);
    const u32 error = DV::DCMD_setAcceleration(command.drive, acceleration);
    return error != 0 ? error : DV::DCMD_setDeceleration(command.drive, acceleration);
}

u32 setJerk(const Command& command)
{
    return DV::DCMD_setJerk(command.drive, toJerk(command.drive, command.P1));
}

u32 setPositionWindow(const Command& command)
{
    const std::optional<i64> size = toPosition(command.drive, command.P1);
    return size ? DV::DCMD_setInPositionWindowSize(command.drive, *size) : u32 { eERR_PositionOutOfLimits };
}

u32 setCalOffset(const Command& command)
{
    const std::optional<i64> offset = toPosition(command.drive, command.P1);
    if (!offset)
        return eERR_PositionOutOfLimits;
    const bool isSlave = gantryMasterOf(command.drive).has_value(); // its offset says how the next homing levels it
    const Lead lead(command.drive, isSlave ? 0 : maskOf(command.drive), eFor_Command);
    if (lead.refusal() != 0)
        return lead.refusal();
    TG::tsDriveInitData& init = *TG::getDriveInitDataPointer(command.drive);
    if (!isSlave)
        changeReference(command.drive, init.cal_ReferenceOffset, *offset);
    init.cal_ReferenceOffset = *offset;
    Log::trace(cDebugInformation, "\neCMD_setCalOffset: Drive: %x, P1: %d, Value: %lld\n", command.drive, command.P1,
               *offset);
    return 0;
}

u32 setScannerFrequency(const Command& command)
{
    const double kilohertz = InitPar[command.drive].F_Scanner = command.P1 / 1000.0;
    Log::trace(cDebugInformation, "\neCMD_setScannerFreqMax: Drive: %x, Freq: %lf kHz\n", command.drive, kilohertz);
    return 0;
}

u32 setFocusLimits(const Command& command)
{
    if (command.P0 == 0) { // the only set of parameters
        psQN_Lxc40->FOCUS_CORR_MIN = command.P1;
        psQN_Lxc40->FOCUS_CORR_MAX = command.P2;
    }
    return 0;
}

u32 transferCompensationTable(const Command& command)
{
    const bool isWrite = command.P1 != 0;
    Log::trace(cDebugInformation, "\neCMD_RdWrCompensationTable (%s): Drive: %x\n", isWrite ? "write" : "read",
               command.drive);
    if (!isWrite) {
        psQN_Lxc40->CompensationTable = InitPar[command.drive].CompensationTable;
        return 0;
    }
    InitPar[command.drive].CompensationTable = psQN_Lxc40->CompensationTable;
    const u32 error = loadCompensationTable(command.drive); // that has switched it off
    const bool isInUse = hasFlag(dataOf(command.drive), TG::cDFR_CompensationEnabled);
    return error == 0 && isInUse ? enableCompensationTable(command.drive, true) : error;
}

// --- Gear ---

u32 setGearMode(const Command& command)
{
    const u16 drive = command.drive, master = command.P0;
    const bool on = command.P1 == cOn;
    if (!isServed(master) || (on && master == drive))
        return eERR_IllegalDriveNo;
    if (on && gantryMasterOf(drive)) // a gear outlasts its command, and would drag the slave away from its gantry
        return eERR_GantrySlave;
    const Lead lead(drive, maskOf(master), eFor_Command); // a master that moves is stopped dead
    if (lead.refusal() == eERR_GantrySlave || (on && lead.refusal() != 0))
        return lead.refusal();
    if (!hasState(drive, eFLG_On) || !hasState(master, eFLG_On))
        return eERR_PowerStageOff;
    // After a limit switch a drive is on, but doesn't follow its set point.
    if (const u32 error = on ? DV::DCMD_testStartCondition(drive, DV::eStart_Move, false) : 0)
        return error;
    const i32 masterPeriod = command.P2 != 0 ? command.P2 : cDefaultGearPeriod;
    const i32 ownPeriod = command.P3 != 0 ? command.P3 : masterPeriod;
    const u32 result = DV::DCMD_setGearMode(on, drive, 0, on ? master : drive, 0, masterPeriod, ownPeriod, 0);
    if (result == 0 || !on)
        setState(drive, eFLG_Gear, on);
    if (result != 0 || !on)
        return result;
    // The generator takes the gear also for a drive that has faulted meanwhile.
    DV::waitForGenerator(drive);
    const u32 error = DV::DCMD_isDriveOk(drive);
    if (error != 0)
        switchGearOff(drive);
    return error;
}

} // namespace NLxc40
