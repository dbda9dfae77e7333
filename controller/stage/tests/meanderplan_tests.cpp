// The planning and sampling of meanders, without a controller.
#include "errorcodes.h"
#include "jobdefaults.h"
#include "meanderplan.h"
#include "meanderprofiles.h"
#include "meanderraster.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <random>
#include <vector>

using namespace NLxc40;
using namespace NMeander;

namespace {

// 100 mm/s, 1000 mm/s² and 25000 mm/s³; all three are exact in its units.
constexpr MeanderAxis cAxis { 1, 500LL << 32, 5LL << 31, 1LL << 27 };

using Change = void (*)(tsMeander&);

tsMeander defaults(Change change = nullptr)
{
    tsMeander meander;
    initMeander(meander);
    if (change != nullptr)
        change(meander);
    return meander;
}

tsMeander planned(Change change = nullptr)
{
    tsMeander meander = defaults(change);
    EXPECT_EQ(planMeander(meander, cAxis, cAxis), 0u);
    return meander;
}

std::vector<RasterPoint> pointsOf(const tsMeander& plan)
{
    std::vector<RasterPoint> points(3, { startOf(plan), 0, false }); // it has stood there for a while
    tsOutput progress {};
    sampleRaster(plan, progress, [&](const RasterPoint& point) {
        points.push_back(point);
        return 0;
    });
    points.insert(points.end(), 3, { progress.ME_S, 0, false });
    return points;
}

// The largest velocity, acceleration and jerk along one axis.
std::array<double, 3> peaksOf(const std::vector<RasterPoint>& points, bool isX)
{
    std::vector<double> values;
    for (const RasterPoint& point : points)
        values.push_back(double { isX ? point.at.x : point.at.y }); // by value: points are packed
    std::array<double, 3> peaks {};
    for (double& peak : peaks) {
        for (size_t i = 0; i + 1 < values.size(); ++i) {
            values[i] = (values[i + 1] - values[i]) * cPointsPerSecond;
            peak = std::fabs(values[i]) <= peak ? peak : std::fabs(values[i]);
        }
        values.pop_back();
    }
    return peaks;
}

} // namespace

TEST(MeanderPlan, PlansTheDefaultMeander)
{
    const tsMeander plan = planned();
    EXPECT_NEAR(plan.ME_RAMP_Y.t_jerk, 0.01, 1e-12);
    EXPECT_NEAR(plan.ME_RAMP_Y.t_all, 0.41, 1e-12);
    EXPECT_NEAR(plan.ME_ACT.ME_PAS_Y, -41, 1e-9);
    EXPECT_NEAR(plan.ME_STEP_Y.t_all, 0.405, 1e-12);
    EXPECT_NEAR(plan.ME_MOVE_Y.t_all, 0.5, 1e-12);
    EXPECT_NEAR(plan.ME_STEP_X0.t_all, 0.01 + std::sqrt(0.0801), 1e-12);
    EXPECT_NEAR(plan.ME_STEP_X1.t_offset_1, 0.405 - plan.ME_STEP_X1.t_all / 2, 1e-12) << "in the middle of the turn";
    EXPECT_EQ(plan.ME_ACT.ME_MODE0 + plan.ME_ACT.ME_MODE1, 0);

    const tsMeander smooth = planned([](tsMeander& m) { m.ME_PA.ME_CTRL_FLAGS = eSmooth; });
    EXPECT_NEAR(smooth.ME_STEP_X0.scale, plan.ME_STEP_X0.t_all / 0.815, 1e-12);
}

TEST(MeanderPlan, StepsAsFastAsTheLimitsAllow)
{
    const struct {
        double velocity, width, time;
    } cases[] = {
        { 200, 200, 1.41 },                       // with a roof
        { 200, 0.05, 4 * std::cbrt(0.05 / 1e5) }, // jerk only
        { 4, 10, 2.5 + 2 * std::sqrt(4 / 5e4) },  // too slow to reach the acceleration
        { 4, 0.01, 4 * std::cbrt(0.01 / 1e5) },   // and too short for that velocity
        { 200, 0, 0 },
    };
    for (const auto& c : cases) {
        tsMeander meander = defaults();
        meander.ME_PG.ME_VEL_X = c.velocity;
        compute_step(meander, meander.ME_STEP_X0, c.width);
        EXPECT_NEAR(meander.ME_STEP_X0.t_all, c.time, 1e-12) << c.width;
        EXPECT_NEAR(do_step_x(meander, c.time / 2, meander.ME_STEP_X0, 0), c.width / 2, 1e-9) << c.width;
    }
}

TEST(MeanderPlan, TakesMissingLimitsFromTheDriveAndFitsTheLineToPixels)
{
    const tsMeander own = planned([](tsMeander& m) { m.ME_PG = { 0, 7, -1, 8, 0, 9, 0 }; });
    EXPECT_NEAR(own.ME_PG.ME_VEL_X, 100, 1e-9);
    EXPECT_NEAR(own.ME_PG.ME_ACC_X, 1000, 1); // rounded up
    EXPECT_NEAR(own.ME_PG.ME_JERK_X, 25'000, 1);
    EXPECT_EQ(own.ME_PG.ME_VEL_Y + 0, 7);

    EXPECT_NEAR(planned([](tsMeander& m) { m.ME_EX.ME_P1_Y = 50.004; }).ME_ACT.ME_DS, 10.00, 1e-9);
    EXPECT_NEAR(planned([](tsMeander& m) { m.ME_EX.ME_P1_Y = 50.006; }).ME_ACT.ME_DS, 10.01, 1e-9);

    const tsMeander encoder = planned([](tsMeander& m) { m.ME_PA.ME_CTRL_FLAGS = eEnEncoderFct; });
    EXPECT_NEAR(encoder.ME_PG.ME_VEL_Y, 142.5, 1e-9);
    EXPECT_NEAR(encoder.ME_ACT.ME_PS_Y, -21.01875, 1e-9);
    EXPECT_NEAR(encoder.ME_ACT.ME_PAS_Y, -21.02, 1e-9);
    EXPECT_NEAR(encoder.ME_TR.ME_PIXEL_COUNT, 10'000, 1);
}

TEST(MeanderPlan, LaysTheLineFromP0ToP1)
{
    const struct {
        u8 flags;
        tsPoint p1, stepped; // where a step of 1 mm leads from P0 = (10, 40)
    } cases[] = {
        { 0, { 40, 80 }, { 11, 40 } },
        { 0, { 40, 0 }, { 9, 40 } },
        { eRotate, { 40, 80 }, { 10.8, 39.4 } },
        { eRotate, { 60, 40 }, { 10, 39 } },
    };
    for (const auto& c : cases) {
        tsMeander meander = defaults();
        meander.ME_EX = { 10, 40, c.p1.x, c.p1.y, 1, 1, 2, 0, {} };
        meander.ME_PA.ME_CTRL_FLAGS = c.flags;
        ASSERT_EQ(planMeander(meander, cAxis, cAxis), 0u);
        const tsPoint end = trans_xy(meander, { 0, meander.ME_ACT.ME_DS });
        const tsPoint stepped = trans_xy(meander, { meander.ME_OUT.ME_DIR_X, 0 });
        EXPECT_NEAR(std::hypot(end.x - c.p1.x, end.y - c.p1.y), 0, 1e-9);
        EXPECT_NEAR(std::hypot(stepped.x - c.stepped.x, stepped.y - c.stepped.y), 0, 1e-9);
    }
}

TEST(MeanderPlan, RefusesWhatIsNoMeander)
{
    const Change changes[] = {
        [](tsMeander& m) { m.ME_EX.ME_P0_X = NAN; },
        [](tsMeander& m) { m.ME_EX.ME_WIDTH_X2 = INFINITY; },
        [](tsMeander& m) { m.ME_PG.ME_JERK_X = NAN; },
        [](tsMeander& m) { m.ME_PG.ME_ACC_Y = 1e-320; },
        [](tsMeander& m) { m.ME_TR.ME_PIXEL_SIZE = 0; },
        [](tsMeander& m) { m.ME_EX.ME_P1_X = 5, m.ME_EX.ME_P1_Y = 40; },
        [](tsMeander& m) { m.ME_EX.ME_P1_Y = 40, m.ME_PA.ME_CTRL_FLAGS = eRotate; },
        [](tsMeander& m) { m.ME_PA.ME_SURFACE_OFFSET = -51; },
        [](tsMeander& m) { m.ME_PA.ME_FOCUS_TIME = NAN, m.ME_PA.ME_CTRL_FLAGS = eEnFocus; },
        [](tsMeander& m) { m.ME_PG.ME_VEL_Y = 1e-9, m.ME_TR.ME_PIXEL_SIZE = 1000; }, // lines that take no time
    };
    for (const Change& change : changes) {
        tsMeander meander = defaults(change);
        EXPECT_EQ(planMeander(meander, cAxis, cAxis), eERR_ParameterError) << "case " << &change - changes;
    }
    tsMeander meander = defaults([](tsMeander& m) { m.ME_PG.ME_VEL_Y = 0; });
    EXPECT_EQ(planMeander(meander, cAxis, { 1, 0, 0, 0 }), eERR_ParameterError) << "the drive has no velocity either";
    planned([](tsMeander& m) { m.ME_TR.ME_PIXEL_SIZE = 0, m.ME_TR.ME_PIXEL_COUNT = 7; }); // isn't used
}

TEST(MeanderRaster, AnyMeanderKeepsItsLimitsAndEndsAtItsEnd)
{
    std::mt19937 random(1);
    const auto between = [&](double low, double high) {
        return low * std::pow(high / low, std::uniform_real_distribution<>()(random));
    };
    int pausedTurns = 0;
    for (int round = 0; round < 400; ++round) {
        SCOPED_TRACE(round);
        tsMeander plan = defaults();
        const double direction = round % 2 == 0 ? 1 : -1;
        plan.ME_EX = { 0, 0, 0, between(0.1, 20), direction * between(0.001, 5), -between(0.001, 20), 4, 2, {} };
        const double vX = between(5, 500), aX = between(100, 2e4), jX = between(300, 1e7);
        const double vY = between(5, 500), aY = between(100, 2e4), jY = between(300, 1e7);
        plan.ME_PG = { vX, vY, aX, aY, jX, jY, 0 };
        plan.ME_PA.ME_CTRL_FLAGS = round % 3 == 0 ? eSmooth : 0;
        plan.ME_PA.ME_SURFACE_OFFSET = round % 5;
        ASSERT_EQ(planMeander(plan, cAxis, cAxis), 0u);
        pausedTurns += plan.ME_ACT.ME_MODE1;

        const std::vector<RasterPoint> points = pointsOf(plan);
        const std::array<double, 3> limitsOf[] = { { vY, aY, jY }, { vX, aX, jX } };
        for (const bool isX : { false, true }) {
            const std::array<double, 3> peaks = peaksOf(points, isX);
            for (size_t order = 0; order < peaks.size(); ++order)
                ASSERT_LE(peaks[order], limitsOf[isX][order] * 1.001) << "x: " << isX << ", derivative " << order + 1;
        }
        ASSERT_NEAR(points.back().at.x, 2 * plan.ME_EX.ME_WIDTH_X1 - direction * plan.ME_EX.ME_WIDTH_X2, 1e-9);
        ASSERT_NEAR(points.back().at.y, plan.ME_ACT.ME_PAS_Y, 1e-9);
        const std::array corners = cornersOf(plan); // P0 is 0, so the machine's coordinates are the meander's
        ASSERT_NEAR(corners[3].x, points.back().at.x, 1e-9);
        ASSERT_NEAR(corners[0].y, points.back().at.y, 1e-9);

        int lines = 1;
        for (size_t i = 1; i < points.size(); ++i) {
            lines += points[i].countsLine || (points[i].events & eME_BN_EV_IncrementStep) != 0;
            const double y = points[i].at.y, before = points[i - 1].at.y;
            ASSERT_TRUE(y > corners[0].y - 1e-9 && y < corners[3].y + 1e-9) << "point " << i;
            if (std::min(y, before) > 0 && std::max(y, before) < plan.ME_ACT.ME_DS) {
                ASSERT_NEAR(std::fabs(y - before) * cPointsPerSecond, vY, 1e-6) << "exposing at point " << i;
            }
        }
        ASSERT_EQ(lines, 4);
    }
    EXPECT_GT(pausedTurns, 50);
    EXPECT_LT(pausedTurns, 350);
}
