// The objects of the simulated drives, through the typed calls and through block "VX2".
#include "SimulatedMachine.h"
#include "errorcodes.h"
#include "vx2.h"

#include <gtest/gtest.h>

#include <cstring>
#include <numeric>
#include <random>

using namespace Machine;
using namespace NVX2;

namespace {

constexpr u32 cRefused = eERR_WrongParameterValue;
constexpr u16 cTable = 411;

tsVX2Block& block()
{
    return *NShMem::findBlock<tsVX2Block>(NShMem::eBlock_VX2);
}

// As another process does it, for drive 1.
tsVX2Interface& post(EDirection direction, u16 object, u32 subIndex, u8 length)
{
    tsVX2Interface& slot = block().interfaces[1];
    slot.VX2_RdWr = direction;
    slot.VX2_ObjID = object;
    slot.VX2_ObjSubIndex = subIndex;
    slot.VX2_Length = length;
    slot.VX2_State = eVX2_Ready;
    return slot;
}

u32 resultOf(const tsVX2Interface& slot)
{
    EXPECT_TRUE(runUntil([&] { return slot.VX2_State == eVX2_Done; }, cSecond));
    return slot.VX2_Error;
}

} // namespace

TEST(ServiceChannel, ReadsAndWritesObjectsAtTheirWidths)
{
    start();
    i32 number = 0;
    EXPECT_EQ(getVX2Object(2, 143, number), 0u);
    EXPECT_EQ(number, axis(2).position);

    EXPECT_EQ(setVX2Object(2, 545, i16 { -2 }), 0u);
    EXPECT_EQ(axis(2).objects[545], 0xFFFEu);
    EXPECT_EQ(getVX2Object(2, 545, number), 0u);
    EXPECT_EQ(number, 0xFFFE) << "the object has no sign";
    EXPECT_EQ(setVX2Object(2, 441, i16 { -2 }), 0u);
    EXPECT_EQ(axis(2).objects[441], 0xFFFFFFFEu);

    axis(2).objects[69] = 0x1234;
    EXPECT_EQ(getVX2Object(2, 69, number), 0u);
    EXPECT_EQ(number, 0x34);
    EXPECT_EQ(getVX2ObjectBySize(2, 17, 4, &number), 0u);
    EXPECT_EQ(number, 0x40020);
    EXPECT_EQ(getVX2ObjectBySize(2, 100, 2, &number), cDriveHasNoSuchObject);
    EXPECT_EQ(block().internals[0].VX2_ErrorCounter, 1u) << "a code of the drive isn't worth another try";
}

TEST(ServiceChannel, RefusesWhatCannotBeReachedWithoutWaiting)
{
    i32 value = 7;
    EXPECT_EQ(getVX2Object(0, 143, value), cRefused) << "before the start";
    start();
    const u64 now = rt_timer_read();
    for (const u16 object : std::initializer_list<u16> { 100, 212, 576, 0xFFFF })
        EXPECT_EQ(getVX2Object(0, object, value), cRefused) << object;
    for (const int number : { -1, 4, 8 })
        EXPECT_EQ(getVX2Object(number, 143, value), cRefused) << number;
    for (const u16 size : std::initializer_list<u16> { 0, 3, 8, 260 })
        EXPECT_EQ(getVX2ObjectBySize(0, 143, size, &value), cRefused) << size;
    EXPECT_EQ(setVX2ArrayObject(0, cTable, 0, 0, u8 {}), cRefused);
    EXPECT_EQ(value, 7);
    EXPECT_EQ(rt_timer_read(), now);

    for (const u8 length : std::initializer_list<u8> { 0, 49, 255 })
        EXPECT_EQ(resultOf(post(eVX2_Write, cTable, 0, length)), cTransferFailed) << +length;
    EXPECT_EQ(block().interfaces[4].VX2_State, eVX2_NotAvailable);
}

TEST(ServiceChannel, RepeatsALongWriteWholeWhicheverPieceIsLost)
{
    start();
    for (u8 lost = 1; lost <= 13; ++lost) {
        axis(1).losePiece = lost;
        tsVX2Interface& slot = post(eVX2_Write, cTable, 100, 47);
        std::iota(slot.VX2_ObjData, slot.VX2_ObjData + 48, lost);
        EXPECT_EQ(resultOf(slot), 0u);
        EXPECT_EQ(std::memcmp(axis(1).compensationTable + 100, slot.VX2_ObjData, 47), 0) << +lost;
        EXPECT_EQ(axis(1).compensationTable[147], 0);
    }
    EXPECT_EQ(block().internals[0].VX2_ErrorCounter, 13u);
}

TEST(ServiceChannel, ReadsToTheEndOfTheDataWhicheverPieceIsLost)
{
    start();
    SDrivePanel& drive = axis(1);
    std::iota(drive.dataMemory, drive.dataMemory + 100, u8 { 1 });
    for (u32 lost = 1; lost <= 13; ++lost) {
        drive.losePiece = lost;
        const tsVX2Interface& slot = post(eVX2_Read, 112, 4, 48);
        EXPECT_EQ(resultOf(slot), 0u);
        EXPECT_EQ(slot.VX2_Length, 48) << lost;
        EXPECT_EQ(std::memcmp(slot.VX2_ObjData, drive.dataMemory + 4, 48), 0) << lost;
    }

    // Some drives don't say that there is no more: they fall silent behind their last byte, each time.
    const tsVX2Interface& slot = post(eVX2_Read, 112, 4, 48);
    EXPECT_TRUE(runUntil([&] {
        if (drive.losePiece == 0)
            drive.losePiece = 7;
        return slot.VX2_State == eVX2_Done;
    }));
    EXPECT_EQ(slot.VX2_Error, 0u);
    EXPECT_EQ(slot.VX2_Length, 20);
    EXPECT_EQ(std::memcmp(slot.VX2_ObjData, drive.dataMemory + 4, 20), 0);
}

TEST(ServiceChannel, WritesAnArrayUpToItsFirstFailure)
{
    start();
    u8 table[1038];
    std::iota(std::begin(table), std::end(table), u8 { 1 });
    EXPECT_EQ(setVX2ArrayObject(0, cTable, 4, sizeof table, table[0]), 0u);
    EXPECT_EQ(std::memcmp(axis(0).compensationTable + 4, table, sizeof table), 0);

    EXPECT_EQ(setVX2ArrayObject(3, cTable, 0x10000 - 48, 96, table[0]), cDriveHasNoMoreData);
    EXPECT_EQ(axis(3).compensationTable[0], 0) << "the second piece would have been good";
}

TEST(ServiceChannel, NeverDeliversBytesThatDidNotArrive)
{
    start();
    std::iota(axis(1).designation, axis(1).designation + 64, u8 { 0 });
    const tsVX2Interface& slot = post(eVX2_Read, 212, 56, 48);
    EXPECT_EQ(resultOf(slot), 0u) << "the drive ends the read";
    EXPECT_EQ(slot.VX2_Length, 8);
    EXPECT_EQ(slot.VX2_ObjData[7], 63);
    EXPECT_EQ(block().internals[0].VX2_ErrorCounter, 0u) << "its word is final";
    EXPECT_EQ(resultOf(post(eVX2_Read, 212, 64, 4)), cTransferFailed);

    i32 position = 0;
    axis(1).losePiece = 2;
    EXPECT_EQ(getVX2Object(1, 143, position), 0u);
    EXPECT_EQ(position, axis(1).position);
}

TEST(ServiceChannel, GivesUpOnASilentDriveForGood)
{
    start();
    Job write([] { return setVX2Object(0, 441, 5); });
    runUntil([] { return block().internals[0].VX2_INT_State == eZF4_Data; });
    axis(0).isSilent = 1;
    EXPECT_EQ(write.result(), cTransferFailed);
    EXPECT_EQ(block().internals[0].VX2_ErrorCounter, 3u);

    axis(0).isSilent = 0;
    u32 value = 1;
    EXPECT_EQ(getVX2Object(0, 441, value), 0u);
    EXPECT_EQ(value, 0u);
}

TEST(ServiceChannel, ServesSeveralCallersWhateverAClientDoesToTheBlock)
{
    start();
    const auto writeAndReadBack = [](u16 object) {
        for (u32 i = 0, value = 0; i < 50; ++i)
            if (setVX2Object(1, object, object + i) != 0 || getVX2Object(1, object, value) != 0 || value != object + i)
                return 1u;
        return 0u;
    };
    Job first([&] { return writeAndReadBack(413); });
    Job second([&] { return writeAndReadBack(414); });
    std::mt19937 random(1);
    runUntil([&] {
        std::generate_n(reinterpret_cast<u8*>(&block()), sizeof block(), random);
        post(eVX2_Read, 212, 0, 48).VX2_State = random() % 5;
        return first.isDone() && second.isDone();
    });
    EXPECT_EQ(first.result(), 0u);
    EXPECT_EQ(second.result(), 0u);
}

TEST(ServiceChannel, ReleasesItsCallersWhenItCloses)
{
    start();
    axis(0).isSilent = 1;
    Job write([] { return setVX2Object(0, 441, 5); });
    runCycles(5);
    NVX2::closeModule();
    EXPECT_EQ(write.result(), cRefused);
}
