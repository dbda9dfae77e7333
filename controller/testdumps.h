// Dumps of the board and the process image on standard output. The program calls none of them: they are for somebody at a
// debugger (`call NTest::showZF4Data(0)`).
#pragma once

#include "NTypes.h"

namespace NTest {

void showConfiguration();
void showBuffer(const u32* words, u16 count, u16 first); // `first` is the number of the first word, for the line heads
void showZF4Data(u16 drive);                             // its elements on the bus
void showFPGA(u16 drive);                                // its image
void showActualData(u16);                                // the flags of the power unit and of the first three drives

// Writes test patterns over the inputs AND THE OUTPUTS, and shows them with the registers and all images. Takes 5 s.
void showPCIData();

} // namespace NTest
