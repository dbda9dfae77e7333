// Plans a change of velocity in whole samples: the start of a velocity move, or a stop.
//
//   v |             ..----          a |    _______
//     |          .´                   |   /       \          Where two jerk phases alone would change the velocity
//     |        /                      |  /         \         by too much, they are shortened, and n_const is 0.
//     |___..-´                        |_/           \_
//     | n_j | n_const | n_j |
//
// Units are those of driveunits.h; counts (n) are samples. All values are magnitudes.
#pragma once

#include "NTypes.h"

#include <optional>

struct Ramp {
    i64 v_delta = 0; // the change: a × n_v
    i64 a = 0, j = 0;
    i64 v_j = 0;  // the change in one jerk phase
    i64 n_v = 0;  // v_delta / a
    i64 n_vR = 0; // v_j / a
    i64 n_j = 0, n_const = 0;

    // A stop with no more acceleration or jerk than this isn't worth a ramp.
    static constexpr i64 cNegligible = 800;

    static Ramp forMove(i64 v_delta, i64 a, i64 j);
    static std::optional<Ramp> forStop(i64 v, i64 a, i64 j); // nothing: stop at once
};
