// The 16 bytes that a drive gets and the 16 that it sends in every cycle.
#pragma once

#include "NTypes.h"

#pragma pack(push, 1)
struct SToDrive {
    u16 control;
    u16 setPointFraction;
    i32 setPoint;
    u8 stepCounter; // 0, 5, 10, 15 in turn, written after the set point
    u8 serviceControl;
    u16 serviceObject;
    u32 serviceValue;
};

struct SFromDrive {
    u16 status;
    i32 position;
    i16 secondPosition;
    i16 current; // mA
    u32 serviceValue;
    u8 reserved;
    u8 serviceStatus;
};
#pragma pack(pop)
static_assert(sizeof(SToDrive) == 16 && sizeof(SFromDrive) == 16);
