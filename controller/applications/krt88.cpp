// The frame of the CNC interface: a task for each drive that takes the host's commands, and a cyclic function that
// watches the cover and shows positions and inputs.
#include "krt88.h"

#include "commandline.h"
#include "cyclic.h"
#include "display.h"
#include "errorcodes.h"
#include "errortext.h"
#include "krt88drives.h"
#include "log.h"
#include "mathematics.h"
#include "moduletasks.h"
#include "sequence.h"
#include "sharedword.h"
#include "startstop.h"
#include "target.h"
#include "work.h"

#include <atomic>

namespace NKrt88 {

tsKRT88* paKRT88 = nullptr;

namespace {

constexpr int cReadyOutput = 1;
constexpr int cFirstHostWire = 2; // from here on the inputs and outputs of the first word are the host's
constexpr int cHostWires = 30;

bool UseSemaphor = false;                    // the host says when it is writing
std::atomic<bool> bOperatingState { false }; // the display shows 1111

// --- The task of a drive ---

bool isHostWriting()
{
    return UseSemaphor && __atomic_load_n(&TG::psProgramData->eO0A03_WriteSemaphor, __ATOMIC_ACQUIRE) != 0;
}

// A host that sees FLG_Done, or the command gone, reads the results at once.
void handBack(tsKRT88& record, u16 drive, u32 result, i32 flags)
{
    store(record.N_DNC_ERRCode, static_cast<i32>(result));
    showPosition(record, record.N_DNC_Result, DV::DCMD_getSetPointPosition(drive));
    changeFlags(drive, FLG_Err | FLG_Active, FLG_Done | flags);
    store(record.N_DNC_CMD, CMD_None);
}

void prepareDrive(u16 drive)
{
    Log::trace(cDebugStart, "\n  ... KRT88. starting krt88 task for drive: %x", drive);
    if (drive == 0)
        Cyclic::installRTFunction(doKRT88Cyclic, Cyclic::eCycle_Application);
    store(paKRT88[drive].N_DNC_State, 0);
    bOperatingState = false;
    DV::setStateDisplay(DV::eDigit_S, DV::eDigit_t, DV::eDigit_o, DV::eDigit_P);

    RealTime::RT_waitNextNRTCycle();
    RealTime::waitUntil([] { return TG::psMachineData->Paramized != 0; });
    Log::trace(cDebugStart, "\n  ... KRT88. drive: %x paramized, loading parameter", drive);
    setParameter(drive);
    handBack(paKRT88[drive], drive, 0, FLG_Init);
}

void Krt88Thread(void* driveNumber)
{
    const u16 drive = static_cast<u16>(*static_cast<const u32*>(driveNumber));
    tsKRT88& record = paKRT88[drive];
    prepareDrive(drive);
    for (;;) {
        RealTime::RT_waitNextNRTCycle();
        const i32 code = load(record.N_DNC_CMD);
        if (code == CMD_None || isHostWriting())
            continue;
        changeFlags(drive, FLG_Done, FLG_Active);
        Log::trace(cDebugCommands, "\nI K88.Drv: %x, CmdNo: %x, Par: %x", drive, code, record.N_DNC_PAR);
        DV::beginWork();
        quitCommand(record, drive, doCommand(drive, code));
    }
}

// --- Every cycle ---

// True when the drive was ready for moves.
bool watchDrive(u16 drive, bool isClosed)
{
    tsKRT88& record = paKRT88[drive];
    TG::tsDriveData& data = *TG::getDriveDataPointer(drive);
    TG::setFlag(data, TG::cDFR_Cancel, !isClosed);
    showPosition(record, record.actualPosition, data.s_act_0);

    const bool isReady = hasFlags(drive, FLG_Cal | FLG_On | FLG_Init) && !hasFlags(drive, FLG_Err);
    if (load(record.N_DNC_CMD) == CMD_None && DV::DCMD_testStartCondition(drive, DV::eStart_MoveTraced, false) != 0)
        changeFlags(drive, FLG_Cal | FLG_INPos);
    return isReady;
}

void flickerDisplay()
{
    const bool isOne = !bOperatingState;
    bOperatingState = isOne;
    DV::setStateDisplay(isOne, isOne, isOne, isOne);
}

} // namespace

void doKRT88Cyclic()
{
    const bool isClosed = isCoverClosed();
    bool isReady = true;
    for (u16 drive = 0; drive < NoOfKRT88Drives; ++drive)
        isReady = watchDrive(drive, isClosed) && isReady;

    NMachine::MCMD_setOutput(cReadyOutput, isReady, 1);
    NMachine::MCMD_setOutput(cFirstHostWire, static_cast<u32>(load(paKRT88->N_OUTPUTS)), cHostWires);
    store(paKRT88->N_INPUTS, static_cast<i32>(NMachine::MCMD_getInput(cFirstHostWire, cHostWires)));
    if (!isReady)
        flickerDisplay();
}

u32 quitCommand(tsKRT88& record, int drive, u32 result)
{
    handBack(record, static_cast<u16>(drive), result, result != 0 ? FLG_Err : 0);
    if (result == 0) {
        Log::trace(cDebugCommands, "\ndone");
        return 0;
    }
    char text[64];
    NDriveErrors::getErrorText(static_cast<int>(result), text, sizeof text);
    Log::trace(NCmdLine::cDebugErrors, "\nI K88.Cmd End Drv: %x, Res: %x, txt: %s, %s", drive, result, text, text);
    return 0;
}

// --- Records ---

void changeFlags(u16 drive, i32 clear, i32 set)
{
    SharedWord::changeBits(&paKRT88[drive].N_DNC_State, clear, set);
}

bool hasFlags(u16 drive, i32 mask)
{
    return (load(paKRT88[drive].N_DNC_State) & mask) == mask;
}

i64 fromHost(i32 value, i64 factor)
{
    return limited(i128 { value } * factor);
}

void showPosition(const tsKRT88& record, i32& marker, i64 position)
{
    if (const i64 factor = record.S_FACTOR)
        store(marker, static_cast<i32>(divide(position, factor)));
}

std::optional<u16> slaveOf(u16 drive)
{
    const u8 slave = __atomic_load_n(&paKRT88[drive].SLAVE_ID, __ATOMIC_RELAXED);
    return slave < cRecordCount ? std::optional<u16>(slave) : std::nullopt;
}

bool isCoverClosed()
{
    return NApplication::isOn(CoverInputNo);
}

// --- Module ---

u32 initModule(void*)
{
    if (!NShMem::mapCleared(paKRT88, NShMem::eBlock_KRT88))
        return eERR_ShmNotFound;
    StartStop::QueueShutDownFunction(closeModule, "KRT88");

    loadParameter(); // the interface runs with the defaults of what is missing
    UseSemaphor = (TG::psDictionaryData->eO0003_objFeatureSet & 1) != 0;
    TG::psProgramData->eO0A03_WriteSemaphor = 0;
    return RealTime::startDriveTasks("TA_6", NoOfKRT88Drives, Krt88Thread);
}

// The tasks end with the real-time module.
void closeModule() { }

} // namespace NKrt88
