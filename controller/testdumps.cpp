// Dumps of the board and the process image, for somebody at a debugger.
#include "testdumps.h"

#include "driveflags.h"
#include "fpga.h"
#include "qn047100001.h"
#include "realtime.h"
#include "target.h"
#include "zfbus4.h"

#include <cstdint>
#include <cstdio>
#include <numeric>

namespace NTest {

namespace {

u32* wordsOf(u8* image)
{
    return reinterpret_cast<u32*>(image);
}

u32 lowAddress(const void* address)
{
    return static_cast<u32>(reinterpret_cast<std::uintptr_t>(address));
}

void showSeparators()
{
    std::puts("------------------------------------------------------");
    std::puts("----------------------------");
}

void showSection(const u32* words, u16 count)
{
    showSeparators();
    showBuffer(words, count, 0);
}

void showRegisters(u32 first, u16 count)
{
    u32 words[10];
    for (u16 i = 0; i < count; ++i)
        words[i] = QN47100001::pBar0.read((first + i) * sizeof(u32));
    showBuffer(words, count, 0);
}

void showLineHead(u32 inputs, u32 outputs, u16 drive)
{
    std::printf("\nIN: %8x,   OUT: %8x,  [%1x]", inputs, outputs, drive);
}

} // namespace

void showConfiguration()
{
    std::puts("\n-- Machine Configuration --");
    std::printf("DriveSet: %6x\n", TG::psMachineConfig->DriveSet);
    for (u16 drive = 0; drive < TG::driveCount(); ++drive)
        std::printf("Drive[%2x]-> %2x, ", drive, TG::psMachineConfig->ZF4_DriveList[drive]);
    std::putchar('\n');
}

void showBuffer(const u32* words, u16 count, u16 first)
{
    for (u16 i = 0; i < count; ++i) {
        if (i % 8 == 0)
            std::printf("\n%4x:", 4 * (first + i));
        std::printf(" %8x", words[i]);
    }
    std::putchar('\n');
}

void showZF4Data(u16 drive)
{
    if (drive >= TG::cMaxDrives)
        return;
    const NZfbus4::tsDriveOut& out = *TG::getDrivePointers(drive).pDriveOutImage;
    const NZfbus4::tsDriveIn& in = *TG::getDrivePointers(drive).pDriveInImage;
    showLineHead(*wordsOf(TG::psInputs), *wordsOf(TG::psOutputs), drive);
    std::printf(" CTRL: %4x, M0_L: %4x, M0_H: %8x, ICTRL: %2x,", out.ctrl, out.m0_l, out.m0_h, out.ictrl);
    std::printf(" STATE: %4x, M0: %8x, M1: %4x, I_ACT: %4x,", in.state, in.m0, static_cast<u16>(in.m1),
                static_cast<u16>(in.i_act));
}

void showFPGA(u16 drive)
{
    if (drive >= TG::cMaxDrives)
        return;
    const NFPGA::tsDriveFPGA& image = *NFPGA::psDriveFPGA[drive];
    showLineHead(NFPGA::psFPGA->DigitalIn[0], NFPGA::psFPGA->DigitalOut[0], drive);
    std::printf(" CTRL: %4x, S_SPT:%16llx,", image.ctrl, image.s_spt);
    std::printf(" STATE: %4x, M0: %16x, M1: %8x, M2: %8x,", image.state, image.s_act_0, image.s_act_1, image.s_act_2);
}

void showActualData(u16)
{
    std::printf("\nPFR:: %8x, ", TG::psPowerData->PowerFlagRegister);
    for (u16 drive = 0; drive < 3; ++drive)
        std::printf("DFR[%d]: %8llx, ", drive, TG::getFlags(*TG::getDriveDataPointer(drive)));
}

void showPCIData()
{
    u32* inputs = wordsOf(NZfbus4::pIO_In);
    u32* outputs = wordsOf(NZfbus4::pIO_Out);
    std::iota(inputs + 1, inputs + 9, 0x200);
    std::iota(outputs, outputs + 8, 0x400);
    for (u32 pass = 0; pass < 5; ++pass) {
        outputs[0] = pass;
        std::puts("\nDma_IO_In: ");
        showSection(inputs, 8);
        std::puts("\nDma_IO_Out: ");
        showSection(outputs, 8);
        RealTime::RT_sleepMS(1000);
    }

    std::printf("\nBar0: %8x\n", lowAddress(&QN47100001::pBar0));
    showSeparators();
    showRegisters(0, 10);
    showRegisters(16, 8);
    showRegisters(32, 8);

    showSection(wordsOf(NZfbus4::pAllDriveIn) + 1, 96);
    std::printf("\nDma_Out: %8x\n", lowAddress(NZfbus4::pAllDriveOut));
    showSection(wordsOf(NZfbus4::pAllDriveOut), 96);
    std::printf("\nDma_IO_In: %8x\n", lowAddress(inputs));
    showSection(inputs, 16);
    std::printf("\nDma_IO_Out: %8x\n", outputs[0]);
    showSection(outputs, 16);
}

} // namespace NTest
