// The calls of the EtherCAT master library, here on a simulated bus (z7tEtherCatBus.h). There is one master with one
// domain. Results are 0 for success, else a negated errno value. Tables are copied during the call that gets them.
//
//   request -> create domain -> configure slaves -> register entries -> activate -> exchanges -> release
//   an exchange:   receive -> process -> (the caller works on the domain's data) -> queue -> send
#pragma once

#include "NTypes.h"
#include "z7Export.h"

struct EcMaster;
struct EcDomain;
struct EcSlaveConfig;

enum EcDirection : u32 { eEcOutput = 1, eEcInput = 2 }; // as the master sees it
enum EcWatchdog : u32 { eEcWatchdogOn = 1, eEcWatchdogOff = 2 };

struct ec_pdo_entry_info_t {
    u16 index; // 0: a gap
    u8 subIndex;
    u8 bitLength;
};

struct EcPdo {
    u16 index;
    u32 entryCount;
    const ec_pdo_entry_info_t* entries;
};

struct EcSync {
    u8 index; // cEcLastSync ends a list
    EcDirection direction;
    u32 pdoCount;
    const EcPdo* pdos;
    EcWatchdog watchdog;
};
constexpr u8 cEcLastSync = 0xFF;
constexpr u32 cEcAllSyncs = 0xFFFFFFFF;

struct ec_pdo_entry_reg_t {
    u16 alias;
    u16 position;
    u32 vendorId;
    u32 productCode;
    u16 index; // 0 ends a list
    u8 subIndex;
    u32* byteOffset; // both get the place of the entry in the domain
    u32* bitPosition;
};

enum EcBusState : u32 { eEcInit = 0x01, eEcPreOp = 0x02, eEcSafeOp = 0x04, eEcOp = 0x08, eEcLinkUp = 0x10 };
struct EcMasterState {
    u32 slavesResponding;
    u32 states; // EcBusState: a bit for every state that a slave is in
};

enum EcWorkingCounterState : u32 { eEcCounterZero, eEcCounterIncomplete, eEcCounterComplete };
struct EcDomainState {
    u32 workingCounter; // a slave adds 1 for giving inputs and 2 for taking outputs
    u32 workingCounterState;
    u32 redundancyActive;
};

// --- Set-up ---

// Null while the driver doesn't run (ethercatQN.sh), or somebody has the master, in whichever process.
Z7_EXPORT EcMaster* ecrt_request_master(u32 number);
Z7_EXPORT void ecrt_release_master(EcMaster* master);
Z7_EXPORT EcDomain* ecrt_master_create_domain(EcMaster* master);
// A slave that is missing, or another than expected, is no error here: it just never operates.
Z7_EXPORT EcSlaveConfig* ecrt_master_slave_config(EcMaster* master, u16 alias, u16 position, u32 vendorId,
                                                  u32 productCode);
Z7_EXPORT int ecrt_slave_config_pdos(EcSlaveConfig* slave, u32 syncCount, const EcSync* syncs);
// The first entry of a sync manager brings all of its data into the domain, behind what is there.
Z7_EXPORT int ecrt_domain_reg_pdo_entry_list(EcDomain* domain, const ec_pdo_entry_reg_t* entries);
Z7_EXPORT int ecrt_master_activate(EcMaster* master);
// Block 0 of the shared memory "ETHCAT"; while there is none, memory of this process. Null before the activation.
Z7_EXPORT u8* ecrt_domain_data(EcDomain* domain);

// --- An exchange. None of these waits or allocates. ---
Z7_EXPORT void ecrt_master_receive(EcMaster* master);
Z7_EXPORT void ecrt_domain_process(EcDomain* domain);
Z7_EXPORT void ecrt_domain_queue(EcDomain* domain);
Z7_EXPORT void ecrt_master_send(EcMaster* master);

// --- From any thread, also during an exchange ---
Z7_EXPORT void ecrt_master_state(const EcMaster* master, EcMasterState* state);
Z7_EXPORT void ecrt_domain_state(const EcDomain* domain, EcDomainState* state);

// The abort code is the one with which the slave has refused, else 0.
Z7_EXPORT int ecrt_master_sdo_upload(EcMaster* master, u16 position, u16 index, u8 subIndex, void* target,
                                     u32 targetSize, u32* resultSize, u32* abortCode);
Z7_EXPORT int ecrt_master_sdo_download(EcMaster* master, u16 position, u16 index, u8 subIndex, const void* data,
                                       u32 size, u32* abortCode);
constexpr u32 cSdoReadOnly = 0x06010002;
constexpr u32 cSdoNoSuchObject = 0x06020000;
constexpr u32 cSdoWrongLength = 0x06070010;
