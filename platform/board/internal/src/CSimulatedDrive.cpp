// The states of a drive, as its control word walks it through them:
//
//   switch on disabled --6--> ready --7--> switched on --F--> enabled <--bit 4--> following
//          ^                                                     ^                    | limit switch
//          +--bit 7-- fault                                      +--bit 4 clear-- on switch
#include "CSimulatedDrive.h"

#include "errorcodes.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>

namespace {

constexpr i32 cMm = 10'000;

constexpr u16 cSwitchOn = 1 << 0; // bits of the control word
constexpr u16 cEnableVoltage = 1 << 1;
constexpr u16 cNoQuickStop = 1 << 2;
constexpr u16 cEnableOperation = 1 << 3;
constexpr u16 cFollowSetPoints = 1 << 4;
constexpr u16 cResetFault = 1 << 7;

constexpr u16 cStatusOfState[] = { 0x0250, 0x0231, 0x0233, 0x0237, 0x1237, 0x0217, 0x0217, 0x0218 };
constexpr u16 cOnLimitSwitch = 1 << 7;
constexpr u16 cCurrentIsLimited = 1 << 11;

constexpr u32 cFirstQuickStop = 64;
constexpr i64 cLargestFollowingError = 2 * cMm;
constexpr i64 cZeroPulseWidth = 200; // below its position
constexpr i64 cCyclesAround = 8;     // until the controller sees where a set point has brought the axis, at most

constexpr i64 cCurrentPerGain = 40; // mA for an increment a cycle²
constexpr i64 cPeakCurrent = 20'000;

constexpr auto cRelaxed = std::memory_order_relaxed;

} // namespace

void CSimulatedDrive::fillNewPanel(SDrivePanel& panel, int slot)
{
    panel.position = 50 * cMm + 1237 * (slot + 1); // no two alike, and none on a round number
    panel.negativeSwitch = -250 * cMm;
    panel.positiveSwitch = 350 * cMm;
    panel.camBegin = -230 * cMm;
    panel.camEnd = -220 * cMm;
    panel.camInput = static_cast<u32>(8 * (slot / 2 % 4) + 3 + slot / 8);
    panel.firstZeroPulse = 40 * cMm;
    panel.zeroPulseGap = 250 * cMm;
    panel.longestStep = 10'000;
    panel.largestGain = 500;
    panel.objects[eObject_FirmwareIdent] = 0x0201;
    panel.objects[eObject_FirmwareVersion] = 0x40020;
    panel.objects[eObject_FpgaIdent] = 0x0202;
    panel.objects[eObject_FpgaVersion] = 0x40020;
    panel.objects[eObject_CurrentResolution] = 10;
}

// The drives keep their power while the controller starts anew, and so their faults.
CSimulatedDrive::CSimulatedDrive(int slot) : mPanel(board_drive(slot))
{
    if (mPanel.objects[eObject_FirstFault] != 0)
        mState = eFault;
}

void CSimulatedDrive::exchange(const SToDrive& from, SFromDrive& to)
{
    if (mPanel.isSilent != 0)
        return;
    // A controller that is late sends no new set point in this cycle, and perhaps two steps at once in the next.
    const int cycles = (from.stepCounter / 5 - mStepCounter / 5) & 3;
    mStepCounter = from.stepCounter;
    std::atomic_thread_fence(std::memory_order_acquire);

    obey(from.control);
    if (mPanel.raiseFault != 0)
        fail(mPanel.raiseFault.exchange(0));
    if (mState != eFollowing) {
        mSetPoint = mPanel.position;
        mCurrent = 0;
    } else if (cycles != 0) {
        follow(from.setPoint, cycles);
    }

    const i32 position = mPanel.position;
    if (mPanel.isAbsolute != 0 && (mPanel.objects[eObject_Latch] & 1) != 0) {
        mPanel.objects[eObject_LatchedPosition] = static_cast<u32>(position);
        mPanel.objects[eObject_Latch] = 0;
    }
    mPanel.objects[eObject_Position].store(static_cast<u32>(position), cRelaxed);
    mService.exchange(mPanel, from, to);

    to.status = status();
    to.position = position;
    to.secondPosition = static_cast<i16>(position);
    to.current = mCurrent;
    mPanel.status.store(to.status, cRelaxed);
}

void CSimulatedDrive::addCam(u32 (&inputs)[4]) const
{
    const i32 position = mPanel.position;
    const u32 input = mPanel.camInput;
    if (position >= mPanel.camBegin && position <= mPanel.camEnd && input / 32 < std::size(inputs))
        inputs[input / 32] |= 1U << input % 32;
}

// --- States ---

CSimulatedDrive::EState CSimulatedDrive::nextState(u16 control) const
{
    const bool isRunning = mState == eEnabled || mState == eFollowing || mState == eOnSwitch;
    if (mState == eFault)
        return (control & ~mControl & cResetFault) != 0 ? eSwitchOnDisabled : eFault;
    if ((control & cEnableVoltage) == 0 || mState == eQuickStop)
        return eSwitchOnDisabled;
    if ((control & cNoQuickStop) == 0)
        return isRunning ? eQuickStop : eSwitchOnDisabled;
    if ((control & cSwitchOn) == 0)
        return eReady;
    if (mState == eSwitchOnDisabled)
        return eSwitchOnDisabled;
    if ((control & cEnableOperation) == 0 || mState == eReady)
        return eSwitchedOn;
    if ((control & cFollowSetPoints) == 0 || !isRunning)
        return eEnabled;
    return mState == eOnSwitch ? eOnSwitch : eFollowing;
}

void CSimulatedDrive::obey(u16 control)
{
    const EState next = nextState(control);
    if (mState == eFault && next != eFault)
        mPanel.objects[eObject_Fault] = mPanel.objects[eObject_FirstFault] = 0;
    if (next == eSwitchedOn)
        mStep = 0;
    mState = next;
    mControl = control;
}

void CSimulatedDrive::fail(u32 fault)
{
    if (mState != eFault)
        mPanel.objects[eObject_FirstFault] = fault;
    mPanel.objects[eObject_Fault] = fault;
    mState = eFault;
}

u16 CSimulatedDrive::status() const
{
    return cStatusOfState[mState] | (pressedSwitch() != 0 ? cOnLimitSwitch : 0)
           | (isHeldBack() ? cCurrentIsLimited : 0);
}

// --- Axis ---

void CSimulatedDrive::follow(i32 setPoint, int cycles)
{
    const i64 step = (i64 { setPoint } - mSetPoint) / cycles;
    if (isJump(step)) {
        ++mPanel.jumps;
        return fail(eE2_InterpolationFault);
    }
    mCurrent = static_cast<i16>(std::clamp((step - mStep) * cCurrentPerGain, -cPeakCurrent, cPeakCurrent));
    mSetPoint = setPoint;
    mStep = step;
    if (mPanel.isBlocked == 0)
        return moveTo(setPoint);

    const i64 behind = i64 { setPoint } - mPanel.position;
    mCurrent = static_cast<i16>(std::clamp(behind * cCurrentPerGain, -cPeakCurrent, cPeakCurrent));
    if (std::abs(behind) > cLargestFollowingError && mPanel.objects[eObject_CurrentLimit] == 0)
        fail(eE2_FollowingError);
}

bool CSimulatedDrive::isJump(i64 step) const
{
    const i64 gain = mPanel.largestGain;
    if (step * mStep < 0)
        return std::abs(step) > cCyclesAround * std::abs(mStep) + gain;
    return std::abs(step) > std::min<i64>(std::abs(mStep) + gain, mPanel.longestStep);
}

void CSimulatedDrive::moveTo(i32 position)
{
    const i32 from = mPanel.position;
    if (position == from)
        return;
    mPanel.position.store(position, cRelaxed);
    latchZeroPulse(from, position);

    const int pressed = pressedSwitch();
    if (pressed == 0) {
        mPanel.objects[eObject_QuickStop].store(0, cRelaxed);
    } else if ((position > from) == (pressed > 0)) {
        const u32 number = pressed > 0 ? eQS2_PositiveLimitSwitch : eQS2_NegativLimitSwitch;
        mPanel.objects[eObject_QuickStop] = number - cFirstQuickStop;
        mState = eOnSwitch;
    }
}

// The encoder's hardware does it, so the latch holds the very increment of the pulse at any speed. The mark on the scale
// is wider than that: an axis that is parked on its reference finds it again as it sets off.
void CSimulatedDrive::latchZeroPulse(i32 from, i32 to)
{
    if ((mPanel.objects[eObject_Latch] & 1) == 0)
        return;
    const i64 low = to > from ? i64 { from } + 1 : to;
    const i64 high = (to > from ? to : i64 { from } - 1) + cZeroPulseWidth;
    const i64 gap = mPanel.zeroPulseGap;
    i64 pulse = mPanel.firstZeroPulse;
    if (gap != 0 && low > pulse)
        pulse += (low - pulse + gap - 1) / gap * gap;
    if (pulse < low || pulse > high)
        return;
    mPanel.objects[eObject_LatchedPosition] = static_cast<u32>(pulse);
    mPanel.objects[eObject_Latch] = 0;
}

int CSimulatedDrive::pressedSwitch() const
{
    const i32 position = mPanel.position;
    if (position <= mPanel.negativeSwitch)
        return -1;
    return position >= mPanel.positiveSwitch ? 1 : 0;
}

bool CSimulatedDrive::isHeldBack() const
{
    return mState == eFollowing && mSetPoint != mPanel.position;
}
