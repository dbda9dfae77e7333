// Converts between the host's units and a drive's, without an overflow for any value.
#include "hostunits.h"

#include "lxc40.h"
#include "mathematics.h"
#include "target.h"

#include <QString>

namespace NLxc40 {

namespace {

i64 toRate(u16 drive, i32 value, i64 factor)
{
    return limited(i128 { limited(i128 { value } * InitPar[drive].p_factor) } * factor);
}

} // namespace

std::optional<i32> toIncrements(u16 drive, i32 length)
{
    i32 increments = 0;
    if (__builtin_mul_overflow(length, InitPar[drive].p_factor, &increments))
        return {};
    return increments;
}

std::optional<i64> toPosition(u16 drive, i32 position)
{
    const std::optional<i32> increments = toIncrements(drive, position);
    i64 result = 0;
    if (!increments || __builtin_mul_overflow(*increments, InitPar[drive].s_factor, &result))
        return {};
    return result;
}

i64 toVelocity(u16 drive, i32 velocity)
{
    return toRate(drive, velocity, InitPar[drive].v_factor);
}

i64 toAcceleration(u16 drive, i32 acceleration)
{
    return toRate(drive, acceleration, InitPar[drive].a_factor);
}

i64 toJerk(u16 drive, i32 jerk)
{
    return toRate(drive, jerk, InitPar[drive].j_factor);
}

i64 scaled(i64 value, u8 percent)
{
    return percent != 0 ? limited(i128 { value } * percent / 100) : value;
}

i32 toHostPosition(u16 drive, i64 position)
{
    return static_cast<i32>(divide(divide(position, InitPar[drive].s_factor), InitPar[drive].p_factor));
}

double getValue(int drive, const QString& text, bool& ok)
{
    const double value = ok ? text.toDouble(&ok) : 0;
    return ok ? value / (TG::psUnits[drive].Factors[NUnits::UNIT_S_INC_32x32] * cIncrement) : 0;
}

} // namespace NLxc40
