// What the command servers have in common: their configuration.
#pragma once

#include "NTypes.h"

namespace NDncServer {

struct SUdpConfig {
    u16 port;                    // where the server receives commands
    int execTimeoutMs;           // a command without a response is dropped after this time
    int acknTimeoutMs;           // a response in long cycle is repeated when RESP-ACKN takes longer
    int maxRespRepeat;           // repeats before the server gives the client up
    bool integrityCheckRequired; // datagrams carry a valid checksum, in both directions
};

} // namespace NDncServer
