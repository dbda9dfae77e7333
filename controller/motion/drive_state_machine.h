// Connects the drive records with the drives: state and actual values come in, set points go out, and commands walk a
// drive through the states of the CiA 402 profile.
#pragma once

#include "errorcodes.h"

namespace NDriveStateMachine {

u32 initModule(void*);
void closeModule();
void DoStateMashineRT();

enum ECommand : u16 {
    eDC_evFaultReset,
    eDC_evShutDown,
    eDC_evSwitchOn,
    eDC_evQuickStop,
    eDC_evDisableVoltage,
    eDC_evDisableOperation,
    eDC_evEnableOperation,
};
constexpr u16 cNoMode = 0xFFFF;

constexpr u32 cGivesWay = eERR_SG_CmdBusy; // on the way up: a newer order is switching the drive on (powerorders.h)

// For the threads of the modules: waits until the drive has obeyed, at most 10 s for each step. The result is 0, a code
// of errorcodes.h, or the drive's own number of its fault. `mode` becomes bits 4 to 7 of the control word.
u32 VX2_doStateMachineCmd(u16 drive, u16 command, u16 mode);

// From any task; they don't wait. A drive that can't exist is left alone.
void doDisableVoltage(u16 drive);
void doEnableInterpolation(u16 drive); // the drive follows its set points
void doDisableInterpolation(u16 drive);

} // namespace NDriveStateMachine
