// Standard output that never holds the controller up.
#pragma once

namespace Output {

// Before the first output. From then on the program runs on when its reader goes away or takes nothing. What he hasn't
// taken within a second waits for him, up to 64 KB; the rest is dropped.
void outliveItsReader();

} // namespace Output
