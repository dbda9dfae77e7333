// The EtherCAT master (option -ec): brings the bus up, watches it, and exchanges its process data in every cycle.
#pragma once

#include "ecatentry.h"
#include "ecatrecord.h"

#include <optional>

class CCreateObjectDictionary;

namespace NECatMaster {

enum EConfigurationMode : u16 {
    eEC_LoadBinaryFile, // from the cache, when that is newer than the XML file
    eEC_LoadXmlFile,
    eEC_ScanBus, // makes the XML file anew
    eEC_UnLoad,
};

constexpr u32 cWholeImageObject = 0x3C00;

extern tsECatActual* psAct; // both are null until the module starts
extern u8* psPDOs;          // the process image

u32 initModule(void*);
void closeModule();

u32 writeObjectDictionary(CCreateObjectDictionary* dictionary, u32 base);
// The area "ETHCAT" with an object for every entry on the bus, which is configured for that. Only mode 2 writes.
u32 writeObjectDictionaryPDOS(int mode, CCreateObjectDictionary* dictionary, u32 base);

} // namespace NECatMaster

// What other modules may ask of the master. Results are 0 or a code of errorcodes.h.
class CECatMaster
{
public:
    u32 initModule(u16 = 0, u16 = 0);
    int closeModule();

    // Takes more than five seconds, and leaves the master idle.
    u32 enableConfiguration(u16 mode);
    // The same, and after a success the supervisor brings the bus up again.
    u32 doModuleCommand(u32 cmd, u32 mode);

    u32 setCycleTime(u8 ms); // of the supervisor; 0 means 10
    u8 getState() const;     // idle without the module
    u32 getFault() const;

    // The place of an entry in the domain, valid until the next configuration; device -1 is the first that has it. Null
    // when it isn't configured. The address has no alignment. An output is written cStagingOffset bytes above it, except
    // for a slave without outputs in front of an input: nothing is fetched for that one.
    void* getObjectAddress(i16 device, u16 index, u16 subIndex) const;
    std::optional<NECatMaster::Entry> getEntry(i16 device, u16 index, u16 subIndex) const; // with width and sign

    u32 readSDO(u16 device, u16 index, u16 subIndex, void* data, u32 size, u32* resultSize, u32* abortCode);
    u32 writeSDO(u16 device, u16 index, u16 subIndex, void* data, u32 size, u32* abortCode);

    // The function runs in every exchange, when the inputs have come and before the outputs go. It gets the state.
    u32 installCyclicUserFunction(void (*function)(u32));
    // After a configuration: makes CyclicCallBack, which fetches the staged outputs, that function.
    u32 getObjectPointer();
    static void CyclicCallBack(u32 state);
};

extern CECatMaster iCECatMaster;
extern CECatMaster* const piCECatMaster;
