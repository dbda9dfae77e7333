// The host's functions for the encoder emulation, in the units that their header names, against the whole machine.
#include "LibraryTest.h"
#include "RunningMachine.h"

using Pulses = Installation;

TEST_F(Pulses, HaveThePitchThatWasAskedForByEveryFunction)
{
    const struct {
        i64 resolution, factor;
    } drives[] = { { 10'000, 10 }, { 100, 1 }, { 1000, 1 }, { 100'000, 1 } };
    const struct {
        int (*call)(u16 drive);
        u32 pixels;
    } functions[] = {
        { [](u16 drive) { return PQ2_start_Mode0_SetEncoderParameter(drive, 10, 0.1, 100.1); }, 10'000 },
        { [](u16 drive) { return PQ2_setEncEmulation(drive, 0, 10, 0.1, 100.1); }, 10'000 },
        { [](u16 drive) { return PQ2_start_Mode2_SetEncoderParameter(drive, 10e6); }, 0 },
        { [](u16 drive) { return PQ2_setEncEmulation(drive, 2, 10, 0, 0); }, 0 },
    };
    for (u16 drive = 0; drive < std::size(drives); ++drive) {
        const QString group = QString("DRIVE%1/UNITS").arg(drive);
        RunningMachine::setParameter(group, "PIXEL_RESOLUTION", drives[drive].resolution, "user.xml");
        RunningMachine::setParameter(group, "P_FACTOR", drives[drive].factor, "user.xml");
    }
    const RunningMachine machine({ "-lxc40" });
    initialize();
    connect();
    ASSERT_EQ(PQ2_doHoming(0xF), PQ2_OK);

    for (u16 drive = 0; drive < std::size(drives); ++drive) {
        std::atomic<u32>* objects = board_drive(2 * drive).objects;
        const auto isDone = [=](int result) { return result == PQ2_OK && PQ2_waitCommandReady(setOf(drive)) != 0; };
        for (const auto& function : functions) {
            SCOPED_TRACE(testing::Message() << "drive " << drive << ", function " << &function - functions);
            objects[402] = 0;
            ASSERT_TRUE(isDone(function.call(drive)));
            EXPECT_EQ(objects[402], 100 * drives[drive].factor - 1);
            EXPECT_EQ(objects[414] - objects[415], function.pixels);
        }
        ASSERT_TRUE(isDone(PQ2_start_Mode5_SetEncoderParameter(drive, 10, 3, 4)));
        EXPECT_EQ(objects[545], 30 * drives[drive].factor);
        EXPECT_EQ(objects[546], 40 * drives[drive].factor);
    }
}
