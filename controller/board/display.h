// The four seven-segment digits on the board.
#pragma once

#include "NTypes.h"

namespace DV {

// 0 to 15 are the hexadecimal digits.
enum EDigit : u8 { eDigit_o = 16, eDigit_t, eDigit_r, eDigit_u, eDigit_n, eDigit_H, eDigit_Blank, eDigit_S, eDigit_P };

// The last digit gets the point. What isn't a digit stays blank.
void setStateDisplay(u8 a, u8 b, u8 c, u8 d);

} // namespace DV
