// Prints the description of the bus, and the tables that the master library gets from it.
#include "CECatBase.h"

#include <cstdio>

using namespace NECatMaster;

namespace {

void showSync(int number, const tsConfSync& sync)
{
    std::printf("\n  Sync[%d]", number);
    std::printf("\n    Enable          : %d", sync.enable);
    std::printf("\n    SM_StartAddress : 0x%04x", sync.startAddress);
    std::printf("\n    SM_ControlByte  : 0x%02x", sync.controlByte);
    std::printf("\n    SM_DefaultSize  : %d", sync.defaultSize);
}

void showPdo(const char* kind, int number, const tsConfPdo& pdo)
{
    std::printf("\n  %s[%d]", kind, number);
    std::printf("\n    Index           : 0x%04x", pdo.index);
    std::printf("\n    Type            : %d", pdo.type);
    std::printf("\n    Size            : %d", pdo.size);
    std::printf("\n    Objects         : %d", pdo.noOfObjects);
    std::printf("\n    Name            : %s", pdo.name);
    std::printf("\n    Sm              : %d", pdo.syncManager);
    std::printf("\n    Fixed           : %d", pdo.fixed);
    std::printf("\n    Mandatory       : %d", pdo.mandatory);
    for (int entry = 0; entry < pdo.noOfObjects; ++entry)
        std::printf("\n    Object[%2d]      : %d", entry, pdo.objects[entry]);
}

void showDevice(int number, const tsConfDevice& device)
{
    std::printf("\n-------- Device: %d --------", number);
    std::printf("\n  Vendor         : 0x%08x", device.vendorId);
    std::printf("\n  ProductName    : %s", device.productName);
    std::printf("\n  Product-Code   : 0x%x", device.productCode);
    std::printf("\n  Revision-No    : 0x%x", device.revisionNo);
    std::printf("\n  Typename       : %s", device.typeName);
    std::printf("\n  Pdos           : %d", device.noOfPdos);
    std::printf("\n  RxPdos         : %d", device.noOfRxPdos);
    std::printf("\n  TxPdos         : %d", device.noOfTxPdos);
    std::printf("\n  Syncs          : %d", device.noOfSyncs);
    for (int sync = 0; sync < device.noOfSyncs; ++sync)
        showSync(sync, device.syncs[sync]);
    for (int pdo = 0; pdo < device.noOfRxPdos; ++pdo)
        showPdo("RxPdo", pdo, device.rxPdos[pdo]);
    for (int pdo = 0; pdo < device.noOfTxPdos; ++pdo)
        showPdo("TxPdo", pdo, device.txPdos[pdo]);
}

void showObject(int number, const tsConfObject& object)
{
    std::printf("\n  -- Object: %d --", number);
    std::printf("\n    Device          : %d", object.device);
    std::printf("\n    Index           : %04x", object.index);
    std::printf("\n    SubIndex        : %d", object.subIndex);
    std::printf("\n    BitSize         : %d", object.bitSize);
    std::printf("\n    DataType        : %d", object.dataType);
    std::printf("\n    Name            : %s", object.name);
}

} // namespace

u32 CECatBase::showConfigurationFile(const tsConfFile& bus)
{
    for (int device = 0; device < bus.noOfDevices; ++device)
        showDevice(device, bus.devices[device]);
    std::printf("\n\n  -- Object-List --");
    for (int object = 0; object < bus.noOfObjects; ++object)
        showObject(object, bus.objects[object]);
    return 0;
}

void CECatBase::showSYNCs(int device) const
{
    std::printf("\n------------ SYNCs[%d] -------------", device);
    for (int number = 0; number < mConfiguration.devices[device].noOfSyncs; ++number) {
        const EcSync& sync = mSyncs[number];
        std::printf("\n[%2d] Addr: %08lx  Index: %1d, Dir: %s, Type: %s, n_pdos: %2d, pPDO: 0x%04lx, WatchDog: %s",
                    number, addressNumber(&sync), sync.index, sync.direction == eEcInput ? "IN " : "OUT",
                    sync.pdoCount != 0 ? "PDO " : "MBOX", sync.pdoCount, addressNumber(sync.pdos),
                    sync.watchdog == eEcWatchdogOn ? "ON " : "OFF");
        if (sync.pdoCount != 0)
            std::printf(", pdo_list_offset: %td", sync.pdos - mPdos);
    }
}

void CECatBase::showPDOs(int device) const
{
    std::printf("\n------------ PDOs[%d] -------------", device);
    for (int number = 0; number < mConfiguration.devices[device].noOfPdos; ++number) {
        const EcPdo& pdo = mPdos[number];
        std::printf("\n[%2d] Addr: %08lx  Index: 0x%04x, NoEntries: %2d, Entries: 0x%08lx", number, addressNumber(&pdo),
                    pdo.index, pdo.entryCount, addressNumber(pdo.entries));
        if (pdo.entryCount != 0)
            std::printf(", obj_list_offset: %d, %d", number, number);
    }
}

void CECatBase::showOBJs(int device) const
{
    for (const char* heading : { "-------------", "new ---------" }) {
        std::printf("\n------------ OBJs[%d] %s", device, heading);
        for (int number = 0; number < mConfiguration.devices[device].noOfEntries; ++number) {
            const ec_pdo_entry_info_t& entry = mEntries[number];
            std::printf("\n[%2d] Addr: %08lx, Index: 0x%04x, SubIndex: %2d, BitLength: %2d", number,
                        addressNumber(&entry), entry.index, entry.subIndex, entry.bitLength);
        }
    }
}

// Here and below, the section "new" is the table as it is before the library fills in the addresses.
void CECatBase::showAddrList() const
{
    for (const bool isNew : { false, true }) {
        std::printf("\n------------ ADDRs %s", isNew ? "new----------" : "-------------");
        for (int number = 0; number < mConfiguration.noOfObjects; ++number) {
            const tsDomainAddress& address = mAddresses[number];
            std::printf("\n[%2d]  ByteOffset[%08lx]: 0x%04x, BitOffset[%08lx]: %2d", number,
                        addressNumber(&address.byteOffset), isNew ? 0 : address.byteOffset,
                        addressNumber(&address.bitPosition), isNew ? 0 : address.bitPosition);
        }
    }
}

void CECatBase::showDOMAIN() const
{
    for (const bool isNew : { false, true }) {
        std::printf("\n------------ DOMAIN %s", isNew ? "new ---------" : "-------------");
        for (int number = 0; mRegistrations[number].index != 0; ++number) {
            const ec_pdo_entry_reg_t& entry = mRegistrations[number];
            std::printf("\n[%2d]  Alias: %2d, Position: %2d, VendorId: 0x%04x, ProductId: 0x%08x, Index: 0x%04x",
                        number, entry.alias, entry.position, entry.vendorId, entry.productCode, entry.index);
            std::printf(", SubIndex: %3d, Offset: %3d, BitOffset: %2d", entry.subIndex, isNew ? 0 : *entry.byteOffset,
                        isNew ? 0 : *entry.bitPosition);
        }
    }
}
