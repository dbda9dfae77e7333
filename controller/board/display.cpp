// From digits and letters to the segments of the display.
#include "display.h"

#include "fpga.h"

namespace DV {

namespace {

// Segments a to g in bits 7 to 1, the point in bit 0.
constexpr u8 Digit[] = { 0xFC, 0x60, 0xDA, 0xF2, 0x66, 0xB6, 0xBE, 0xE0, 0xFE, 0xF6, 0xEE, 0x3E, 0x9C,
                         0x7A, 0x9E, 0x8E, 0x3A, 0x1E, 0x0A, 0x38, 0x2A, 0x6E, 0x00, 0xB6, 0xCE };
static_assert(std::size(Digit) == eDigit_P + 1);
constexpr u8 cPoint = 1;

u8 segments(u8 digit)
{
    return digit < std::size(Digit) ? Digit[digit] : 0;
}

} // namespace

void setStateDisplay(u8 a, u8 b, u8 c, u8 d)
{
    u8(&display)[4] = NFPGA::psFPGA->display;
    display[0] = segments(a);
    display[1] = segments(b);
    display[2] = segments(c);
    display[3] = segments(d) | cPoint;
}

} // namespace DV
