// The scanner stage (option -lxc40): a host commands the drives through a mailbox in shared memory.
#pragma once

#include "initpar.h"
#include "stagerecords.h"

class CCreateObjectDictionary;

namespace NLxc40 {

// All of this is set before the first task starts.
extern tsLxc40* psQN_Lxc40;
extern tsInitPar InitPar[cMailboxDrives];
extern u16 NoOfLXC40Drives; // drives 0 to this - 1 are served; at most cMailboxDrives
extern i32 HeartBeatTime;   // cycles that the host may be silent; 0: as long as it likes
extern u8* pWriteSemaphor;  // bit 0: the mailbox is being written

// The module's own groups of messages, beside NCmdLine::cDebugErrors and cDebugInformation.
constexpr u64 cDebugAcknowledge = 1 << 12;
constexpr u64 cDebugInitialisation = 1 << 13;
constexpr u64 cDebugDetails = 1 << 14;

u32 initModule(void*);
void closeModule();

void Lxc40Thread(void* drive); // the task of a drive; the argument points to its number, a u32

// Only the objects up to ErrorFlags follow the base; hosts know all others by their number.
u32 writeObjectDictionary(CCreateObjectDictionary* dictionary, u32 base);

} // namespace NLxc40
