// The images of the FPGA board and the switches of their exchange.
#include "fpga.h"

namespace NFPGA {

tsFPGA* psFPGA = nullptr;

} // namespace NFPGA
