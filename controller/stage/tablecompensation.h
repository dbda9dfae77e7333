// The corrections of a pair of drives, on a grid over both their positions. The controller applies them in every cycle.
//
//   NAME.xml (mm, the user's)  --converted when it isn't the older one-->  NAME.tbl (increments, the table's bytes)
//
// Only the dates decide: who changes P_FACTOR of one of the two drives must delete NAME.tbl.
#pragma once

#include "NTypes.h"

namespace NLxc40 {

// Drops the table in use and installs the one that the drive's parameters name, if any. Only while no cycle uses it.
// eERR_CompensationFileNotFound: there is no file, and an example was created. eERR_ParameterFileNotFound: the file is
// bad, and both are left as they are.
u32 readTableCompensationFile(u16 drive);

// The installed table in the log.
void showTableCompensationFile(u16 drive);

} // namespace NLxc40
