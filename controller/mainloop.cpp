// The life of the controller:
//
//   command line -> modules start in order -> interrupts come -> command word, once a second -> modules close
//
// The command word in block "PROGRAM_ACTUAL" is the only way in which other processes steer this program.
#include "mainloop.h"

#include "CCreateObjectDictionary.h"
#include "CECatMaster.h"
#include "CParamFile.h"
#include "CUtil.h"
#include "Fill.h"
#include "Nz7FileNames.h"
#include "application.h"
#include "commandline.h"
#include "cyclic.h"
#include "diagnostics.h"
#include "display.h"
#include "drive.h"
#include "drive_state_machine.h"
#include "eeprom.h"
#include "errorcodes.h"
#include "errortext.h"
#include "fieldbus.h"
#include "fpga.h"
#include "iec61800_7_201.h"
#include "krt88.h"
#include "log.h"
#include "lxc40.h"
#include "noncyclic.h"
#include "nutrunner.h"
#include "pg.h"
#include "power.h"
#include "profibus.h"
#include "program.h"
#include "qn047100001.h"
#include "realtime.h"
#include "scope.h"
#include "score.h"
#include "sg.h"
#include "skeletons.h"
#include "startstop.h"
#include "target.h"
#include "typeplate.h"
#include "vx2.h"
#include "zfbus4.h"

#include <QFile>

#include <cstdio>
#include <optional>
#include <sys/socket.h>
#include <sys/un.h>

namespace {

using NCmdLine::cDebugErrors;
using NCmdLine::sCmdLine;

constexpr int cDone = 0;
constexpr int cRestart = 77;

// --- Start ---

// For the modules that read the user's file ("-p"). In place of one that can't be read they would write their defaults,
// and the machine would run without its limits, stopping inputs and fault reactions.
template<u32 (*start)(void*)>
u32 withUserFile(void* argument)
{
    const QString name = QString::fromLocal8Bit(sCmdLine.ParameterFile);
    if (!name.isEmpty() && CParamFile::isUnreadable(true, name))
        return eERR_WrongParameterValue;
    return start(argument);
}

struct Module {
    const char* name;
    u32 (*start)(void*);
    const bool* option = nullptr; // of a module that runs only on request
};
constexpr Module cModules[] = {
    { "Errors", NDriveErrors::initModule },
    { "Realtime", RealTime::initModule },
    { "Log", Log::initModule },
    { "047100001", QN47100001::initModule },
    { "TypePlate", NTypePlate::initModule },
    { "zfbus-4", NZfbus4::initModule },
    { "Target", TG::initModule },
    { "FPGA", NFPGA::initModule },
    { "Cyclic", Cyclic::initModule },
    { "NCyclic", NCyclic::initModule },
    { "Power", NPower::initModule },
    { "Scope", SCOPE::initModule },
    { "DSM", NDriveStateMachine::initModule },
    { "SG", SG::Init_SG },
    { "PG", PG::Init_PG },
    { "Drive", DV::initModule },
    { "Fieldbus", NFieldbus::initModule, &sCmdLine.bFieldbus },
    { "NutRun", NNutrunner::initModule, &sCmdLine.bNutrunner },
    { "Application", withUserFile<NApplication::initModule>, &sCmdLine.bApplication },
    { "KRT88", withUserFile<NKrt88::initModule>, &sCmdLine.bKrt88 },
    { "VX2", NVX2::initModule, &sCmdLine.bVX2 },
    { "DS402", NIEC61800_7_201::initModule, &sCmdLine.bDS402 },
    { "PROFI", NProfibus::initModule, &sCmdLine.bProfibus },
    { "SCORE", withUserFile<NScore::initModule>, &sCmdLine.bScore },
    { "ECAT_MASTER", NECatMaster::initModule, &sCmdLine.bEthercatMaster },
    { "LXC40", withUserFile<NLxc40::initModule>, &sCmdLine.bLxc40 },
    { "CAN", withUserFile<NCAN::initModule>, &sCmdLine.bCAN },
    { "OEM", withUserFile<NOEM::initModule>, &sCmdLine.bOEM },
};

// A second controller would clear the images of the drives that the first one moves. The name belongs to this process
// until it ends, however it ends.
bool isOnlyController()
{
    constexpr sockaddr_un cName { AF_UNIX, "\0motionctl" };
    static const int owner = socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    static const bool isOwner = bind(owner, reinterpret_cast<const sockaddr*>(&cName), sizeof cName) == 0;
    return isOwner;
}

// The caller sees only the low byte of the code, and must not take a failure for a success or for a restart.
int exitStatusOf(u32 code)
{
    const int status = code & 0xFF;
    return code != 0 && (status == cDone || status == cRestart) ? 1 : status;
}

void waitForInterrupts()
{
    for (int n = 0; n < 10; ++n) {
        std::printf("\nmain.wait interrupt: %d", n);
        std::fflush(stdout);
        RealTime::RT_sleepMS(1000);
        if (RealTime::ValidInterruptCount == 0)
            return;
    }
}

u8 busInputs() // 0 to 7
{
    return NZfbus4::pIO_In[offsetof(NZfbus4::tsIoInImage, inputs)];
}

u8 localInputs()
{
    return NZfbus4::pIO_In[offsetof(NZfbus4::tsIoInImage, local_inputs)];
}

void resetTimingMaxima()
{
    TG::tsMachineData& machine = *TG::psMachineData;
    machine.ISR_to_CyclicStartTimeMax = 0;
    machine.ISR_CycleTime_Deviation_Max = 0;
    machine.ISR_to_FPGA_WriteTimeMax = 0;
    machine.FPGA_ReadToWriteTimeMax = 0;
    machine.CyclicTask_RunTime_Max = 0;
    machine.TimingState = 0;
    machine.TimingCount = 0;
}

void enableMachine(int argc, char** argv)
{
    const u32 serial = iCTypePlate.mUnit.SerialNumber;
    std::puts("\n  ... startup successfull");
    std::printf("\n  ... PCI-Version: %x", QN47100001::getFPGAVersion());
    std::printf("\n  ... SerialNo: %d, 0x%x", serial, serial);
    std::printf("\n  ... enable interrupt");
    std::fflush(stdout);

    startCycle();
    if (!sCmdLine.bNoInterruptWait)
        waitForInterrupts();

    RealTime::RT_sleepMS(1000);
    insertProgramInformations(argc, argv);
    std::printf("\n  ... Inputs (0-7): %x", busInputs());
    std::printf("\n  ... Program Version: V1.2");
    std::fflush(stdout);

    TG::psMachineData->ZeroDataTelegramCounter = 0; // what the start has caused doesn't count
    resetTimingMaxima();
}

// --- Commands ---

constexpr u32 cTerminate = 1 << 0; // in the plain loop these are bits, with -pq2 whole values
constexpr u32 cShowTimes = 1 << 1;
constexpr u32 cRestartProgram = 1 << 2;
constexpr u32 cWriteTypePlateOld = 5;
constexpr u32 cRescanEtherCAT = 17;
constexpr u32 cShowFPGA = 18;
constexpr u32 cWriteTypePlate = 128;

bool isSetMacWanted = false;

u32 command()
{
    return TG::psProgramData->eO0A01_State;
}

void clearCommand()
{
    TG::psProgramData->eO0A01_State = 0;
}

// One second of the main loop. The result is the exit status once the program shall stop.
std::optional<int> passPlain()
{
    if (RealTime::ValidInterruptCount != 0) {
        std::puts("\n!!!! ERR, No Interrupt");
        std::fflush(stdout);
        return cDone;
    }
    RealTime::RT_sleepMS(1000);
    if ((command() & cShowTimes) != 0)
        computeProressTimes();
    if ((busInputs() & 1 << 1) != 0)
        resetTimingMaxima();

    const u32 word = command();
    if (word == cWriteTypePlate) {
        Log::trace(cDebugErrors, "\nWriting Typeplate by WB3\n");
        NTypePlate::psTypePlate->SerialNumber = 0; // makes the module write it when it closes
        clearCommand();
        return cRestart;
    }
    if ((word & (cRestartProgram | cTerminate)) != 0) {
        Log::trace(cDebugErrors, "\nProgramm terminated by WB3\n");
        return (word & cRestartProgram) != 0 ? cRestart : cDone;
    }
    if (sCmdLine.bForever || busInputs() != 0)
        return {};
    Log::trace(cDebugErrors, "\nProgramm terminated by Input-0\n");
    return cDone;
}

// The next export makes the dictionary anew, with what is on the bus then.
void removeDictionary()
{
    const QString path = CCreateObjectDictionary::path(Nz7FileNames::DEFAULT_ODICT_FILENAME);
    Log::trace(cDebugErrors, "\nWB3_command. Rescann EtherCAT configuration. remove odict: '%s' ...\n",
               path.toLocal8Bit().constData());
    QFile::remove(path);
}

std::optional<int> obeyPQ2()
{
    switch (command()) {
    case cRescanEtherCAT:
        Log::trace(cDebugErrors, "\nWB3_command. Rescann EtherCAT configuration ... PlugIn: %x\n", 0u);
        clearCommand();
        piCECatMaster->enableConfiguration(NECatMaster::eEC_ScanBus);
        removeDictionary();
        return cRestart;
    case cWriteTypePlate:
    case cWriteTypePlateOld:
        Log::trace(cDebugErrors, "\nWB3_command. Writing Typeplate ...\n");
        NTypePlate::psTypePlate->SerialNumber = 0;
        NTypePlate::writeTypePlateFromFile();
        isSetMacWanted = true;
        clearCommand();
        return cRestart;
    case cRestartProgram:
        Log::trace(cDebugErrors, "\nWB3_command. restart ...\n");
        clearCommand();
        return cRestart;
    case cTerminate:
        Log::trace(cDebugErrors, "\nWB3_command. terminate ...\n");
        clearCommand();
        return cDone;
    case cShowFPGA:
        Log::trace(cDebugErrors, "\nWB3_command. show FPGA ...\n");
        showFPGA();
        clearCommand();
        return {};
    default:
        return {};
    }
}

std::optional<int> passPQ2()
{
    if (RealTime::ValidInterruptCount != 0) {
        Log::trace(cDebugErrors, "\n!!!! ERR, No Interrupts. stopping firmware!\n");
        return cDone;
    }
    RealTime::RT_sleepMS(1000);
    if ((command() & cShowTimes) != 0)
        computeProressTimes();
    if (const std::optional<int> status = obeyPQ2())
        return status;

    if (sCmdLine.bForever || (localInputs() & 1) != 0)
        return {};
    Log::trace(cDebugErrors, "\nWB3_command. exit by input ...\n");
    clearCommand();
    return cDone;
}

int runUntilStopped()
{
    std::optional<int> status;
    while (!status)
        status = sCmdLine.bPQ2 ? passPQ2() : passPlain();
    return *status;
}

} // namespace

u32 startModules()
{
    for (const Module& module : cModules)
        if (module.option == nullptr || *module.option)
            StartStop::QueueStartUpFunction(module.start, module.name, nullptr);
    std::puts("\n\n  ... main.startup");
    const u32 error = StartStop::DoStartUp();
    if (error != 0)
        std::printf("\n!!!! startup failed. Code: 0x%x\n", error);
    return error;
}

void startCycle()
{
    TG::psMachineData->ZeroDataTelegramCounter = 0;
    TG::psMachineData->MachineState = 1;
    Cyclic::enableCyclicTaskListExecution(true);
}

int runController(int argc, char** argv)
{
    std::puts("\n****************** Starting Brenna V2.1 (" CONTROLLER_EDITION ") ******************");

    u32 exportResult = 0;
    if (executeCommandLine(argc, argv, exportResult))
        return exitStatusOf(exportResult);

    if (!isOnlyController()) {
        std::puts("\n!!!! startup failed. motionctl is running already");
        return 1;
    }
    if (const u32 error = startModules()) {
        StartStop::DoShutDown();
        return exitStatusOf(error);
    }
    enableMachine(argc, argv);
    const int status = runUntilStopped();

    std::printf("\nstopping programm ..... %i", status);
    DV::setStateDisplay(DV::eDigit_S, DV::eDigit_t, DV::eDigit_o, DV::eDigit_P);
    RealTime::RT_sleepMS(100);
    StartStop::DoShutDown();
    if (isSetMacWanted)
        setMAC(iCTypePlate.mUnit.SerialNumber & 0xFFFFFF);
    std::puts("\n************** End ***************");
    std::printf("\nreturn ..... %i", status);
    std::fflush(stdout);
    return status;
}

int setMAC(u32 serial)
{
    if (!iCEEProm.isAvailable(eDT_OptionA)) {
        std::printf("\nsetMAC() option not available-");
        return 0;
    }
    std::puts("\nsetMAC(). writing eeprom ...");
    CUtil::executeScript("/bin/progEtherCatEeprom.sh -w");

    const QString digits = hex(serial & 0xFFFFFF, 6);
    std::printf("\nsetMAC() option  available. SNo: %x, Str: '%s'", serial, digits.toLatin1().constData());
    const QString command = QString("/bin/progEtherCatEeprom.sh -m " CONTROLLER_MAC_PREFIX ":%1:%2:%3")
                                .arg(digits.mid(0, 2), digits.mid(2, 2), digits.mid(4, 2));
    std::printf("\nsetMAC(). writing MAC-address(%s) to option board ...\n", command.toLatin1().constData());
    CUtil::executeScript(command);
    return 0;
}
