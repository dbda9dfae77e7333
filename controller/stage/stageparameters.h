// The parameter file of the scanner stage (option -p), in its two layouts.
#pragma once

#include "NTypes.h"

namespace NLxc40 {

// Fills InitPar, NoOfLXC40Drives, HeartBeatTime and the settings in the block, and reads the compensation files. A
// missing key gets its default and is added to the file. Everything is read, whatever goes wrong in between; the result
// is then eERR_WrongParameterValue.
u32 loadParameter();

} // namespace NLxc40
