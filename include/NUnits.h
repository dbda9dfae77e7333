// The units that the objects of the dictionary can have, and the one table of their names and sizes.
#pragma once

#include "NTypes.h"

namespace NUnits {

// Name, bytes of one value, unit of the type in which the value is stored. The position in the list is the unit's
// number in dictionaries and files: new units go to the end.
#define Z7_UNITS(ROW)                                 \
    ROW(UNIT_UNKNOWN, 0, UNIT_UNKNOWN)                \
    ROW(UNIT_U8, 1, UNIT_U8)                          \
    ROW(UNIT_I8, 1, UNIT_I8)                          \
    ROW(UNIT_U16, 2, UNIT_U16)                        \
    ROW(UNIT_I16, 2, UNIT_I16)                        \
    ROW(UNIT_U32, 4, UNIT_U32)                        \
    ROW(UNIT_I32, 4, UNIT_I32)                        \
    ROW(UNIT_F32, 4, UNIT_F32)                        \
    ROW(UNIT_U64, 8, UNIT_U64)                        \
    ROW(UNIT_I64, 8, UNIT_I64)                        \
    ROW(UNIT_F64, 8, UNIT_F64)                        \
    ROW(UNIT_F80, 10, UNIT_F80)                       \
    ROW(UNIT_STRING32, 64, UNIT_STRING32)             \
    ROW(UNIT_CHARSTR64, 64, UNIT_CHARSTR64)           \
    ROW(UNIT_STRING128, 256, UNIT_STRING128)          \
    ROW(UNIT_CHARSTR256, 256, UNIT_CHARSTR256)        \
    ROW(UNIT_I_FRAC, 2, UNIT_I16)                     \
    ROW(UNIT_U_FRAC, 2, UNIT_I16)                     \
    ROW(UNIT_R_FRAC, 2, UNIT_I16)                     \
    ROW(UNIT_P_FRAC, 2, UNIT_I16)                     \
    ROW(UNIT_S_FRAC, 2, UNIT_I16)                     \
    ROW(UNIT_V_FRAC, 2, UNIT_I16)                     \
    ROW(UNIT_A_FRAC, 2, UNIT_I16)                     \
    ROW(UNIT_JERK_FRAC, 2, UNIT_I16)                  \
    ROW(UNIT_TIME_FRAC, 2, UNIT_I16)                  \
    ROW(UNIT_TEMPERATURE_FRAC, 2, UNIT_I16)           \
    ROW(UNIT_PHI_FRAC, 2, UNIT_I16)                   \
    ROW(UNIT_OMEGA_FRAC, 2, UNIT_I16)                 \
    ROW(UNIT_ALPHA_FRAC, 2, UNIT_I16)                 \
    ROW(UNIT_V_PER_A_FRAC, 2, UNIT_I16)               \
    ROW(UNIT_FREQ_FRAC, 2, UNIT_I16)                  \
    ROW(UNIT_F_FRAC, 2, UNIT_I16)                     \
    ROW(UNIT_M_FRAC, 2, UNIT_I16)                     \
    ROW(UNIT_N_PER_A_FRAC, 2, UNIT_I16)               \
    ROW(UNIT_NM_PER_A_FRAC, 2, UNIT_I16)              \
    ROW(UNIT_res35, 2, UNIT_I16)                      \
    ROW(UNIT_PERCENT_FRAC, 2, UNIT_I16)               \
    ROW(UNIT_J_FRAC, 2, UNIT_I16)                     \
    ROW(UNIT_MASS_FRAC, 2, UNIT_I16)                  \
    ROW(UNIT_FAULT, 4, UNIT_U32)                      \
    ROW(UNIT_U_PC_P, 8, UNIT_F64)                     \
    ROW(UNIT_U_POS, 8, UNIT_F64)                      \
    ROW(UNIT_U_VEL, 8, UNIT_F64)                      \
    ROW(UNIT_U_ACC, 8, UNIT_F64)                      \
    ROW(UNIT_U_JERK, 8, UNIT_F64)                     \
    ROW(UNIT_U_MF, 8, UNIT_F64)                       \
    ROW(UNIT_U_VC_P, 8, UNIT_F64)                     \
    ROW(UNIT_U_TC_P, 8, UNIT_F64)                     \
    ROW(UNIT_U_100mV, 2, UNIT_I16)                    \
    ROW(UNIT_I_1mA, 4, UNIT_I32)                      \
    ROW(UNIT_T_100mDegree, 2, UNIT_I16)               \
    ROW(UNIT_R_1mOhm, 4, UNIT_I32)                    \
    ROW(UNIT_L_1uHenry, 4, UNIT_I32)                  \
    ROW(UNIT_C_1uFarad, 4, UNIT_I32)                  \
    ROW(UNIT_P_1mWatt, 4, UNIT_I32)                   \
    ROW(UNIT_T_Degree, 2, UNIT_I16)                   \
    ROW(UNIT_56, 4, UNIT_I32)                         \
    ROW(UNIT_57, 4, UNIT_I32)                         \
    ROW(UNIT_58, 4, UNIT_I32)                         \
    ROW(UNIT_59, 4, UNIT_I32)                         \
    ROW(UNIT_60, 4, UNIT_I32)                         \
    ROW(UNIT_61, 4, UNIT_I32)                         \
    ROW(UNIT_62, 4, UNIT_I32)                         \
    ROW(UNIT_63, 4, UNIT_I32)                         \
    ROW(UNIT_S_INC_32x32, 8, UNIT_I64)                \
    ROW(UNIT_V_INC_PER_SAMPLE_32x32, 8, UNIT_I64)     \
    ROW(UNIT_A_INC_PER_SAMPLE2_32x32, 8, UNIT_I64)    \
    ROW(UNIT_JERK_INC_PER_SAMPLE3_32x32, 8, UNIT_I64) \
    ROW(UNIT_T_SAMPLE, 4, UNIT_I32)                   \
    ROW(UNIT_69, 4, UNIT_I32)                         \
    ROW(UNIT_70, 4, UNIT_I32)                         \
    ROW(UNIT_71, 4, UNIT_I32)                         \
    ROW(UNIT_72, 4, UNIT_I32)                         \
    ROW(UNIT_73, 4, UNIT_I32)                         \
    ROW(UNIT_74, 4, UNIT_I32)                         \
    ROW(UNIT_75, 4, UNIT_I32)                         \
    ROW(UNIT_76, 4, UNIT_I32)                         \
    ROW(UNIT_77, 4, UNIT_I32)                         \
    ROW(UNIT_78, 4, UNIT_I32)                         \
    ROW(UNIT_79, 4, UNIT_I32)                         \
    ROW(UNIT_DATE_TIME, 8, UNIT_I64)                  \
    ROW(UNIT_STRING64, 128, UNIT_STRING64)            \
    ROW(UNIT_CHARSTR128, 128, UNIT_CHARSTR128)        \
    ROW(UNIT_UTF16CHAR, 2, UNIT_UTF16CHAR)            \
    ROW(UNIT_CHAR, 1, UNIT_CHAR)                      \
    ROW(UNIT_85, 4, UNIT_I32)                         \
    ROW(UNIT_86, 4, UNIT_I32)                         \
    ROW(UNIT_87, 4, UNIT_I32)                         \
    ROW(UNIT_88, 4, UNIT_I32)                         \
    ROW(UNIT_Volt_per_Ampere, 8, UNIT_F64)            \
    ROW(UNIT_Ampere, 8, UNIT_F64)                     \
    ROW(UNIT_Volt, 8, UNIT_F64)                       \
    ROW(UNIT_Ohm, 8, UNIT_F64)                        \
    ROW(UNIT_Watt, 8, UNIT_F64)                       \
    ROW(UNIT_uFarad, 8, UNIT_F64)                     \
    ROW(UNIT_uHenry, 8, UNIT_F64)                     \
    ROW(UNIT_mHenry, 8, UNIT_F64)                     \
    ROW(UNIT_Hours, 8, UNIT_F64)                      \
    ROW(UNIT_mSeconds, 8, UNIT_F64)                   \
    ROW(UNIT_Newton, 8, UNIT_F64)                     \
    ROW(UNIT_NewtonMeter, 8, UNIT_F64)                \
    ROW(UNIT_mMeter, 8, UNIT_F64)                     \
    ROW(UNIT_RPM, 8, UNIT_F64)                        \
    ROW(UNIT_Meter_per_Second, 8, UNIT_F64)           \
    ROW(UNIT_DegreeCelsius, 8, UNIT_F64)              \
    ROW(UNIT_Degree, 8, UNIT_F64)                     \
    ROW(UNIT_Rad, 8, UNIT_F64)                        \
    ROW(UNIT_kg, 8, UNIT_F64)                         \
    ROW(UNIT_NewtonMeter_cMeter2, 8, UNIT_F64)        \
    ROW(UNIT_Meter, 8, UNIT_F64)                      \
    ROW(UNIT_Nm_per_Ampere, 8, UNIT_F64)              \
    ROW(UNIT_N_per_Ampere, 8, UNIT_F64)               \
    ROW(UNIT_Volt_per_krpm, 8, UNIT_F64)              \
    ROW(UNIT_VoltSeconds_per_Meter, 8, UNIT_F64)      \
    ROW(UNIT_NewtonSeconds_per_rad, 8, UNIT_F64)      \
    ROW(UNIT_Meter_per_Seconds, 8, UNIT_F64)          \
    ROW(UNIT_Meter_per_Seconds2, 8, UNIT_F64)         \
    ROW(UNIT_Meter_per_Seconds3, 8, UNIT_F64)         \
    ROW(UNIT_Revolutions_per_Seconds2, 8, UNIT_F64)   \
    ROW(UNIT_Revolutions_per_Seconds3, 8, UNIT_F64)   \
    ROW(UNIT_Hertz, 8, UNIT_F64)                      \
    ROW(UNIT_A, 8, UNIT_F64)                          \
    ROW(UNIT_V, 8, UNIT_F64)                          \
    ROW(UNIT_W, 8, UNIT_F64)                          \
    ROW(UNIT_P, 8, UNIT_F64)                          \
    ROW(UNIT_J, 8, UNIT_F64)

#define Z7_UNIT_NAME(name, size, base) name,
enum EObjectUnit : u32 { Z7_UNITS(Z7_UNIT_NAME) UNIT_COUNT };
#undef Z7_UNIT_NAME

struct SUnitInfo {
    const char* name;
    u32 size;
    u32 baseUnit;
};

// Indexed by EObjectUnit. Constant data: it can be read before any static constructor has run.
#define Z7_UNIT_ROW(name, size, base) { #name, size, base },
inline constexpr SUnitInfo UNIT_TABLE[] = { Z7_UNITS(Z7_UNIT_ROW) };
#undef Z7_UNIT_ROW
#undef Z7_UNITS

static_assert(sizeof(EObjectUnit) == 4, "stored as 32 bits in dictionary records");
static_assert(UNIT_COUNT == 126 && UNIT_F64 == 10 && UNIT_FAULT == 39 && UNIT_S_INC_32x32 == 64 && UNIT_CHAR == 84,
              "dictionaries and files hold these numbers");

// The row of a unit, null for a number that is none.
constexpr const SUnitInfo* unitInfo(u32 unit)
{
    return unit < UNIT_COUNT ? &UNIT_TABLE[unit] : nullptr;
}

} // namespace NUnits
