// The way of a frame on the simulated bus. It passes the slaves when it is sent, and is back at the next exchange:
//
//   domain --queue--> frame --send: slaves take outputs, put in inputs--> receive --process--> inputs in the domain
#include "master.h"

#include <cstring>

namespace {

// A configured slave goes through these, a frame each.
constexpr u32 cWayUp[] = { eEcInit, eEcPreOp, eEcPreOp, eEcSafeOp, eEcSafeOp, eEcOp };

void exchangeEntry(const SMappedEntry& entry, EcDirection direction, u8* data)
{
    u8* const place = data + entry.firstBit / 8;
    const u32 shift = entry.firstBit % 8;
    const u64 mask = (u64 { 1 } << entry.info.bitLength) - 1;
    u64 word;
    std::memcpy(&word, place, sizeof word);
    if (direction == eEcOutput) {
        entry.value->store(static_cast<u32>(word >> shift & mask), std::memory_order_relaxed);
        return;
    }
    word = (word & ~(mask << shift)) | (entry.value->load(std::memory_order_relaxed) & mask) << shift;
    std::memcpy(place, &word, sizeof word);
}

u32 nextState(EcSlaveConfig& slave)
{
    if (!slave.fitsSlave)
        return eEcPreOp;
    if (slave.frames < std::size(cWayUp))
        ++slave.frames;
    return cWayUp[slave.frames - 1];
}

void passSlave(EcMaster& master, EcSlaveConfig& slave, bool hasData)
{
    const u32 state = nextState(slave);
    master.slaveStates[slave.position].store(state, std::memory_order_relaxed);
    for (SSyncData& sync : slave.syncs) {
        sync.isInFrame = hasData && sync.offset && state >= (sync.direction == eEcOutput ? eEcOp : eEcSafeOp);
        if (!sync.isInFrame)
            continue;
        for (const SMappedEntry& entry : sync.entries)
            if (entry.value != nullptr)
                exchangeEntry(entry, sync.direction, master.frame + *sync.offset);
    }
}

} // namespace

void dropSlave(EcSlaveConfig& slave)
{
    slave.frames = 0;
    for (SSyncData& sync : slave.syncs)
        sync.isInFrame = false;
    if (slave.position >= cEtherCatSlaves)
        return;
    theMaster.slaveStates[slave.position] = eEcInit;
    for (std::atomic<u32>& output : ethercat_panel().slaves[slave.position].outputs)
        output = 0;
}

void ecrt_domain_queue(EcDomain* domain)
{
    if (!theMaster.isActive)
        return;
    std::memcpy(theMaster.frame, domain->data, domain->size);
    theMaster.frameState = EcMaster::eQueued;
}

void ecrt_master_send(EcMaster* master)
{
    if (!master->isActive)
        return;
    SEtherCatPanel& panel = ethercat_panel();
    measureDistance(panel);
    const bool hasData = master->frameState == EcMaster::eQueued;
    for (EcSlaveConfig& slave : master->slaves) {
        if (isAnswering(panel, slave.position))
            passSlave(*master, slave, hasData);
        else
            dropSlave(slave);
    }
    master->frameState = EcMaster::eSent;
}

void ecrt_master_receive(EcMaster* master)
{
    if (master->frameState == EcMaster::eSent)
        master->frameState = EcMaster::eReceived;
}

// The inputs of a slave that hasn't answered stay as they were.
void ecrt_domain_process(EcDomain* domain)
{
    u32 count = 0;
    if (theMaster.frameState == EcMaster::eReceived) {
        theMaster.frameState = EcMaster::eNoFrame;
        for (const EcSlaveConfig& slave : theMaster.slaves) {
            for (const SSyncData& sync : slave.syncs) {
                if (!sync.isInFrame)
                    continue;
                count += sync.workingCount();
                if (sync.direction == eEcInput)
                    std::memcpy(domain->data + *sync.offset, theMaster.frame + *sync.offset, sync.size());
            }
        }
    }
    domain->workingCounter.store(count, std::memory_order_relaxed);
}

void ecrt_master_state(const EcMaster* master, EcMasterState* state)
{
    const SEtherCatPanel& panel = ethercat_panel();
    *state = { 0, panel.linkIsDown == 0 ? u32 { eEcLinkUp } : 0 };
    for (u16 position = 0; position < cEtherCatSlaves; ++position) {
        if (!isAnswering(panel, position))
            continue;
        ++state->slavesResponding;
        state->states |= master->slaveStates[position];
    }
}

void ecrt_domain_state(const EcDomain* domain, EcDomainState* state)
{
    const u32 count = domain->workingCounter;
    const auto ofSome = count == domain->completeCount ? eEcCounterComplete : eEcCounterIncomplete;
    *state = { count, count == 0 ? eEcCounterZero : ofSome, 0 };
}
