// The program to other processes: blocks 2 "PROGRAM_CONFIG", 6 "PROGRAM_INIT" and 10 "PROGRAM_ACTUAL" of area
// "GLOBAL". Written at start; afterwards other processes write the commands. A field that moves breaks them.
#pragma once

#include "objecttable.h"
#include "shmem.h"

namespace TG {

// Dates, from the low byte up: 0, second, minute, hour, day, month from 0, and two bytes of the year; local time.
#pragma pack(push, 1)
struct tsParamFileInfo {
    char FileName[64];
    u64 DateTime;
    u32 Version;
    u8 reserved[52];
};

struct tsProgramInfo {
    char FileName[64];
    char Options[64];
    u32 Version; // 8 bits each number: "3.0.3" is 0x30003
    u64 DateTime;
    u8 reserved[116];
};

struct tsProgramConfig {
    u32 Version;
    u8 reserved4[60];
    char ConfiguationName[64]; // the project
    tsParamFileInfo PARAMFILES[4];
    tsProgramInfo PROGRAM;
    tsProgramInfo VX3SERVER; // left to the servers of the two drive families
    tsProgramInfo VX2SERVER;
    u8 reserved1408[1280];
};

struct tsProgramInitData {
    u32 Version;
    u32 reserved;
};

struct tsProgramData {
    u32 eO0A00_Version;
    u32 eO0A01_State; // a command to the main loop, which clears it
    u8 eO0A02_ReadSemaphor;
    u8 eO0A03_WriteSemaphor; // not 0 while a host writes to a mailbox
    u8 reserved[22];
};
#pragma pack(pop)

static_assert(sizeof(tsParamFileInfo) == 128 && sizeof(tsProgramInfo) == 256);
static_assert(offsetof(tsParamFileInfo, DateTime) == 64 && offsetof(tsParamFileInfo, Version) == 72);
static_assert(offsetof(tsProgramInfo, Version) == 128 && offsetof(tsProgramInfo, DateTime) == 132);
static_assert(sizeof(tsProgramConfig) == NShMem::blockSize(NShMem::eBlock_ProgramConfig));
static_assert(offsetof(tsProgramConfig, ConfiguationName) == 64 && offsetof(tsProgramConfig, PARAMFILES) == 128);
static_assert(offsetof(tsProgramConfig, PROGRAM) == 640 && offsetof(tsProgramConfig, VX2SERVER) == 1152);
static_assert(sizeof(tsProgramInitData) == NShMem::blockSize(NShMem::eBlock_ProgramInit));
static_assert(sizeof(tsProgramData) == NShMem::blockSize(NShMem::eBlock_ProgramActual));
static_assert(offsetof(tsProgramData, eO0A01_State) == 4 && offsetof(tsProgramData, eO0A03_WriteSemaphor) == 9);

inline constexpr NShMem::Row cProgramConfigObjects[] = {
    NShMem::group("APPLICATION"),
    Z7_OBJECT(0x200, UNIT_U32, tsProgramConfig, Version),
    Z7_OBJECT(0x201, UNIT_CHARSTR64, tsProgramConfig, ConfiguationName),
    NShMem::group("PROGRAM"),
    Z7_OBJECT_NAMED("FileName", 0x209, UNIT_CHARSTR64, tsProgramConfig, PROGRAM.FileName),
    Z7_OBJECT_NAMED("Options", 0x20B, UNIT_CHARSTR64, tsProgramConfig, PROGRAM.Options),
    Z7_OBJECT_NAMED("Version", 0x208, UNIT_U32, tsProgramConfig, PROGRAM.Version),
    Z7_OBJECT_NAMED("DateTime", 0x20A, UNIT_U64, tsProgramConfig, PROGRAM.DateTime),
    NShMem::group("PARAMFILES"),
    NShMem::dimension(sizeof(tsParamFileInfo), 4),
    Z7_OBJECT_NAMED("FileName", 0x220, UNIT_CHARSTR64, tsProgramConfig, PARAMFILES[0].FileName),
    Z7_OBJECT_NAMED("Version", 0x222, UNIT_U32, tsProgramConfig, PARAMFILES[0].Version),
    Z7_OBJECT_NAMED("DateTime", 0x221, UNIT_U64, tsProgramConfig, PARAMFILES[0].DateTime),
    NShMem::end(), // dimension
    NShMem::end(), // PARAMFILES
    NShMem::end(), // PROGRAM
    NShMem::group("VX3SERVER"),
    Z7_OBJECT_NAMED("FileName", 0x211, UNIT_CHARSTR64, tsProgramConfig, VX3SERVER.FileName),
    Z7_OBJECT_NAMED("Options", 0x213, UNIT_CHARSTR64, tsProgramConfig, VX3SERVER.Options),
    Z7_OBJECT_NAMED("Version", 0x210, UNIT_U32, tsProgramConfig, VX3SERVER.Version),
    Z7_OBJECT_NAMED("DateTime", 0x212, UNIT_U64, tsProgramConfig, VX3SERVER.DateTime),
    NShMem::end(),
    NShMem::group("VX2SERVER"),
    Z7_OBJECT_NAMED("FileName", 0x219, UNIT_CHARSTR64, tsProgramConfig, VX2SERVER.FileName),
    Z7_OBJECT_NAMED("Options", 0x21B, UNIT_CHARSTR64, tsProgramConfig, VX2SERVER.Options),
    Z7_OBJECT_NAMED("Version", 0x218, UNIT_U32, tsProgramConfig, VX2SERVER.Version),
    Z7_OBJECT_NAMED("DateTime", 0x21A, UNIT_U64, tsProgramConfig, VX2SERVER.DateTime),
    NShMem::end(),
    NShMem::end(), // APPLICATION
};
static_assert(NShMem::isSound(cProgramConfigObjects, sizeof(tsProgramConfig)));

inline constexpr NShMem::Row cProgramInitObjects[] = {
    NShMem::group("PROGRAM"),
    Z7_OBJECT(0x600, UNIT_U32, tsProgramInitData, Version),
    NShMem::end(),
};
static_assert(NShMem::isSound(cProgramInitObjects, sizeof(tsProgramInitData)));

inline constexpr NShMem::Row cProgramDataObjects[] = {
    NShMem::group("PROGRAM"),
    Z7_OBJECT(0xA00, UNIT_U32, tsProgramData, eO0A00_Version),
    Z7_OBJECT(0xA01, UNIT_U32, tsProgramData, eO0A01_State),
    Z7_OBJECT(0xA02, UNIT_U8, tsProgramData, eO0A02_ReadSemaphor),
    Z7_OBJECT(0xA03, UNIT_U8, tsProgramData, eO0A03_WriteSemaphor),
    NShMem::end(),
};
static_assert(NShMem::isSound(cProgramDataObjects, sizeof(tsProgramData)));

} // namespace TG
