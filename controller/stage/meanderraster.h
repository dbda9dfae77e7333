// Walks along a planned meander and gives a point for every cycle. It knows no drive and never waits by itself.
#pragma once

#include "NMeander.h"

#include <functional>

namespace NLxc40 {

struct RasterPoint {
    NMeander::tsPoint at; // in the coordinates of the meander
    u8 events;            // eME_BN_EV_
    bool countsLine;      // a turn of mode 0 counts the next line when it is queued, and not by an event
};

// Ends with the first result of `take` that isn't 0. `progress` shows how far it is, and is never read.
u32 sampleRaster(const NMeander::tsMeander& plan, NMeander::tsOutput& progress,
                 const std::function<u32(const RasterPoint&)>& take);

} // namespace NLxc40
