// A drive of the current family (VX3).
#pragma once

#include "CSubDeviceBaseElement.h"

class Z7_EXPORT CSubDeviceVX3Element : public CSubDeviceBaseElement
{
public:
    ~CSubDeviceVX3Element() override;

    Nz7eDeviceCore::EElementType type() const override { return Nz7eDeviceCore::eElementVX3SubDevice; }
    bool isVX3SubDevice() const override { return true; }
    CSubDeviceVX3Element toVX3SubDevice() const override { return *this; }
    CSubDeviceVX3Element* toVX3SubDevicePtr() override { return this; }
};
