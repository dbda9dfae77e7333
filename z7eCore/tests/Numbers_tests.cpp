// Checksums, usable doubles, units and the stopwatch.
#include "CBenchmarkTimer.h"
#include "CMath.h"
#include "CPublicWait.h"
#include "CUnitParser.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>

TEST(CMath, ComputesTheStandardCrc32)
{
    EXPECT_EQ(CMath::crc32("123456789", 9), 0xCBF43926);
    EXPECT_EQ(CMath::crc32("123456789", 0), 0u);
    EXPECT_EQ(CMath::crc32(nullptr, -1), 0u);
}

TEST(CMath, RefusesDoublesThatNobodyCanWorkWith)
{
    const struct {
        u64 bits;
        bool usable;
    } rows[] = {
        { 0x0000000000000000, true },  { 0x8000000000000000, true },  { 0x3FF0000000000000, true },
        { 0x7FF0000000000000, false }, { 0xFFF8000000000000, false }, { 0x7FE00000D7B9609A, true },
        { 0x7FE00000D7B9609B, false }, { 0x001000001111E1E4, false }, { 0x801000001111E1E5, true },
    };
    for (const auto& row : rows)
        EXPECT_EQ(CMath::checkDouble(&row.bits), row.usable) << std::hex << row.bits;
}

TEST(CUnitParser, KnowsUnitsByNumberAndByName)
{
    const struct {
        u32 number;
        const char* name;
        u32 size;
        u32 baseUnit;
    } rows[] = {
        { 0, "UNIT_UNKNOWN", 0, 0 }, { 16, "UNIT_I_FRAC", 2, 4 },    { 38, "UNIT_MASS_FRAC", 2, 4 },
        { 56, "UNIT_56", 4, 6 },     { 80, "UNIT_DATE_TIME", 8, 9 }, { 89, "UNIT_Volt_per_Ampere", 8, 10 },
        { 125, "UNIT_J", 8, 10 },
    };
    for (const auto& row : rows) {
        const auto unit = static_cast<NUnits::EObjectUnit>(row.number);
        bool ok = false;
        EXPECT_EQ(CUnitParser::unitToStr(unit), row.name);
        EXPECT_EQ(CUnitParser::size(unit), row.size) << row.name;
        EXPECT_EQ(NUnits::UNIT_TABLE[unit].baseUnit, row.baseUnit) << row.name;
        EXPECT_EQ(CUnitParser::strToUnit(row.name, &ok), unit);
        EXPECT_TRUE(ok) << row.name;
    }
}

TEST(CUnitParser, ReportsWhatIsNoUnit)
{
    bool ok = true;
    EXPECT_EQ(CUnitParser::strToUnit("unit_u8", &ok), NUnits::UNIT_UNKNOWN);
    EXPECT_FALSE(ok);
    ok = true;
    EXPECT_EQ(CUnitParser::size(NUnits::UNIT_COUNT, &ok), 0u);
    EXPECT_FALSE(ok);
    ok = true;
    EXPECT_TRUE(CUnitParser::unitToStr(NUnits::UNIT_COUNT, &ok).isEmpty());
    EXPECT_FALSE(ok);
}

TEST(CBenchmarkTimer, MeasuresASleep)
{
    CBenchmarkTimer timer;
    timer.start();
    const CBenchmarkTimer copy = timer;
    CPublicWait::msleep(20);
    EXPECT_GT(copy.elapsed() / CBenchmarkTimer::ticksPerUs(), 10000);
}
