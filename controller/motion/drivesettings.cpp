// The drive commands that set and test the profile, the limits and the latch of a drive.
#include "drive.h"

#include "commandline.h"
#include "drivechecks.h"
#include "log.h"
#include "mathematics.h"

#include <optional>
#include <utility>

namespace DV {

using namespace TG;

namespace {

constexpr i64 cMinProfileValue = 0x8000;

// Of a drive that runs without position limits for a while.
struct Suspension {
    int scopes = 0;                   // one module may home a drive that another one jogs
    i64 bothLimits = 0;               // equal ones are none
    std::optional<i64> lowerLimit {}; // that was set meanwhile; the upper one waits in the drive's record
};
Suspension suspensions[cMaxDrives];

// What a drive that isn't there reads as.
const tsDriveData& recordOrEmpty(int drive)
{
    static const tsDriveData cEmpty {};
    const tsDriveData* data = findDrive(drive);
    return data != nullptr ? *data : cEmpty;
}

// An acceleration that is too high is refused, but the highest one takes its place.
template<typename Store>
u32 setRamp(int drive, i64 value, Store store)
{
    return withDrive(drive, [&](tsDriveData& data) {
        const bool isTooHigh = value > data.AccelerationMax;
        if (!isTooHigh && value < cMinProfileValue)
            return eERR_AccelerationOutOfLimits;
        store(data, smaller(value, data.AccelerationMax));
        return isTooHigh ? eERR_AccelerationOutOfLimits : eERR_None;
    });
}

} // namespace

// --- Profile ---

u32 DCMD_setTargetVelocity(int drive, i64 velocity)
{
    return withDrive(drive, [&](tsDriveData& data) {
        if (DCMD_isValidVelocity(drive, velocity) != 0) {
            data.pg_v_spt = data.UpperVelocityLimit;
            return eERR_VelocityOutOfLimits;
        }
        if (velocity < cMinProfileValue)
            return eERR_VelocityOutOfLimits;
        data.pg_v_spt = velocity;
        return eERR_None;
    });
}

u32 DCMD_setAcceleration(int drive, i64 acceleration)
{
    return setRamp(drive, acceleration, [](tsDriveData& data, i64 value) { data.pg_a_spt = value; });
}

u32 DCMD_setDeceleration(int drive, i64 deceleration)
{
    return setRamp(drive, deceleration, [](tsDriveData& data, i64 value) { data.pg_d_spt = value; });
}

u32 DCMD_setJerk(int drive, i64 jerk)
{
    return withDrive(drive, [&](tsDriveData& data) {
        if (jerk > data.AccelerationMax || jerk < cMinProfileValue)
            return eERR_JerkOutOfLimits;
        data.pg_j_spt = jerk;
        return eERR_None;
    });
}

i64 DCMD_getTargetVelocity(int drive)
{
    return recordOrEmpty(drive).pg_v_spt;
}

i64 DCMD_getAcceleration(int drive)
{
    return recordOrEmpty(drive).pg_a_spt;
}

i64 DCMD_getJerk(int drive)
{
    return recordOrEmpty(drive).pg_j_spt;
}

i64 DCMD_getSetPointPosition(int drive)
{
    return recordOrEmpty(drive).sg_s_out;
}

u32 DCMD_setHomingParameter(int drive)
{
    return withDrive(drive, [&](tsDriveData& data) {
        data.pg_v_spt = data.cal_Velocity;
        data.pg_a_spt = data.cal_Acceleration;
        data.pg_j_spt = data.cal_Jerk;
        data.pg_profile_type = data.cal_Profile_type;
        suspendLimits(drive);
    });
}

u32 DCMD_restoreParameter(int drive)
{
    return withDrive(drive, [&](tsDriveData& data) {
        const tsDriveInitData& init = *getDriveInitDataPointer(static_cast<u16>(drive));
        data.pg_v_spt = init.pg_v_spt;
        data.pg_a_spt = init.pg_a_spt;
        data.pg_j_spt = init.pg_j_spt;
        data.pg_profile_type = init.pg_profile_type;
        resumeLimits(drive);
    });
}

// --- Limits ---

void suspendLimits(int drive)
{
    withDrive(drive, [&](tsDriveData& data) {
        if (suspensions[drive].scopes++ > 0)
            return;
        data.SavedUpperPositionLimit = data.UpperPositionLimit;
        data.UpperPositionLimit = data.LowerPositionLimit;
        suspensions[drive].bothLimits = data.LowerPositionLimit;
    });
}

void resumeLimits(int drive)
{
    withDrive(drive, [&](tsDriveData& data) {
        if (suspensions[drive].scopes > 1) {
            --suspensions[drive].scopes;
            return;
        }
        const Suspension suspension = std::exchange(suspensions[drive], {});
        const bool isUntouched = data.UpperPositionLimit == suspension.bothLimits; // by who writes to the record itself
        if (suspension.scopes == 0 || isUntouched)
            data.UpperPositionLimit = data.SavedUpperPositionLimit;
        if (suspension.lowerLimit)
            data.LowerPositionLimit = *suspension.lowerLimit;
    });
}

u32 DCMD_setLowerPositionLimit(int drive, i64 position)
{
    return withDrive(drive, [&](tsDriveData& data) {
        if (suspensions[drive].scopes > 0)
            suspensions[drive].lowerLimit = position;
        else
            data.LowerPositionLimit = position;
    });
}

u32 DCMD_setUpperPositionLimit(int drive, i64 position)
{
    return withDrive(drive, [&](tsDriveData& data) {
        if (suspensions[drive].scopes > 0)
            data.SavedUpperPositionLimit = position;
        else
            data.UpperPositionLimit = position;
    });
}

u32 DCMD_setInPositionWindowSize(int drive, i64 size)
{
    return withDrive(drive, [&](tsDriveData& data) { data.PositionWindowSize = size; });
}

u32 DCMD_setVelocityLimits(int drive, i64 lower, i64 upper)
{
    return withDrive(drive, [&](tsDriveData& data) {
        data.LowerVelocityLimit = lower;
        data.UpperVelocityLimit = upper;
    });
}

u32 DCMD_isValidPosition(int drive, i64 position)
{
    return withDrive(drive, [&](const tsDriveData& data) {
        const i64 lower = data.LowerPositionLimit;
        const i64 upper = data.UpperPositionLimit;
        if (isWithin(position, lower, upper))
            return eERR_None;
        if (position > upper)
            Log::trace(NCmdLine::cDebugErrors, "\nDCMD_isValidPosition(). Dest: %lld, U_Limit: %lld", position, upper);
        else
            Log::trace(NCmdLine::cDebugErrors, "\nDCMD_isValidPosition(). Dest: %lld, L_Limit: %lld", position, lower);
        return eERR_PositionOutOfLimits;
    });
}

u32 DCMD_isValidVelocity(int drive, i64 velocity)
{
    return withDrive(drive, [&](const tsDriveData& data) {
        return isWithin(velocity, data.LowerVelocityLimit, data.UpperVelocityLimit) ? eERR_None
                                                                                    : eERR_VelocityOutOfLimits;
    });
}

// --- Latch ---

u32 DCMD_setLatchInputNo(int drive, u16 input, bool edge)
{
    return withDrive(drive, [&](tsDriveData& data) {
        data.LatchInputNo = input;
        data.LatchInputMask = 1U << input % 32;
        data.cal_InputPolarity = edge;
        clearFlag(data, cDFR_Latched_N | cDFR_Latched_P);
    });
}

} // namespace DV
