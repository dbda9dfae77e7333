// The state of the power unit. A machine without one of the current family has nothing to wait for: its power is on.
#include "power.h"

#include "errorcodes.h"
#include "startstop.h"
#include "target.h"

namespace NPower {

namespace {

using namespace TG;

// The flags that make the unit count as faulty at all. Some of them have no code, and two that have one aren't here.
constexpr u32 cFaults = 0x1F4F3D;

// The most important first.
constexpr struct {
    u32 flag;
    i32 code;
} cCodes[] = {
    { cPFR_PowerOff, eERR_PowerOff },
    { cPFR_InputPhasesLost, eERR_InputLost },
    { cPFR_DC0_VoltageFault, eERR_DC0_Voltage },
    { cPFR_DC1_VoltageFault, eERR_DC1_Voltage },
    { cPFR_DC2_VoltageFault, eERR_DC2_Voltage },
    { cPFR_OverVoltage, eERR_Overvoltage },
    { cPFR_UnderVoltage, eERR_Undervoltage },
    { cPFR_ChopperOverload, eERR_ChopperOverload },
    { cPFR_ChopperIIt, eERR_IIt_RChopper },
    { cPFR_DCDC_ConverterFault, eERR_DCDC_ConverterFault },
    { cPFR_DCDC_Overload, eERR_DCDC_Overload },
    { cPFR_PFC_Fault, eERR_PFC_Fault },
    { cPFR_Preload, eERR_Preload },
    { cPFR_PowerIIt, eERR_IIt_Power },
};

} // namespace

bool isPowerOk()
{
    return (psPowerData->PowerFlagRegister & cFaults) == 0;
}

i32 PWR_getActualState()
{
    if (isPowerOk())
        return 0;
    const u32 flags = psPowerData->PowerFlagRegister;
    for (const auto& entry : cCodes)
        if ((flags & entry.flag) != 0)
            return entry.code;
    return 0;
}

u32 initModule(void*)
{
    const bool hasUnit = psMachineData->VX3_Power == 1;
    psPowerData->state = hasUnit ? e_idle : e_running;
    psPowerData->error = 0;
    psPowerData->PowerFlagRegister = hasUnit ? u32 { cPFR_PowerOff } : 0;
    if (hasUnit)
        StartStop::QueueShutDownFunction(closeModule, "Power");
    return 0;
}

void closeModule() { }

} // namespace NPower
