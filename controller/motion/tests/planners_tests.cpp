// The planners, as functions of their numbers. What their plans do to a drive is in nojumps_tests.cpp.
#include "jerkprofile.h"
#include "mathematics.h"
#include "ramp.h"
#include "scurve.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

constexpr i64 cOne = cIncrement;

} // namespace

TEST(Roots, AreRoundedDown)
{
    for (const u64 root : { 1ULL, 2ULL, 3ULL, 46341ULL, 0xFFFFFFFFULL }) {
        EXPECT_EQ(root_2_64_3(root * root - 1), root - 1);
        EXPECT_EQ(root_2_64_3(root * root), root);
        EXPECT_EQ(root_2_64_3(root * root + 2 * root), root);
    }
}

TEST(SCurve, RefusesLimitsThatAreTooSmallOrTakeTooLong)
{
    EXPECT_TRUE(SCurve::fitLimits(0x8000, 0x800, 0x80));
    EXPECT_FALSE(SCurve::fitLimits(0x7FFF, 0x800, 0x80));
    EXPECT_FALSE(SCurve::fitLimits(0x8000, 0x7FF, 0x80));
    EXPECT_FALSE(SCurve::fitLimits(0x8000, 0x800, 0x7F));
    EXPECT_FALSE(SCurve::fitLimits(1024 * cOne, 0x800, 0x80));
    EXPECT_FALSE(SCurve::plan(*SCurve::fitLimits(0x8000, cOne, cOne), 20'000 * cOne));
}

// 1050 / 10.2 gives 103 samples, but 1050 / 10.1 gives 105, each of 10; and 10 / 2.1 five jerks of 2.
TEST(SCurve, ChoosesTheProfileByTheDistance)
{
    const SCurve::Base base = *SCurve::fitLimits(1050 * cOne, cOne * 101 / 10, cOne * 21 / 10);
    EXPECT_EQ(base.s_short, 660 * cOne);
    EXPECT_EQ(base.s_medium, 115'500 * cOne);

    const struct {
        i64 distance, n_j, n_a, n_d, j, a_scale;
    } cases[] = {
        { 21, 3, 0, 0, cOne / 4, 0 }, // never fewer than three samples
        { 660, 7, 0, 0, 660 * cOne / 840, 0 },
        { 661, 5, 0, 0, 661 * cOne / 66 / 5, 0 },
        { 115'500, 5, 99, 0, 2 * cOne, 0 },
        { 115'501, 5, 99, 0, 2 * cOne, 0x10000 / 1050 },
        { 115'500 + 7 * 1050, 5, 99, 7, 2 * cOne, 0 },
        { 115'500 + 7 * 1050 + 525, 5, 99, 7, 2 * cOne, 0x8000 },
    };
    for (const auto& c : cases) {
        const SCurve::Profile p = *SCurve::plan(base, c.distance * cOne);
        EXPECT_EQ(std::tie(p.n_j, p.n_a, p.n_d, p.j, p.a_scale), std::tie(c.n_j, c.n_a, c.n_d, c.j, c.a_scale))
            << c.distance;
    }
}

TEST(Ramp, FitsAChangeOfVelocityToWholeSamples)
{
    const struct {
        const char* what;
        Ramp ramp;
        i64 n_j, n_const, j;
    } cases[] = {
        { "a move counts odd", Ramp::forMove(105 * cOne, cOne * 5 / 4, cOne / 2), 3, 81, 105 * cOne / 85 / 3 },
        { "a stop needn't", *Ramp::forStop(105 * cOne, cOne * 5 / 4, cOne / 2), 3, 80, cOne * 5 / 4 / 3 },
        { "jerk phases alone", Ramp::forMove(30 * cOne, 10 * cOne, cOne), 5, 0, cOne },
        { "no change", Ramp::forMove(0, cOne, cOne), 3, 3, 0 },
    };
    for (const auto& c : cases)
        EXPECT_EQ(std::tie(c.ramp.n_j, c.ramp.n_const, c.ramp.j), std::tie(c.n_j, c.n_const, c.j)) << c.what;
    EXPECT_FALSE(Ramp::forStop(cOne, 800, cOne));
    EXPECT_TRUE(Ramp::forStop(cOne, 802, cOne));
}

TEST(JerkProfile, TakesTheShortestTimeThatItsLimitsAllow)
{
    const struct {
        const char* what;
        double distance, v;
        double t_j, t_const, t_plateau;
    } cases[] = {
        { "nowhere to go", 0, 100, 0, 0, 0 },
        { "jerk alone", 0.25, 100, 0.05, 0, 0 },
        { "no plateau", 12, 100, 0.1, 0.2, 0 },
        { "everything", 210, 100, 0.1, 0.9, 1 },
        { "too slow for the full acceleration", 5.25, 2.5, 0.05, 0, 2 },
    };
    for (const auto& c : cases) {
        const auto s = JerkProfile::planFromRest(c.distance, { c.v, 100, 1000 }).sections;
        const double times[] = { 0, c.t_j, c.t_const, c.t_j, c.t_plateau, c.t_j, c.t_const, c.t_j };
        for (size_t k = 1; k < JerkProfile::cEnd; ++k) {
            EXPECT_NEAR(s[k].t, times[k], 1e-9) << c.what << ", section " << k;
            EXPECT_NEAR(JerkProfile::evaluate(s[k - 1], s[k], s[k + 1].t_start).s, s[k + 1].s_start, 1e-9) << c.what;
        }
        EXPECT_NEAR(s[JerkProfile::cEnd].s_start, c.distance, 1e-9) << c.what;
    }
}
