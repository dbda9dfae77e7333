#include "CDeviceCommData.h"

CDeviceCommData::~CDeviceCommData() = default;

Nz7eGlobal::EConnectionState CDeviceCommData::connectionState() const
{
    return serial() == 0 ? Nz7eGlobal::E_CONNECTION_UNKNOWN : d->connectionState;
}
