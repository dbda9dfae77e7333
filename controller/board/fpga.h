// The images of the FPGA board that the modules work on: inputs, outputs, power unit, display.
#pragma once

#include "NTypes.h"

#include <cstddef>

namespace NFPGA {

// Block 32 "FPGA" of area "GLOBAL", read by other processes through the object dictionary.
struct tsFPGA {
    u16 PWR_StateBits;
    i16 PWR_ChopperIItCounter;
    i16 PWR_DC0_Voltage;
    i16 PWR_DC1_Voltage;
    i16 PWR_DC2_Voltage;
    i16 PWR_DC0_Current;
    u8 powerInputs[4];
    u16 PWR_CtrlBits;
    u16 PWR_OvervoltageLevel;
    u16 PWR_UndervoltageLevel;
    u16 PWR_CoppervoltageLevel;
    u8 powerOutputs[8];
    u32 DigitalIn[9];
    u32 DigitalOut[9];
    u32 LocalDigitalIn;
    u32 LocalDigitalOut;
    u8 display[4]; // seven-segment patterns
    u32 lastDigitalIn;
};
static_assert(sizeof(tsFPGA) == 120);
static_assert(offsetof(tsFPGA, DigitalIn) == 32 && offsetof(tsFPGA, DigitalOut) == 68);
static_assert(offsetof(tsFPGA, LocalDigitalIn) == 104 && offsetof(tsFPGA, display) == 112);

extern tsFPGA* psFPGA;

} // namespace NFPGA
