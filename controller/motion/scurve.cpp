// The planner of positionings; the header has the curve.
#include "scurve.h"

#include "mathematics.h"

#include <cmath>

namespace SCurve {

namespace {

constexpr i64 cMaxCount = NTypes::I32_MAX; // the generator counts the samples of a section in 32 bits

bool isCount(i64 n)
{
    return n >= 0 && n <= cMaxCount;
}

i64 nextOdd(i64 n)
{
    return (n + 1) | 1;
}

i64 jerkPhaseVelocity(i64 j, i64 n)
{
    return limited(i128 { j } * n * (n + 1) / 2);
}

i64 jerkPhaseDistance(i64 j, i64 n)
{
    return limited(i128 { j } * n * (n + 1) * (n + 2) / 6);
}

Base withJerkPhase(Base base)
{
    base.v_j = jerkPhaseVelocity(base.j, base.n_j);
    base.s_j = jerkPhaseDistance(base.j, base.n_j);
    base.s_short = limited(i128 { base.v_j } * 2 * (2 * base.n_j + 1));
    return base;
}

Profile withJerkPhase(Profile profile)
{
    profile.v_j = jerkPhaseVelocity(profile.j, profile.n_j);
    profile.s_j = jerkPhaseDistance(profile.j, profile.n_j);
    return profile;
}

Profile planLong(const Base& base, i64 distance)
{
    Profile profile { base.v, base.a, base.j, base.n_j, base.n_a };
    profile.s_dach = base.s_medium >> 1;
    const i64 plateau = distance - 2 * profile.s_dach;
    profile.n_d = divide(plateau, base.v);
    profile.s_err = plateau - profile.n_d * base.v;
    profile.a_scale = base.v == 0 ? 0 : limited(i128 { profile.s_err } * 0x10000 / base.v);
    return withJerkPhase(profile);
}

// Lowers `j` and `a` so that two jerk phases end at `v`.
Base withJerkOnly(Base base)
{
    base.n_a = base.n_vR = 0;
    base.n_j = static_cast<i64>(root_2_64_3(static_cast<u64>(divide(base.v, base.j))));
    base.j = divide(base.v, base.n_j * (base.n_j + 1));
    base.a = base.j * base.n_j;
    base = withJerkPhase(base);
    base.s_medium = base.s_short;
    return base;
}

Profile planShort(const Base& base, i64 distance)
{
    const double root = std::pow(static_cast<double>(distance) / static_cast<double>(base.j), 1.0 / 3);
    const i64 n = larger(saturated<i64>(root + 0.5), 3);
    Profile profile;
    profile.n_j = n;
    profile.j = divide(distance, n * (n + 1) * (2 * n + 1));
    profile.a = n * profile.j;
    profile.v = n * (n + 1) * profile.j;
    profile.s_dach = distance / 2;
    return withJerkPhase(profile);
}

// With r = n_a + n_j + (n_j + 1) / 2 and m = (n_j - 1) / 2 the distance is a (r(r+1) - m(m+1)).
std::optional<Profile> planMedium(const Base& base, i64 distance)
{
    const i64 m = (base.n_j - 1) / 2;
    const i64 r = saturated<i64>(std::sqrt(std::fabs(static_cast<double>(divide(distance, base.a) + m * (m + 1)))));
    if (r <= 0)
        return {};
    Profile profile;
    profile.n_j = base.n_j;
    profile.n_a = r - base.n_j - (base.n_j + 1) / 2;
    profile.a = divide(distance, r * (r + 1) - m * (m + 1));
    profile.j = divide(profile.a, base.n_j);
    profile.s_dach = distance >> 1;
    profile = withJerkPhase(profile);
    profile.v = profile.a * profile.n_a + 2 * profile.v_j;
    return profile;
}

} // namespace

std::optional<Base> fitLimits(i64 v, i64 a, i64 j)
{
    if (v < cMinVelocity || a < cMinAcceleration || j < cMinJerk)
        return {};
    v = even(v);
    a = smaller(even(a), v >> 1);
    j = smaller(even(j), a);

    Base base;
    base.n_v = larger(nextOdd(v / a), 3);
    base.a = base.d = v / base.n_v;
    base.v = base.a * base.n_v;
    base.n_j = nextOdd(base.a / j);
    base.j = base.a / base.n_j;
    if (!isCount(base.n_v) || !isCount(base.n_j))
        return {};

    base = withJerkPhase(base);
    if (base.v < i128 { base.v_j } * 2)
        return withJerkOnly(base);
    base.n_vR = (base.v_j + (base.a >> 1)) / base.a;
    base.n_a = base.n_v - 2 * base.n_vR;
    base.s_medium = limited(i128 { base.v } * (base.n_a + 2 * base.n_j + 1));
    return base;
}

std::optional<Profile> plan(const Base& base, i64 distance)
{
    const std::optional<Profile> profile = distance <= base.s_short    ? planShort(base, distance)
                                           : distance <= base.s_medium ? planMedium(base, distance)
                                                                       : planLong(base, distance);
    if (distance < 0 || !profile || !isCount(profile->n_j) || !isCount(profile->n_a) || !isCount(profile->n_d))
        return {};
    return profile;
}

} // namespace SCurve
