// Exchanges the images of the FPGA board with the drive bus, once a cycle.
#include "fpga.h"

namespace NFPGA {

tsFPGA* psFPGA = nullptr;
bool gSimulationMode = false;
bool gSimulatePower = true;
bool gZ7DriveAvail = false;

} // namespace NFPGA
