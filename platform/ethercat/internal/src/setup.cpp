// The set-up of the simulated master: slaves, their entries, and the places of those in the domain.
#include "master.h"
#include "z7tShm.h"

#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

EcMaster theMaster;

namespace {

constexpr const char* cDriverFile = "/run/ethercat-driver"; // ethercatQN.sh makes and removes it

u8* findProcessImage()
{
    static u8 ownImage[cLargestDomain];
    void* image = shmMu_findBlock(shm_getHandleByName("ETHCAT"), 0, cLargestDomain);
    return image != nullptr ? static_cast<u8*>(image) : ownImage;
}

// Slaves put up with a sync manager that is given their entries of the other direction, and leave it without them.
void addEntry(EcSlaveConfig& slave, SSyncData& sync, const ec_pdo_entry_info_t& entry)
{
    const SSlaveObject object = findProcessObject(slave.position, entry.index, entry.subIndex);
    if (object.value != nullptr && object.direction != sync.direction)
        return;
    const bool isKnown = object.value != nullptr && object.bitLength == entry.bitLength;
    if (!isKnown && entry.index != 0)
        slave.fitsSlave = false;
    sync.entries.push_back({ entry, sync.bits, isKnown ? object.value : nullptr });
    sync.bits += entry.bitLength;
}

int placeInDomain(EcDomain& domain, SSyncData& sync)
{
    if (sync.offset)
        return 0;
    if (domain.size + sync.size() > cLargestDomain)
        return -ENOMEM;
    sync.offset = domain.size;
    domain.size += sync.size();
    domain.completeCount += sync.workingCount();
    return 0;
}

int registerEntry(EcDomain& domain, const ec_pdo_entry_reg_t& wanted)
{
    EcSlaveConfig* slave =
        ecrt_master_slave_config(&theMaster, wanted.alias, wanted.position, wanted.vendorId, wanted.productCode);
    if (slave == nullptr)
        return -EINVAL;
    for (SSyncData& sync : slave->syncs) {
        for (const SMappedEntry& entry : sync.entries) {
            if (entry.info.index != wanted.index || entry.info.subIndex != wanted.subIndex)
                continue;
            if (const int error = placeInDomain(domain, sync))
                return error;
            *wanted.byteOffset = *sync.offset + entry.firstBit / 8;
            *wanted.bitPosition = entry.firstBit % 8;
            return 0;
        }
    }
    return -ENOENT;
}

} // namespace

EcMaster* ecrt_request_master(u32 number)
{
    const int driver = number == 0 && theMaster.driver < 0 ? open(cDriverFile, O_RDONLY | O_CLOEXEC) : -1;
    if (driver < 0)
        return nullptr;
    if (flock(driver, LOCK_EX | LOCK_NB) != 0) {
        close(driver);
        return nullptr;
    }
    theMaster.driver = driver;
    for (std::atomic<u32>& state : theMaster.slaveStates)
        state = eEcPreOp;
    measureDistance(ethercat_panel()); // opens the panels, which no exchange may do
    return &theMaster;
}

void ecrt_release_master(EcMaster* master)
{
    master->isActive = false;
    for (EcSlaveConfig& slave : master->slaves)
        dropSlave(slave);
    master->slaves.clear();
    master->frameState = EcMaster::eNoFrame;
    new (&master->domain) EcDomain;
    close(master->driver);
    master->driver = -1;
}

EcDomain* ecrt_master_create_domain(EcMaster* master)
{
    if (master->domain.exists)
        return nullptr;
    master->domain.exists = true;
    return &master->domain;
}

EcSlaveConfig* ecrt_master_slave_config(EcMaster* master, u16 alias, u16 position, u32 vendorId, u32 productCode)
{
    if (alias != 0 || master->isActive)
        return nullptr;
    for (EcSlaveConfig& slave : master->slaves)
        if (slave.position == position)
            return slave.vendorId == vendorId && slave.productCode == productCode ? &slave : nullptr;
    master->slaves.push_back({ position, vendorId, productCode, isSlave(position, vendorId, productCode) });
    return &master->slaves.back();
}

int ecrt_slave_config_pdos(EcSlaveConfig* slave, u32 syncCount, const EcSync* syncs)
{
    if (theMaster.isActive)
        return -EBUSY;
    slave->syncs.clear();
    for (const EcSync* sync = syncs; syncCount != 0 && sync->index != cEcLastSync; ++sync, --syncCount) {
        if (sync->direction != eEcOutput && sync->direction != eEcInput)
            return -EINVAL;
        SSyncData& data = slave->syncs.emplace_back(SSyncData { sync->direction });
        for (u32 pdo = 0; pdo < sync->pdoCount; ++pdo)
            for (u32 entry = 0; entry < sync->pdos[pdo].entryCount; ++entry)
                addEntry(*slave, data, sync->pdos[pdo].entries[entry]);
    }
    return 0;
}

int ecrt_domain_reg_pdo_entry_list(EcDomain* domain, const ec_pdo_entry_reg_t* entries)
{
    for (; entries->index != 0; ++entries)
        if (const int error = registerEntry(*domain, *entries))
            return error;
    return 0;
}

int ecrt_master_activate(EcMaster* master)
{
    if (master->isActive)
        return -EBUSY;
    master->domain.data = findProcessImage();
    master->isActive = true;
    return 0;
}

u8* ecrt_domain_data(EcDomain* domain)
{
    return domain->data;
}
