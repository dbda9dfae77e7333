// From what a host has written into the record of a meander to all that is needed to run it. Nothing moves here.
#pragma once

#include "NMeander.h"
#include "driveunits.h"

#include <array>

namespace NLxc40 {

using NMeander::tsMeander;
using NMeander::tsPoint;

constexpr double cPointsPerSecond = cCyclesPerSecond;

// What the plan needs to know of a drive.
struct MeanderAxis {
    i64 p_factor;                     // increments in 100 nm
    i64 velocity, acceleration, jerk; // its own, in its units: for the limits that the host has left at 0
};

// Fills the limits, the profiles, the transform and the working values. With eERR_ParameterError the record describes no
// meander, and is left half planned.
u32 planMeander(tsMeander& meander, const MeanderAxis& x, const MeanderAxis& y);

// From the coordinates of a planned meander to those of the machine, mm.
double trans_x(const tsMeander& meander, tsPoint point);
double trans_y(const tsMeander& meander, tsPoint point);
tsPoint trans_xy(const tsMeander& meander, tsPoint point);

double widthOf(const tsMeander& meander); // x of the last line

// In the coordinates of the machine: the corners of the smallest area that holds all lines with their ramps and turns.
std::array<tsPoint, 4> cornersOf(const tsMeander& meander);

inline bool hasOption(const tsMeander& meander, u8 mask)
{
    return (meander.ME_ACT.ME_ACT_FLAGS & mask) != 0;
}

// Where the drives must stand before the first ramp.
inline tsPoint startOf(const tsMeander& meander)
{
    return { meander.ME_ACT.ME_PAS_X, meander.ME_ACT.ME_PAS_Y };
}

} // namespace NLxc40
