// The simulated slaves: their panel, their objects, and the access to those by SDO.
#include "slaves.h"

#include "z7tDrives.h"
#include "z7tShm.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <new>

namespace {

struct SSlave {
    u32 vendorId;
    u32 productCode;
    ec_pdo_entry_info_t outputs[cEtherCatSlaveValues];
    ec_pdo_entry_info_t inputs[cEtherCatSlaveValues];
};

constexpr u32 cSensorVendor = 0xE00004D8;
constexpr u32 cTerminalVendor = 0x00ABCDEF;

// clang-format off
constexpr SSlave cSlaves[cEtherCatSlaves] = {
    { cSensorVendor,   0x100, { { 0x3101, 1, 32 } }, { { 0x3001, 1, 32 } } },
    { cTerminalVendor, 0x101, { { 0x7000, 1, 16 }, { 0x7000, 2, 16 } }, { { 0x6000, 1, 32 } } },
    { cTerminalVendor, 0x102, {}, { { 0x6000, 1, 1 }, { 0x6010, 1, 1 } } },
    { cTerminalVendor, 0x103, { { 0x7000, 1, 1 }, { 0x7000, 2, 1 }, { 0x7000, 3, 1 }, { 0x7000, 4, 1 },
                                { 0x7000, 5, 1 }, { 0x7000, 6, 1 }, { 0x7000, 7, 1 }, { 0x7000, 8, 1 } }, {} },
    { cTerminalVendor, 0x104, {}, { { 0x6000, 1, 1 }, { 0x6000, 2, 1 }, { 0x6000, 3, 2 }, { 0x6000, 5, 2 },
                                    { 0x6000, 7, 1 }, { 0x6000, 15, 1 }, { 0x6000, 16, 1 }, { 0x6000, 17, 16 } } },
    { cTerminalVendor, 0x105, {}, {} },
    { cTerminalVendor, 0x106, { { 0x7000, 1, 32 } },
                              { { 0x6000, 1, 4 }, { 0x6000, 2, 8 }, { 0x6000, 3, 24 }, { 0x6000, 4, 32 } } },
    { cTerminalVendor, 0x107, { { 0x7000, 1, 1 }, { 0x7000, 2, 1 }, { 0x7000, 3, 8 } }, { { 0x6000, 1, 8 } } },
};
// clang-format on

constexpr u16 cSensorPosition = 0;
constexpr u32 cSlotOfZAxis = 4;

SEtherCatPanel* openPanel()
{
    constexpr u32 cBlock = 1;
    constexpr u32 cSize = sizeof(SEtherCatPanel);
    void* area = shmMu_initialize("ECBUS", cSize + getShmBlockHdrSize() + alignof(u64), SHM_ALLOC_PERSISTANT);
    void* memory = shmMu_allocBlock(area, cBlock, cSize);
    if (memory == nullptr) {
        if (void* existing = shmMu_probeBlock(area, cBlock, cSize))
            return static_cast<SEtherCatPanel*>(existing);
        memory = ::operator new(cSize); // for this process alone
    }
    auto* panel = new (memory) SEtherCatPanel {};
    panel->sensorSlot = cSlotOfZAxis;
    return panel;
}

} // namespace

SEtherCatPanel& ethercat_panel()
{
    static SEtherCatPanel* const panel = openPanel();
    return *panel;
}

bool isSlave(u16 position, u32 vendorId, u32 productCode)
{
    return position < cEtherCatSlaves && cSlaves[position].vendorId == vendorId
           && cSlaves[position].productCode == productCode;
}

SSlaveObject findProcessObject(u16 position, u16 index, u8 subIndex)
{
    if (position >= cEtherCatSlaves || index == 0)
        return {};
    const SSlave& slave = cSlaves[position];
    SEtherCatSlavePanel& panel = ethercat_panel().slaves[position];
    for (u32 n = 0; n < cEtherCatSlaveValues; ++n) {
        if (slave.outputs[n].index == index && slave.outputs[n].subIndex == subIndex)
            return { &panel.outputs[n], slave.outputs[n].bitLength, eEcOutput };
        if (slave.inputs[n].index == index && slave.inputs[n].subIndex == subIndex)
            return { &panel.inputs[n], slave.inputs[n].bitLength, eEcInput };
    }
    return {};
}

void measureDistance(SEtherCatPanel& panel)
{
    constexpr i64 cUnitsPerIncrement = 10;
    const u32 slot = panel.sensorSlot;
    if (slot >= cBusSlots)
        return;
    const i64 distance = i64 { panel.focusPosition } - board_drive(static_cast<int>(slot)).position;
    const i64 reading = std::clamp<i64>(distance * cUnitsPerIncrement, INT32_MIN, INT32_MAX);
    panel.slaves[cSensorPosition].inputs[0].store(static_cast<u32>(reading), std::memory_order_relaxed);
}

// --- SDO ---

namespace {

struct SServiceObject {
    u32 size = 0; // bytes; 0: there is no such object
    u32 value = 0;
    std::atomic<u32>* writable = nullptr;
};

SServiceObject findServiceObject(u16 position, u16 index, u8 subIndex)
{
    constexpr u16 cIdentity = 0x1018;
    constexpr u16 cSettings = 0x8000;
    std::atomic<u32>& setting = ethercat_panel().slaves[position].setting;
    if (index == cIdentity && subIndex == 1)
        return { sizeof(u32), cSlaves[position].vendorId };
    if (index == cIdentity && subIndex == 2)
        return { sizeof(u32), cSlaves[position].productCode };
    if (index == cSettings && subIndex == 1)
        return { sizeof(u32), setting, &setting };
    const SSlaveObject object = findProcessObject(position, index, subIndex);
    if (object.value == nullptr)
        return {};
    return { (object.bitLength + 7u) / 8, *object.value };
}

int refuse(u32 reason, u32* abortCode)
{
    *abortCode = reason;
    return -EIO;
}

} // namespace

int ecrt_master_sdo_upload(EcMaster*, u16 position, u16 index, u8 subIndex, void* target, u32 targetSize,
                           u32* resultSize, u32* abortCode)
{
    *resultSize = *abortCode = 0;
    if (!isAnswering(ethercat_panel(), position))
        return -ENODEV;
    const SServiceObject object = findServiceObject(position, index, subIndex);
    if (object.size == 0)
        return refuse(cSdoNoSuchObject, abortCode);
    if (object.size > targetSize)
        return -EOVERFLOW;
    std::memcpy(target, &object.value, object.size);
    *resultSize = object.size;
    return 0;
}

int ecrt_master_sdo_download(EcMaster*, u16 position, u16 index, u8 subIndex, const void* data, u32 size,
                             u32* abortCode)
{
    *abortCode = 0;
    if (!isAnswering(ethercat_panel(), position))
        return -ENODEV;
    const SServiceObject object = findServiceObject(position, index, subIndex);
    if (object.size == 0)
        return refuse(cSdoNoSuchObject, abortCode);
    if (object.writable == nullptr)
        return refuse(cSdoReadOnly, abortCode);
    if (size != object.size)
        return refuse(cSdoWrongLength, abortCode);
    u32 value = 0;
    std::memcpy(&value, data, size);
    *object.writable = value;
    return 0;
}
