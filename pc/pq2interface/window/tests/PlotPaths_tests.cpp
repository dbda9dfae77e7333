// The lines of the plot, also for numbers that nobody should send.
#include "Fill.h"
#include "PlotPaths.h"

#include <gtest/gtest.h>

#include <climits>
#include <cmath>

namespace {

std::string textOf(const QPolygonF& points)
{
    QString text;
    for (const QPointF& point : points)
        text += fill("%1,%2 ", point.x(), point.y());
    return text.trimmed().toStdString();
}

} // namespace

TEST(PlotPaths, AMeanderStepsAsideInGroups)
{
    const std::pair<SMeander, const char*> cases[] = {
        { { { 10, 0 }, { 10, 8 }, 1, 4, 5, 2, true }, "10,0 10,8 11,8 11,0 16,0 16,8 17,8 17,0" },
        { { { 10, 0 }, { 10, 8 }, -1, 3, 5, 3, true }, "10,0 10,8 9,8 9,0 8,0 8,8" },
        { { { 10, 0 }, { 10, 8 }, 1, 3, 5, 1, true }, "10,0 10,8 11,8 11,0 16,0 16,8" },
        { { { 10, 8 }, { 12, 0 }, 1, 2, 5, 0, true }, "10,8 12,0 11,0 9,8" }, // downwards, sheared, no groups
        { { { 0, 0 }, { 3, 4 }, 5, 2, 5, 2, false }, "0,0 3,4 7,1 4,-3" },    // at right angles
        { { { 0, 0 }, { 3, 0 }, 1, 2, 1, 2, true }, "" },                     // no length
        { { { 0, 0 }, { 0, 0 }, 1, 2, 1, 2, false }, "" },
        { { { 0, 0 }, { 0, 8 }, NAN, 2, 1, 2, true }, "" },
        { { { 0, 0 }, { 0, 8 }, 1, -1, 1, 2, true }, "" },
    };
    for (const auto& [meander, expected] : cases)
        EXPECT_EQ(textOf(meanderPath(meander)), expected);
    EXPECT_EQ(textOf(meanderOutline(cases[0].first)), "10,0 10,8 17,8 17,0 10,0");
}

TEST(PlotPaths, AnEndlessMeanderIsCutShortButOutlinedWhole)
{
    const SMeander meander = { { 0, 0 }, { 0, 8 }, 1, INT_MAX, 1, 7, true };
    EXPECT_EQ(meanderPath(meander).size(), 2 * cMaxDrawnStripes);
    EXPECT_EQ(meanderOutline(meander).boundingRect().width(), INT_MAX - 1.0);
}

TEST(PlotPaths, StripesCoverTheProduct)
{
    EXPECT_EQ(textOf(stripePath({ 5, 1, 100, 8 }, 30)),
              "5,1 5,9 35,9 35,1 65,1 65,9 95,9 95,1 125,1 125,9 5,9 5,1 125,1");
    EXPECT_EQ(textOf(stripePath({ 5, 1, 0, 8 }, 30)), "5,1 5,9 35,9 35,1 5,1 5,9 35,9");
    EXPECT_EQ(stripePath({ 0, 0, 2000, 8 }, 50).size(), 2 * 40 + 7);
    EXPECT_EQ(textOf(stripePath({ 0, 0, 100, 8 }, 0)), "");
}
