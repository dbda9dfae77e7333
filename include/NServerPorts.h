// The UDP ports at which the servers listen unless their settings say otherwise.
#pragma once

#include "NTypes.h"

namespace NServerPorts {

constexpr u16 cGateway = 0x3602;      // vx2Dnc
constexpr u16 cObjectServer = 0x3603; // vx3Dnc
constexpr u16 cCncServer = 0x6100;    // krt88Dnc

} // namespace NServerPorts
