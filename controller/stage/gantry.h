// The two drives of a gantry: a slave that moves with its master.
//
// Coupling and switching them follow the rules of driveroutines.h, where Calibrate() homes them.
#pragma once

#include "NTypes.h"

#include <array>
#include <optional>

namespace NLxc40 {

// A gantry is one from when it is named, by the parameters or by the host, also while it is switched off.
std::optional<u16> gantrySlaveOf(u16 drive); // needn't be served
std::optional<u16> gantryMasterOf(u16 drive);
std::array<u16, 2> withSlave(u16 drive); // one that has none stands there twice
void nameGantry(u16 drive);              // at the start, if its parameters make it a master

u32 bringToMaster(u16 slave, u16 master); // alone, and also where its own limits would end its way
u32 coupleGantry(u16 master, u16 slave);  // or the fault that one of them has had meanwhile

u32 turnOnGantry(bool on, u16 master, u16 slave);
u32 turnOffGantry(u16 master, u16 slave);

} // namespace NLxc40
