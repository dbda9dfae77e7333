// Homing: gives the positions of a drive their reference. For the threads of the modules; it takes as long as the axis
// needs, and what DCMD_isCancel asks for ends any of its moves. Results and units are those of drive.h.
#pragma once

#include "NTypes.h"

namespace DV {

// What becomes of the skew of a gantry (gantrylevel.h). The searches for a zero pulse measure how far its slave is from
// where it should be: `s_adjust`.
enum ESkew : int { eSkew_AsWhenLevel = 0, eSkew_IsLeftToTheCaller = 1 };

// By the drive's `cal_Method`, with its homing profile and without position limits. The master of a coupled gantry homes
// the pair. Afterwards the drives have cDFR_IsCalibrated exactly when the result is 0.
u32 DCMD_doHoming(int drive, int skew = eSkew_AsWhenLevel, i64 = 0);

bool isBeingHomed(int drive); // by any task, alone or in a gantry

} // namespace DV
