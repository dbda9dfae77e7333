// The frame of every homing, and the methods that need no search on the drive's own switches and latch.
#include "homing.h"

#include "drivechecks.h"
#include "homingaxis.h"
#include "mathematics.h"
#include "powerorders.h"
#include "steps.h"
#include "vx2.h"
#include "work.h"

#include <atomic>

namespace DV {

using namespace TG;

namespace {

u32 checkSlave(u16 master, u16 slave)
{
    Log::trace(cDebugInformation, "\nI: DRIVE.Homing, cal gantry axis, Master; %d, Slave: %d", master, slave);
    if (const u32 error = DCMD_testStartCondition(slave, eStart_Move, false))
        return error;
    const tsDriveData& data = *getDriveDataPointer(slave);
    if (data.gantry_MasterAxis != master || !hasFlag(data, cDFR_Gantry))
        return eERR_NotInGantryMode;
    return master < slave ? eERR_None : eERR_WrongMaster; // or it would follow a cycle late
}

void traceActualPosition(const HomingAxis& axis)
{
    const i64 position = axis.masterData().s_act_0;
    Log::trace(cDebugInformation, "\nDCMD_CalAbsolute(%d). actual_position: %d, 0x%llx", axis.master,
               static_cast<i32>(wholeIncrements(position)), position);
}

void waitUntilSettled(int drive)
{
    constexpr int cTries = 20;
    constexpr int cPause = 50; // ms
    for (int i = 0; i < cTries && DCMD_isInPosition(drive) != 0; ++i)
        RealTime::RT_sleepMS(cPause);
    RealTime::RT_sleepMS(cPause);
}

// Such an encoder latches at once, wherever it stands.
u32 calibrateAbsolute(const HomingAxis& axis)
{
    const int drive = axis.master;
    Log::trace(cDebugInformation, "\nDCMD_CalAbsolute(%d)", drive);
    waitUntilSettled(drive);
    traceActualPosition(axis);

    i32 armed = 1;
    if (NVX2::setVX2Object(drive, eVX2_Latch, 1) == 0) {
        RT_waitNextNRTCycle();
        NVX2::getVX2Object(drive, eVX2_Latch, armed);
    }
    if ((armed & 1) != 0) {
        Log::trace(cDebugErrors, "\nDCMD_CalAbsolute(%d). error! could not read zero pulse position", drive);
        return eE2_Feedback;
    }
    i32 absolute = 0;
    const u32 error = NVX2::getVX2Object(drive, eVX2_LatchedPosition, absolute);
    Log::trace(cDebugInformation, "\nDCMD_CalAbsolute(%d). zero-pulse-position: %d, 0x%x", drive, absolute, absolute);

    const i64 toEncoder = absolute * cIncrement - axis.masterData().s_act_0;
    for (const i64 adjust : { toEncoder, toEncoder + HomingAxis::configuredReference(axis.master) }) {
        Log::trace(cDebugInformation, "\nDCMD_CalAbsolute(%d). adjust_position: %d, 0x%llx", drive,
                   static_cast<i32>(wholeIncrements(adjust)), adjust);
    }
    if (error == 0)
        axis.setReference(-toEncoder); // where the encoder counts 0
    RT_waitNextNRTCycle();
    traceActualPosition(axis);
    return error;
}

bool measuresSlave(u8 method)
{
    return method == eCAL_LimitSwitchN || method == eCAL_LimitSwitchP || method == eCAL_ZeroPulse;
}

u32 runMethod(const HomingAxis& axis)
{
    const tsDriveData& data = axis.masterData();
    const i64 velocity = data.cal_Velocity;
    switch (data.cal_Method) {
    case eCAL_ever:
        axis.setReference(data.s_act_0);
        return levelGantry(axis);
    case eCAL_LimitSwitchN:
        return DCMD_movetoLimitSwitch_VX2(axis, velocity, false);
    case eCAL_LimitSwitchP:
        return DCMD_movetoLimitSwitch_VX2(axis, -velocity, false);
    case eCAL_ZeroPulse:
        return DCMD_movetoLimitSwitch_VX2(axis, velocity, true);
    case eCAL_NokLimitSwitchN:
        return DCMD_movetoLimitSwitchNok_VX2(axis, velocity);
    case eCAL_NokLimitSwitchP:
        return DCMD_movetoLimitSwitchNok_VX2(axis, -velocity);
    case eCAL_Absolute:
        return Steps().then(calibrateAbsolute, axis).then(levelGantry, axis).result();
    case eCAL_Input: // these take the positions as they are
    case eCAL_GapNok:
    case eCAL_CurrentLimit:
    case eCAL_ApplicationFunktion:
        return levelGantry(axis);
    default:
        return eERR_IllegalCalMothod;
    }
}

std::atomic<int> homings[cMaxDrives]; // how many tasks are homing each drive

// The homing profile of a drive, for as long as this lives.
class HomingProfile
{
public:
    explicit HomingProfile(int drive) : mDrive(drive)
    {
        ++homings[drive];
        DCMD_setHomingParameter(drive);
    }
    ~HomingProfile()
    {
        DCMD_restoreParameter(mDrive);
        --homings[mDrive];
    }
    HomingProfile(const HomingProfile&) = delete;
    HomingProfile& operator=(const HomingProfile&) = delete;

private:
    const int mDrive;
};

} // namespace

bool isBeingHomed(int drive)
{
    return isDrive(drive) && homings[drive] > 0;
}

u32 DCMD_doHoming(int drive, int skew, i64)
{
    const Order order;
    if (const u32 canceled = isWorkCancelled(drive))
        return canceled;
    if (const u32 error = DCMD_testStartCondition(drive, eStart_Move, false))
        return error;
    const InWork work(drive);
    HomingAxis axis { static_cast<u16>(drive), static_cast<u16>(drive) };
    axis.setFlag(cDFR_IsCalibrated, false);
    const HomingProfile profile(axis.master);
    std::optional<HomingProfile> slaveProfile;
    std::optional<KeptLevel> level;
    if (hasFlag(axis.masterData(), cDFR_GantryMaster)) {
        axis.slave = axis.masterData().gantry_SlaveAxis;
        if (const u32 error = checkSlave(axis.master, axis.slave))
            return error;
        axis.setFlag(cDFR_IsCalibrated, false);
        slaveProfile.emplace(axis.slave);
        if (skew == eSkew_AsWhenLevel || !measuresSlave(axis.masterData().cal_Method)) {
            axis.level = levelOf(axis.slave).value_or(skewOf(axis.master, axis.slave));
            setLevel(axis.slave, axis.level);
        }
        level.emplace(axis.slave);
    }

    for (const u16 each : { axis.master, axis.slave }) // one that couples it can't know yet that it is being homed
        SG::waitForShift(each);
    const u32 result = runMethod(axis);
    level.reset();
    if (result == 0 && axis.level) // cams may have told it better
        setLevel(axis.slave, skewOf(axis.master, axis.slave));
    axis.setFlag(cDFR_IsCalibrated, result == 0);
    Log::trace(cDebugInformation, "\nI: DRIVE.Home End, Result: 0x%x", result);
    return result;
}

} // namespace DV
