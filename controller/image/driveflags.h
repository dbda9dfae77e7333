// The flag word of a drive, and the only way to change it.
//
// Tasks of several priorities change its bits, so a plain read-modify-write would lose some. It lies at odd addresses,
// where a locked 64-bit access may span two cache lines and stall the whole processor. So each byte is changed
// atomically by itself. With a constant mask the loops below fold into one access for each byte that the mask touches.
#pragma once

#include "drivedatarecord.h"
#include "sharedword.h"

namespace TG {

// Masks: several can be combined with |.
enum EDriveFlag : u64 {
    cDFR_PowerStageOff = 1ULL << 0,
    cDFR_EmergencyStop = 1ULL << 1,
    cDFR_LimitSwitchP = 1ULL << 2,
    cDFR_LimitSwitchN = 1ULL << 3,
    cDFR_CurrentLimited = 1ULL << 4,
    cDFR_AccelerationLimited = 1ULL << 5,
    cDFR_VelocityLimited = 1ULL << 6,
    cDFR_PositionLimited = 1ULL << 7,
    cDFR_PositionReached = 1ULL << 8, // from here to cDFR_CurrentReached: cleared when a move starts
    cDFR_VelocityReached = 1ULL << 9,
    cDFR_AccelerationReached = 1ULL << 10,
    cDFR_TorqueReached = 1ULL << 11,
    cDFR_CurrentReached = 1ULL << 12,
    cDFR_VelocityZero = 1ULL << 13, // for VelocityZeroWindowTime
    cDFR_InPosition = 1ULL << 14,   // holding at pg_s_dest, within the window for PositionWindowTime
    cDFR_IsCalibrated = 1ULL << 15, // homing has succeeded
    cDFR_PositionOutLimits = 1ULL << 16,
    cDFR_VelocityOutLimits = 1ULL << 17,
    cDFR_CurrentOutLimits = 1ULL << 18,
    cDFR_PositionErrorOutLimits = 1ULL << 19,
    cDFR_MotorTemperature = 1ULL << 20,
    cDFR_HeatsinkTemperature = 1ULL << 21,
    cDFR_ParamFault = 1ULL << 22,
    cDFR_OverLoad = 1ULL << 23,
    cDFR_UnderVoltage = 1ULL << 24,
    cDFR_PositionTreshold = 1ULL << 25, // s_act_0 is at or above it
    cDFR_VelocityTreshold = 1ULL << 26,
    cDFR_CurrentTreshold = 1ULL << 27,
    cDFR_InVelocityWindow = 1ULL << 28,
    cDFR_VelocityErrorOutLimits = 1ULL << 29,
    cDFR_OverVoltage = 1ULL << 30,
    cDFR_Gantry = 1ULL << 32, // the slave of a coupled pair
    cDFR_InterpolationMode = 1ULL << 33,
    cDFR_GantryMaster = 1ULL << 34,
    cDFR_GantryOutOfWindow = 1ULL << 35, // set in both drives
    cDFR_VX2Fault = 1ULL << 36,
    cDFR_Cancel = 1ULL << 37, // asks the running command to give up
    cDFR_Latched_N = 1ULL << 38,
    cDFR_Latched_P = 1ULL << 39,
    cDFR_CompensationEnabled = 1ULL << 40,
    cDFR_Mode_0 = 1ULL << 48, // to cDFR_Mode_4: the state that the drive reports
    cDFR_Mode_1 = 1ULL << 49,
    cDFR_Mode_2 = 1ULL << 50,
    cDFR_Mode_3 = 1ULL << 51,
    cDFR_Mode_4 = 1ULL << 52,
    cDFR_Fault = 1ULL << 53, // from here on: bits 3 to 13 of its status word
    cDFR_Voltage_Enabled = 1ULL << 54,
    cDFR_QuickStop = 1ULL << 55, // active when 0
    cDFR_SwitcOnDisabled = 1ULL << 56,
    cDFR_Warning = 1ULL << 57,
    cDFR_Manufacturer = 1ULL << 58,
    cDFR_Remote = 1ULL << 59,
    cDFR_TargetReached = 1ULL << 60,
    cDFR_InternalLimitActive = 1ULL << 61,
    cDFR_OM_0 = 1ULL << 62,
    cDFR_OM_1 = 1ULL << 63,
};

constexpr u64 cDFR_AllReached =
    cDFR_PositionReached | cDFR_VelocityReached | cDFR_AccelerationReached | cDFR_TorqueReached | cDFR_CurrentReached;
constexpr int cDFR_StatusShift = 48; // the upper 16 bits are what the drive reports
constexpr u64 cDFR_Status = 0xFFFFULL << cDFR_StatusShift;

// The bits of `mask` as they are now, all others 0.
inline u64 getFlags(const tsDriveData& drive, u64 mask = ~0ULL)
{
    const u8* bytes = reinterpret_cast<const u8*>(&drive) + offsetof(tsDriveData, DriveFlagRegister);
    u64 flags = 0;
#pragma GCC unroll 8
    for (int i = 0; i < 8; ++i)
        if (static_cast<u8>(mask >> 8 * i) != 0)
            flags |= u64 { __atomic_load_n(bytes + i, __ATOMIC_ACQUIRE) } << 8 * i;
    return flags & mask;
}

// The bits of `mask` become those of `flags`.
inline void writeFlags(tsDriveData& drive, u64 mask, u64 flags)
{
    u8* bytes = reinterpret_cast<u8*>(&drive) + offsetof(tsDriveData, DriveFlagRegister);
#pragma GCC unroll 8
    for (int i = 0; i < 8; ++i) {
        const u8 touched = static_cast<u8>(mask >> 8 * i);
        if (touched != 0)
            SharedWord::changeBits(bytes + i, touched, static_cast<u8>(flags >> 8 * i) & touched);
    }
}

// Whether any bit of the mask is set.
inline bool hasFlag(const tsDriveData& drive, u64 mask)
{
    return getFlags(drive, mask) != 0;
}

inline void setFlag(tsDriveData& drive, u64 mask, bool on = true)
{
    writeFlags(drive, mask, on ? mask : 0);
}

inline void clearFlag(tsDriveData& drive, u64 mask)
{
    writeFlags(drive, mask, 0);
}

} // namespace TG
