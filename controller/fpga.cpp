// The images of the FPGA board and the switches of their exchange.
#include "fpga.h"

namespace NFPGA {

tsFPGA* psFPGA = nullptr;
bool gSimulationMode = false;
bool gSimulatePower = true;
bool gZ7DriveAvail = false;

} // namespace NFPGA
