// Standard output that never holds the controller up.
#pragma once

namespace Output {

// Before the first output. From then on the program runs on when its reader goes away, and what he doesn't take within
// a second is dropped.
void outliveItsReader();

} // namespace Output
