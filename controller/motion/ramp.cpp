// The planner of velocity changes; the header has the curve.
#include "ramp.h"

#include "mathematics.h"

namespace {

// Takes a ramp that has its acceleration, and fits the jerk phases to it.
Ramp withJerk(Ramp ramp, i64 j)
{
    ramp.n_j = (divide(ramp.a, j) + 1) | 1;
    ramp.j = divide(ramp.a, ramp.n_j);
    ramp.v_j = limited(i128 { ramp.j } * ramp.n_j * (ramp.n_j + 1) / 2);
    if (ramp.v_delta < i128 { ramp.v_j } * 2) {
        const i64 n = static_cast<i64>(root_2_64_3(static_cast<u64>(divide(ramp.v_delta, ramp.j))));
        ramp.n_j = n;
        ramp.j = divide(ramp.v_delta, n * (n + 1));
        ramp.v_j = ramp.j * n * (n + 1) / 2;
    } else {
        ramp.n_vR = divide(ramp.v_j + ramp.a / 2, ramp.a);
        ramp.n_const = ramp.n_v - 2 * ramp.n_vR;
    }
    return ramp;
}

Ramp inSamples(i64 v_delta, i64 n_v)
{
    Ramp ramp;
    ramp.n_v = larger(n_v, 3);
    ramp.a = v_delta / ramp.n_v;
    ramp.v_delta = ramp.a * ramp.n_v;
    return ramp;
}

} // namespace

Ramp Ramp::forMove(i64 v_delta, i64 a, i64 j)
{
    constexpr i64 cLeast = 2; // stands in for no acceleration at all, and ends as a jerk of 0
    a = v_delta == 0 ? cLeast : smaller(even(a), v_delta / 2);
    Ramp ramp = inSamples(v_delta, divide(v_delta, a) | 1);
    if (ramp.a == 0)
        ramp.a = cLeast;
    return withJerk(ramp, smaller(even(j), a));
}

std::optional<Ramp> Ramp::forStop(i64 v, i64 a, i64 j)
{
    a = smaller(even(a), v >> 1);
    j = smaller(even(j), a);
    if (j <= cNegligible)
        return {};
    return withJerk(inSamples(v, v / a), j);
}
