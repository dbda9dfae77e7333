// What device configurations say about a device.
#pragma once

#include "NTypes.h"

namespace NDeviceConf {

enum EDeviceClass : i32 {
    E_CLASS_UNDEFINED = 0,
    E_CLASS_PQ2 = 1, // controls drives of the older family (VX2)
    E_CLASS_VX3 = 2
};

} // namespace NDeviceConf
