// Copies between the images of the drive bus and blocks "FPGA" and "DRIVE_FPGA", once a cycle.
//
// Drives of the older family have an element of the bus each, at their slot, and are translated field by field. Behind
// the 2n elements of n of them follow a power unit and a drive of the current family, whose bytes are copied as they are.
#include "fpga.h"

#include "commandline.h"
#include "cyclic.h"
#include "display.h"
#include "errorcodes.h"
#include "log.h"
#include "sharedword.h"
#include "startstop.h"
#include "target.h"
#include "zfbus4.h"

#include <atomic>
#include <cstdlib>
#include <cstring>

namespace NFPGA {

tsFPGA* psFPGA = nullptr;
tsDriveFPGA* psDriveFPGA[TG::cMaxDrives];

namespace {

using NCmdLine::sCmdLine;
using NZfbus4::tsIoInImage;
using NZfbus4::tsIoOutImage;

constexpr size_t cElementSize = sizeof(NZfbus4::tsDriveOut);
constexpr size_t cBusWordsSize = sizeof(tsIoInImage::inputs); // of the digital inputs, and of the outputs
constexpr u8 cInterpolationSteps[] = { 0x00, 0x05, 0x0A, 0x0F };
constexpr u32 cCyclesADigit = 1024;

struct DriveWork {
    i16 secondPosition; // as last received
    u8 steps;           // set points sent
    i16 LastM0H;        // upper half of the last one's increments
};
DriveWork work[TG::cMaxDrives];

u8* bytesOf(void* field)
{
    return static_cast<u8*>(field);
}

u16* wordOf(u16 drive, size_t offset)
{
    return reinterpret_cast<u16*>(bytesOf(psDriveFPGA[drive]) + offset);
}

const u8* inputElement(size_t number)
{
    return NZfbus4::pAllDriveIn + offsetof(NZfbus4::tsDriveInImage, VX2_DRIVE) + number * cElementSize;
}

u8* outputElement(size_t number)
{
    return NZfbus4::pAllDriveOut + number * cElementSize;
}

// The image of the drive of the current family; null when there is none, or no room for it.
u8* currentFamilyImage(u16 olderDrives)
{
    return TG::psMachineData->VX3_Drives != 0 && olderDrives < TG::cMaxDrives ? bytesOf(psDriveFPGA[olderDrives])
                                                                              : nullptr;
}

// With -pq2 the board's own eight inputs and outputs come first, and those of the bus follow.
void readInputs()
{
    const auto& image = *reinterpret_cast<const tsIoInImage*>(NZfbus4::pIO_In);
    psFPGA->lastDigitalIn = psFPGA->DigitalIn[0];
    psFPGA->LocalDigitalIn = image.local_inputs;
    u8* inputs = bytesOf(psFPGA->DigitalIn);
    if (sCmdLine.bPQ2)
        *inputs++ = static_cast<u8>(image.local_inputs);
    std::memcpy(inputs, TG::psInputs, cBusWordsSize);
}

void writeOutputs()
{
    const u8* outputs = bytesOf(psFPGA->DigitalOut);
    if (sCmdLine.bPQ2) {
        u8* local = TG::psOutputs + offsetof(tsIoOutImage, local_outputs);
        local[0] = *outputs++;
        local[sCmdLine.bPCIe ? 1 : 2] = psFPGA->display[Cyclic::CycleCounter / cCyclesADigit % 4];
        ++TG::psOutputs[offsetof(tsIoOutImage, WDog)];
    }
    std::memcpy(TG::psOutputs, outputs, cBusWordsSize);
}

void takeActualValues(u16 drive)
{
    const NZfbus4::tsDriveIn& element = *TG::getDrivePointers(drive).pDriveInImage;
    tsDriveFPGA& image = *psDriveFPGA[drive];
    image.state = element.state;
    image.s_act_0 = element.m0;
    image.i_act = element.i_act;

    // The second position comes in 16 bits, and is counted on across their wrap.
    const i16 second = element.m1;
    const i16 step = static_cast<i16>(second - work[drive].secondPosition);
    work[drive].secondPosition = second;
    image.s_act_1 = static_cast<i32>(i64 { image.s_act_1 } + step);
}

void sendSetPoint(u16 drive)
{
    NZfbus4::tsDriveOut& element = *TG::getDrivePointers(drive).pDriveOutImage;
    const tsDriveFPGA& image = *psDriveFPGA[drive];
    const i64 setPoint = image.s_spt;
    element.ctrl = image.ctrl;
    element.m0_h = static_cast<i32>(setPoint >> 32);
    element.m0_l = static_cast<u16>(setPoint >> 16);
    std::atomic_thread_fence(std::memory_order_release); // a late cycle meets the bus: the counter says "complete"
    element.ictrl = cInterpolationSteps[work[drive].steps++ % std::size(cInterpolationSteps)];

    const i16 upper = static_cast<i16>(setPoint >> 48);
    if (std::abs(upper - work[drive].LastM0H) >= 2) {
        Log::trace(NCmdLine::cDebugErrors, "\nInterpolationsfehler. Drive: %d, old: 0x%x, new: 0x%x", drive,
                   work[drive].LastM0H, upper);
    }
    work[drive].LastM0H = upper;
}

} // namespace

void readFPGA()
{
    if (gSimulationMode)
        return;
    const u16 drives = TG::vx2DriveCount();
    if (TG::psMachineData->VX3_Power == 1)
        std::memcpy(bytesOf(psFPGA) + offsetof(tsFPGA, PWR_StateBits), inputElement(2U * drives), cElementSize);
    if (u8* image = currentFamilyImage(drives))
        std::memcpy(image + offsetof(tsDriveFPGA, state), inputElement(2U * drives + 1), cDriveImageSize);
    readInputs();
    for (u16 drive = 0; drive < drives; ++drive) {
        takeActualValues(drive);
        sendSetPoint(drive);
    }
}

void writeFPGA()
{
    writeOutputs();
    const u16 drives = TG::vx2DriveCount();
    if (TG::psMachineData->VX3_Power != 0)
        std::memcpy(outputElement(2U * drives), bytesOf(psFPGA) + offsetof(tsFPGA, PWR_CtrlBits), cElementSize);
    if (const u8* image = currentFamilyImage(drives))
        std::memcpy(outputElement(2U * drives + 1), image + offsetof(tsDriveFPGA, ctrl), cDriveImageSize);
}

void changeControlWord(u16 drive, u16 clear, u16 set)
{
    SharedWord::changeBits(wordOf(drive, offsetof(tsDriveFPGA, ctrl)), clear, set);
}

u16 controlWord(u16 drive)
{
    return __atomic_load_n(wordOf(drive, offsetof(tsDriveFPGA, ctrl)), __ATOMIC_ACQUIRE);
}

u16 statusWord(u16 drive)
{
    return __atomic_load_n(wordOf(drive, offsetof(tsDriveFPGA, state)), __ATOMIC_ACQUIRE);
}

// --- Module ---

u32 initModule(void*)
{
    psFPGA = NShMem::findBlock<tsFPGA>(NShMem::eBlock_FPGA);
    auto* images = NShMem::findBlock<tsDriveFPGA>(NShMem::eBlock_DriveFPGA);
    if (psFPGA == nullptr || images == nullptr)
        return eERR_ShmNotFound;
    *psFPGA = {};
    for (u16 drive = 0; drive < TG::cMaxDrives; ++drive) {
        images[drive] = {};
        psDriveFPGA[drive] = images + drive;
    }
    Cyclic::installRTFunction(readFPGA, Cyclic::eCycle_FpgaRead);
    Cyclic::installRTFunction(writeFPGA, Cyclic::eCycle_FpgaWrite);
    StartStop::QueueShutDownFunction(closeModule, "FPGA");
    DV::setStateDisplay(0xB, DV::eDigit_o, DV::eDigit_o, DV::eDigit_t);
    return 0;
}

void closeModule()
{
    std::memset(psFPGA->DigitalOut, 0, cBusWordsSize);
    std::memset(TG::psOutputs, 0, cBusWordsSize);
}

} // namespace NFPGA
