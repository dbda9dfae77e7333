// Turns the description of the bus into a running configuration of the master library, and works with that.
#include "CECatBase.h"

#include "ecatrecord.h"
#include "errorcodes.h"
#include "realtime.h"

#include <algorithm>
#include <cstdio>

using namespace NECatMaster;

CECatBase iCECatBase;
CECatBase* const piCECatBase = &iCECatBase;

namespace {

constexpr int cExchangeEnds = 2; // ms; by then an exchange that has begun is over

// The control byte of a sync manager
constexpr u32 cModeBits = 0x03;
constexpr u32 cMailboxMode = 0x02;
constexpr u32 cWrittenByMaster = 0x0C;
constexpr u32 cHasWatchdog = 0x40;

void say(const char* text)
{
    std::printf("\nCECatBase::configureDevices(). %s", text);
}

u32 fail(const char* text, u32 code)
{
    say(text);
    return code;
}

} // namespace

// --- Master ---

void CECatBase::releaseMaster()
{
    mConfigured = false;
    if (EcMaster* master = mMaster.exchange(nullptr))
        ecrt_release_master(master);
    mDomain = nullptr;
    mDomainData = nullptr;
}

u32 CECatBase::enableMaster(bool enable)
{
    stopCycle();
    if (!enable) {
        releaseMaster();
        std::printf("\nCECatBase::enableMaster(). Disable master.");
        return 0;
    }
    if (!mDriverLoaded)
        return eERR_EtherCatNoDriver;
    mMaster = ecrt_request_master(0);
    if (mMaster == nullptr)
        say("No master available.");
    std::printf("\nCECatBase::enableMaster(). Enable master. ptr: %lx", addressNumber(mMaster));
    return mMaster == nullptr ? u32 { eERR_EtherCatNoMaster } : 0;
}

u32 CECatBase::createDomain()
{
    enableMaster(false);
    say("Requesting master...");
    const u32 error = enableMaster(true);
    say("creating master ends");
    if (error != 0)
        return fail("No master available.", error);

    say("creating domain...");
    mDomain = ecrt_master_create_domain(mMaster);
    say("creating domain ends");
    return mDomain == nullptr ? fail("Could not create domain.", eERR_EtherCatDomain) : 0;
}

u32 CECatBase::configureDevices()
{
    mConfigured = false;
    if (!mDriverLoaded && loadDeviceDriver() != 0)
        return eERR_EtherCatScript;
    if (const u32 error = createDomain())
        return error;

    std::printf("\nCECatBase::configureDevices(). NoOfSlaves: %d", mConfiguration.noOfDevices);
    for (int device = 0; device < mConfiguration.noOfDevices; ++device)
        if (const u32 error = configureDevice(device))
            return error;

    configureDOMAIN();
    if (ecrt_domain_reg_pdo_entry_list(mDomain, mRegistrations) != 0 || !isDomainInImage())
        return fail("Domain entry registration failed!", eERR_EtherCatRegistration);
    if (ecrt_master_activate(mMaster) != 0)
        return fail("Could not activate master.", eERR_EtherCatActivation);
    mDomainData = ecrt_domain_data(mDomain);
    if (mDomainData == nullptr)
        return fail("Could not get domain data pointer.", eERR_EtherCatActivation);

    getDomainTxSize();
    mConfigured = true;
    return 0;
}

// --- One slave ---

u32 CECatBase::configureDevice(int device)
{
    const tsConfDevice& description = mConfiguration.devices[device];
    configureOBJs(device);
    configurePDOs(device);
    configureSYNCs(device);
    EcSlaveConfig* slave =
        ecrt_master_slave_config(mMaster, 0, static_cast<u16>(device), description.vendorId, description.productCode);
    if (slave == nullptr)
        return fail("Failed to get slave configuration!", eERR_EtherCatSlave);
    if (description.noOfSyncs != 0 && ecrt_slave_config_pdos(slave, cEcAllSyncs, mSyncs) != 0)
        return fail("Failed to configure PDOs!", eERR_EtherCatPdos);
    return 0;
}

void CECatBase::configureOBJs(int device)
{
    tsConfDevice& description = mConfiguration.devices[device];
    i16 count = 0;
    const auto addEntries = [&](const tsConfPdo& pdo) {
        for (int entry = 0; entry < pdo.noOfObjects; ++entry) {
            const tsConfObject& object = mConfiguration.objects[pdo.objects[entry]];
            mEntries[count++] = { object.index, static_cast<u8>(object.subIndex), static_cast<u8>(object.bitSize) };
        }
    };
    if (description.noOfRxPdos > 0)
        addEntries(description.rxPdos[0]);
    if (description.noOfTxPdos > 0)
        addEntries(description.txPdos[0]);
    description.noOfEntries = count;
}

void CECatBase::configurePDOs(int device)
{
    const tsConfDevice& description = mConfiguration.devices[device];
    mPdos[0] = mPdos[1] = {};
    if (description.noOfRxPdos > 0)
        mPdos[0] = { description.rxPdos[0].index, description.rxPdos[0].noOfObjects, mEntries };
    if (description.noOfTxPdos > 0)
        mPdos[description.noOfRxPdos] = { description.txPdos[0].index, description.txPdos[0].noOfObjects,
                                          mEntries + mPdos[0].entryCount };
}

void CECatBase::configureSYNCs(int device)
{
    const tsConfDevice& description = mConfiguration.devices[device];
    const u32 rxPdos = static_cast<u32>(description.noOfRxPdos);
    const u32 txPdos = static_cast<u32>(description.noOfTxPdos);
    int count = description.noOfSyncs;
    if (count > cSyncsOfThatVendor && description.vendorId == cTwoSyncsVendor) {
        std::printf("\nconfigureSYNCs. Device: %d, Syncs: %d, NoOfSyncs > 2", device, count);
        count = cSyncsOfThatVendor;
    }

    for (u8 index = 0; index < count; ++index) {
        std::printf("\nconfigureSYNCs. Device: %d, Sync: %d, Rx: %u, Tx: %u", device, index, rxPdos, txPdos);
        const u32 control = description.syncs[index].controlByte;
        EcSync& sync = mSyncs[index];
        sync = { index, (control & cWrittenByMaster) != 0 ? eEcOutput : eEcInput, 0, nullptr,
                 (control & cHasWatchdog) != 0 ? eEcWatchdogOn : eEcWatchdogOff };
        if ((control & cModeBits) == cMailboxMode) {
            std::printf(", mailbox");
        } else if (sync.direction == eEcOutput) {
            sync.pdos = mPdos;
            sync.pdoCount = description.rxPdoFirst != 0 ? rxPdos : txPdos;
        } else {
            sync.pdos = mPdos + (description.rxPdoFirst != 0 ? txPdos : rxPdos);
            sync.pdoCount = txPdos;
            std::printf(", txPdo: %u", txPdos);
        }
    }
    mSyncs[count] = {};
    mSyncs[count].index = cEcLastSync;
}

// --- Domain ---

// Padding stays out of the list: its index would end it.
void CECatBase::configureDOMAIN()
{
    ec_pdo_entry_reg_t* registration = mRegistrations;
    for (int number = 0; number < mConfiguration.noOfObjects; ++number) {
        const tsConfObject& object = mConfiguration.objects[number];
        const tsConfDevice& device = mConfiguration.devices[object.device];
        tsDomainAddress& address = mAddresses[number];
        address = {};
        if (object.isPadding())
            continue;
        *registration++ = { 0,
                            static_cast<u16>(object.device),
                            device.vendorId,
                            device.productCode,
                            object.index,
                            static_cast<u8>(object.subIndex),
                            &address.byteOffset,
                            &address.bitPosition };
    }
    *registration = {};
}

// The upper half of the process image is for the staged outputs.
bool CECatBase::isDomainInImage() const
{
    for (int number = 0; number < mConfiguration.noOfObjects; ++number) {
        const u32 bits = mAddresses[number].bitPosition + static_cast<u8>(mConfiguration.objects[number].bitSize);
        if (mAddresses[number].byteOffset + (bits + 7) / 8 > cStagingOffset)
            return false;
    }
    return true;
}

// What is fetched for a slave reaches from its first output to its first input. Without either that is nothing.
void CECatBase::getDomainTxSize()
{
    mCopyList.assign(static_cast<size_t>(mConfiguration.noOfDevices), { 0, mDomainData, mDomainData });
    const auto offsetOfFirst = [this](size_t device, EDirection direction) {
        for (int number = 0; number < mConfiguration.noOfObjects; ++number) {
            const tsConfObject& object = mConfiguration.objects[number];
            if (static_cast<size_t>(object.device) == device && object.direction == direction && !object.isPadding())
                return mAddresses[number].byteOffset;
        }
        return cNoOffset;
    };
    for (size_t device = 0; device < mCopyList.size(); ++device) {
        const u32 begin = offsetOfFirst(device, eOutput);
        const u32 end = offsetOfFirst(device, eInput);
        if (begin < end && end != cNoOffset)
            mCopyList[device] = { end - begin, mDomainData + begin + cStagingOffset, mDomainData + begin };
    }
}

u32 CECatBase::configureDomainInfoList()
{
    const tsConfObject* objects = mConfiguration.objects;
    const auto outputs = std::count_if(objects, objects + mConfiguration.noOfObjects,
                                       [](const tsConfObject& object) { return object.direction == eOutput; });
    mConfiguration.noOfOutputObjects = static_cast<i16>(outputs);
    mConfiguration.noOfInputObjects = static_cast<i16>(mConfiguration.noOfObjects - outputs);
    return 0;
}

u32 CECatBase::getObjectOffset(i16 device, u16 index, u16 subIndex) const
{
    for (const ec_pdo_entry_reg_t* entry = mRegistrations; mConfigured && entry->index != 0; ++entry) {
        const u32* offset = entry->byteOffset;
        if ((device == -1 || entry->position == device) && entry->index == index
            && entry->subIndex == static_cast<u8>(subIndex) && offset != nullptr)
            return *offset;
    }
    std::printf("\nObject not found. DR: %d, OID: %04x, SID: %d", device, index, subIndex);
    return cNoOffset;
}

// --- Operation ---

u32 CECatBase::startCycle()
{
    if (!mDriverLoaded)
        return eERR_EtherCatNoDriver;
    if (!mConfigured)
        return eERR_EtherCatNoMaster;
    if (!mCycleEnabled.exchange(true))
        RealTime::RT_sleepMS(cExchangeEnds);
    return 0;
}

u32 CECatBase::stopCycle()
{
    mCycleEnabled = false;
    RealTime::RT_sleepMS(cExchangeEnds);
    return 0;
}

void CECatBase::receiveInputs()
{
    ecrt_master_receive(mMaster);
    ecrt_domain_process(mDomain);
}

void CECatBase::sendOutputs()
{
    ecrt_domain_queue(mDomain);
    ecrt_master_send(mMaster);
}

EcMasterState CECatBase::checkMasterState() const
{
    EcMasterState state {};
    if (const EcMaster* master = mMaster)
        ecrt_master_state(master, &state);
    return state;
}

EcDomainState CECatBase::checkDomainState() const
{
    EcDomainState state {};
    if (mDomain != nullptr)
        ecrt_domain_state(mDomain, &state);
    return state;
}

u32 CECatBase::readSDO(u16 position, u16 index, u16 subIndex, void* target, u32 targetSize, u32* resultSize,
                       u32* abortCode)
{
    EcMaster* master = mMaster;
    if (master == nullptr)
        return eERR_EtherCatNoMaster;
    const int error = ecrt_master_sdo_upload(master, position, index, static_cast<u8>(subIndex), target, targetSize,
                                             resultSize, abortCode);
    if (error == 0)
        return 0;
    std::printf("\nCECatBase::readSDO(). Returns with fault: %d.", error);
    return eERR_EtherCatSdo;
}

u32 CECatBase::writeSDO(u16 position, u16 index, u16 subIndex, const void* data, u32 size, u32* abortCode)
{
    EcMaster* master = mMaster;
    if (master == nullptr)
        return eERR_EtherCatNoMaster;
    const int error =
        ecrt_master_sdo_download(master, position, index, static_cast<u8>(subIndex), data, size, abortCode);
    if (error == 0)
        return 0;
    std::printf("\nCECatBase::writeSDO(). Returns with fault: %d.", error);
    return eERR_EtherCatSdo;
}
