// Bilinear interpolation. Each drive's correction is first taken along its own axis, on the grid lines below (u) and above
// (o) the position, then across. Outside the grid its border holds.
//
//   j+1  +-----o--+
//        |     x  |
//   j    +-----u--+
//        i        i+1
#include "scalecompensation.h"

#include "driveflags.h"
#include "mathematics.h"
#include "target.h"

namespace NDriveStateMachine {

namespace {

using namespace TG;

// Where a position lies along one axis of the grid.
struct Place {
    int cell;
    i64 fraction; // increments into the cell, with 16 fraction bits
    i64 width;    // whole increments

    // The part of a change over the whole cell that has happened here, as 32.32.
    i64 share(i64 change) const { return static_cast<i64>(i128 { fraction } * change / width * (1 << 16)); }
    i64 between(i32 from, i32 to) const { return from * cIncrement + share(i64 { to } - from); }
};

Place locate(i64 position, i64 start, i64 step, int points)
{
    const i64 distance = position - start;
    if (distance < 0)
        return { 0, 0, wholeIncrements(step) };
    if (distance / step >= points - 1)
        return { points - 2, (step - 1) >> 16, wholeIncrements(step) };
    return { static_cast<int>(distance / step), distance % step >> 16, wholeIncrements(step) };
}

void correct(tsDriveData& data, i64 below, i64 above, const Place& across)
{
    data.s_scale_compensation = below + across.share(wholeIncrements(above - below));
    data.s_scale_compensation_u = below;
    data.s_scale_compensation_o = above;
}

} // namespace

void doScaleCompensation(const tsScaleCompensation& table)
{
    if (!isDrive(table.drive_0) || !isDrive(table.drive_1))
        return;
    tsDriveData& first = *getDriveDataPointer(static_cast<u16>(table.drive_0));
    tsDriveData& second = *getDriveDataPointer(static_cast<u16>(table.drive_1));
    constexpr u64 cNeeded = cDFR_IsCalibrated | cDFR_CompensationEnabled; // a homing measures without corrections
    if (getFlags(first, cNeeded) != cNeeded || getFlags(second, cNeeded) != cNeeded) {
        first.s_scale_compensation = second.s_scale_compensation = 0;
        return;
    }
    const Place x = locate(first.sg_s_out, table.s_start_0, table.s_delta_0, table.size_0);
    const Place y = locate(second.sg_s_out, table.s_start_1, table.s_delta_1, table.size_1);
    const tsScaleCompensation::Point* row = table.points() + x.cell * table.size_1 + y.cell;
    const tsScaleCompensation::Point* next = row + table.size_1;
    correct(first, x.between(row[0].adj_0, next[0].adj_0), x.between(row[1].adj_0, next[1].adj_0), y);
    correct(second, y.between(row[0].adj_1, row[1].adj_1), y.between(next[0].adj_1, next[1].adj_1), x);
}

} // namespace NDriveStateMachine
