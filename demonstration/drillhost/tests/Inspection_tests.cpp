// The verdict at the end of the demonstration must be able to be a bad one.
#include "Inspection.h"

#include <gtest/gtest.h>

TEST(Inspection, FindsEveryKindOfBadHole)
{
    const SSpot first = { { 10, 20 }, 100 };
    const SSpot second = { { 11, 20 }, 300 };
    const struct {
        const char* name;
        Spots shots;
        SInspection expected;
    } cases[] = {
        { "in another order, a little off", { { { 11.003, 19.998 }, 300 }, first }, { 2, 0.0036 } },
        { "left out", { second }, { 1, 0 } },
        { "fired twice", { first, first, second }, { 1, 0 } },
        { "with the wrong tool", { first, { second.place, 100 } }, { 1, 0 } },
        { "too far off", { first, { { 11, 20.006 }, 300 } }, { 1, 0.006 } },
    };
    for (const auto& [name, shots, expected] : cases) {
        SCOPED_TRACE(name);
        const SInspection found = inspect({ first, second }, shots);
        EXPECT_EQ(found.goodHoles, expected.goodHoles);
        EXPECT_NEAR(found.largestDeviation, expected.largestDeviation, 0.0001);
    }
}
