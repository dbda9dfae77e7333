// The scanner stage to other processes: block 56 "LXC40" of area "GLOBAL". Hosts write the set-point half of the mailbox,
// the records of the jobs and the settings of the focus control; the controller writes the rest. A field that moves
// breaks them. Every process can write here, so a drive number from this block is checked before it is used.
#pragma once

#include "NLxc40Mailbox.h"
#include "NMeander.h"
#include "jumpcutrecord.h"
#include "shmem.h"

namespace NLxc40 {

// tsLocals::State
enum ETaskState : u16 { eS40_Idle, eS40_WaitMachineReady, eS40_WaitCmd, eS40_DoCmd };

constexpr u8 cNoGantrySlave = 255;

// ErrorFlags (masks). Bits 0 to 7 are eFLG_Err of the drives.
constexpr u16 cErrorFlag_Stop = 1 << 14; // the stopping inputs aren't as they must be
constexpr u16 cErrorFlag_HeartBeat = 1 << 15;

constexpr u16 cCompensationValues = 512;

#pragma pack(push, 1)

// The corrections of one axis, byte for byte as its drive takes them. Everything is in whole increments.
struct tsCompensationTable {
    u16 Reserved0;
    u16 Points;
    u32 Interval; // a power of two; the drive wants the upper half of this and of Start first, see swap()
    u32 Start;
    u16 Reserved12;
    i16 Values[cCompensationValues]; // at Start + i × Interval
};

// Of one drive, kept by its task. The 64-bit fields aren't aligned: take them by value.
struct tsLocals {
    u16 TaskId; // always 0
    u16 State;
    u8 Gantry;       // not 0: this is the master of a gantry
    u8 GantryAxisId; // its slave
    u8 FaultReactionDone;
    u8 FaultReactionCode; // EFaultReaction, as it was read
    i64 TargetPosition;   // units of the drive
    i64 VelocitySetpoint;
    i16 EncCounterMax;
    u8 reserved26[2];
    i32 v_scan; // what a move with a negative velocity takes instead
    i64 PixelResolution;
    u8 reserved40[32];
};

struct tsLxc40 {
    u32 Version; // always 0
    tsPDO_SPT PDO_SPT;
    tsPDO_ACT PDO_ACT;
    tsLocals LOCALS[cMailboxDrives];
    u16 ActiveDrives;
    u16 ErrorFlags;
    u32 StoppingInputs; // the machine may run while inputs 0 to 31, masked with StoppingMask, are these
    u32 StoppingMask;
    u32 ReservedOutputMask; // outputs 0 to 31 that don't follow the host
    i32 HeartBeatTime;      // cycles that the host may be silent, as it was read; 0: as long as it likes
    u32 HostSilence;        // cycles since a host's last exchange, or since the start
    u8 reserved924[8];
    i32 LXC40_TEST[16]; // the three test objects only hold what a client writes
    u16 FOCUS_DEBUG;    // bits eFD_BN_
    u8 EcatCycleTime;   // ms
    u8 FOCUS_EN_INPUT_NO;
    i32 FOCUS_PH_SCALE;                 // nm in a unit of the sensor
    i64 FOCUS_POS_SCALE;                // 1 or -1
    i64 FOCUS_CORR_MIN, FOCUS_CORR_MAX; // nm from where the control starts
    i32 FOCUS_PROFILE_LEVEL;            // nm; a larger deviation takes a full positioning
    u8 reserved1032[4];
    i64 LXC40_TEST64, LXC40_TESTOUT;
    tsCompensationTable CompensationTable; // of one drive, on its way from or to the host
    NMeander::tsMeander ME;
    NJumpCut::tsJumpCut JC;
};

#pragma pack(pop)

static_assert(sizeof(tsCompensationTable) == 1038);
static_assert(offsetof(tsCompensationTable, Start) == 8 && offsetof(tsCompensationTable, Values) == 14);
static_assert(sizeof(tsLocals) == 72 && offsetof(tsLocals, Gantry) == 4 && offsetof(tsLocals, TargetPosition) == 8);
static_assert(offsetof(tsLocals, v_scan) == 28 && offsetof(tsLocals, PixelResolution) == 32);
static_assert(sizeof(tsLxc40) == NShMem::blockSize(NShMem::eBlock_LXC40));
static_assert(offsetof(tsLxc40, PDO_SPT) == 4 && offsetof(tsLxc40, PDO_ACT) == 164 && offsetof(tsLxc40, LOCALS) == 324);
static_assert(offsetof(tsLxc40, ActiveDrives) == 900 && offsetof(tsLxc40, LXC40_TEST) == 932);
static_assert(offsetof(tsLxc40, FOCUS_DEBUG) == 996 && offsetof(tsLxc40, FOCUS_CORR_MIN) == 1012);
static_assert(offsetof(tsLxc40, LXC40_TEST64) == 1036 && offsetof(tsLxc40, CompensationTable) == 1052);
static_assert(offsetof(tsLxc40, ME) == 2090 && offsetof(tsLxc40, JC) == 5782);

// Exchanges the two halves.
constexpr u32 swap(u32 value)
{
    return value << 16 | value >> 16;
}

} // namespace NLxc40
