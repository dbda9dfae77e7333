// What the controller prints about itself when the command word asks for it.
#pragma once

// The share of the processor that each task has used since the last call, in thousandths, and its maximum.
void computeProressTimes();

// The images of the drive bus and the registers of the board.
void showFPGA();
