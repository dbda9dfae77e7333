// What the command servers have in common: their configuration.
#pragma once

#include "ICLogfile.h"
#include "NTypes.h"

namespace NDncServer {

struct SUdpConfig {
    u16 port;                    // where the server receives commands
    int execTimeoutMs;           // a command without a response is dropped after this time
    int acknTimeoutMs;           // a response in long cycle is repeated when RESP-ACKN takes longer
    int maxRespRepeat;           // repeats before the server gives the client up
    bool integrityCheckRequired; // datagrams carry a valid checksum, in both directions
};

// Bits of the log's mode word for which the servers write more than errors.
enum ETrace : u32 {
    eTraceStart = 0x4,
    eTraceSteps = 0xC,   // of starting and stopping
    eTraceClient = 0x18, // each datagram
    eTraceCommand = 0x20,
    eTraceTiming = 0x10000010,     // each response
    eTraceStatistics = 0x10000000, // each minute
    eTraceDetails = 0x40000000,
    eTraceThread = 0x40000008,
};

// For texts that cost time to put together; logText() tests the mask as well.
inline bool traces(const ICLogfile* log, u32 mask)
{
    return log && log->doTrace(mask);
}

} // namespace NDncServer
