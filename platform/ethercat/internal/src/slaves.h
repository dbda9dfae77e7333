// The simulated slaves: who they are, and which objects they have.
#pragma once

#include "z7tEtherCat.h"
#include "z7tEtherCatBus.h"

struct SSlaveObject {
    std::atomic<u32>* value = nullptr; // in the panel; null: the slave has no such object
    u8 bitLength = 0;
    EcDirection direction = eEcInput;
};

SSlaveObject findProcessObject(u16 position, u16 index, u8 subIndex);
bool isSlave(u16 position, u32 vendorId, u32 productCode);

inline bool isAnswering(const SEtherCatPanel& panel, u16 position)
{
    return position < cEtherCatSlaves && panel.linkIsDown == 0 && panel.slaves[position].isPulled == 0;
}

void measureDistance(SEtherCatPanel& panel);
