// The frame of the score option (-score): a block without fields, and a task without work for each of its drives.
#pragma once

#include "machinerecords.h"

class CCreateObjectDictionary;

namespace NScore {

// The user's parameters of a drive, in the units of the drive records. Nothing fills them yet.
struct tsInitPar {
    i64 pg_v_spt;
    i64 pg_a_spt;
    i64 pg_j_spt;
    i64 VelocityMax;
    i64 AccelerationMax;
    i64 LowerPositionLimit;
    i64 UpperPositionLimit;
    i64 cal_ReferenceOffset;
    i64 PositionErrorWindowSize;
    i64 PositionWindowSize;
    i64 stop_a_spt;
    i64 stop_j_spt;
    i64 cal_Velocity;
    i64 cal_Acceleration;
    i64 cal_Jerk;
    u8 cal_Method;
};

extern tsInitPar InitPar[TG::cMaxDrives];
extern u16 NoOfDrives;

u32 initModule(void*);
void closeModule();
u32 loadParameter();
u32 setParameter(u16 drive); // from InitPar into the start record and the working record of the drive
u32 writeObjectDictionary(CCreateObjectDictionary* dictionary, u32 base);

} // namespace NScore
