// A drive of the current family that is being put together, for example while a device configuration is read.
#pragma once

#include "CSubDeviceVX3Element.h"

class Z7_EXPORT CSubDeviceVX3ElementEdit : public CSubDeviceVX3Element
{
public:
    CSubDeviceVX3ElementEdit() = default;
    CSubDeviceVX3ElementEdit(const CSubDeviceVX3Element& element) : CSubDeviceVX3Element(element) { }
};
