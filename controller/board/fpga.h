// The exchange between the images of the drive bus and those that the modules work on: drives, inputs, outputs, power
// unit, display.
#pragma once

#include "fpgarecords.h"

namespace NFPGA {

extern tsFPGA* psFPGA;
extern tsDriveFPGA* psDriveFPGA[TG::cMaxDrives];

u32 initModule(void*);
void closeModule(); // switches the outputs off

void readFPGA();  // first in every cycle; it also sends the set points of the cycle before
void writeFPGA(); // last

// The control word of a drive is changed by its command thread and by the cyclic task: only so.
void changeControlWord(u16 drive, u16 clear, u16 set);
u16 controlWord(u16 drive);
u16 statusWord(u16 drive);

} // namespace NFPGA
