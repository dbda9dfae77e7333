#include "CDeviceElement.h"

CDeviceElement::~CDeviceElement() = default;

u8 CDeviceElement::insertSubDevice(CSubDeviceElement& subDevice, u8 id)
{
    const bool hasOlderFamily = deviceClass() == NDeviceConf::E_CLASS_PQ2;
    if (hasOlderFamily && !subDevice.isVX2())
        subDevice = subDevice.toVX2();
    else if (!hasOlderFamily && !subDevice.isVX3())
        subDevice = subDevice.toVX3();
    return CDeviceBaseElement::insertSubDevice(subDevice, id);
}
