// The EtherCAT bus below its supervisor: the driver, the configuration files, and every call of the master library.
// Results are 0 or a code of errorcodes.h. What happens is printed.
//
//   driver loaded -> configuration read -> master requested, slaves and domain set up, activated -> cycle started
#pragma once

#include "ecatconfiguration.h"
#include "z7tEtherCat.h"

#include <QString>

#include <atomic>
#include <vector>

class CECatBase
{
public:
    static constexpr u32 cNoOffset = 0xFFFFFFFF;

    struct tsDomainAddress {
        u32 byteOffset;
        u32 bitPosition;
    };

    // The staged outputs of one slave.
    struct tsObjCopyEntry {
        u32 copySize;
        const u8* source;
        u8* destination;
    };

    virtual ~CECatBase() = default;

    // --- Driver and files (CECatBaseFiles.cpp) ---
    u32 loadDeviceDriver();
    u32 unloadDeviceDriver();
    u32 getConfigurationFromBus(QString file);
    // `file` has no extension: ".xml" is the description of the bus, made by a scan when it is missing, ".7ec" its cache.
    u32 parseECatConfigurationFile(int mode, const QString& file);

    // --- Set-up ---
    u32 enableMaster(bool enable);
    u32 configureDevices();
    u32 configureDomainInfoList(); // counts the inputs and outputs
    u32 getObjectOffset(i16 device, u16 index, u16 subIndex) const;

    const NECatMaster::tsConfFile& configuration() const { return mConfiguration; }
    tsDomainAddress addressOf(int object) const { return mAddresses[object]; }
    const std::vector<tsObjCopyEntry>& copyList() const { return mCopyList; }
    const EcDomain* domain() const { return mDomain; }
    const u8* domainData() const { return mDomainData; }

    // --- Operation ---
    u32 startCycle();
    u32 stopCycle();
    bool canExchange() const { return mDriverLoaded && mConfigured && mMaster != nullptr; }
    void receiveInputs();
    void sendOutputs();
    EcMasterState checkMasterState() const;
    EcDomainState checkDomainState() const;
    u32 readSDO(u16 position, u16 index, u16 subIndex, void* target, u32 targetSize, u32* resultSize, u32* abortCode);
    u32 writeSDO(u16 position, u16 index, u16 subIndex, const void* data, u32 size, u32* abortCode);

    // --- For the console (CECatBaseDumps.cpp) ---
    static u32 showConfigurationFile(const NECatMaster::tsConfFile& bus);
    void showSYNCs(int device) const; // these three show the tables of the device that was configured last
    void showPDOs(int device) const;
    void showOBJs(int device) const;
    void showAddrList() const;
    void showDOMAIN() const;

private:
    u32 scanIfMissing(const QString& xmlFile, const QString& cacheFile);
    u32 readCache(const QString& xmlFile, const QString& cacheFile);
    u32 readXml(const QString& xmlFile, const QString& cacheFile);

    void releaseMaster();
    u32 createDomain();
    u32 configureDevice(int device);
    void configureOBJs(int device);
    void configurePDOs(int device);
    void configureSYNCs(int device);
    void configureDOMAIN();
    bool isDomainInImage() const;
    void getDomainTxSize();

    std::atomic<bool> mDriverLoaded { false };
    std::atomic<bool> mConfigured { false };
    std::atomic<bool> mCycleEnabled { false };
    std::atomic<EcMaster*> mMaster { nullptr };
    EcDomain* mDomain = nullptr;
    u8* mDomainData = nullptr;
    NECatMaster::tsConfFile mConfiguration {};

    // Of the device that is being configured: outputs first, then inputs
    ec_pdo_entry_info_t mEntries[2 * NECatMaster::cMaxEntries] {};
    EcPdo mPdos[2] {};
    EcSync mSyncs[NECatMaster::cMaxSyncs + 1] {};

    // Of the whole bus
    ec_pdo_entry_reg_t mRegistrations[NECatMaster::cMaxObjects + 1] {}; // the objects without the padding
    tsDomainAddress mAddresses[NECatMaster::cMaxObjects] {};            // by object
    std::vector<tsObjCopyEntry> mCopyList;                              // by device
};

extern CECatBase iCECatBase;
extern CECatBase* const piCECatBase;

// For what is printed as "%lx".
inline unsigned long addressNumber(const void* address)
{
    return reinterpret_cast<unsigned long>(address);
}
