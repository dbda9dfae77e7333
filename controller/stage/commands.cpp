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

// --- The table ---

enum EGear { eGearStays, eGearOff }; // before the command runs

struct Row {
    te_lxc40_command code;
    EGear gear;
    u32 (*run)(const Command&);
};

constexpr Row cCommands[] = {
    { eCMD_doNothing, eGearStays, accept },
    { eCMD_doHoming, eGearOff, doHoming },
    { eCMD_setPositionLimits, eGearStays, setPositionLimits },
    { eCMD_setVelocity, eGearStays, setVelocity },
    { eCMD_setAcceleration, eGearStays, setAcceleration },
    { eCMD_goPosition, eGearOff, goPosition },
    { eCMD_cancelCommand, eGearStays, accept },
    { eCMD_doPowerOn, eGearOff, doPowerOn },
    { eCMD_doPowerOff, eGearOff, doPowerOff },
    { eCMD_setJerk, eGearStays, setJerk },
    { eCMD_setPositionWindow, eGearStays, setPositionWindow },
    { eCMD_setPulseDelay, eGearStays, setPulseDelay },
    { eCMD_setPulseMode, eGearStays, setPulseMode },
    { eCMD_setPulseData, eGearStays, setPulseData },
    { eCMD_setPulsOutputMode, eGearStays, setPulseOutputMode },
    { eCMD_reserved_1, eGearStays, refuseSlowly },
    { eCMD_doArc, eGearOff, refuse },
    { eCMD_doVector, eGearOff, goVector },
    { eCMD_setGantryMode, eGearOff, setGantryMode },
    { eCMD_setGearMode, eGearStays, setGearMode },
    { eCMD_restartDrive, eGearStays, accept },
    { eCMD_setCalOffset, eGearStays, setCalOffset },
    { eCMD_goVelocity, eGearOff, goVelocity },
    { eCMD_setEncoderEmulationParameter, eGearStays, setUpEncoder },
    { eCMD_FaultReset, eGearStays, resetFault },
    { eCMD_MessureCuttingEdge, eGearStays, refuseSlowly },
    { eCMD_RdWrCompensationTable, eGearStays, transferCompensationTable },
    { eCMD_goPositionJL, eGearOff, doDCMD_goPositionJL },
    { eCMD_goVelocityJL, eGearOff, acceptVelocityJL },
    { eCMD_getEncoderState, eGearStays, getEncoderState },
    { eCMD_readVX2_Object, eGearStays, readDriveObject },
    { eCMD_writeVX2_Object, eGearStays, writeDriveObject },
    { eCMD_setEncoderEmulationParameterV2, eGearStays, setUpEncoderV2 },
    { eCMD_readVersionInfo, eGearStays, readVersionInfo },
    { eCMD_doFocusControl, eGearOff, doFocusControl },
    { eCMD_setScannerFreqMax, eGearStays, setScannerFrequency },
    { eCMD_getECatObject, eGearStays, getECatObject },
    { eCMD_setECatObject, eGearStays, setECatObject },
    { eCMD_goPosition_StopOnCurrentLimit, eGearOff, goPosition },
    { eCMD_doFocusControlLimits, eGearStays, setFocusLimits },
    { eCMD_doMeander, eGearStays, doCMD_Meander },
    { eCMD_setMeanderParam, eGearStays, acceptWithoutResults },
    { eCMD_doJumpCut, eGearStays, doCMD_JumpCut },
};

} // namespace

u32 runCommand(const Command& command)
{
    const Row* row = std::find_if(std::begin(cCommands), std::end(cCommands),
                                  [&](const Row& each) { return each.code == command.code; });
    if (row == std::end(cCommands))
        return refuseSlowly(command);
    if (row->gear == eGearOff)
        switchGearOff(command.drive);
    const u32 result = row->run(command);
    holdTarget(command.drive);
    return result;
}

} // namespace NLxc40
