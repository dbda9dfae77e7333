// What crosses between the process image and the bus in every cycle, and the power unit's state.
#include "SimulatedMachine.h"
#include "cyclic.h"
#include "errorcodes.h"
#include "fpga.h"
#include "power.h"
#include "zfbus4.h"

#include <gtest/gtest.h>

using namespace Machine;
using NFPGA::psFPGA;

TEST(Exchange, CarriesInputsAndOutputs)
{
    start();
    board_panel().inputs[3] = 0x80000001;
    psFPGA->DigitalOut[1] = 0x12345678;
    runCycles(2);
    EXPECT_EQ(psFPGA->DigitalIn[0], 0x07070707u);
    EXPECT_EQ(psFPGA->DigitalIn[3], 0x80000001u);
    EXPECT_EQ(board_panel().outputs[1], 0x12345678u);

    StartStop::DoShutDown();
    EXPECT_EQ(board_panel().outputs[1], 0u);
    EXPECT_EQ(psFPGA->DigitalOut[1], 0u);
}

TEST(Exchange, PutsTheBoardsOwnWiresFirstAndShowsOneDigitAfterTheOther)
{
    start({ "-pq2" });
    board_panel().localInputs = 0xA5;
    board_panel().inputs[0] = 0x11223344;
    psFPGA->DigitalOut[0] = 0x00CC0080;
    runCycles(2);
    EXPECT_EQ(psFPGA->DigitalIn[0], 0x223344A5u);
    EXPECT_EQ(psFPGA->DigitalIn[1], 0x11u);
    EXPECT_EQ(board_panel().outputs[0], 0xCC00u);
    EXPECT_EQ(board_panel().localOutputs & 0xFE, 0x80u);

    runUntil([] { return Cyclic::CycleCounter % 4096 == 10; });
    std::vector<u32> shown;
    for (int digit = 0; digit < 4; ++digit, runCycles(1024))
        shown.push_back(board_panel().localOutputs >> 16);
    EXPECT_EQ(shown, (std::vector<u32> { 0x3E, 0x3A, 0x3A, 0x1F })) << "boot.";
}

TEST(Exchange, CountsTheSecondPositionOnAcrossItsWrap)
{
    start();
    const i32 before = NFPGA::psDriveFPGA[1]->s_act_1;
    for (int i = 0; i < 10; ++i, runCycles(1))
        axis(1).position -= 20'000;
    EXPECT_EQ(NFPGA::psDriveFPGA[1]->s_act_1 - before, -200'000);
    EXPECT_EQ(i32 { NFPGA::psDriveFPGA[1]->s_act_0 }, axis(1).position);
}

TEST(Exchange, OnlySendsInSimulationMode)
{
    start({ "-sim" });
    psFPGA->DigitalIn[0] = 42;
    psFPGA->DigitalOut[2] = 43;
    runCycles(2);
    EXPECT_EQ(psFPGA->DigitalIn[0], 42u);
    EXPECT_EQ(board_panel().outputs[2], 43u);
    EXPECT_EQ(NFPGA::statusWord(0), 0);
}

TEST(Exchange, CopiesNodesOfTheCurrentFamilyAndStaysInsideItsImagesWhateverTheCounts)
{
    start({}, 2);
    TG::tsMachineData& machine = *TG::psMachineData;
    machine.VX3_Power = machine.VX3_Drives = 1;
    psFPGA->PWR_CtrlBits = 0x4100;
    NFPGA::psDriveFPGA[2]->ctrl = 0x4200;
    runCycles(2);
    const auto& sent = reinterpret_cast<NZfbus4::tsDriveOutImage*>(NZfbus4::pAllDriveOut)->VX2_DRIVES;
    EXPECT_EQ(u16 { sent[4].ctrl }, 0x4100);
    EXPECT_EQ(u16 { sent[5].ctrl }, 0x4200);
    EXPECT_EQ(psFPGA->PWR_StateBits, board_drive(4).status);
    EXPECT_EQ(NFPGA::statusWord(2), board_drive(5).status);

    machine.VX2_Drives = machine.ActiveDrives = 0xFFFF;
    runCycles(10);
}

TEST(Power, ReportsItsMostImportantFault)
{
    start();
    EXPECT_EQ(TG::psPowerData->state, TG::e_running);
    const struct {
        u32 flags;
        i32 code;
    } cases[] = { { 0, 0 },
                  { 1 << 20 | 1 << 2, 300 },
                  { 1 << 8 | 1 << 2, 301 },
                  { 1 << 10, 302 },
                  { 1 << 12, 0 },
                  { 1 << 12 | 1, 295 },
                  { 1 << 4, 0 },
                  { 1 << 18 | 1 << 17, 299 } };
    for (const auto& unit : cases) {
        TG::psPowerData->PowerFlagRegister = unit.flags;
        EXPECT_EQ(NPower::PWR_getActualState(), unit.code) << std::hex << unit.flags;
    }
    TG::psMachineData->VX3_Power = 1;
    NPower::initModule(nullptr);
    EXPECT_EQ(NPower::PWR_getActualState(), eERR_PowerOff);
}
