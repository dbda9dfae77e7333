// How a gantry stands when it is level: by how much the encoder of its slave is ahead of its master's. The first homing
// takes the pair as it stands, and every homing brings it back there.
//
// This ends when the slave is moved alone, the pair is released, or one of the drives has lost its reference. Whether they
// are homed says nothing about it: every homing and every fault of the slave clears that.
#pragma once

#include "NTypes.h"

#include <optional>

namespace DV {

i64 skewOf(u16 master, u16 slave); // of the pair where both have the same position
std::optional<i64> levelOf(u16 slave);
void setLevel(u16 slave, std::optional<i64> level);
void forgetLevel(u16 drive); // of the gantry that it belongs to

// For the scope the slave is brought to its master, which isn't a move of its own.
class KeptLevel
{
public:
    explicit KeptLevel(u16 slave) : mSlave(slave), mLevel(levelOf(slave)) { }
    ~KeptLevel() { setLevel(mSlave, mLevel); }
    KeptLevel(const KeptLevel&) = delete;
    KeptLevel& operator=(const KeptLevel&) = delete;

private:
    const u16 mSlave;
    const std::optional<i64> mLevel;
};

} // namespace DV
