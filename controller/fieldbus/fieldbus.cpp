// The frame for a further fieldbus: parameters, a task, and the places in the cycle where a bus would be served.
#include "fieldbus.h"

#include "CParamReader.h"
#include "cyclic.h"
#include "errorcodes.h"
#include "log.h"
#include "moduletasks.h"
#include "noncyclic.h"
#include "objectwriter.h"
#include "startstop.h"
#include "target.h"

namespace NFieldbus {

tsFieldBus* psFieldBus = nullptr;

namespace {

constexpr NShMem::ValueName cBusTypes[] = { Z7_VALUE(FBT_None), Z7_VALUE(FBT_EtherCat), Z7_VALUE(FBT_Profibus_DP) };
constexpr NShMem::ValueName cBusStates[] = { Z7_VALUE(FBS_Idle), Z7_VALUE(FBS_Init), Z7_VALUE(FBS_Operate) };
constexpr NShMem::BitName cBusFlags[] = { Z7_BIT(cFBF_BusAvail), Z7_BIT(cFBF_BusError), Z7_BIT(cFBF_BusWDog) };

constexpr NShMem::Row cObjects[] = {
    NShMem::group("FIELDBUS"),
    Z7_OBJECT(0, UNIT_U32, tsFieldBus, Version),
    NShMem::group("ACTUAL"),
    Z7_OBJECT(1, UNIT_U64, tsFieldBus, runtime),
    Z7_OBJECT(2, UNIT_U8, tsFieldBus, bus_state).with(cBusStates),
    Z7_OBJECT(3, UNIT_U16, tsFieldBus, bus_flags).with(cBusFlags),
    NShMem::end(),
    NShMem::group("PARAMS"),
    Z7_OBJECT(4, UNIT_U8, tsFieldBus, bus_type).with(cBusTypes),
    Z7_OBJECT(5, UNIT_U32, tsFieldBus, bit_rate),
    NShMem::end(),
    NShMem::end(),
};
static_assert(NShMem::isSound(cObjects, sizeof(tsFieldBus)));

int threadSlot = 0;

void doRealTime() { }
void doNonRealTime() { }

void FieldbusThread(void*)
{
    constexpr char cGreeting[] = "\n  ... Starte Feldbus Task";
    Log::writeRT(cGreeting, sizeof cGreeting - 1);
    RealTime::waitUntil([] { return TG::psMachineData->MachineState != 0; });
    psFieldBus->bus_flags = cFBF_BusAvail;
    psFieldBus->bus_state = FBS_Idle;

    for (i64 wakeUp = 0;; wakeUp = RealTime::RT_getTimeNS()) {
        psFieldBus->runtime = static_cast<u64>(RealTime::RT_getTimeNS() - wakeUp);
        RealTime::RT_waitNextNRTCycle();
    }
}

} // namespace

u32 Init_FieldbusParameter()
{
    CParamFile file;
    file.openParamFile(true, "fieldbus.xml", true);
    CParamReader reader(&file, "PARAMETER");
    psFieldBus->Version = reader.read<u32>("Version", 0x100);
    psFieldBus->bus_type = reader.read<u8>("bus_type", FBT_EtherCat);
    psFieldBus->bit_rate = reader.read<u32>("bit_rate", 12'000'000);
    return reader.result();
}

u32 initModule(void*)
{
    if (!NShMem::mapCleared(psFieldBus, NShMem::eBlock_Fieldbus))
        return eERR_ShmNotFound;
    Init_FieldbusParameter(); // the defaults will do
    StartStop::QueueShutDownFunction(closeModule, "Fieldbus");
    if (const u32 error = RealTime::startModuleTask(threadSlot, "TA_FB", FieldbusThread))
        return error;
    Cyclic::installRTFunction(doRealTime, Cyclic::eCycle_Application);
    NCyclic::installNRTFunction(doNonRealTime, NCyclic::eNCycle_Fieldbus);
    return 0;
}

void closeModule()
{
    RealTime::endModuleTask(threadSlot);
}

u32 writeObjectDictionary(CCreateObjectDictionary*, u32 base)
{
    NShMem::writeBlock(NShMem::eBlock_Fieldbus, cObjects, base);
    return 0;
}

} // namespace NFieldbus
