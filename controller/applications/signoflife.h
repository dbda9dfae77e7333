// A digital output that blinks as long as a task runs.
#pragma once

#include "fpga.h"
#include "sharedword.h"

class SignOfLife
{
public:
    explicit SignOfLife(int output) : mOutput(output) { }

    void tick()
    {
        if (--mTicksLeft != 0)
            return;
        mTicksLeft = cTicks;
        SharedWord::toggleBits(&NFPGA::psFPGA->DigitalOut[mOutput / 32], 1U << mOutput % 32);
    }

private:
    static constexpr int cTicks = 1000; // from one change to the next
    int mOutput;
    int mTicksLeft = cTicks;
};
