// The power state machine of CiA 402, a step in every cycle. It is simpler than the standard's, and knows no faults:
//
//   Idle -> WaitParamized -> SwitchOnDisabled <-> ReadyToSwitchOn <-> SwitchedOn <-> OperationEnabled
//                                   ^--------------------------------------+-----------------+
#include "iec61800_7_201.h"

#include "commandline.h"
#include "errorcodes.h"
#include "log.h"
#include "moduletasks.h"
#include "startstop.h"
#include "target.h"

#include <string>

namespace NIEC61800_7_201 {

tsIEC61800_7_201* psIEC61800_7_201 = nullptr;

namespace {

constexpr u64 cDebugTransitions = 1 << 13;

int TaskId[TG::cMaxDrives];

// Commands in the control word. The quick stop is off while its bit is set.
constexpr u16 cShutdown = enable_voltage | quick_stop;
constexpr u16 cSwitchOn = cShutdown | switch_on;
constexpr u16 cEnable = cSwitchOn | enable_operation;

// The status word afterwards: which of its bits stay, and which are set.
struct Status {
    u16 kept;
    u16 set;
};
constexpr u16 cOtherBits = 0xFF98;
constexpr Status cCleared { 0, 0 };
constexpr Status cDisabled { 0, c_switch_on_disabled };
constexpr Status cReady { cOtherBits, c_quick_stop_on | c_ready_to_switch_on };
constexpr Status cSwitchedOn { cOtherBits, cReady.set | c_switched_on };
constexpr Status cOperating { cOtherBits, cSwitchedOn.set | c_operation_enabled };
constexpr Status cNotOperating { 0xFFFF ^ c_operation_enabled, 0 };

struct Transition {
    EState from;
    u16 mask; // of the control word
    u16 pattern;
    EState to;
    Status status;
    const char* trace;
};

// The first row that fits holds. Without one, or when it leads to the same state, nothing changes.
// clang-format off
constexpr Transition cTransitions[] = {
    { eStateSwitchOnDisabled, cShutdown,      cShutdown,      eStateReadyToSwitchOn,  cReady,        "go ReadyToSwitchOn" },
    { eStateReadyToSwitchOn,  cSwitchOn,      cSwitchOn,      eStateSwitchedOn,       cSwitchedOn,   "go SwitchOn" },
    { eStateReadyToSwitchOn,  cSwitchOn,      0,              eStateSwitchOnDisabled, cDisabled,     "go SwitchOnDisabled" },
    { eStateSwitchedOn,       cEnable,        cEnable,        eStateOperationEnabled, cOperating,    "go OperationEnabled" },
    { eStateSwitchedOn,       cEnable,        cSwitchOn,      eStateSwitchedOn,       {},            nullptr },
    { eStateSwitchedOn,       cEnable,        0,              eStateReadyToSwitchOn,  cCleared,      "(1) go ReadyToSwitchOn" },
    { eStateSwitchedOn,       cEnable,        cShutdown,      eStateReadyToSwitchOn,  cCleared,      "(2) go ReadyToSwitchOn" },
    { eStateSwitchedOn,       enable_voltage, 0,              eStateSwitchOnDisabled, cCleared,      "(3) go SwitchOnDisabled" },
    { eStateSwitchedOn,       cShutdown,      enable_voltage, eStateSwitchOnDisabled, cCleared,      "(4) go SwitchOnDisabled" },
    { eStateSwitchedOn,       0,              0,              eStateReadyToSwitchOn,  cCleared,      "(5) go ReadyToSwitchOn" },
    { eStateOperationEnabled, cEnable,        cEnable,        eStateOperationEnabled, {},            nullptr },
    { eStateOperationEnabled, cEnable,        cSwitchOn,      eStateSwitchedOn,       cNotOperating, nullptr },
    { eStateOperationEnabled, 0,              0,              eStateSwitchOnDisabled, cCleared,      nullptr },
};
// clang-format on

void obeyControlWord(tsObjects& drive, u16 state)
{
    const u16 control = drive.O6040_ControlWord;
    const u16 status = drive.O6041_StatusWord;
    if ((status & c_warning) != 0)
        drive.O603F_ErrorCode = 0;

    for (const Transition& transition : cTransitions) {
        if (transition.from != state || (control & transition.mask) != transition.pattern)
            continue;
        if (transition.to == state)
            return;
        drive.O6041_StatusWord = (status & transition.status.kept) | transition.status.set;
        drive.State = transition.to;
        if (transition.trace != nullptr)
            Log::trace(cDebugTransitions, "\n  ... DS402. %s", transition.trace);
        return;
    }
}

void step(tsObjects& drive)
{
    const u16 state = drive.State;
    if (state == eStateIdle) {
        drive.O6040_ControlWord = drive.O6041_StatusWord = 0;
        drive.State = eStateWaitParamized;
        Log::trace(NCmdLine::cDebugInformation, "\n  ... DS402. paramized, go WaitParamized");
    } else if (state == eStateWaitParamized && TG::psMachineData->Paramized != 0) {
        drive.O6041_StatusWord = c_switch_on_disabled;
        drive.State = eStateSwitchOnDisabled;
        Log::trace(NCmdLine::cDebugInformation, "\n  ... DS402. paramized, go SwitchOnDisabled");
    } else if (state >= eStateSwitchOnDisabled && state <= eStateOperationEnabled) {
        obeyControlWord(drive, state);
    }
}

void DS402Thread(void* number)
{
    const auto drive = reinterpret_cast<size_t>(number);
    Log::trace(NCmdLine::cDebugErrors, "\n  ... DS402. starting DS402 task, Drive: %zu\n", drive);
    initDriveParameter();
    for (;;) {
        step(psIEC61800_7_201->drives[drive]);
        RealTime::RT_waitNextNRTCycle();
    }
}

} // namespace

u32 initDriveParameter()
{
    constexpr u8 cProfilePositionMode = 1;
    constexpr u32 cPositionVelocityAndHoming = 0x27;
    psIEC61800_7_201->NoOfDrives = 1;
    tsObjects& drive = psIEC61800_7_201->drives[0];
    drive.State = eStateIdle;
    drive.O6060_ModesOfOperation = drive.O6061_ModesOfOperationDisplay = cProfilePositionMode;
    drive.O6502_SupportedDriveModes = cPositionVelocityAndHoming;
    drive.O603F_ErrorCode = drive.O6040_ControlWord = drive.O6041_StatusWord = 0;
    drive.O607A_TargetPosition = 0;
    drive.O6081_ProfileVelocity = 2'500'000;
    drive.O6083_ProfileAcceleration = 1000;
    drive.O60A4_ProfileJerk = { 1, { 100 } };
    drive.O607B_PositionRangeLimit = { 2, -100'000, 10'000'000 };
    drive.O607C_HomeOffset = -2000;
    drive.O6099_HomingSpeeds = { 2, 2'500'000, 250'000 };
    drive.O609A_HomingAcceleration = 1000;
    return 0;
}

u32 initModule(void*)
{
    psIEC61800_7_201 = NShMem::findBlock<tsIEC61800_7_201>(NShMem::eBlock_DS402);
    if (psIEC61800_7_201 == nullptr)
        return eERR_ShmNotFound;
    *psIEC61800_7_201 = {}; // the rest of the block stays as it is
    StartStop::QueueShutDownFunction(closeModule, "IEC61800_7_201");
    initDriveParameter();

    for (size_t drive = 0; drive < psIEC61800_7_201->NoOfDrives && drive < std::size(TaskId); ++drive) {
        const std::string name = "TA_" + std::to_string(drive);
        void* number = reinterpret_cast<void*>(drive);
        if (const u32 error = RealTime::startModuleTask(TaskId[drive], name.c_str(), DS402Thread, number))
            return error;
    }
    return 0;
}

void closeModule()
{
    for (int& slot : TaskId)
        RealTime::endModuleTask(slot);
}

} // namespace NIEC61800_7_201
