// Plans and evaluates a jerk-limited positioning as polynomials of the time, in millimetres and seconds.
//
//   v |           _______________
//     |        .´                 `.          Sections 1 to 3 change the velocity, 5 to 7 stop; 2 and 6 keep the
//     |      /                       \        acceleration. A short move has no time for 4, a shorter one none for
//     |   .´                           `.     2 and 6 either. A change on the fly starts from the plateau: section 0
//     |_´                                 `_  then has its velocity, and 1 to 3 may go down.
//     | 1 | 2 | 3 |     4     | 5 | 6 | 7 |
//
// Everything counts in the direction of the move, from its start.
#pragma once

#include "drivedatarecord.h"

#include <array>
#include <optional>

namespace JerkProfile {

using Section = TG::tsJLSection;
using Sections = std::array<Section, TG::cJLSections>;

constexpr int cPlateau = 4;
constexpr int cEnd = 8;

struct Limits {
    double v, a, j; // all above 0
};

// A change of velocity: a jerk phase, constant acceleration, another jerk phase.
struct Change {
    double j;
    double t_j, v_j, s_j; // one jerk phase: its time, change of velocity, and distance from rest
    double t_const;
};

struct Plan {
    Sections sections;
    Change start;
};

struct Point {
    double t, s, v;
    double a = 0, j = 0;
};

Plan planFromRest(double distance, const Limits& limits);

// From a point of the plateau to rest at `end`, over a new plateau at `limits.v`. Nothing when there is no room for it.
std::optional<Sections> planNewVelocity(const Point& now, double end, const Limits& limits);
// The same with the velocity as it is. Where `end` is too near, the move stops as soon as it can, beyond it.
Sections planNewEnd(Sections sections, const Point& now, double end, const Limits& limits);

Point evaluate(const Section& previous, const Section& section, double t);

} // namespace JerkProfile
