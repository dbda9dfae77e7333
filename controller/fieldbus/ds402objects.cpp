// How the block of the drive profile is published. The indices count from the base; those of the profile are its own.
#include "iec61800_7_201.h"

#include "drivebusrecords.h"
#include "objectwriter.h"

namespace NIEC61800_7_201 {

namespace {

using NShMem::BitName, NShMem::ValueName;
using Block = tsIEC61800_7_201;
constexpr u32 cBlockSize = NShMem::blockSize(NShMem::eBlock_DS402);

constexpr ValueName cStates[] = {
    Z7_VALUE(eStateIdle),
    Z7_VALUE(eStateWaitParamized),
    Z7_VALUE(eStateSwitchOnDisabled),
    Z7_VALUE(eStateReadyToSwitchOn),
    Z7_VALUE(eStateSwitchedOn),
    Z7_VALUE(eStateOperationEnabled),
    Z7_VALUE(eStateQuickStopActive),
    Z7_VALUE(eStateFaultReactionActive),
    Z7_VALUE(eStateFault),
};
constexpr BitName cControlBits[] = {
    { 0, "switch_on" }, { 1, "enable_voltage" }, { 2, "quick_stop" }, { 3, "enable_operation" },
    { 4, "mode_0" },    { 5, "mode_1" },         { 6, "mode_2" },     { 7, "fault_reset" },
    { 8, "halt" },      { 9, "res_0" },          { 10, "res_1" },     { 11, "qn_res_0" },
    { 12, "qn_res_1" }, { 13, "qn_res_2" },      { 14, "id_0" },      { 15, "id_1" },
};
constexpr const auto& cStatusBits = NZfbus4::cStateBits; // the drives on the bus follow the same profile
constexpr ValueName cWantedModes[] = {
    { 0, "e6060_NoModeChangeAssigned" },
    { 1, "e6060_ProfilePositionMode" },
    { 2, "e6060_VelocityMode" },
    { 3, "e6060_ProfileVelocityMode" },
    { 4, "e6060_TorqueProfileMode" },
    { 5, "e6060_reserved" },
    { 6, "e6060_HomingMode" },
    { 7, "e6060_InterpolatedPositionMode" },
    { 8, "e6060_CyclicSyncPositionMode" },
    { 9, "e6060_CyclicSyncVelocityMode" },
    { 10, "e6060_CyclicSyncTorqueMode" },
};
constexpr ValueName cShownModes[] = {
    { 0, "e6061_NoModeChangeAssigned" },
    { 1, "e6061_ProfilePositionMode" },
    { 2, "e6061_VelocityMode" },
    { 3, "e6061_ProfileVelocityMode" },
    { 4, "e6061_TorqueProfileMode" },
    { 5, "e6061_reserved" },
    { 6, "e6061_HomingMode" },
    { 7, "e6061_InterpolatedPositionMode" },
    { 8, "e6061_CyclicSyncPositionMode" },
    { 9, "e6061_CyclicSyncVelocityMode" },
    { 10, "e6061_CyclicSyncTorqueMode" },
};
constexpr BitName cSupportedModes[] = {
    { 0, "e6502_ProfilePositionMode" },
    { 1, "e6502_VelocityMode" },
    { 2, "e6502_ProfileVelocityMode" },
    { 3, "e6502_TorqueProfileMode" },
    { 4, "e6502_reserved" },
    { 5, "e6502_HomingMode" },
    { 6, "e6502_InterpolatedPositionMode" },
    { 7, "e6502_CyclicSyncPositionMode" },
    { 8, "e6502_CyclicSyncVelocityMode" },
    { 9, "e6502_CyclicSyncTorqueMode" },
};

#define DRIVE_OBJECT(index, unit, field) Z7_OBJECT_NAMED(#field, index, unit, Block, drives[0].field)
// An object with several values is published as its bytes.
#define DRIVE_BYTES(index, field) \
    NShMem::object<u8[sizeof(tsObjects::field)]>(#field, index, NUnits::UNIT_U8, offsetof(Block, drives[0].field))

using PdoWords = u16[TG::cMaxDrives * sizeof(tsPdo) / sizeof(u16)];

constexpr NShMem::Row cObjects[] = {
    NShMem::group("IEC61800_7_201"),
    Z7_OBJECT(0xFF00, UNIT_U32, Block, Version),

    NShMem::dimension(sizeof(tsObjects), TG::cMaxDrives),
    NShMem::group("DRIVES"),
    NShMem::group("INTERNAL"),
    DRIVE_OBJECT(0xFF01, UNIT_U16, State).with(cStates),
    NShMem::end(),
    DRIVE_OBJECT(0x6040, UNIT_U16, O6040_ControlWord).with(cControlBits),
    DRIVE_OBJECT(0x6041, UNIT_U16, O6041_StatusWord).with(cStatusBits),
    DRIVE_OBJECT(0x603F, UNIT_U16, O603F_ErrorCode),
    DRIVE_OBJECT(0x6060, UNIT_U8, O6060_ModesOfOperation).with(cWantedModes),
    DRIVE_OBJECT(0x6061, UNIT_U8, O6061_ModesOfOperationDisplay).with(cShownModes),
    DRIVE_OBJECT(0x6502, UNIT_U16, O6502_SupportedDriveModes).with(cSupportedModes),
    NShMem::group("HOMING"),
    DRIVE_OBJECT(0x607C, UNIT_I32, O607C_HomeOffset),
    DRIVE_BYTES(0x6099, O6099_HomingSpeeds),
    DRIVE_OBJECT(0x609A, UNIT_U32, O609A_HomingAcceleration),
    NShMem::end(),
    NShMem::group("POSITIONING"),
    DRIVE_OBJECT(0x607A, UNIT_I32, O607A_TargetPosition),
    DRIVE_OBJECT(0x6064, UNIT_I32, O6064_PositionActual),
    DRIVE_OBJECT(0x6081, UNIT_U32, O6081_ProfileVelocity),
    DRIVE_OBJECT(0x6083, UNIT_U32, O6083_ProfileAcceleration),
    DRIVE_BYTES(0x60A4, O60A4_ProfileJerk),
    DRIVE_BYTES(0x607B, O607B_PositionRangeLimit),
    NShMem::end(),
    NShMem::group("STOPPING"),
    DRIVE_OBJECT(0x6007, UNIT_U16, O6007_AbortConnectionOptionCode),
    DRIVE_OBJECT(0x605A, UNIT_U16, O605A_QuickStopOptionCode),
    DRIVE_OBJECT(0x605B, UNIT_U16, O605B_ShutDownOptionCode),
    DRIVE_OBJECT(0x605C, UNIT_U16, O605C_DisableOperationOptionCode),
    DRIVE_OBJECT(0x605D, UNIT_U16, O605D_HaltOptionCode),
    DRIVE_OBJECT(0x605E, UNIT_U16, O605E_FaultReactionOptionCode),
    NShMem::end(),
    NShMem::end(),
    NShMem::end(),

    NShMem::group("PDOs"),
    NShMem::object<PdoWords>("OFF40_PDO_01", 0xFF40, NUnits::UNIT_U16, offsetof(Block, setPoints)),
    NShMem::dimension(sizeof(tsPdo), TG::cMaxDrives),
    NShMem::group("PDO_01"),
    Z7_OBJECT_NAMED("O6040_ControlWord", 0xFF50, UNIT_U16, Block, setPoints[0].word).with(cControlBits),
    Z7_OBJECT_NAMED("O607A_TargetPosition", 0xFF51, UNIT_I32, Block, setPoints[0].position),
    NShMem::end(),
    NShMem::end(),
    NShMem::object<PdoWords>("OFF41_PDO_02", 0xFF41, NUnits::UNIT_U16, offsetof(Block, actualValues)),
    NShMem::dimension(sizeof(tsPdo), TG::cMaxDrives),
    NShMem::group("PDO_02"),
    Z7_OBJECT_NAMED("O6041_StatusWord", 0xFF60, UNIT_U16, Block, actualValues[0].word).with(cStatusBits),
    Z7_OBJECT_NAMED("O6064_ActualPosition", 0xFF61, UNIT_I32, Block, actualValues[0].position),
    NShMem::end(),
    NShMem::end(),
    NShMem::end(),

    NShMem::object<u8[cBlockSize]>("?INTERNAL?", 0xFFFF, NUnits::UNIT_U8, 0),
    NShMem::end(),
};
static_assert(NShMem::isSound(cObjects, cBlockSize));

} // namespace

u32 writeObjectDictionary(CCreateObjectDictionary*, u32 base, int)
{
    NShMem::writeBlock(NShMem::eBlock_DS402, cObjects, base);
    return 0;
}

} // namespace NIEC61800_7_201
