// Plans a positioning from rest to rest in whole samples, so that running it takes nothing but additions.
//
//   v |            ___________________
//     |         .´                     `.             short move:  n_a = n_d = 0, the jerk is fitted to the distance
//     |       /                           \           medium move: n_d = 0, the acceleration is fitted
//     |    .´                               `.        long move:   what the plateau leaves over, `s_err`, is spread
//     |__´                                     `__                 over the deceleration
//     | n_j | n_a | n_j |  n_d  | n_j | n_a | n_j |
//   a |  /    ¯¯¯    \     ___     \    ___    /
//
// A jerk phase of n samples gains j n(n+1)/2 of velocity. The way up to the peak v takes (n_a + 2 n_j + 1) v/2.
// Units are those of driveunits.h; counts (n) are samples.
#pragma once

#include "NTypes.h"

#include <optional>

namespace SCurve {

constexpr i64 cMinVelocity = 0x8000;
constexpr i64 cMinAcceleration = 0x800;
constexpr i64 cMinJerk = 0x80;

// Velocity, acceleration and jerk, lowered until each is a whole multiple of the next; the same for every distance.
struct Base {
    i64 v = 0, a = 0, j = 0;
    i64 d = 0;        // v / n_v; `a` is lower where the jerk phases alone reach the velocity
    i64 n_v = 0;      // v / a
    i64 n_j = 0;      // one jerk phase
    i64 n_vR = 0;     // v_j / a; 0 where the jerk phases alone reach the velocity
    i64 n_a = 0;      // constant acceleration, up to v
    i64 v_j = 0;      // gained in one jerk phase
    i64 s_j = 0;      // covered in the first one
    i64 s_short = 0;  // the longest move without constant acceleration
    i64 s_medium = 0; // the longest one without a plateau
};

// Nothing for values below their minimum, and for ramps that are too long to be counted.
std::optional<Base> fitLimits(i64 v, i64 a, i64 j);

struct Profile {
    i64 v = 0, a = 0, j = 0; // at their peaks
    i64 n_j = 0, n_a = 0, n_d = 0;
    i64 v_j = 0, s_j = 0;
    i64 s_dach = 0; // the way up to the peak
    i64 s_err = 0;
    i64 a_scale = 0; // s_err / v, with 16 fraction bits
};

// Nothing when a section is too long to be counted.
std::optional<Profile> plan(const Base& base, i64 distance);

} // namespace SCurve
