// The images of the FPGA board that the modules work on: inputs, outputs, power unit, display.
#pragma once

#include "fpgarecords.h"

namespace NFPGA {

extern tsFPGA* psFPGA;

} // namespace NFPGA
