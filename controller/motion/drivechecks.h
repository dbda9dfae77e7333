// What the drive commands of this wing share: their checks before a move, and the command word.
#pragma once

#include "driveflags.h"
#include "errorcodes.h"
#include "target.h"

#include <atomic>
#include <optional>
#include <type_traits>

namespace DV {

// The record of a drive that the machine has, else null.
inline TG::tsDriveData* findDrive(i64 drive)
{
    return TG::isDrive(drive) ? TG::getDriveDataPointer(static_cast<u16>(drive)) : nullptr;
}

// Equal limits are no limits.
constexpr bool isWithin(i64 value, i64 lower, i64 upper)
{
    return lower == upper || (value >= lower && value <= upper);
}

// A speed above the drive's velocity limits becomes the upper one.
inline i64 limitedSpeed(const TG::tsDriveData& data, i64 speed)
{
    const i64 upper = data.UpperVelocityLimit;
    return data.LowerVelocityLimit != upper && speed > upper ? upper : speed;
}

// A drive of the older family, ready to move and without an error: 0, or what is wrong.
u32 checkStart(int drive);

// Stops a drive that is in the middle of another move, at its actual position, and gives eERR_ChangeOnTheFly.
u32 refuseAsBusy(int drive);

// Writes the command word after all that was written before, whatever it holds.
inline void forceCommand(TG::tsDriveData& data, SG::ECmd command)
{
    std::atomic_thread_fence(std::memory_order_release);
    data.sg_cmd = command;
}

// Hands a command to the setpoint generator, unless it has yet to take the last one (eERR_SG_CmdBusy). Doesn't wait.
u32 giveCommand(TG::tsDriveData& data, SG::ECmd command);

// Does something with the record of a drive, if the machine has that drive. An action without a result gives 0.
template<typename Action>
u32 withDrive(int drive, Action action)
{
    TG::tsDriveData* data = findDrive(drive);
    if (data == nullptr)
        return eERR_IllegalDriveNo;
    if constexpr (std::is_void_v<decltype(action(*data))>) {
        action(*data);
        return 0;
    } else {
        return action(*data);
    }
}

// Set point and axis. A stop takes one more cycle, and no move before the generator holds.
inline bool stands(const TG::tsDriveData& data)
{
    return data.sg_v_out == 0 && data.sg_function != TG::SG_STATE_Stop && hasFlag(data, TG::cDFR_VelocityZero);
}

// How a positioning has ended; nothing while it runs or the axis settles.
std::optional<u32> outcomeOfPositioning(const TG::tsDriveData& data);

// Plans the way to the target and returns when the generator has started on it. The drive has passed its checks and
// holds. When it is refused, the record asks for what it asked before.
u32 launchPositioning(TG::tsDriveData& data, i64 target, i64 velocity);

} // namespace DV
