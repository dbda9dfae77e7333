// Keeps the levels by the slaves of the gantries.
#include "gantrylevel.h"

#include "drivechecks.h"

namespace DV {

namespace {

struct Level {
    std::atomic<bool> isKnown { false }; // the cycle clears it
    std::atomic<i64> skew { 0 };
};
Level levels[TG::cMaxDrives];

} // namespace

i64 skewOf(u16 master, u16 slave)
{
    return TG::getDriveDataPointer(master)->cal_ReferenceOffset - TG::getDriveDataPointer(slave)->cal_ReferenceOffset;
}

std::optional<i64> levelOf(u16 slave)
{
    if (!TG::isDrive(slave) || !levels[slave].isKnown)
        return {};
    return levels[slave].skew;
}

void setLevel(u16 slave, std::optional<i64> level)
{
    if (!TG::isDrive(slave))
        return;
    if (level)
        levels[slave].skew = *level;
    levels[slave].isKnown = level.has_value();
}

void forgetLevel(u16 drive)
{
    setLevel(drive, {});
    if (const TG::tsDriveData* data = findDrive(drive))
        setLevel(data->gantry_SlaveAxis, {});
}

} // namespace DV
