// The EtherCAT master. Its supervisor brings the bus up and hands it to the cyclic task for as long as it is complete:
//
//                    configured                   all slaves operate
//   start -> Init ---------------> PreOperating  ------------------->  Operating
//              |                   (it exchanges) <-------------------  (the cyclic task exchanges)
//              +--> Fault                         a slave or the link is lost
//
// A new configuration, from whichever task, makes it Idle. Only doModuleCommand() leads out of Idle and Fault.
#include "CECatMaster.h"

#include "CECatBase.h"
#include "CParamFile.h"
#include "commandline.h"
#include "cyclic.h"
#include "errorcodes.h"
#include "log.h"
#include "noncyclic.h"
#include "startstop.h"
#include "turn.h"
#include "z7tOdict.h"
#include "z7tShm.h"

#include <QTime>

#include <cstdio>
#include <cstring>

using namespace NECatMaster;
using NCmdLine::cDebugInformation;

tsECatActual* NECatMaster::psAct = nullptr;
u8* NECatMaster::psPDOs = nullptr;
CECatMaster iCECatMaster;
CECatMaster* const piCECatMaster = &iCECatMaster;

namespace {

constexpr char cDefaultConfigurationFileName[] = "EC_BusConfiguration";
constexpr int cSupervisorPriority = 11;

// Times, ms
constexpr u8 cDefaultCycleTime = 10;
constexpr int cPauseBeforeInit = 2000;
constexpr int cPauseBeforeConfiguration = 5000; // the supervisor and the users of the bus notice that it is idle
constexpr int cPauseWithoutWork = 100;
constexpr int cPauseInUnknownState = 1000;

int ThreadId = 0;
std::atomic<void (*)(u32)> pFunction { nullptr };
std::atomic<int> configurationCount { 0 };

// The supervisor and whoever configures the bus take turns: a rescan may be asked for while the bus is still coming up.
std::atomic<bool> isBusTaken { false };

// --- Exchange ---

void doInternalCyclicFunction()
{
    if (!piCECatBase->canExchange())
        return;
    ++psAct->ECM_CYCLE_COUNTER;
    piCECatBase->receiveInputs();
    if (void (*function)(u32) = pFunction)
        function(psAct->ECM_STATE);
    piCECatBase->sendOutputs();
}

void doCyclicFunction()
{
    if (psAct->ECM_EXCHANGE_ACTIVE != 0)
        doInternalCyclicFunction();
}

void doNonCyclicFunction()
{
    ++psAct->ECM_NRT_COUNTER;
}

// --- Configuration ---

void announceConfiguration(u16 mode)
{
    std::printf("\nCECatMaster::enableConfiguration(%d). Mode: %d\n", configurationCount++, mode);
    std::fflush(stdout);
    if (psAct != nullptr)
        psAct->ECM_STATE = eECM_Idle;
    RealTime::RT_sleepMS(cPauseBeforeConfiguration);
}

u32 setUpBus(u16 mode, const QString& file)
{
    if (mode != eEC_ScanBus) {
        const u32 error = piCECatBase->loadDeviceDriver();
        if (mode == eEC_LoadXmlFile)
            std::printf("\nCECatMaster::loadDeviceDriver. result: %d", error);
        if (error != 0)
            return error;
    }
    if (const u32 error = piCECatBase->parseECatConfigurationFile(mode, file))
        return error;
    if (mode == eEC_LoadXmlFile)
        CECatBase::showConfigurationFile(piCECatBase->configuration());
    return piCECatBase->configureDevices();
}

// The caller has the turn.
u32 configure(u16 mode)
{
    if (psAct != nullptr) { // another configuration may have ended meanwhile
        psAct->ECM_STATE = eECM_Idle;
        psAct->ECM_EXCHANGE_ACTIVE = 0;
    }
    const QString file = CParamFile::path(true, cDefaultConfigurationFileName);
    std::printf("\nCECatMaster::enableConfiguration. File: %s", qPrintable(file));
    piCECatBase->stopCycle();

    constexpr const char* cModeNames[] = { "eEC_LoadBinaryFile", "eEC_LoadXmlFile", "eEC_ScanBus" };
    if (mode < std::size(cModeNames)) {
        std::printf("\nCECatMaster::enableConfiguration. %s", cModeNames[mode]);
        return setUpBus(mode, file);
    }
    if (mode == eEC_UnLoad)
        std::printf("\nCECatBase::enableConfiguration(). eEC_UnLoad");
    return piCECatBase->unloadDeviceDriver();
}

// --- Supervisor ---

void enterPreOperating()
{
    const tsConfFile& bus = piCECatBase->configuration();
    psAct->ECM_NO_CONF_SLAVES = psAct->ECM_NO_SLAVES = static_cast<u8>(bus.noOfDevices);
    psAct->ECM_NO_IN_OBJ = static_cast<u8>(bus.noOfInputObjects);
    psAct->ECM_NO_OUT_OBJ = static_cast<u8>(bus.noOfOutputObjects);
    psAct->ECM_ENABLED = 1;
    psAct->ECM_STATE = eECM_PreOperating;

    constexpr char cChange[] = "\nCECatMaster.Thread().eECM_Init. change state to 'eECM_PreOperating' ...";
    constexpr char cInputs[] = "\nCECatMaster.Thread().eECM_Init. ECM NoOfInputObjects : ";
    constexpr char cOutputs[] = "\nCECatMaster.Thread().eECM_Init. ECM NoOfOutputObjects: ";
    Log::trace(cDebugInformation, "%s%s%d%s%d", cChange, cInputs, bus.noOfInputObjects, cOutputs,
               bus.noOfOutputObjects);
    std::printf("%s%s%d\n%s%d\n", cChange, cInputs, bus.noOfInputObjects, cOutputs, bus.noOfOutputObjects);
}

void loadConfiguration()
{
    RealTime::RT_sleepMS(cPauseBeforeInit);
    psAct->ECM_EXCHANGE_ACTIVE = 0;
    Log::trace(cDebugInformation, "\nCECatMaster.Thread().Init. loading configuration file");
    announceConfiguration(eEC_LoadXmlFile);

    const RealTime::Turn turn(isBusTaken);
    const u32 error = psAct->ECM_FAULT = configure(eEC_LoadXmlFile);
    if (error == 0) {
        piCECatMaster->getObjectPointer();
        piCECatBase->configureDomainInfoList();
        enterPreOperating();
    } else {
        psAct->ECM_STATE = eECM_Fault;
        Log::trace(cDebugInformation, "\nCECatMaster.Thread().Init. change state to 'eECM_Fault'. Fault: '%d' ...",
                   error);
    }
    std::fflush(stdout);
}

void publishBusState()
{
    const EcDomainState domain = piCECatBase->checkDomainState();
    psAct->ECM_WORK_CNT = domain.workingCounter;
    psAct->ECM_WORK_CNT_STATE = domain.workingCounterState;
    psAct->ECM_WORK_CNT_RED_ACTIVE = domain.redundancyActive;
    const EcMasterState master = piCECatBase->checkMasterState();
    psAct->ECM_SLAVES_RESP = master.slavesResponding;
    psAct->ECM_AL_STATES = master.states;
}

bool isBusComplete()
{
    constexpr u32 cAllStates = eEcInit | eEcPreOp | eEcSafeOp | eEcOp | eEcLinkUp;
    return (psAct->ECM_AL_STATES & cAllStates) == (eEcOp | eEcLinkUp)
           && psAct->ECM_SLAVES_RESP == psAct->ECM_NO_CONF_SLAVES;
}

void traceChange(const char* change)
{
    Log::trace(cDebugInformation, "\nCECatMaster.Thread(%s).%s",
               qPrintable(QTime::currentTime().toString("HH:mm:ss.zzz")), change);
}

void waitForSlaves()
{
    psAct->ECM_EXCHANGE_ACTIVE = 0;
    doInternalCyclicFunction();
    publishBusState();
    if (!isBusComplete())
        return;
    psAct->ECM_STATE = eECM_Operating;
    psAct->ECM_EXCHANGE_ACTIVE = 1;
    psAct->ECM_FAULT = piCECatBase->startCycle();
    traceChange("eECM_PreOperating. change state to 'eECM_Operating'");
}

void watchSlaves()
{
    publishBusState();
    if (isBusComplete())
        return;
    psAct->ECM_STATE = eECM_PreOperating;
    psAct->ECM_EXCHANGE_ACTIVE = 0;
    piCECatBase->stopCycle();
    traceChange("eECM_Operating.    change state to 'eECM_PreOperating'");
}

void superviseBus()
{
    const RealTime::Turn turn(isBusTaken);
    if (psAct->ECM_STATE == eECM_PreOperating)
        waitForSlaves();
    else if (psAct->ECM_STATE == eECM_Operating)
        watchSlaves();
}

void supervise()
{
    switch (psAct->ECM_STATE) {
    case eECM_Init:
        return loadConfiguration();
    case eECM_PreOperating:
    case eECM_Operating:
        return superviseBus();
    case eECM_Idle:
        psAct->ECM_EXCHANGE_ACTIVE = 0;
        return RealTime::RT_sleepMS(cPauseWithoutWork);
    case eECM_Fault:
        psAct->ECM_EXCHANGE_ACTIVE = 0;
        piCECatBase->stopCycle();
        return RealTime::RT_sleepMS(cPauseWithoutWork);
    case eECM_WaitDisable:
        return RealTime::RT_sleepMS(cPauseWithoutWork);
    default:
        return RealTime::RT_sleepMS(cPauseInUnknownState);
    }
}

void Thread(void*)
{
    for (;;) {
        ++psAct->ECM_THREAD_CNT;
        supervise();
        const int period = psAct->ECM_CYCLE_TIME; // a 0 from the network must not make a real-time task spin
        RealTime::RT_sleepMS(period != 0 ? period : cDefaultCycleTime);
    }
}

u32 notFound(const char* what)
{
    std::printf("\nNECatMaster::initModule() %s == NULL", what);
    return eERR_ShmNotFound;
}

} // namespace

// --- Module ---

u32 NECatMaster::initModule(void*)
{
    std::printf("\nNECatMaster::initModule() <<<<<<<<<<<<<<<<<<<<<");
    if (shm_getHandleByName(NShMem::cSHM_GlobalMemoryName) == nullptr)
        return notFound("GLOBAL. pShMem");
    psAct = NShMem::findBlock<tsECatActual>(NShMem::eBlock_ECat);
    void* area = shm_getHandleByName(NShMem::cECatSharedMemoryName);
    if (area == nullptr)
        return notFound("ETHCAT. pShMem");
    psPDOs = static_cast<u8*>(shmMu_findBlock(area, cImageBlock, cImageSize));
    if (psAct == nullptr)
        return notFound("psAct");
    if (psPDOs == nullptr)
        return notFound("psPDOs");

    std::memset(psPDOs, 0, cImageSize);
    const u32 result = piCECatMaster->initModule();
    StartStop::QueueShutDownFunction(closeModule, "ECAT_MASTER");
    std::printf("\nNECatMaster::initModule() result: %d >>>>>>>>>>>>>>>>>>>>>\n", result);
    return result;
}

void NECatMaster::closeModule()
{
    piCECatMaster->closeModule();
}

u32 CECatMaster::initModule(u16, u16)
{
    std::printf("\nCECatMaster::initModule() <<<<<<<<<<<<<<<");
    if (psAct == nullptr) {
        std::printf("\nCECatMaster::initModule() psAct == NULL, psAct: 0, adr(psAct): %lx\n", addressNumber(&psAct));
        return eERR_ShmNotFound;
    }
    pFunction = nullptr;
    *psAct = {};
    psAct->ECM_HW_AVAILABLE = 1;
    psAct->ECM_CYCLE_TIME = cDefaultCycleTime;
    psAct->ECM_STATE = eECM_Init;

    ThreadId =
        RealTime::RT_createThread("CECatMaster", cSupervisorPriority, false, false, Thread, nullptr, false, true);
    const u32 result = ThreadId == 0 ? u32 { eERR_TaskCreate } : 0;
    if (result == 0) {
        NCyclic::installNRTFunction(doNonCyclicFunction, NCyclic::eNCycle_EtherCAT);
        Cyclic::installRTFunction(doCyclicFunction, Cyclic::eCycle_EtherCAT);
    }
    std::printf("\nCECatMaster::initModule() Result: %d >>>>>>>>>>>>>>>\n", result);
    return result;
}

int CECatMaster::closeModule()
{
    psAct->ECM_STATE = eECM_WaitDisable;
    piCECatBase->stopCycle();
    RealTime::RT_sleepMS(2);
    RealTime::RT_deleteThread(std::exchange(ThreadId, 0));
    Cyclic::deinstallRTFunction(doCyclicFunction, Cyclic::eCycle_EtherCAT);
    NCyclic::deinstallNRTFunction(doNonCyclicFunction, NCyclic::eNCycle_EtherCAT);
    enableConfiguration(eEC_UnLoad); // a scan that the supervisor has begun ends before the driver is stopped
    return 0;
}

// --- Operations ---

u32 CECatMaster::enableConfiguration(u16 mode)
{
    announceConfiguration(mode);
    const RealTime::Turn turn(isBusTaken);
    return configure(mode);
}

u32 CECatMaster::doModuleCommand(u32 cmd, u32 mode)
{
    psAct->ECM_STATE = eECM_Idle;
    std::printf("\nCECatMaster::doModuleCommand(). Cmd: %d, Mode: %d call enableConfiguration", cmd, mode);
    const u32 result = enableConfiguration(static_cast<u16>(mode));
    std::printf("\nCECatMaster::doModuleCommand().");
    psAct->ECM_FAULT = result;
    if (result == 0)
        psAct->ECM_STATE = eECM_Init;
    return result;
}

u32 CECatMaster::setCycleTime(u8 ms)
{
    if (psAct == nullptr)
        return 0;
    psAct->ECM_CYCLE_TIME = ms != 0 ? ms : cDefaultCycleTime;
    Log::trace(cDebugInformation, "\nCECatMaster::setCycleTime(). CycleTime: %d", psAct->ECM_CYCLE_TIME);
    return 0;
}

u8 CECatMaster::getState() const
{
    return psAct != nullptr ? psAct->ECM_STATE : u8 { eECM_Idle };
}

u32 CECatMaster::getFault() const
{
    return psAct != nullptr ? psAct->ECM_FAULT : 0;
}

u32 CECatMaster::readSDO(u16 device, u16 index, u16 subIndex, void* data, u32 size, u32* resultSize, u32* abortCode)
{
    return piCECatBase->readSDO(device, index, subIndex, data, size, resultSize, abortCode);
}

u32 CECatMaster::writeSDO(u16 device, u16 index, u16 subIndex, void* data, u32 size, u32* abortCode)
{
    return piCECatBase->writeSDO(device, index, subIndex, data, size, abortCode);
}

// --- Process image ---

void* CECatMaster::getObjectAddress(i16 device, u16 index, u16 subIndex) const
{
    const u32 offset = piCECatBase->getObjectOffset(device, index, subIndex);
    return offset == CECatBase::cNoOffset || psPDOs == nullptr ? nullptr : psPDOs + offset;
}

std::optional<Entry> CECatMaster::getEntry(i16 device, u16 index, u16 subIndex) const
{
    u8* address = static_cast<u8*>(getObjectAddress(device, index, subIndex));
    const tsConfFile& bus = piCECatBase->configuration();
    for (int number = 0; address != nullptr && number < bus.noOfObjects; ++number) {
        const tsConfObject& object = bus.objects[number];
        const CECatBase::tsDomainAddress place = piCECatBase->addressOf(number);
        if (psPDOs + place.byteOffset == address && object.index == index
            && static_cast<u8>(object.subIndex) == static_cast<u8>(subIndex))
            return Entry { address, place.bitPosition, static_cast<u8>(object.bitSize), object.hasSign() };
    }
    return {};
}

u32 CECatMaster::installCyclicUserFunction(void (*function)(u32))
{
    pFunction = function;
    return 0;
}

void CECatMaster::CyclicCallBack(u32)
{
    for (const CECatBase::tsObjCopyEntry& outputs : piCECatBase->copyList())
        if (outputs.copySize != 0)
            std::memcpy(outputs.destination, outputs.source, outputs.copySize);
}

// The addresses are printed for whoever has to find out why the domain and the process image aren't the same memory.
u32 CECatMaster::getObjectPointer()
{
    const void* pVT_Inputs = getObjectAddress(-1, 0x3001, 1);
    const void* pVT_Outputs = getObjectAddress(-1, 0x3101, 1);
    installCyclicUserFunction(CyclicCallBack);

    int status = 0;
    const void* image = shm_getObjectPtr(cWholeImageObject, &status, 0, 0, 0);
    const void* domain = piCECatBase->domain();
    const void* data = piCECatBase->domainData();
    using Named = std::pair<const void*, const char*>;
    for (const auto& [address, name] :
         { Named { domain, "pEC_Domain" }, { data, "pEC_Domain_Data" }, { image, "pVoid" } })
        if (address == nullptr)
            std::printf("\nCECatMaster::getObjectPointer(). %s == NULL", name);
    std::printf("\nCECatMaster::getObjectPointer(). pEC_Domain: %lx, DomainAll: %lx, DomainData: %lx",
                addressNumber(domain), addressNumber(image), addressNumber(data));
    std::printf("\nCECatMaster::getObjectPointer(). pInputs: %lx, pOutputs: %lx\n", addressNumber(pVT_Inputs),
                addressNumber(pVT_Outputs));
    return 0;
}
