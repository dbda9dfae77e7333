// Loads the ratings of the unit and of its power supply, and derives what protects the brake resistor.
#include "CParamReader.h"
#include "blockloaders.h"
#include "driveunits.h"
#include "saturated.h"
#include "target.h"

#include <cmath>

namespace TG {

namespace {

using namespace NUnits;

constexpr u32 cPowerVersion = 0x100;
constexpr double cTimeConstantsToCharge = 5;
constexpr i32 cChopperSamples = 32; // the chopper's load is summed up once in so many samples
constexpr double cChopperPeriod = double { cChopperSamples } / cCyclesPerSecond;

// To the nearest number, a half to the even one. What ratings of 0 make of the formulas ends at the limits, or at 0.
i32 rounded(double value)
{
    return saturated<i32>(std::nearbyint(value));
}

// The i²t model of the brake resistor: a first-order lag that reaches Pcont after Tmax at Ppeak.
void initIIt_Parameter(const tsUnitConfig& unit, tsPowerConfig& config, tsPowerInitData& init)
{
    const double fullPower = config.ChopperDCVoltage * config.ChopperDCVoltage / config.Chopper_R_R;
    const double pulses = cChopperPeriod / unit.Chopper_SampleTime;
    if (config.Chopper_R_Ppeak > fullPower)
        config.Chopper_R_Ppeak = fullPower;
    if (config.Chopper_R_Pcont > config.Chopper_R_Ppeak)
        config.Chopper_R_Pcont = config.Chopper_R_Ppeak;

    const double timeConstant = config.Chopper_R_Tmax / -std::log(1 - config.Chopper_R_Pcont / config.Chopper_R_Ppeak);
    config.Chopper_ScaleFaktor = static_cast<i16>(rounded(1000 / (config.Chopper_R_Pcont / fullPower * pulses)));
    config.Chopper_KI = rounded(cChopperPeriod / timeConstant * (1LL << 32));
    init.P_ScaleFactor = rounded(10 * fullPower / pulses);
    init.ChopperSampleMask = cChopperSamples - 1;
}

void readPowerInit(CParamReader& reader, const tsUnitTable& units, tsPowerInitData& init)
{
    const auto scaled = [&](const char* key, i32 standard, EObjectUnit unit) {
        return reader.readScaled<i32>(key, standard, units.Factors[unit]);
    };
    // The file holds the internal value, but with a fraction if the unit has a factor.
    const auto raw = [&](const char* key, i32 standard, EObjectUnit unit) {
        return units.Factors[unit] != 0 ? reader.readScaled<i32>(key, standard, 1.0) : reader.read<i32>(key, standard);
    };

    init.Version = reader.read<u32>("Version", cPowerVersion);
    init.ShutOffTime = scaled("ShutOffTime", 2, UNIT_T_SAMPLE);
    init.MaxSupplyLostTime = scaled("MaxSupplyLostTime", 10, UNIT_T_SAMPLE);

    reader.setGroup(QStringLiteral("POWER_INIT\\SUPPLY"));
    init.SupplyDCVoltage = scaled("SupplyDCVoltage", 3250, UNIT_U_100mV);
    init.NoOfPhases = reader.read<i32>("NoOfPhases", 3);
    init.N_Frequence = reader.read<i32>("N_Frequence", 50);

    reader.setGroup(QStringLiteral("POWER_INIT\\CHOPPER"));
    init.ChopperDCVoltage = scaled("ChopperDCVoltage", 3700, UNIT_U_100mV);
    init.Chopper_KI = reader.read<i32>("Chopper_KI", 10);
    init.Chopper_ScaleFaktor = reader.read<i32>("Chopper_ScaleFaktor", 10);
    init.Chopper_R_Ppeak = raw("Chopper_R_Ppeak", 1'000'000, UNIT_P_1mWatt);
    init.Chopper_R_Pcont = raw("Chopper_R_Pcont", 100'000, UNIT_P_1mWatt);
    init.Chopper_R_Tmax = raw("Chopper_R_Tmax", 10'000, UNIT_T_SAMPLE);
    init.Chopper_R_R = scaled("Chopper_R_R", 10'000, UNIT_R_1mOhm);

    reader.setGroup(QStringLiteral("POWER_INIT\\LIMITS"));
    init.MinimalDCVoltage = scaled("MinimalDCVoltage", 400, UNIT_U_100mV);
    init.ShutOffDCVoltage = scaled("ShutOffDCVoltage", 3900, UNIT_U_100mV);

    reader.setGroup(QStringLiteral("POWER_INIT\\PRELOAD"));
    init.MaxPreloadTime = raw("MaxPreloadTime", 10'000, UNIT_T_SAMPLE);
    init.MinPreloadVoltage = scaled("MinPreloadVoltage", 1800, UNIT_U_100mV);
    init.Preload_Cext = scaled("Preload_Cext", 1800, UNIT_C_1uFarad);
}

} // namespace

u32 Block04_UnitConfig()
{
    if (!NShMem::mapCleared(psUnitConfig, NShMem::eBlock_UnitConfig))
        return eERR_ShmNotFound;
    tsUnitConfig& unit = *psUnitConfig;
    CParamReader reader(pcParamFile, QStringLiteral("UNIT_CONFIG"));
    unit.Ipeak = reader.read<double>("Ipeak", 200);
    unit.Icont = reader.read<double>("Icont", 40);
    unit.Tmax = reader.read<double>("Tmax", 10);
    unit.Umin = reader.read<double>("Umin", 40);
    unit.Umax = reader.read<double>("Umax", 600);
    unit.VoltageScaleFactor = reader.read<double>("VoltageScaleFactor", 10);
    unit.Chopper_Ipeak = reader.read<double>("Chopper_Ipeak", 60);
    unit.Chopper_R_Min = reader.read<double>("Chopper_R_Min", 5);
    unit.Chopper_SampleTime = reader.read<double>("Chopper_SampleTime", 0.00001);
    unit.Preload_R = reader.read<double>("Preload_R", 50);
    unit.Preload_Cint = reader.read<double>("Preload_Cint", 990);
    return reader.result();
}

u32 Block14_PowerConfig()
{
    if (!NShMem::mapCleared(psPowerConfig, NShMem::eBlock_PowerConfig))
        return eERR_ShmNotFound;
    tsPowerConfig& config = *psPowerConfig;
    CParamReader reader(pcParamFile, QStringLiteral("POWER_CONFIG"));
    config.Version = reader.read<u32>("Version", cPowerVersion);

    reader.setGroup(QStringLiteral("POWER_CONFIG\\SUPPLY"));
    config.SupplyDCVoltage = reader.read<double>("SupplyDCVoltage", 325);
    config.NoOfPhases = reader.read<double>("NoOfPhases", 3);
    config.N_Frequence = reader.read<double>("N_Frequence", 50);
    config.MaxSupplyLostTime = reader.read<double>("MaxSupplyLostTime", 0.3);

    reader.setGroup(QStringLiteral("POWER_CONFIG\\LIMITS"));
    config.MinimalDCVoltage = reader.read<double>("MinimalDCVoltage", 40);
    config.ShutOffDCVoltage = reader.read<double>("ShutOffDCVoltage", 390);
    config.ShutOffTime = reader.read<double>("ShutOffTime", 1);

    reader.setGroup(QStringLiteral("POWER_CONFIG\\PRELOAD"));
    config.MinPreloadVoltage = reader.read<double>("MinPreloadVoltage", 180);
    config.MaxPreloadTime = reader.read<double>("MaxPreloadTime", 5);
    config.Preload_Cext = reader.read<double>("Preload_Cext", 0);

    reader.setGroup(QStringLiteral("POWER_CONFIG\\CHOPPER"));
    config.Chopper_R_R = reader.read<double>("Chopper_R_R", 10);
    config.Chopper_R_Ppeak = reader.read<double>("Chopper_R_Ppeak", 1000);
    config.Chopper_R_Pcont = reader.read<double>("Chopper_R_Pcont", 100);
    config.Chopper_R_Tmax = reader.read<double>("Chopper_R_Tmax", 0.1);
    config.ChopperDCVoltage = reader.read<double>("ChopperDCVoltage", 370);
    config.Chopper_KI = reader.read<double>("Chopper_KI", 10);
    config.Chopper_ScaleFaktor = reader.read<double>("Chopper_ScaleFaktor", 10);

    if (psUnitConfig != nullptr && psUnitConfig->Chopper_R_Min > config.Chopper_R_R)
        config.Chopper_R_R = psUnitConfig->Chopper_R_Min;
    return reader.result();
}

u32 Block15_PowerInitData()
{
    // Without the factors, defaults would go into the file in the wrong units.
    if (!NShMem::mapCleared(psPowerInitData, NShMem::eBlock_PowerInit) || psUnits == nullptr)
        return eERR_ShmNotFound;
    CParamReader reader(pcParamFile, QStringLiteral("POWER_INIT"));
    readPowerInit(reader, psUnits[0], *psPowerInitData);

    if (psUnitConfig != nullptr && psPowerConfig != nullptr) {
        const double timeConstant =
            psUnitConfig->Preload_R * (psUnitConfig->Preload_Cint + psPowerConfig->Preload_Cext);
        psPowerInitData->MaxPreloadTime = rounded(timeConstant * cTimeConstantsToCharge * cCyclesPerSecond);
        initIIt_Parameter(*psUnitConfig, *psPowerConfig, *psPowerInitData);
    }
    return reader.result();
}

} // namespace TG
