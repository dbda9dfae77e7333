// The telegrams of the device-list service. Programs of other versions speak them: the numbers stay as they are.
#pragma once

#include "NTypes.h"

constexpr u32 cDeviceListMagic = 0x7A37646C;

enum ETelegram : u32 {
    eDeviceListRequest = 1, // to the server, no payload
    eDeviceListList = 2,    // to the client: a count (i32), then that many CDeviceList
    eMessageBoard = 3,      // to the client: a QString
    eUpdateRequest = 4,     // to the server, no payload
};
