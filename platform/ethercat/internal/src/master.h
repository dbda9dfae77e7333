// What the simulated master knows of its bus. Built during the set-up; an exchange only walks through it.
#pragma once

#include "slaves.h"

#include <deque>
#include <optional>
#include <vector>

constexpr u32 cLargestDomain = 4096;

struct SMappedEntry {
    ec_pdo_entry_info_t info;
    u32 firstBit;            // in the data of its sync manager
    std::atomic<u32>* value; // null for a gap, and for what the slave doesn't have
};

struct SSyncData {
    EcDirection direction;
    std::vector<SMappedEntry> entries {};
    u32 bits = 0;
    std::optional<u32> offset {}; // in the domain, once an entry is registered
    bool isInFrame = false;       // the slave has worked on it in the last frame

    u32 size() const { return (bits + 7) / 8; }
    u32 workingCount() const { return direction == eEcOutput ? 2 : 1; }
};

struct EcSlaveConfig {
    u16 position;
    u32 vendorId;
    u32 productCode;
    bool fitsSlave; // it is the expected one, and has all the entries
    std::vector<SSyncData> syncs {};
    u32 frames = 0; // that it has answered in a row, until it operates
};

struct EcDomain {
    bool exists = false;
    u32 size = 0;
    u8* data = nullptr;
    u32 completeCount = 0;
    std::atomic<u32> workingCounter { 0 };
};

struct EcMaster {
    int driver = -1; // its file, locked; -1 while nobody has requested the master
    std::atomic<bool> isActive { false };
    std::deque<EcSlaveConfig> slaves; // they keep their addresses
    std::atomic<u32> slaveStates[cEtherCatSlaves] {};
    EcDomain domain;

    enum { eNoFrame, eQueued, eSent, eReceived } frameState = eNoFrame;
    u8 frame[cLargestDomain + sizeof(u64)] {}; // entries are read and written as whole words
};

extern EcMaster theMaster;

// Nobody sends the slave frames any more: it goes back to the beginning, and its outputs go off.
void dropSlave(EcSlaveConfig& slave);
