// Compares the actual values of every drive with its windows and limits. All waits and start conditions rest on the flags
// that come out.
#pragma once

namespace DV {

void DoRT_e_error(); // once a cycle, before the state machines: it sees the values of the cycle before

} // namespace DV
