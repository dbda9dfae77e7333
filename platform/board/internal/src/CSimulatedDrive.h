// A drive with its axis.
#pragma once

#include "CDriveService.h"

class CSimulatedDrive
{
public:
    explicit CSimulatedDrive(int slot);

    static void fillNewPanel(SDrivePanel& panel, int slot);

    void exchange(const SToDrive& from, SFromDrive& to); // one cycle of the bus
    void addCam(u32 (&inputs)[4]) const;

private:
    enum EState { eSwitchOnDisabled, eReady, eSwitchedOn, eEnabled, eFollowing, eQuickStop, eOnSwitch, eFault };

    EState nextState(u16 control) const;
    void obey(u16 control);
    void fail(u32 fault);
    void follow(i32 setPoint, int cycles);
    bool isJump(i64 step) const;
    void moveTo(i32 position);
    void latchZeroPulse(i32 from, i32 to);
    int pressedSwitch() const; // -1, 0 or 1
    bool isHeldBack() const;
    u16 status() const;

    SDrivePanel& mPanel;
    CDriveService mService;
    EState mState = eSwitchOnDisabled;
    u16 mControl = 0; // of the cycle before
    u8 mStepCounter = 0;
    i32 mSetPoint = 0; // the last that was followed
    i64 mStep = 0;     // that led to it, increments a cycle
    i16 mCurrent = 0;
};
