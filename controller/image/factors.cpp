// Loads the table of units of every drive: the factors with which all later parameters are converted.
#include "CParamReader.h"
#include "blockloaders.h"
#include "driveunits.h"
#include "target.h"

#include <cstdio>

namespace TG {

namespace {

using namespace NUnits;

struct Unit {
    u32 number;
    const char16_t* text;
    u32 intFormat;
    double scale;
    u32 floatFormat;
};

// With increments of 0.1 µm, samples of 500 µs and 32 fraction bits.
constexpr double cMillimetres = 1e-4 / cIncrement;
constexpr double cMetresPerSecond = 1e-4 / (1LL << 31);
constexpr double cMetresPerSecond2 = 0.1 / (1LL << 30);

constexpr Unit cPlainUnit = { 0, u"INC", 0x2000000, 1.0, 0xFF };
constexpr Unit cUnits[] = {
    { UNIT_F64, u"INC", 0x4, 1.0, 0xFF },
    { UNIT_U_100mV, u"V", 0x601, 0.1, 0x601 },
    { UNIT_I_1mA, u"A", 0x803, 0.001, 0x803 },
    { UNIT_T_100mDegree, u"°C", 0x501, 0.1, 0x501 },
    { UNIT_R_1mOhm, u"Ohm", 0x703, 0.001, 0x703 },
    { UNIT_L_1uHenry, u"mH", 0x803, 0.001, 0x803 },
    { UNIT_C_1uFarad, u"uF", 0x500, 1.0, 0x500 },
    { UNIT_P_1mWatt, u"W", 0x701, 0.001, 0x701 },
    { UNIT_63, u"INC", 0x3002005, 1.0, 0x10FF },
    { UNIT_S_INC_32x32, u"mm", 0x2001008, cMillimetres, 0x1004 },
    { UNIT_V_INC_PER_SAMPLE_32x32, u"m/s", 0x2001008, cMetresPerSecond, 0x1003 },
    { UNIT_A_INC_PER_SAMPLE2_32x32, u"m/s²", 0x2001008, cMetresPerSecond2, 0x1003 },
    { UNIT_JERK_INC_PER_SAMPLE3_32x32, u"m/s²", 0x2001008, cMetresPerSecond2, 0x1003 }, // as an acceleration per sample
    { UNIT_T_SAMPLE, u"ms", 0x801, 0.5, 0x801 },
    { cUnitPositionFactor, u"INC/INC", 0x3002005, 1.0, 0x10FF },
};

const Unit& builtInUnit(u32 number)
{
    for (const Unit& unit : cUnits)
        if (unit.number == number)
            return unit;
    return cPlainUnit;
}

void readUnit(CParamReader& reader, tsUnitTable& table, u32 number)
{
    const Unit& unit = builtInUnit(number);
    const QByteArray suffix = QByteArray::number(number);
    table.Factors[number] = reader.read<double>(QByteArray("SCALE" + suffix), unit.scale);
    table.UnitScale[number] = reader.read<u32>(QByteArray("I_FORMAT" + suffix), unit.intFormat);
    table.F_UnitScale[number] = reader.read<u32>(QByteArray("F_FORMAT" + suffix), unit.floatFormat);
    reader.readText(QByteArray("TEXT" + suffix), table.UnitNames[number], unit.text);
}

} // namespace

u32 Block17_Factors()
{
    if (!NShMem::mapCleared(psUnits, NShMem::eBlock_Factors))
        return eERR_ShmNotFound;
    CParamReader reader(pcParamFile, QString());
    for (int drive = 0; drive < cMaxDrives; ++drive) {
        reader.setGroup(QStringLiteral("UNITS\\DRIVE") + QString::number(drive));
        for (u32 number = 0; number < cUnitCount; ++number)
            readUnit(reader, psUnits[drive], number);
    }
    return reader.result();
}

void setP_Factor(double factor, int drive)
{
    if (psUnits == nullptr || drive < 0 || drive >= cMaxDrives)
        return;
    psUnits[drive].Factors[cUnitPositionFactor] = factor;
    std::printf("\nsetP_Factor: %lf", factor);
}

} // namespace TG
