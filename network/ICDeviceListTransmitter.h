// The way back to the one client that has asked for the device lists.
#pragma once

#include "CDeviceList.h"

class Z7_EXPORT ICDeviceListTransmitter
{
public:
    virtual ~ICDeviceListTransmitter() = default;

    // At once or later. False if the client has gone meanwhile.
    virtual bool sendDeviceListList(const QList<CDeviceList>& lists) = 0;
};

Q_DECLARE_METATYPE(ICDeviceListTransmitter*)
