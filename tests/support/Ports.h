// Where the servers listen unless their settings say otherwise. Peers rely on these, so tests don't ask the servers' code.
#pragma once

#include "NTypes.h"

constexpr u16 cGatewayPort = 0x3602;      // vx2Dnc
constexpr u16 cObjectServerPort = 0x3603; // vx3Dnc
constexpr u16 cCncServerPort = 0x6100;    // krt88Dnc
