// The start of the scanner stage: its block, the parameters of its drives, and a task for each of them.
#include "lxc40.h"

#include "errorcodes.h"
#include "jobdefaults.h"
#include "moduletasks.h"
#include "stageparameters.h"
#include "startstop.h"
#include "target.h"

namespace NLxc40 {

tsLxc40* psQN_Lxc40 = nullptr;
tsInitPar InitPar[cMailboxDrives];
u16 NoOfLXC40Drives = 0;
i32 HeartBeatTime = 0;
u8* pWriteSemaphor = nullptr;

namespace {
constexpr u8 cUnscaled = 100; // percent
}

u32 initModule(void*)
{
    if (!NShMem::mapCleared(psQN_Lxc40, NShMem::eBlock_LXC40))
        return eERR_ShmNotFound;
    initMeander(psQN_Lxc40->ME);
    initJumpCut(psQN_Lxc40->JC);
    StartStop::QueueShutDownFunction(closeModule, "LXC40");

    loadParameter(); // the stage runs with the defaults of what is missing
    psQN_Lxc40->ActiveDrives = NoOfLXC40Drives;
    tsPDO_SPT_HDR& header = psQN_Lxc40->PDO_SPT.HDR;
    header.v_scale = header.a_scale = header.j_scale = cUnscaled;

    pWriteSemaphor = &TG::psProgramData->eO0A03_WriteSemaphor;
    *pWriteSemaphor = 0;
    return RealTime::startDriveTasks("DNC.", NoOfLXC40Drives, Lxc40Thread);
}

// The tasks end with the real-time module.
void closeModule() { }

} // namespace NLxc40
