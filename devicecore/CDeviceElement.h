// A device. Its class says which family its drives are of; a drive of the other family is replaced by an empty one.
#pragma once

#include "CDeviceBaseElement.h"

class Z7_EXPORT CDeviceElement : public CDeviceBaseElement
{
public:
    ~CDeviceElement() override;

    Nz7eDeviceCore::EElementType type() const override { return Nz7eDeviceCore::eElementDevice; }
    CDeviceElement toDevice() const override { return *this; }
    CDeviceElement* toDevicePtr() override { return this; }

    using CDeviceBaseElement::insertSubDevice;
    u8 insertSubDevice(CSubDeviceElement& subDevice, u8 id) override;
};
