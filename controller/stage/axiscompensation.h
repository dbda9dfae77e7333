// The corrections of one axis: from a file of measured points into a table with an even grid, and from there into the
// drive, which applies them itself. A drive without a CompensationFileName is left alone.
#pragma once

#include "NTypes.h"

namespace NLxc40 {

// Fills the table in InitPar. eERR_CompensationFileNotFound when the file can't be read; a missing one is created.
u32 readCompensationFile(u16 drive);

// These two wait for the drive, so they are for its task. They end at the first error, and give that.
u32 loadCompensationTable(u16 drive);            // leaves the compensation off
u32 enableCompensationTable(u16 drive, bool on); // after homing: the table is shifted by the reference offset

} // namespace NLxc40
