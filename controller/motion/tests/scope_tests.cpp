// The oscilloscope, used through its block as a PC tool does.
#include "SimulatedMachine.h"
#include "errorcodes.h"
#include "scoperecord.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <random>

using namespace Machine;
using namespace SCOPE;

namespace {

constexpr u32 cTest0 = 0xB1F;       // i32
constexpr u32 cLinkErrors = 0xB1C;  // u8[24]
constexpr u32 cFactors = 0x1100;    // double[128] of each drive
constexpr u32 cMachineName = 0x300; // 64 bytes

struct Scope : testing::Test {
    tsScopeBlock* block = nullptr;

    void SetUp() override
    {
        start();
        loadDictionary();
        block = NShMem::findBlock<tsScopeBlock>(NShMem::eBlock_Scope);
        block->command.CurveCount = 1;
        block->command.trigger = block->command.CURVES[0] = { cTest0, 0, 0, 0 };
    }
    u32 arm()
    {
        block->STATE = eTS_Armed;
        runUntil([&] { return block->STATE != eTS_Armed; });
        return block->result.ErrorCode;
    }
    // test0 counts the cycles from 1.
    bool countUntilFinished()
    {
        return runUntil([&] { return ++TG::psMachineData->test0, block->STATE == eTS_Finished; }, 5000);
    }
    i32 valueAt(u32 offset) const
    {
        i32 value = 0;
        std::memcpy(&value, block->CURVES + offset, sizeof value);
        return value;
    }
};

} // namespace

TEST_F(Scope, RecordsFromATriggerThatFiresAtOnce)
{
    ASSERT_EQ(arm(), 0u);
    ASSERT_TRUE(countUntilFinished());
    const tsDataHeader result = block->result;
    EXPECT_EQ(+result.NoOfPoints, 252);
    EXPECT_EQ(result.TriggerPoint + result.StartOffset + static_cast<u32>(result.RecordStart), 0u);
    EXPECT_EQ(valueAt(0), 1);
    EXPECT_EQ(valueAt(251 * 4), 252);
}

TEST_F(Scope, KeepsWhatCameBeforeTheTriggerInItsRing)
{
    tsCmdHeader& command = block->command;
    command.SampleTime = 1'250'000;
    command.NoOfPoints = 100;
    command.DelayCount = 30;
    command.CurveCount = 2;
    command.CURVES[1] = { cLinkErrors, 5, 0, 0 };
    command.TRIGGER_CONDITION = eTrigger_AboveLevel;
    command.TRIGGER_LEVEL = 999;
    TG::psMachineData->CRC_ErrorDrives[5] = 77;
    ASSERT_EQ(arm(), 0u);
    EXPECT_EQ(+command.SampleTime, 1'000'000u);
    command.CurveCount = 8; // too late
    ASSERT_TRUE(countUntilFinished());

    const tsDataHeader result = block->result;
    ASSERT_EQ(+result.NoOfPoints, 100);
    const i32 trigger = static_cast<i32>(result.TriggerPoint) - result.RecordStart;
    EXPECT_EQ(trigger, 68);
    for (i32 i = 0; i < 100; ++i) {
        const u32 offset = (result.StartOffset + 5 * static_cast<u32>(i)) % 500;
        EXPECT_EQ(valueAt(offset), 1000 + 2 * (i - trigger));
        EXPECT_EQ(block->CURVES[offset + 4], 77);
    }
}

TEST_F(Scope, TriggersOnMaskedIntegersAndOnDoubles)
{
    const struct {
        ETriggerCondition condition;
        u64 flip, keep;
        i32 quiet, firing;
    } cases[] = {
        { eTrigger_NotZero, 0, 0x10, 0xEF, 0x10 }, { eTrigger_Zero, 1, 1, 0, 1 },
        { eTrigger_Rises, 0, ~0ULL, -5, -4 },      { eTrigger_Falls, 0, ~0ULL, 0, -1 },
        { eTrigger_OnLevel, 0, ~0ULL, 2, -2 },     { eTrigger_BelowLevel, 0, ~0ULL, -2, -3 },
    };
    tsCmdHeader& command = block->command;
    command.TRIGGER_LEVEL = 0x7FFFFFFFE; // -2 in the four bytes that count
    for (const auto& trigger : cases) {
        command.TRIGGER_CONDITION = trigger.condition;
        command.TRIGGER_XOR_MASK = trigger.flip;
        command.TRIGGER_AND_MASK = trigger.keep;
        TG::psMachineData->test0 = trigger.quiet;
        arm();
        runCycles(5);
        EXPECT_EQ(+block->STATE, eTS_WaitingForTrigger) << trigger.condition;
        TG::psMachineData->test0 = trigger.firing;
        runCycles(1);
        EXPECT_EQ(+block->STATE, eTS_Triggered) << trigger.condition;
    }

    const double level = -1.5;
    std::memcpy(reinterpret_cast<u8*>(&command) + offsetof(tsCmdHeader, TRIGGER_LEVEL), &level, sizeof level);
    command.trigger = { cFactors, 3, 2, 0 };
    arm();
    for (const double value : { -1.25, std::nan(""), -1.75 }) {
        TG::psUnits[2].Factors[3] = value;
        runCycles(1);
        EXPECT_EQ(block->STATE == eTS_Triggered, value < level);
    }
}

TEST_F(Scope, RefusesWhatItCannotRecordAndThenTakesNoSample)
{
    const struct {
        void (*spoil)(tsCmdHeader&);
        u32 error;
    } cases[] = {
        { [](tsCmdHeader& c) { c.CurveCount = 9; }, eERR_WrongParameterValue },
        { [](tsCmdHeader& c) { c.NoOfPoints = 16385; }, eERR_WrongParameterValue },
        { [](tsCmdHeader& c) { c.CURVES[0].OBJECT_ID = 0x304; }, eERR_ObjectNotFound },
        { [](tsCmdHeader& c) { c.trigger.OBJECT_SUB_ID = 1; }, eERR_ObjectNotFound },
        { [](tsCmdHeader& c) { c.CURVES[0].OBJECT_ID = cMachineName; }, eERR_WrongObjectSize },
    };
    const tsCmdHeader good = block->command;
    TG::psMachineData->test0 = 5;
    for (const auto& refusal : cases) {
        block->command = good;
        refusal.spoil(block->command);
        EXPECT_EQ(arm(), refusal.error);
        EXPECT_EQ(+block->STATE, eTS_Fault);
        block->STATE = eTS_Triggered;
        runCycles(3);
        EXPECT_EQ(valueAt(0), 0);
    }
    block->command = good;
    block->command.TRIGGER_CONDITION = 9;
    arm();
    runCycles(1);
    EXPECT_EQ(+block->result.ErrorCode, eERR_UndefinedState);
}

TEST_F(Scope, StaysInsideItsRingWhateverIsWrittenIntoTheBlock)
{
    block->command.NoOfPoints = 16384;
    const tsCmdHeader good = block->command;
    std::mt19937 random(1);
    for (int round = 0; round < 3000; ++round) {
        if (round % 20 == 0)
            block->command = good;
        for (int i = 0; i < 3; ++i)
            reinterpret_cast<u8*>(block)[random() % offsetof(tsScopeBlock, STATE)] = static_cast<u8>(random());
        block->STATE = random() % 8;
        runCycles(round % 500 == 0 ? 20'000 : 3);
    }
    EXPECT_EQ(std::count(block->reserved, block->reserved + 256, 0), 256);
}
