// A drive of the older family that is being put together, for example while a device configuration is read.
#pragma once

#include "CSubDeviceVX2Element.h"

class Z7_EXPORT CSubDeviceVX2ElementEdit : public CSubDeviceVX2Element
{
public:
    CSubDeviceVX2ElementEdit() = default;
    CSubDeviceVX2ElementEdit(const CSubDeviceVX2Element& element) : CSubDeviceVX2Element(element) { }
};
