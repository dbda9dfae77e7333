#include "CTargetOdictImpl.h"

#include <algorithm>
#include <cstdio>
#include <limits>

#include "CMath.h"
#include "COdictPlugMan.h"
#include "Fill.h"
#include "ICLogfile.h"
#include "odictReport.h"
#include "z7tShm.h"

using namespace NTargetOdict;

namespace {

// What a dimension of the object holds from that offset on.
u32 bytesBehind(const NObjectData::SObjectData& object, u64 byteOffset)
{
    const u64 arrayBytes = u64 { object.size } * object.arrayLength;
    return byteOffset < arrayBytes
               ? static_cast<u32>(std::min<u64>(arrayBytes - byteOffset, std::numeric_limits<u32>::max()))
               : 0;
}

} // namespace

ICTargetOdict* ICTargetOdict::create(u16 userLevel, ICLogfile* logfile)
{
    return new CTargetOdictImpl(userLevel, logfile);
}

CTargetOdictImpl::CTargetOdictImpl(u16 userLevel, ICLogfile* logfile)
    : mpLogfile(logfile), mUserLevel(userLevel), mpPlugMan(COdictPlugManFactory::createInstance())
{
    for (u32 i = 0; i < mcOdictCount; i++)
        snprintf(mOdicts[i].name, sizeof(mOdicts[i].name), "ODICT%u", i);
}

CTargetOdictImpl::~CTargetOdictImpl()
{
    COdictPlugManFactory::destroyInstance();
}

// ---------------------------------------------------------------------------------------------------------------------
// Making a dictionary

int CTargetOdictImpl::initNewOdict(u32 odictNo, int entryCount)
{
    if (odictNo >= mcOdictCount) {
        reportError(mpLogfile,
                    "CTargetOdictImpl::initNewOdict() ERROR : The odict index %u exceeds the maximum count of odicts "
                    "%u !",
                    odictNo, mcOdictCount);
        return SHM_ODICT_NOT_FOUND;
    }
    SOdictSlot& slot = mOdicts[odictNo];
    const int result = view(slot).createNewShmOdict(slot.name, entryCount);
    if (result == 0) {
        slot.pluginInitState = eNew;
        slot.pDataValid = nullptr;
        slot.hasNoDataValid = false;
    }
    trace(mpLogfile, eTraceDebug,
          "CTargetOdictImpl::initNewOdict(Odict = %u): Creating SHM %s with %i entries. Result = %i ( %s ) ", odictNo,
          slot.name, entryCount, result, odictErrorStr(result));
    return result;
}

int CTargetOdictImpl::addObject(u32 odictNo, const NObjectData::SObjectData& data)
{
    if (odictNo >= mcOdictCount) {
        reportError(mpLogfile,
                    "CTargetOdictImpl::addObject() ERROR : The odict index %u exceeds the maximum count of odicts %u !",
                    odictNo, mcOdictCount);
        return SHM_ODICT_NOT_FOUND;
    }
    if (!mOdicts[odictNo].pShmOdict) {
        reportError(mpLogfile,
                    "CTargetOdictImpl::addObject(Odict = %u) ERROR : The odict is not initialized yet. Call "
                    "initNewOdict() first !",
                    odictNo);
        return SHM_ODICT_ERR_INIT;
    }

    CShmOdict& odict = *mOdicts[odictNo].pShmOdict;
    const int result = odict.storeObject(data);
    if (result == 0) {
        // The last object makes the dictionary usable for all processes: by then its entries must name their plug-ins.
        if (odict.hasStoredLastObject())
            assignPlugins(odictNo);
        odict.publishObject();
    }
    trace(mpLogfile, eTraceDebug,
          "CTargetOdictImpl::addObject(Odict = %u): Adding Object Id %u. Result = %i ( %s ). %i objects stored, %i "
          "space left.",
          odictNo, u32 { data.objectId }, result, odictErrorStr(result), odict.objCnt(),
          odict.maxObjCnt() - odict.objCnt());

    if (result == 0 && odict.initStep() == CMemOdict::eComplete)
        initPlugins(odictNo);
    return result;
}

// ---------------------------------------------------------------------------------------------------------------------
// Opening a dictionary and finding objects

CShmOdict& CTargetOdictImpl::view(SOdictSlot& slot)
{
    if (!slot.pShmOdict)
        slot.pShmOdict = std::make_unique<CShmOdict>(mpLogfile);
    return *slot.pShmOdict;
}

int CTargetOdictImpl::initExistingShmOdict(u32 odictNo)
{
    if (odictNo >= mcOdictCount) {
        reportError(mpLogfile,
                    "CTargetOdictImpl::initExistingShmOdict() ERROR : The odict index %u exceeds the maximum count of "
                    "odicts %u !",
                    odictNo, mcOdictCount);
        return SHM_ODICT_NOT_FOUND;
    }

    SOdictSlot& slot = mOdicts[odictNo];
    CShmOdict& odict = view(slot);
    if (!odict.isOpen()) {
        const int result = odict.openExistingShmOdict(slot.name);
        trace(mpLogfile, eTraceDebug,
              "CTargetOdictImpl::initExistingShmOdict(Odict = %u): Opening SHM %s with result %i ( %s ) ", odictNo,
              slot.name, result, odictErrorStr(result));
        if (result != 0)
            return result;
        slot.pDataValid = nullptr;
        slot.hasNoDataValid = false;
    }
    if (odict.initStep() != CMemOdict::eComplete) {
        trace(mpLogfile, eTraceDebug,
              "CTargetOdictImpl::initExistingShmOdict(Odict = %u): SHM %s is open but odict is not initialized yet. ",
              odictNo, slot.name);
        return SHM_ODICT_ERR_INIT;
    }
    initPlugins(odictNo);
    return 0;
}

int CTargetOdictImpl::findObject(u32 odictNo, u32 objId, COdictEntry& entry)
{
    int result = initExistingShmOdict(odictNo);
    if (result != 0) {
        reportError(mpLogfile,
                    "CTargetOdictImpl::findObject() ERROR : Failed to open existing ShmOdict with id %u. Result = %s",
                    odictNo, odictErrorStr(result));
        return result;
    }
    result = mOdicts[odictNo].pShmOdict->getObject(objId, entry);
    if (result != 0) {
        reportError(mpLogfile,
                    "CTargetOdictImpl::findObject() ERROR :  Failed to find Object id = %u in Odict Id = %u. Result = "
                    "%s",
                    objId, odictNo, odictErrorStr(result));
    }
    return result;
}

int CTargetOdictImpl::getObjAddress(u32 odictNo, u32 objId, u32 arraySubIndex, u32 dimIndex, SObjectAddress& address)
{
    const int result = initExistingShmOdict(odictNo);
    return result == 0 ? mOdicts[odictNo].pShmOdict->getObjAddress(objId, arraySubIndex, dimIndex, address) : result;
}

int CTargetOdictImpl::getObject(u32 odictNo, u32 objId, COdictEntry& entry)
{
    const int result = initExistingShmOdict(odictNo);
    return result == 0 ? mOdicts[odictNo].pShmOdict->getObject(objId, entry) : result;
}

int CTargetOdictImpl::getObjectPtr(u32 odictNo, u32 objId, const NObjectData::SObjectData*& data)
{
    int result = initExistingShmOdict(odictNo);
    if (result != 0)
        return result;
    const COdictEntry* entry = nullptr;
    result = mOdicts[odictNo].pShmOdict->getObjectPtr(objId, entry);
    if (result == 0)
        data = &entry->object;
    return result;
}

u32 CTargetOdictImpl::firstObjId(u32 odictNo)
{
    const int result = initExistingShmOdict(odictNo);
    return result == 0 ? mOdicts[odictNo].pShmOdict->firstObjId() : static_cast<u32>(result);
}

u32 CTargetOdictImpl::nextObjId(u32 odictNo, u32 objId)
{
    const int result = initExistingShmOdict(odictNo);
    return result == 0 ? mOdicts[odictNo].pShmOdict->nextObjId(objId) : static_cast<u32>(result);
}

int CTargetOdictImpl::maxUnit()
{
    return NUnits::UNIT_COUNT - 1;
}

const NUnits::SUnitInfo* CTargetOdictImpl::unitInfo(NUnits::EObjectUnit unit)
{
    if (const NUnits::SUnitInfo* row = NUnits::unitInfo(unit))
        return row;
    reportError(mpLogfile, "CTargetOdictImpl::getUnitInfo() ERROR: Unit Id %i exceeds the maximum unit Index of %i.",
                static_cast<int>(unit), maxUnit());
    return &NUnits::UNIT_TABLE[NUnits::UNIT_UNKNOWN];
}

// ---------------------------------------------------------------------------------------------------------------------
// Plug-ins

void CTargetOdictImpl::assignPlugins(u32 odictNo)
{
    CShmOdict& odict = *mOdicts[odictNo].pShmOdict;
    const auto assign = [&odict](const u32* ids, i32 COdictEntry::*direction, i32 plugin) {
        for (; ids && *ids != ICOdictPlugin::mcEndOfList; ids++)
            odict.setPlugin(*ids, direction, plugin);
    };

    for (int i = 0; i < mpPlugMan->pluginCount(); i++) {
        ICOdictPlugin* const plugin = mpPlugMan->pluginInterface(static_cast<u32>(i));
        if (!plugin) {
            reportError(mpLogfile, "CTargetOdictImpl::addObject(Odict = %u) ERROR :  Plugin no. %i is NULL !!!",
                        odictNo, i);
            continue;
        }
        const u32* readIds = nullptr;
        const u32* writeIds = nullptr;
        plugin->objectIdLists(odictNo, readIds, writeIds);
        assign(readIds, &COdictEntry::readPlugin, i);
        assign(writeIds, &COdictEntry::writePlugin, i);
    }
}

void CTargetOdictImpl::initPlugins(u32 odictNo)
{
    SOdictSlot& slot = mOdicts[odictNo];
    if (slot.pluginInitState == eFinished)
        return;

    const int count = mpPlugMan->pluginCount();
    switch (slot.pluginInitState) {
    case eStage1:
    case eStage2:
    case eStage3:
        // A plug-in accesses the dictionary from inside its own stage call.
        trace(mpLogfile, eTraceItems,
              "CTargetOdictImpl::initPlugins(Odict = %u) : Init stage %i is currently executed. Skipping further init "
              "steps!",
              odictNo, (slot.pluginInitState - eStage1) / 2 + 1);
        return;

    case eNew:
        trace(mpLogfile, eTraceItems,
              "CTargetOdictImpl::initPlugins(Odict = %u) : Odict is ready now. There are %i plugins loaded from the "
              "plugin loader. Calling E_Stage1_Plugin_loaded for all plugins.",
              odictNo, count);
        slot.pluginInitState = eStage1;
        callPlugins(odictNo, ICOdictPlugin::E_Stage1_Plugin_loaded);
        slot.pluginInitState = eLoaded;
        [[fallthrough]];

    case eLoaded:
        if (!areOdictDataValid(slot))
            return;
        trace(mpLogfile, eTraceItems,
              "CTargetOdictImpl::initPlugins(Odict = %u) : Odict data are valid. Calling E_Stage2_Odict_valid for all "
              "%i plugins. ",
              odictNo, count);
        slot.pluginInitState = eStage2;
        callPlugins(odictNo, ICOdictPlugin::E_Stage2_Odict_valid);
        slot.pluginInitState = eValid;
        [[fallthrough]];

    case eValid:
        trace(mpLogfile, eTraceItems,
              "CTargetOdictImpl::initPlugins(Odict = %u) : Calling E_Stage3_Init_finished for all %i plugins. ",
              odictNo, count);
        slot.pluginInitState = eStage3;
        callPlugins(odictNo, ICOdictPlugin::E_Stage3_Init_finished);
        slot.pluginInitState = eFinished;
        return;

    case eFinished:
        return;
    }
}

void CTargetOdictImpl::callPlugins(u32 odictNo, ICOdictPlugin::EInitStage stage)
{
    for (int i = 0; i < mpPlugMan->pluginCount(); i++) {
        if (ICOdictPlugin* const plugin = mpPlugMan->pluginInterface(static_cast<u32>(i))) {
            plugin->initStage(odictNo, stage, this);
        } else {
            reportError(mpLogfile, "CTargetOdictImpl::initPlugins(Odict = %u) ERROR :  Plugin no. %i is NULL !!!",
                        odictNo, i);
        }
    }
}

bool CTargetOdictImpl::areOdictDataValid(SOdictSlot& slot)
{
    if (!slot.pDataValid && !slot.hasNoDataValid)
        findDataValidWord(slot);
    return slot.pDataValid && *slot.pDataValid != 0;
}

void CTargetOdictImpl::findDataValidWord(SOdictSlot& slot)
{
    constexpr u32 cObjId = 0;
    constexpr u32 cDimIndex = 0;
    SObjectAddress found = {};
    const int result = slot.pShmOdict->getObjAddress(cObjId, 0, cDimIndex, found);
    if (result != 0) {
        reportError(mpLogfile,
                    "CTargetOdictImpl::getObjAddr() : ODICT ERROR: Cannot get address of object with index %u and "
                    "dimension %u: NShmOdict::getObjectAddr()=\"%s\" (%i) -> %s.",
                    cObjId, cDimIndex, odictErrorStr(result), result, odictErrorText(result));
        // The controller may still make the area or block of the word. A dictionary without the object never gets it:
        // say it once, not with every access.
        slot.hasNoDataValid = result != SHM_ERR_INVALID_AREA && result != SHM_ERR_INVALID_BLOCK;
        return;
    }
    if (found.size != sizeof(*slot.pDataValid)) {
        reportError(mpLogfile,
                    "CTargetOdictImpl::getObjAddr() : ODICT ERROR: Size of object with index %u and dimension %u is "
                    "%u, but %u was expected.",
                    cObjId, cDimIndex, found.size, static_cast<u32>(sizeof(*slot.pDataValid)));
        slot.hasNoDataValid = true;
        return;
    }
    slot.pDataValid = static_cast<const volatile u32*>(found.address);
    trace(mpLogfile, eTraceDebug,
          "CTargetOdictImpl::getObjAddr() : Object with index = %u and dimension = %u : address = %p, size = %u.",
          cObjId, cDimIndex, found.address, found.size);
}

// ---------------------------------------------------------------------------------------------------------------------
// Reading and writing

int CTargetOdictImpl::readObject(u32 odictNo, u32 objId, u32 arraySubIndex, u32 dimIndex, u32 length, void* buffer)
{
    u32 remaining = 0;
    return findAndReadWrite(EReadAccess, odictNo, objId, arraySubIndex, ESubIndexOffset, dimIndex, length, buffer,
                            remaining);
}

int CTargetOdictImpl::readObjectBytes(u32 odictNo, u32 objId, u32 byteSubIndex, u32 dimIndex, u32 length, void* buffer,
                                      u32& remaining)
{
    return findAndReadWrite(EReadAccess, odictNo, objId, byteSubIndex, EByteOffset, dimIndex, length, buffer,
                            remaining);
}

int CTargetOdictImpl::readKnownObject(u32 odictNo, const COdictEntry& entry, u32 arraySubIndex, u32 dimIndex,
                                      u32 length, void* buffer)
{
    return readWriteKnown(EReadAccess, odictNo, entry, arraySubIndex, dimIndex, length, buffer);
}

int CTargetOdictImpl::writeObject(u32 odictNo, u32 objId, u32 arraySubIndex, u32 dimIndex, u32 length, void* buffer)
{
    u32 remaining = 0;
    return findAndReadWrite(EWriteAccess, odictNo, objId, arraySubIndex, ESubIndexOffset, dimIndex, length, buffer,
                            remaining);
}

int CTargetOdictImpl::writeObjectBytes(u32 odictNo, u32 objId, u32 byteSubIndex, u32 dimIndex, u32 length, void* buffer,
                                       u32& remaining)
{
    return findAndReadWrite(EWriteAccess, odictNo, objId, byteSubIndex, EByteOffset, dimIndex, length, buffer,
                            remaining);
}

int CTargetOdictImpl::writeKnownObject(u32 odictNo, const COdictEntry& entry, u32 arraySubIndex, u32 dimIndex,
                                       u32 length, void* buffer)
{
    return readWriteKnown(EWriteAccess, odictNo, entry, arraySubIndex, dimIndex, length, buffer);
}

int CTargetOdictImpl::readRawObjectBytes(u32 odictNo, u32 objId, u32 byteSubIndex, u32 dimIndex, u32 length,
                                         void* buffer, u32& remaining)
{
    return findAndReadWrite(EReadRawAccess, odictNo, objId, byteSubIndex, EByteOffset, dimIndex, length, buffer,
                            remaining);
}

int CTargetOdictImpl::writeRawObjectBytes(u32 odictNo, u32 objId, u32 byteSubIndex, u32 dimIndex, u32 length,
                                          void* buffer, u32& remaining)
{
    return findAndReadWrite(EWriteRawAccess, odictNo, objId, byteSubIndex, EByteOffset, dimIndex, length, buffer,
                            remaining);
}

int CTargetOdictImpl::findAndReadWrite(EAccessType type, u32 odictNo, u32 objId, u32 offset, EOffsetType offsetType,
                                       u32 dimIndex, u32 length, void* buffer, u32& remaining)
{
    COdictEntry entry;
    const int result = findObject(odictNo, objId, entry);
    if (result != 0)
        return result;
    return readWriteData(type, odictNo, entry, offset, offsetType, dimIndex, length, buffer, remaining);
}

int CTargetOdictImpl::readWriteKnown(EAccessType type, u32 odictNo, const COdictEntry& entry, u32 arraySubIndex,
                                     u32 dimIndex, u32 length, void* buffer)
{
    if (odictNo >= mcOdictCount)
        return SHM_ODICT_NOT_FOUND;
    const SOdictSlot& slot = mOdicts[odictNo];
    if (!slot.pShmOdict || !slot.pShmOdict->isOpen())
        return SHM_ODICT_ERR_INIT; // the entry can't come from this dictionary object
    u32 remaining = 0;
    return readWriteData(type, odictNo, entry, arraySubIndex, ESubIndexOffset, dimIndex, length, buffer, remaining);
}

int CTargetOdictImpl::readWriteData(EAccessType type, u32 odictNo, const COdictEntry& entry, u32 offset,
                                    EOffsetType offsetType, u32 dimIndex, u32 length, void* buffer, u32& remaining)
{
    if (!isAccessPermitted(type, odictNo, entry.object))
        return SHM_ODICT_ACCESS_DENIED;

    const u64 byteOffset = offsetType == ESubIndexOffset ? u64 { offset } * entry.object.size : offset;
    const bool isServedByPlugin =
        (type == EReadAccess && entry.readPlugin >= 0) || (type == EWriteAccess && entry.writePlugin >= 0);
    return isServedByPlugin ? readWritePluginData(type, odictNo, entry, byteOffset, dimIndex, length, buffer, remaining)
                            : readWriteRawData(type, odictNo, entry, byteOffset, dimIndex, length, buffer, remaining);
}

bool CTargetOdictImpl::isAccessPermitted(EAccessType type, u32 odictNo, const NObjectData::SObjectData& object)
{
    const u16 required = isRead(type) ? object.readLevel : object.writeLevel;
    if (mUserLevel >= required)
        return true;
    trace(mpLogfile, eTraceItems,
          "CTargetOdictImpl::readWriteData(%s) ACCESS DENIED :  Failed to %s Object id = %u in Odict Id = %u. My User "
          "level is %u but required is %u ",
          mAccesTypeStr[type], isRead(type) ? "read" : "write", u32 { object.objectId }, odictNo, mUserLevel, required);
    return false;
}

int CTargetOdictImpl::readWritePluginData(EAccessType type, u32 odictNo, const COdictEntry& entry, u64 byteOffset,
                                          u32 dimIndex, u32 length, void* buffer, u32& remaining)
{
    const NObjectData::SObjectData& object = entry.object;
    const bool isReading = isRead(type);
    const i32 index = isReading ? entry.readPlugin : entry.writePlugin;
    trace(mpLogfile, eTraceDebug,
          isReading ? "CTargetOdictImpl::readWriteData(%s) : Using Plugin no. %i for reading Object %u in Odict %u."
                    : "CTargetOdictImpl::readWriteData(%s) : Using Plugin no. %i for writing into  Object %u in Odict "
                      "%u.",
          mAccesTypeStr[type], index, u32 { object.objectId }, odictNo);

    ICOdictPlugin* const plugin = mpPlugMan->pluginInterface(static_cast<u32>(index));
    if (!plugin) {
        reportError(mpLogfile,
                    "CTargetOdictImpl::readWriteData(%s) ERROR :  %s Plugin no. %i for Object %u in Odict %u is not "
                    "loaded!",
                    mAccesTypeStr[type], isReading ? "Read" : "Write", index, u32 { object.objectId }, odictNo);
        return 0;
    }
    if (byteOffset > std::numeric_limits<u32>::max()) // no object reaches that far: this gives the code
        return mOdicts[odictNo].pShmOdict->calcShmBlockOffset(object, byteOffset, dimIndex);

    const u32 start = static_cast<u32>(byteOffset);
    const int result = isReading ? plugin->readObjectData(odictNo, entry, start, dimIndex, length, buffer, this)
                                 : plugin->writeObjectData(odictNo, entry, start, dimIndex, length, buffer, this);
    if (result >= 0)
        remaining = bytesBehind(object, byteOffset + static_cast<u64>(result));
    return result;
}

int CTargetOdictImpl::readWriteRawData(EAccessType type, u32 odictNo, const COdictEntry& entry, u64 byteOffset,
                                       u32 dimIndex, u32 length, void* buffer, u32& remaining)
{
    const NObjectData::SObjectData& object = entry.object;
    void* const area = shm_getHandle(object.shmId);
    if (!area) {
        reportError(mpLogfile, "CTargetOdictImpl::readWriteRawData(%s) ERROR :  Cannot open shm area id = %u",
                    mAccesTypeStr[type], u32 { object.shmId });
        return SHM_ERR_INVALID_AREA;
    }
    const int blockOffset = mOdicts[odictNo].pShmOdict->calcShmBlockOffset(object, byteOffset, dimIndex);
    if (blockOffset < 0) {
        reportError(mpLogfile,
                    "CTargetOdictImpl::readWriteRawData(%s) ERROR :  Cannot calc offset in shm area. Odict id=%u, "
                    "Object id=%u, ObjOffset=%llu, dimIndex=%u",
                    mAccesTypeStr[type], odictNo, u32 { object.objectId }, byteOffset, dimIndex);
        return blockOffset;
    }

    const u32 count = std::min(length, bytesBehind(object, byteOffset));
    remaining = bytesBehind(object, byteOffset + count);
    return isRead(type) ? shm_readBlock(area, object.blockId, static_cast<u32>(blockOffset), count, buffer)
                        : shm_writeBlock(area, object.blockId, static_cast<u32>(blockOffset), count, buffer);
}

// ---------------------------------------------------------------------------------------------------------------------
// Typed values

bool CTargetOdictImpl::findObjectAndReadWriteWithUnitCheck(EAccessType type, const SValue& place, u32 length,
                                                           void* data, QString& errorText)
{
    // Texts are made only for failures, so that reading a value allocates nothing.
    const char* const unitName = NUnits::UNIT_TABLE[place.unit].name;

    COdictEntry entry;
    const int found = findObject(place.odictNo, place.objId, entry);
    if (found != 0) {
        errorText += fill("Searching Object %1 in Odict %2 returned ( %3 ):  %4 !", place.objId, place.odictNo,
                          odictErrorStr(found), odictErrorText(found));
        return false;
    }

    const NUnits::SUnitInfo* const row = NUnits::unitInfo(entry.object.unit);
    const u32 baseUnit = row ? row->baseUnit : NUnits::UNIT_UNKNOWN;
    if (baseUnit != place.unit) {
        errorText += fill("Reading Object (Odict=%1,Object=%2) as %3 failed. Object has base unit %4 !", place.odictNo,
                          place.objId, unitName, NUnits::UNIT_TABLE[baseUnit].name);
        return false;
    }

    u32 remaining = 0;
    const int count = readWriteData(type, place.odictNo, entry, place.arraySubIndex, ESubIndexOffset, place.dimIndex,
                                    length, data, remaining);
    if (count >= static_cast<int>(length))
        return true;

    errorText += fill("Reading Object (Odict=%1,Object=%2,SubIndex=%3,Dim=%4) as %5 ", place.odictNo, place.objId,
                      place.arraySubIndex, place.dimIndex, unitName);
    errorText += count < 0 ? fill("returned ( %1 ):  %2 !", odictErrorStr(count), odictErrorText(count))
                           : fill("failed : Only %1 bytes read but %2 should be !", count, length);
    return false;
}

bool CTargetOdictImpl::isUsableDouble(const SValue& place, double value, QString& errorText)
{
    if (CMath::checkDouble(&value))
        return true;
    errorText += fill("Reading Object (Odict=%1,Object=%2,SubIndex=%3,Dim=%4) as f64 failed : Invalid f64 "
                      "value !",
                      place.odictNo, place.objId, place.arraySubIndex, place.dimIndex);
    return false;
}
