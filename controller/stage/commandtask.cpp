// The task of a drive. It gives the drive its parameters once, and then serves its record in the mailbox:
//
//   every cycle:  toggles differ?  yes: copy the command, run it to its end, acknowledge it
//                                  no:  react to a machine stop, ask a faulty drive for its own number
#include "CECatMaster.h"
#include "commandline.h"
#include "commands.h"
#include "cyclic.h"
#include "drive.h"
#include "drivechecks.h"
#include "driveroutines.h"
#include "errorcodes.h"
#include "log.h"
#include "machinestop.h"
#include "mathematics.h"
#include "moduletasks.h"
#include "powerorders.h"
#include "realtime.h"
#include "stagecycle.h"

namespace NLxc40 {

namespace {

using namespace TG;

constexpr int cSettleTime = 100;            // ms from the parameters to the first command
constexpr i64 cNanometreResolution = 100;   // of PIXEL_RESOLUTION
constexpr u16 cEncoderCountsPicometres = 8; // in the encoder's control word

// --- Start ---

void clearRecords(u16 drive)
{
    tsPDO_SPT_DRV& command = psQN_Lxc40->PDO_SPT.DRV[drive];
    command.Control = 0;
    command.Parameter_0 = 0;
    command.Parameter_1 = command.Parameter_2 = command.Parameter_3 = 0;
    statusOf(drive) = {};
}

void setParameter(u16 drive)
{
    Log::trace(cDebugAcknowledge, "\n0: LXC40. set user parameter for drive: %x", drive);
    tsInitPar& par = InitPar[drive];
    tsDriveInitData& init = *getDriveInitDataPointer(drive);
    tsDriveData& data = dataOf(drive);
    applyUserParameters(drive, par);
    applyStopAndAdjustment(drive, par);
    init.cal_GapWidth = data.cal_GapWidth = par.cal_CamWidth;
    init.cal_Input = data.cal_Input = par.cal_InputNo;
    DV::DCMD_setVelocityLimits(drive, -par.ip_v_max, par.ip_v_max);
    DV::DCMD_setTargetVelocity(drive, par.ip_v_spt); // brings it within them
    init.pg_v_spt = data.pg_v_spt;                   // which is what every homing leaves behind
    init.pg_a_spt = data.pg_a_spt = smaller(par.ip_a_spt, par.ip_a_max);
    init.pg_j_spt = data.pg_j_spt = smaller(par.ip_j_spt, par.ip_a_max); // the jerk has no limit of its own
    init.cal_Velocity = data.cal_Velocity = DV::limitedSpeed(data, par.cal_Velocity);
    DV::DCMD_setLatchInputNo(drive, par.cal_InputNo, par.cal_InputPolarity != 0);
    data.ParkPosition = par.ip_s_park;
    data.MotorTypeFlag = init.MotorType != 1;
    par.EncConfig = par.PIXEL_RESOLUTION != cNanometreResolution ? cEncoderCountsPicometres : 0;
    noteReaction(drive); // a drive that has had no command has nothing to stop
    piCECatMaster->setCycleTime(psQN_Lxc40->EcatCycleTime);
}

void initialise(u16 drive)
{
    Log::trace(cDebugInitialisation, "\nI: LXC40. Initialisation complete, set parameter for drive: %d", drive);
    setParameter(drive);
    setState(drive, eFLG_Init);
    nameGantry(drive);
    RealTime::RT_sleepMS(cSettleTime);
}

// --- Service ---

void serveCommand(u16 drive, u8& retries)
{
    clearState(drive, eFLG_Done);
    const Command command = readCommand(drive, &retries);
    const DV::Order order(arrivalOf(drive));
    awaitNextStop(drive);
    setRunning(drive, command.code);
    setState(drive, eFLG_Busy);

    if (command.code != eCMD_doNothing)
        Log::trace(NCmdLine::cDebugInformation,
                   "\nI: LXC40. Command, Drv: %d, CmdNo: %d, Par0..3: 0x%x, 0x%x, 0x%x, 0x%x Sema: %d, SemaCnt: %d\n",
                   drive, command.code, command.P0, command.P1, command.P2, command.P3, *pWriteSemaphor, retries);
    quitCommand(drive, static_cast<int>(runCommand(command)));
    setRunning(drive, eCMD_doNothing); // a cancel that stays would keep an application from ever switching the drive on
}

void askForFault(u16 drive)
{
    const u32 error = DV::DCMD_getError(drive);
    if (statusOf(drive).Error == eERR_VX2Fault && error != 0)
        statusOf(drive).Error = static_cast<u16>(error);
}

} // namespace

void Lxc40Thread(void* itsDrive)
{
    const u16 drive = static_cast<u16>(*static_cast<const u32*>(itsDrive));
    Log::trace(cDebugDetails, "\nI: LXC40. starting lxc40 task for drive: %x\n", drive);
    if (drive == 0)
        Cyclic::installRTFunction(doLXC40Cyclic, Cyclic::eCycle_Application);
    showHostPresence(false);
    clearRecords(drive);

    localsOf(drive).State = eS40_WaitMachineReady;
    RealTime::RT_waitNextNRTCycle();
    RealTime::waitUntil([] { return psMachineData->Paramized != 0; });
    initialise(drive);

    localsOf(drive).State = eS40_WaitCmd;
    for (u8 retries = 0;;) {
        RealTime::RT_waitNextNRTCycle();
        if (mustReact(drive) && reactWithoutCommand(drive))
            continue;
        if (hasNewCommand(drive))
            serveCommand(drive, retries);
        else
            askForFault(drive);
    }
}

} // namespace NLxc40
