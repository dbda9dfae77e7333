// The flag word of a drive.
#include "driveflags.h"

#include <gtest/gtest.h>

#include <thread>

using namespace TG;

namespace {

tsDriveData drives[2]; // the second one's word lies at an odd address

} // namespace

TEST(DriveFlags, ChangeOnlyTheBitsOfTheMask)
{
    tsDriveData& drive = drives[1];
    writeFlags(drive, ~0ULL, 0xFFFF'0000'0000'8001);
    setFlag(drive, cDFR_Gantry | cDFR_PositionReached);
    clearFlag(drive, cDFR_PowerStageOff);
    writeFlags(drive, cDFR_Status, 0x1234'FFFF'FFFF'FFFF);
    EXPECT_EQ(+drive.DriveFlagRegister, 0x1234'0001'0000'8100u);
    EXPECT_TRUE(hasFlag(drive, cDFR_AllReached));
    EXPECT_FALSE(hasFlag(drive, cDFR_InPosition));
}

TEST(DriveFlags, LoseNothingToAnotherTaskInTheSameByte)
{
    const auto toggle = [](u64 flag, int& lost) {
        for (int i = 0; i < 2'000'000; ++i) {
            const bool on = i % 2 == 0;
            setFlag(drives[1], flag, on);
            lost += hasFlag(drives[1], flag) != on;
        }
    };
    int lostThere = 0, lostHere = 0;
    std::thread other([&] { toggle(cDFR_InPosition, lostThere); });
    toggle(cDFR_IsCalibrated, lostHere);
    other.join();
    EXPECT_EQ(lostThere + lostHere, 0);
}
