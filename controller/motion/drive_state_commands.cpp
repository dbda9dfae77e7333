// Walks a drive from state to state: sets the command byte of its control word, and waits for its status word.
// On the way up the wait ends with a fault, a cancel or an "off", and when another task switches the drive.
#include "drive_state_machine.h"

#include "driveflags.h"
#include "errorcodes.h"
#include "fpga.h"
#include "gantrylevel.h"
#include "powerorders.h"
#include "realtime.h"
#include "target.h"
#include "vx2.h"
#include "work.h"

namespace NDriveStateMachine {

namespace {

namespace Ctrl = NFPGA::Ctrl;
namespace State = NFPGA::State;
using RealTime::RT_waitNextNRTCycle;

constexpr int cResetCycles = 50;
constexpr int cStepCycles = 20'000;

constexpr u16 cShutDown = 0x06; // command bytes; the upper half is the mode
constexpr u16 cSwitchOn = 0x07;
constexpr u16 cEnableOperation = 0x0F;
constexpr u16 cCommandBits = 0x0F;

constexpr u16 cStateBits = 0x3F; // of the status word
constexpr u16 cSwitchedOn = 0x33;
constexpr u16 cOperationEnabled = 0x37;
constexpr u16 cFollows = State::InterpolatedPositionModeActive;

class Walk
{
public:
    Walk(u16 drive, u16 mode)
        : mDrive(drive), mData(*TG::getDriveDataPointer(drive)), mModeBits(mode == cNoMode ? 0 : mode << 4 & 0xF0)
    {
    }

    u32 resetFault();
    u32 shutDown();
    u32 switchOn();
    u32 enableOperation();
    u32 disableOperation();
    u32 takeAway(u16 controlBit);

private:
    void command(u16 byte) { NFPGA::changeControlWord(mDrive, 0xFF, byte | mModeBits); }
    bool hasFault() const { return (NFPGA::statusWord(mDrive) & State::eFault) != 0; }
    bool isShutDown() const { return (NFPGA::controlWord(mDrive) & cCommandBits) == cShutDown; }
    bool waitState(u16 mask, u16 value, int cycles) const;
    u32 faultOr(u32 code) const;
    u32 waitToComeOn(u16 mask, u16 value, u32 timeOut) const;
    u32 waitOrShutDown(u16 mask, u16 value);
    void takeActualPosition() { mData.pg_s_dest = mData.sg_s_out = mData.s_act_0; }

    const u16 mDrive;
    TG::tsDriveData& mData;
    const u16 mModeBits;
    bool mIsComingOn = false;
};

bool Walk::waitState(u16 mask, u16 value, int cycles) const
{
    for (int i = 0; i < cycles; ++i) {
        RT_waitNextNRTCycle();
        if ((NFPGA::statusWord(mDrive) & mask) == value)
            return true;
    }
    return false;
}

// Why a step has failed: the drive's own number where it has a fault and tells which. Never 0.
u32 Walk::faultOr(u32 code) const
{
    u32 fault = 0;
    if (hasFault())
        NVX2::getVX2Object(mDrive, eVX2_Error, fault);
    return fault != 0 ? fault : code;
}

u32 Walk::waitToComeOn(u16 mask, u16 value, u32 timeOut) const
{
    for (int i = 0; i < cStepCycles; ++i) {
        RT_waitNextNRTCycle();
        if (TG::hasFlag(mData, TG::cDFR_Cancel) || DV::isOffSince(mDrive) || DV::isWorkCancelled(mDrive) != 0)
            return eERR_CommandCanceled;
        if (DV::isComingOnSince(mDrive))
            return cGivesWay;
        if (hasFault())
            break;
        if ((NFPGA::statusWord(mDrive) & mask) == value)
            return 0;
        if (mIsComingOn && isShutDown()) // by another task
            break;
    }
    return faultOr(timeOut);
}

u32 Walk::waitOrShutDown(u16 mask, u16 value)
{
    const u32 error = waitToComeOn(mask, value, eERR_VX2Fault);
    if (error != 0 && error != cGivesWay)
        command(cShutDown);
    return error;
}

u32 Walk::resetFault()
{
    mData.test_2 = 0;
    if (!hasFault())
        return 0;
    NFPGA::changeControlWord(mDrive, 0, Ctrl::eFaultReset);
    const u32 error = waitState(State::eFault, 0, cResetCycles) ? 0 : faultOr(eERR_VX2Fault);
    takeAway(Ctrl::eFaultReset);
    return error;
}

u32 Walk::shutDown()
{
    bool isOff = false;
    for (int i = 0; i < cStepCycles && !isOff; ++i) {
        command(cShutDown); // in every cycle: another task's command may have taken its place before the drive saw it
        isOff = waitState(State::eSwitchedOn, 0, 1);
    }
    RT_waitNextNRTCycle();
    return isOff ? 0 : faultOr(eERR_VX2Fault);
}

u32 Walk::switchOn()
{
    takeActualPosition();
    if (const u32 error = waitToComeOn(State::eReadyToSwitchOn, State::eReadyToSwitchOn, eERR_NotReadyToSwitchOn))
        return error;
    command(cSwitchOn);
    mIsComingOn = true;
    const u32 error = waitOrShutDown(cStateBits, cSwitchedOn);
    RT_waitNextNRTCycle();

    u32 reference = cVX2_ReferenceLost; // unless the drive says otherwise
    const bool isTold = NVX2::getVX2Object(mDrive, eVX2_Reference, reference) == 0;
    if ((reference & cVX2_ReferenceLost) != 0) {
        TG::clearFlag(mData, TG::cDFR_IsCalibrated);
        if (isTold)
            DV::forgetLevel(mDrive);
    }
    return error;
}

// The axis may move until the drive holds it, so the set point is taken from it again after every step.
u32 Walk::enableOperation()
{
    mData.test_2 = 1;
    mIsComingOn = true;
    RT_waitNextNRTCycle();
    if (const u32 error = waitToComeOn(State::eSwitchedOn, State::eSwitchedOn, eERR_NotReadyToSwitchOn))
        return error;

    mData.test_2 = 2;
    takeActualPosition();
    command(cEnableOperation);
    const u32 error = waitOrShutDown(cStateBits, cOperationEnabled);

    mData.test_2 = 3;
    takeActualPosition();
    RT_waitNextNRTCycle();

    mData.test_2 = 4;
    takeActualPosition();
    doEnableInterpolation(mDrive);
    const u32 laterError = waitOrShutDown(cFollows | cStateBits, cFollows | cOperationEnabled);
    RT_waitNextNRTCycle();
    mData.test_2 = 5;
    return laterError != 0 ? laterError : error;
}

u32 Walk::disableOperation()
{
    command(cSwitchOn);
    RT_waitNextNRTCycle();
    return 0;
}

u32 Walk::takeAway(u16 controlBit)
{
    NFPGA::changeControlWord(mDrive, controlBit, 0);
    RT_waitNextNRTCycle();
    return 0;
}

} // namespace

u32 VX2_doStateMachineCmd(u16 drive, u16 command, u16 mode)
{
    if (drive >= TG::vx2DriveCount())
        return eERR_IllegalDriveNo;
    Walk walk(drive, mode);
    switch (command) {
    case eDC_evFaultReset:
        return walk.resetFault();
    case eDC_evShutDown:
        return walk.shutDown();
    case eDC_evSwitchOn:
        return walk.switchOn();
    case eDC_evQuickStop:
        return walk.takeAway(Ctrl::eQuickStop);
    case eDC_evDisableVoltage:
        return walk.takeAway(Ctrl::eEnableVoltage);
    case eDC_evDisableOperation:
        return walk.disableOperation();
    case eDC_evEnableOperation:
        return walk.enableOperation();
    default:
        return eERR_DriveParameterFault;
    }
}

} // namespace NDriveStateMachine
