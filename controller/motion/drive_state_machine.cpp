// Between the drive records and the images of the drives.
//
// Every cycle, for every drive of the older family:
//
//   image --> s_act_0 = position + cal_ReferenceOffset + s_scale_compensation;  status word --> DriveState, flags
//   image <-- s_spt   = sg_s_out - cal_ReferenceOffset - s_scale_compensation
//
// The state machine itself is in the drive. One that leaves "operation enabled" on its own has a fault.
#include "drive_state_machine.h"

#include "cyclic.h"
#include "driveflags.h"
#include "errorcodes.h"
#include "fpga.h"
#include "mathematics.h"
#include "scalecompensation.h"
#include "sg.h"
#include "startstop.h"
#include "target.h"

#include <algorithm>

namespace NDriveStateMachine {

namespace {

using namespace TG;
namespace Ctrl = NFPGA::Ctrl;

constexpr u16 cOperate = Ctrl::eSwitchOn | Ctrl::eEnableVoltage | Ctrl::eQuickStop | Ctrl::eEnableOperation;
constexpr u64 cAllArrived = cDFR_AllReached | cDFR_VelocityZero | cDFR_InPosition | cDFR_InVelocityWindow;
constexpr i64 cFilterLength = 4; // cycles, of s_act_filtered

EDriveState DrState[cMaxDrives];
u16 olderDrives = 0; // as counted at the start

EDriveState decode(u16 status)
{
    switch (status & 0x6F) {
    case 0x00:
    case 0x20:
        return eNotReadyToSwitchOn;
    case 0x40:
    case 0x60:
        return eSwitchOnDisabled;
    case 0x21:
        return eReadyToSwitchOn;
    case 0x23:
        return eSwitchedOn;
    case 0x27:
        return eOperationEnabled;
    case 0x07:
        return eQuickStopActive;
    case 0x0F:
        return eFaultReactionActive;
    case 0x08:
        return eFault;
    default:
        return eIdle;
    }
}

// Each of four drives has a byte of the inputs, with three contacts that open.
void readSwitches(u16 drive, tsDriveData& data)
{
    const u64 open = ~NFPGA::psFPGA->DigitalIn[0] >> 8 * (drive % 4);
    writeFlags(data, cDFR_EmergencyStop | cDFR_LimitSwitchP | cDFR_LimitSwitchN, open * cDFR_EmergencyStop);
}

void computeActualData(tsDriveData& data, const NFPGA::tsDriveFPGA& image)
{
    const i64 position = image.s_act_0 * cIncrement + data.cal_ReferenceOffset + data.s_scale_compensation;
    data.v_act_0 = position - data.s_act_0;
    data.s_act_0 = position;
    data.s_act_sum += position - data.s_act_sum / cFilterLength;
    data.s_act_filtered = data.s_act_sum / cFilterLength;
    data.i_act = image.i_act;
}

void updateFlags(u16 drive, tsDriveData& data, EDriveState state)
{
    if (state != eOperationEnabled)
        clearFlag(data, cAllArrived);
    if (state >= eQuickStopActive)
        doDisableInterpolation(drive);
    if (state != eQuickStopActive && state != eFaultReactionActive)
        setFlag(data, cDFR_PowerStageOff, state != eSwitchedOn && state != eOperationEnabled);
}

void followState(u16 drive, tsDriveData& data, const NFPGA::tsDriveFPGA& image)
{
    const u16 status = image.state;
    const EDriveState state = decode(status);
    if (state != DrState[drive]) {
        updateFlags(drive, data, state);
        if (DrState[drive] == eOperationEnabled) {
            if ((image.ctrl & cOperate) == cOperate) {
                data.DriveError = eERR_VX2Fault;
                setFlag(data, cDFR_VX2Fault);
            }
            SG::stopActualPosition(drive, false);
        }
        DrState[drive] = state;
    }
    writeFlags(data, cDFR_Status, (u64 { status } >> 3 << 5 | state) << cDFR_StatusShift);
}

void writeSetpointData(tsDriveData& data, NFPGA::tsDriveFPGA& image)
{
    image.s_spt = data.sg_s_out - data.cal_ReferenceOffset - data.s_scale_compensation;
    data.as[0] = image.s_spt >> 16;
}

void runOlderDrive(u16 drive, tsDriveData& data)
{
    NFPGA::tsDriveFPGA& image = *NFPGA::psDriveFPGA[drive];
    if (data.CONF_DriveType != eDT_VX2)
        readSwitches(drive, data);
    computeActualData(data, image);
    followState(drive, data, image);
    if (drive == 0 && data.scale_compensation_valid != 0) // the one table hangs on the first drive
        if (const tsScaleCompensation* table = getDrivePointers(drive).p_scale_compensation)
            doScaleCompensation(*table);
    writeSetpointData(data, image);
}

void changeControlWord(u16 drive, u16 clear, u16 set)
{
    if (drive < cMaxDrives)
        NFPGA::changeControlWord(drive, clear, set);
}

} // namespace

void DoStateMashineRT()
{
    if (psMachineData->Paramized == 0)
        return;
    const u16 drives = driveCount();
    for (u16 drive = 0; drive < drives; ++drive) {
        tsDriveData& data = *getDriveDataPointer(drive);
        if (drive < olderDrives)
            runOlderDrive(drive, data);
        data.DriveState = DrState[drive];
    }
}

void doDisableVoltage(u16 drive)
{
    changeControlWord(drive, cOperate | Ctrl::eEnableInterpolatedPositionMode | Ctrl::eFaultReset, 0);
}

void doEnableInterpolation(u16 drive)
{
    changeControlWord(drive, 0, Ctrl::eEnableInterpolatedPositionMode);
}

void doDisableInterpolation(u16 drive)
{
    changeControlWord(drive, Ctrl::eEnableInterpolatedPositionMode, 0);
}

// --- Module ---

u32 initModule(void*)
{
    olderDrives = std::min(vx2DriveCount(), driveCount());
    for (u16 drive = 0; drive < olderDrives; ++drive)
        changeControlWord(drive, 0, Ctrl::ManufacturerSpecific_15);
    std::fill(std::begin(DrState), std::end(DrState), eIdle);
    Cyclic::installRTFunction(DoStateMashineRT, Cyclic::eCycle_DriveStateMachine);
    StartStop::QueueShutDownFunction(closeModule, "DSM");
    return 0;
}

void closeModule() { }

} // namespace NDriveStateMachine
