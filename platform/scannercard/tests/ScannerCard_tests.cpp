// The simulated scanner card: its lists, and what it records of wrong calls.
#include "z7tScannerCard.h"

#include "Eventually.h"

#include <gmock/gmock.h>

#include <chrono>

using namespace std::chrono;

namespace {

constexpr u32 cAnHour = 360000000; // in 10 µs

bool isRunning(u32 card)
{
    u32 status = 0;
    u32 position = 0;
    n_get_status(card, &status, &position);
    return status != 0;
}

void writeList(u32 card, u32 list, std::initializer_list<SScannerShot> shots)
{
    n_set_start_list_pos(card, list, 0);
    n_activate_fly_2d(card, 1, 1);
    for (const SScannerShot& shot : shots) {
        n_jump_abs(card, shot.x, shot.y);
        n_laser_on_list(card, shot.period);
    }
    n_set_end_of_list(card);
}

} // namespace

TEST(ScannerCard, AListTakesItsTimeAndLeavesTheMirrorsAtItsLastJump)
{
    writeList(2, 1, { { 9, 9, 9 } }); // is written over
    writeList(2, 1, { { 1, 2, 1000 }, { -3, 4, 2000 } });
    const auto start = steady_clock::now();
    n_execute_list(2, 1);
    ASSERT_TRUE(eventually([] { return !isRunning(2); }));

    EXPECT_GE(steady_clock::now() - start, 30ms);
    EXPECT_EQ(n_get_value(2, eScannerMirrorX), -3);
    EXPECT_EQ(n_get_value(2, eScannerMirrorY), 4);
    EXPECT_THAT(scannercard_takeShots(2),
                testing::ElementsAre(testing::FieldsAre(1, 2, 1000), testing::FieldsAre(-3, 4, 2000)));
    EXPECT_THAT(scannercard_takeShots(1), testing::IsEmpty());
    EXPECT_THAT(scannercard_takeErrors(), testing::IsEmpty());
}

TEST(ScannerCard, AShotBeyondTheMirrorsReachFallsOnTheEdgeOfTheField)
{
    scannercard_mount(3, [] { return SScannerPlace { 1000000, 0 }; });
    writeList(3, 1, { { 1500000, -500000, 1 }, { 0, 600000, 1 } });
    n_execute_list(3, 1);
    ASSERT_TRUE(eventually([] { return !isRunning(3); }));
    EXPECT_THAT(scannercard_takeShots(3),
                testing::ElementsAre(testing::FieldsAre(1500000, -500000, 1), testing::FieldsAre(475712, 524288, 1)));
}

TEST(ScannerCard, RecordsWhatItIsAskedWrongly)
{
    n_execute_list(1, 2);
    writeList(1, 1, { { 1, 1, cAnHour } });
    n_execute_list(1, 1);
    writeList(1, 2, { { 2, 2, 1 } }); // the other list may be written meanwhile
    n_jump_abs(1, 0, 0);
    n_execute_list(1, 2);
    n_set_start_list_pos(1, 1, 0);
    n_jump_abs(1, 0, 0);
    n_jump_abs(7, 0, 0);

    EXPECT_THAT(scannercard_takeErrors(), testing::ElementsAre("n_execute_list, card 1: the list isn't closed",
                                                               "n_jump_abs, card 1: no list is open",
                                                               "n_execute_list, card 1: a list is still running",
                                                               "n_set_start_list_pos, card 1: the list is running",
                                                               "n_jump_abs, card 1: the list is running",
                                                               "n_jump_abs, card 7: there is no such card"));
    EXPECT_TRUE(isRunning(1));
    free_rtc5_dll();
    EXPECT_FALSE(isRunning(1));
}
