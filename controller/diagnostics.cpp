// What the controller prints about itself when the command word asks for it.
#include "diagnostics.h"

#include "qn047100001.h"
#include "realtime.h"
#include "target.h"
#include "zfbus4.h"

#include <algorithm>
#include <cstdio>

namespace {

constexpr u32 cCommandResetMaxima = 1 << 3;
constexpr int cThreads = 18;

struct Share {
    i64 processed = 0; // ns of processor time until the last call
    i64 present = 0;   // ns × 1000 since the call before
    i64 maximum = 0;
};
Share shares[cThreads];
i64 lastCall = 0;
i64 maximumOfAll = 0;
bool isFirstCall = true;

void print(const char* title, const u8* image, int length)
{
    std::printf("\n%s\n", title);
    for (int i = 0; i < length; ++i) {
        if (i % 16 == 0)
            std::printf("\n[%03x]:", i);
        std::printf(" %02x", image[i]);
    }
}

} // namespace

void computeProressTimes()
{
    const i64 now = RealTime::RT_getTimeNS();
    const i64 interval = std::max<i64>(now - lastCall, 1);
    lastCall = now;

    const u16 threads = std::min<u16>(RealTime::getNoOfThreads(), cThreads);
    i64 all = 0;
    for (u16 i = 0; i < threads; ++i) {
        const i64 processed = RealTime::getProcessedTime(i);
        shares[i].present = (processed - shares[i].processed) * 1000;
        shares[i].processed = processed;
        shares[i].maximum = std::max(shares[i].maximum, shares[i].present);
        all += shares[i].present;
    }
    const bool isResetWanted = (TG::psProgramData->eO0A01_State & cCommandResetMaxima) != 0;
    if (isResetWanted)
        TG::psProgramData->eO0A01_State &= ~cCommandResetMaxima;
    if (isFirstCall || isResetWanted) {
        for (Share& share : shares)
            share.maximum = 0;
        maximumOfAll = 0;
        isFirstCall = false;
    }

    // \x89 is the sign for thousandths on the consoles of the service PCs.
    for (u16 i = 0; i < threads; ++i) {
        std::printf("\nProcess[%6s]: %4d\x89, Max: %4d\x89, pid: %4d", RealTime::getNameOfThread(i),
                    static_cast<int>(shares[i].present / interval), static_cast<int>(shares[i].maximum / interval),
                    RealTime::getPID(i));
    }
    all /= interval;
    maximumOfAll = std::max(maximumOfAll, all);
    std::printf("\nAll: %4d\x89, Max: %4d", static_cast<int>(all), static_cast<int>(maximumOfAll));
    std::fflush(stdout);
}

void showFPGA()
{
    print("-- FPGA_ZF_IN  --", NZfbus4::pAllDriveIn, 384);
    print("-- FPGA_ZF_OUT --", NZfbus4::pAllDriveOut, 384);
    print("-- FPGA_IO_IN  --", NZfbus4::pIO_In, 64);
    print("-- FPGA_IO_OUT --", NZfbus4::pIO_Out, 64);
    std::printf("\n-- FPGA_REG -----\n");
    for (int pass = 0; pass < 2; ++pass) // what differs is alive
        for (u32 i = 0; i < 15; ++i)
            std::printf("\n[%02u]: %08x", i, QN47100001::pBar0.read(i * sizeof(u32)));
    std::fflush(stdout);
}
