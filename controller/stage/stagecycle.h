// What the scanner stage does in every cycle: it watches the host's heartbeat and the stopping inputs, passes the digital
// inputs and outputs on, and shows the host where the drives are and how they do.
#pragma once

namespace NLxc40 {

void doLXC40Cyclic();

void showHostPresence(bool isPresent); // on the display

} // namespace NLxc40
