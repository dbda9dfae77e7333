// The table of all commands: which function a code runs.
#include "commands.h"

#include "commandline.h"
#include "driveroutines.h"
#include "errorcodes.h"
#include "jobs.h"
#include "log.h"
#include "realtime.h"

#include <algorithm>

namespace NLxc40 {

namespace {

using NCmdLine::cDebugInformation;

constexpr int cRefusalTime = 50; // ms

// --- Codes without a function of their own ---

u32 accept(const Command&)
{
    return 0;
}

u32 acceptWithoutResults(const Command& command)
{
    clearResults(command.drive);
    return 0;
}

u32 acceptVelocityJL(const Command& command)
{
    Log::trace(cDebugInformation, "\nI: LXC40. doCMD_goVelocity: %d", command.drive);
    return 0;
}

u32 refuse(const Command&)
{
    return eERR_WrongCommand;
}

u32 refuseSlowly(const Command& command)
{
    RealTime::RT_sleepMS(cRefusalTime);
    return refuse(command);
}

// --- The drives that a command moves or holds, and so has to lead; a job takes its others itself ---

u16 noDrive(const Command&)
{
    return 0;
}

u16 itsDrive(const Command& command)
{
    return maskOf(command.drive);
}

u16 withPartner(const Command& command)
{
    return maskOf(command.drive) | maskOf(command.P0);
}

u16 forAnArea(const Command& command) // the other modes of the encoder move nothing
{
    return command.P0 == 0 ? maskOf(command.drive) : 0;
}

// --- The table ---

enum EGear { eGearStays, eGearOff }; // before the command runs

struct Row {
    te_lxc40_command code;
    u16 (*leads)(const Command&);
    EGear gear;
    u32 (*run)(const Command&);
};

constexpr Row cCommands[] = {
    { eCMD_doNothing, noDrive, eGearStays, accept },
    { eCMD_doHoming, itsDrive, eGearStays, doHoming }, // switches it off itself
    { eCMD_setPositionLimits, noDrive, eGearStays, setPositionLimits },
    { eCMD_setVelocity, noDrive, eGearStays, setVelocity },
    { eCMD_setAcceleration, noDrive, eGearStays, setAcceleration },
    { eCMD_goPosition, itsDrive, eGearOff, goPosition },
    { eCMD_cancelCommand, noDrive, eGearStays, accept },
    { eCMD_doPowerOn, noDrive, eGearOff, doPowerOn },
    { eCMD_doPowerOff, noDrive, eGearOff, doPowerOff },
    { eCMD_setJerk, noDrive, eGearStays, setJerk },
    { eCMD_setPositionWindow, noDrive, eGearStays, setPositionWindow },
    { eCMD_setPulseDelay, noDrive, eGearStays, setPulseDelay },
    { eCMD_setPulseMode, noDrive, eGearStays, setPulseMode },
    { eCMD_setPulseData, noDrive, eGearStays, setPulseData },
    { eCMD_setPulsOutputMode, noDrive, eGearStays, setPulseOutputMode },
    { eCMD_reserved_1, noDrive, eGearStays, refuseSlowly },
    { eCMD_doArc, noDrive, eGearOff, refuse },
    { eCMD_doVector, withPartner, eGearOff, goVector },
    { eCMD_setGantryMode, noDrive, eGearOff, setGantryMode },
    { eCMD_setGearMode, itsDrive, eGearStays, setGearMode },
    { eCMD_restartDrive, noDrive, eGearStays, accept },
    { eCMD_setCalOffset, noDrive, eGearStays, setCalOffset },
    { eCMD_goVelocity, itsDrive, eGearOff, goVelocity },
    { eCMD_setEncoderEmulationParameter, forAnArea, eGearStays, setUpEncoder },
    { eCMD_FaultReset, noDrive, eGearStays, resetFault },
    { eCMD_MessureCuttingEdge, noDrive, eGearStays, refuseSlowly },
    { eCMD_RdWrCompensationTable, noDrive, eGearStays, transferCompensationTable },
    { eCMD_goPositionJL, noDrive, eGearStays, doDCMD_goPositionJL }, // sees to both itself
    { eCMD_goVelocityJL, noDrive, eGearOff, acceptVelocityJL },
    { eCMD_getEncoderState, noDrive, eGearStays, getEncoderState },
    { eCMD_readVX2_Object, noDrive, eGearStays, readDriveObject },
    { eCMD_writeVX2_Object, noDrive, eGearStays, writeDriveObject },
    { eCMD_setEncoderEmulationParameterV2, forAnArea, eGearStays, setUpEncoderV2 },
    { eCMD_readVersionInfo, noDrive, eGearStays, readVersionInfo },
    { eCMD_doFocusControl, itsDrive, eGearOff, doFocusControl },
    { eCMD_setScannerFreqMax, noDrive, eGearStays, setScannerFrequency },
    { eCMD_getECatObject, noDrive, eGearStays, getECatObject },
    { eCMD_setECatObject, noDrive, eGearStays, setECatObject },
    { eCMD_goPosition_StopOnCurrentLimit, itsDrive, eGearOff, goPosition },
    { eCMD_doFocusControlLimits, noDrive, eGearStays, setFocusLimits },
    { eCMD_doMeander, itsDrive, eGearStays, doCMD_Meander },
    { eCMD_setMeanderParam, noDrive, eGearStays, acceptWithoutResults },
    { eCMD_doJumpCut, itsDrive, eGearStays, doCMD_JumpCut },
};

} // namespace

u32 runCommand(const Command& command)
{
    const Row* row = std::find_if(std::begin(cCommands), std::end(cCommands),
                                  [&](const Row& each) { return each.code == command.code; });
    if (row == std::end(cCommands))
        return refuseSlowly(command);
    const EPurpose purpose = row->code == eCMD_doHoming ? eFor_Homing : eFor_Command;
    const u16 led = row->leads(command);
    const Lead lead(command.drive, led, purpose);
    if (lead.refusal() != 0)
        return lead.refusal();
    if (row->code != eCMD_doPowerOff)
        waitForEndOfWork(led | maskOf(command.drive));
    if (row->gear == eGearOff)
        switchGearOff(command.drive);
    const u32 result = row->run(command);
    for (const u16 drive : drivesIn(led | maskOf(command.drive)))
        if (leaderOf(drive) == command.drive)
            holdTarget(drive);
    return result;
}

} // namespace NLxc40
