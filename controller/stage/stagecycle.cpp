// The cyclic function of the scanner stage.
#include "stagecycle.h"

#include "commandline.h"
#include "display.h"
#include "drive.h"
#include "driveroutines.h"
#include "fpga.h"
#include "hostunits.h"
#include "log.h"
#include "machine.h"
#include "machinestop.h"
#include "mailbox.h"
#include "mathematics.h"
#include "sharedword.h"

#include <iterator>

namespace NLxc40 {

namespace {

using namespace TG;

u32 HeartBeatTimer = 1000; // cycles until the host counts as lost
bool isHostPresent = false;
u8 lastHeartBeat = 0;

void setHostPresent(bool isPresent)
{
    if (isPresent != isHostPresent)
        showHostPresence(isPresent);
    isHostPresent = isPresent;
}

// True while the host is lost.
bool watchHeartBeat(tsLxc40& block)
{
    const u8 heartBeat = block.PDO_SPT.HDR.Control & ePCTRL_HeartBeat;
    bool isLost = false;
    ++block.HostSilence;
    if (heartBeat != lastHeartBeat) {
        lastHeartBeat = heartBeat;
        noteExchange();
        block.HostSilence = 0;
        HeartBeatTimer = static_cast<u32>(HeartBeatTime);
        setHostPresent(true);
    } else if (HeartBeatTimer > 0) {
        --HeartBeatTimer;
    } else if (HeartBeatTime != 0) {
        isLost = true;
        setHostPresent(false);
    }
    block.PDO_ACT.HDR.state = (heartBeat != 0 ? ePSTATE_HeartBeat : 0) | (isLost ? ePSTATE_HeartError : 0);
    return isLost;
}

bool isStopRequested(const tsLxc40& block)
{
    return (NMachine::MCMD_getInput(0, 32) & block.StoppingMask) != block.StoppingInputs;
}

void passInputsAndOutputs(tsLxc40& block)
{
    for (size_t word = 0; word < std::size(block.PDO_ACT.HDR.Inputs); ++word) {
        u32* outputs = &NFPGA::psFPGA->DigitalOut[word];
        const u32 reserved = word == 0 ? block.ReservedOutputMask : 0;
        const u32 before = __atomic_load_n(outputs, __ATOMIC_RELAXED);
        block.PDO_ACT.HDR.Inputs[word] = NFPGA::psFPGA->DigitalIn[word];
        block.PDO_ACT.HDR.Outputs[word] = before;
        // The drives' tasks switch the reserved ones at any time.
        if (const u32 changed = (before ^ block.PDO_SPT.HDR.Outputs[word]) & ~reserved)
            SharedWord::toggleBits(outputs, changed);
    }
}

void passCancelOn(u16 drive, tsDriveData& data)
{
    if (!isBeingCancelled(drive) || hasFlag(data, cDFR_Cancel))
        return;
    setFlag(data, cDFR_Cancel);
    Log::trace(NCmdLine::cDebugInformation, "\nLXC40. Set Cancel-Flag. Drive: %x", drive);
}

// A drive that stops on a limit switch has an error without a fault. Shown, it would stop the machine in every homing.
bool isFindingItsSwitch(u16 drive)
{
    return isBeingHomed(drive) && !DV::DCMD_isVX2ErrorFlagSet(drive);
}

void showDrive(u16 drive, const tsDriveData& data)
{
    statusOf(drive).s_actual = toHostPosition(drive, data.s_act_0);
    if (const u32 error = data.DriveError; error != 0 && !isFindingItsSwitch(drive))
        showError(drive, error);

    // The task sets its bits after the drive's record. Read in this order, an old record can't take a new bit away.
    const u16 shown = stateOf(drive);
    const u64 flags = getFlags(data);
    const auto bit = [](bool isSet, u16 mask) { return isSet ? mask : u16 {}; };
    const u16 lost = bit((flags & cDFR_IsCalibrated) == 0, eFLG_Cal) | bit((flags & cDFR_PowerStageOff) != 0, eFLG_On)
                     | bit(data.sg_cmd != SG::eCmd_Gear && data.sg_function != SG_STATE_Gear, eFLG_Gear);

    const i64 offTarget = magnitude(limited(i128 { localsOf(drive).TargetPosition } - data.pg_s_dest));
    const u16 motion = bit((flags & cDFR_InPosition) != 0 && offTarget < data.PositionWindowSize, eFLG_S_Arc)
                       | bit((flags & cDFR_VelocityZero) != 0, eFLG_Zero)
                       | bit((flags & cDFR_VelocityReached) != 0, eFLG_V_Arc)
                       | bit(DV::DCMD_isVX2VoltageEnabled(drive), eFLG_PowerAvail);
    changeState(drive, (shown & lost) | eFLG_S_Arc | eFLG_Zero | eFLG_V_Arc | eFLG_PowerAvail, motion);
}

} // namespace

void showHostPresence(bool isPresent)
{
    using namespace DV;
    if (isPresent)
        setStateDisplay(eDigit_r, eDigit_u, eDigit_n, eDigit_Blank);
    else
        setStateDisplay(eDigit_S, eDigit_t, eDigit_o, eDigit_P);
}

void doLXC40Cyclic()
{
    tsLxc40& block = *psQN_Lxc40;
    const u16 arrived = noteArrivals(); // first: a silence that ends with a command was before it
    u16 errors = watchHeartBeat(block) ? cErrorFlag_HeartBeat : 0;
    if (isStopRequested(block))
        errors |= cErrorFlag_Stop;
    passInputsAndOutputs(block);
    for (u16 drive = 0; drive < NoOfLXC40Drives; ++drive)
        noteCancel(drive);
    for (u16 drive = 0; drive < NoOfLXC40Drives; ++drive) {
        passCancelOn(drive, dataOf(drive));
        showDrive(drive, dataOf(drive));
    }
    watchMachine(errors, arrived);
}

} // namespace NLxc40
