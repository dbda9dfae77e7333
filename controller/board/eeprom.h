// The EEPROMs on the I2C bus that hold type plates: the unit's own, and those of option boards.
#pragma once

#include "NTypes.h"

class CEEProm
{
public:
    // Results: 0, eERR_EEPromTransfer for a transfer of another length, eERR_EEPromNoDevice when the bus or the device
    // can't be had, eERR_EEPromWrite (what came before is stored). Devices are numbered as in eDeviceType.
    u32 readBlock(u8 device, int address, int length, u8* buffer);
    u32 writeBlock(u8 device, int address, int length, const u8* data);

    // Whether the EEPROM answers. From any thread that isn't a real-time task of the cycle.
    bool isAvailable(u8 device);
};

extern CEEProm iCEEProm;
