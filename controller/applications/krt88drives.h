// What the files of the CNC interface share: its parameters, the access to the records, and its commands.
#pragma once

#include "krt88.h"
#include "userparameters.h"

#include <optional>

namespace NKrt88 {

// The module's own groups of messages, beside NCmdLine::cDebugErrors and cDebugInformation.
constexpr u64 cDebugParameters = 1 << 4;
constexpr u64 cDebugStart = 1 << 5;
constexpr u64 cDebugCommands = 1 << 6;

// --- Parameters; all are set before the first task starts ---

using tsInitPar = TG::tsUserParameters;
extern tsInitPar InitPar[cRecordCount];
extern u16 NoOfKRT88Drives; // drives 0 to this - 1 are served
extern u8 CoverInputNo;     // is on while the cover is closed

u32 loadParameter(); // eERR_WrongParameterValue when keys were missing: the file has them now
u32 setParameter(u16 drive);

// --- Records ---

inline i32 load(const i32& marker)
{
    return __atomic_load_n(&marker, __ATOMIC_ACQUIRE);
}

inline void store(i32& marker, i32 value)
{
    __atomic_store_n(&marker, value, __ATOMIC_RELEASE);
}

// The drive's task, its master's task, the cyclic task and the host all change the flags.
void changeFlags(u16 drive, i32 clear, i32 set = 0);
bool hasFlags(u16 drive, i32 mask);

i64 fromHost(i32 value, i64 factor); // ends at the largest value that there is
// Writes a position in the host's unit. Without a factor the marker stays as it is.
void showPosition(const tsKRT88& record, i32& marker, i64 position);

std::optional<u16> slaveOf(u16 drive);
bool isCoverClosed();

// --- Commands, for the task of the drive ---

u32 doCommand(u16 drive, i32 code);
u32 doCalibration(u16 drive);
u32 Calibrate(u16 master, i64 = 0); // a gantry

} // namespace NKrt88
