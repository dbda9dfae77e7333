// The plain functions and the one dictionary object behind them.
//
// The library makes it while it is loaded, when static objects of its other source files may not exist yet, and deletes
// it when they may be gone. So this library has no static object that needs a constructor: only constant tables.
#include "z7tOdict.h"

#include "CTargetOdictImpl.h"
#include "odictReport.h"

using namespace NTargetOdict;

namespace {

CTargetOdictImpl* libraryOdict = nullptr;

CTargetOdictImpl* instance(const char* function)
{
    if (!libraryOdict)
        reportError(nullptr, "targetOdict::%s: There is no instance of the target Odict !", function);
    return libraryOdict;
}

[[gnu::constructor]] void odictLib_construct()
{
    targetOdict_Init();
}

[[gnu::destructor]] void odictLib_destruct()
{
    targetOdict_Exit();
}

} // namespace

void targetOdict_Init()
{
    if (!libraryOdict)
        libraryOdict = new CTargetOdictImpl(1, nullptr);
}

void targetOdict_Exit()
{
    delete libraryOdict;
    libraryOdict = nullptr;
}

int shm_getObjectAddr(u32 odictNumber, u32 objectId, u32 arraySubIndex, u32 dimIndex, SObjectAddress* address)
{
    CTargetOdictImpl* const odict = instance(__func__);
    return odict ? odict->getObjAddress(odictNumber, objectId, arraySubIndex, dimIndex, *address) : SHM_ODICT_ERR_INIT;
}

void* shm_getObjectPtr(u32 objectId, int* status, u32 arraySubIndex, u32 dimIndex, u32 odictNumber)
{
    if (!instance(__func__)) {
        if (status)
            *status = SHM_ODICT_ERR_INIT;
        return nullptr;
    }
    if (!status || *status != 0)
        return nullptr;

    SObjectAddress address = {};
    *status = shm_getObjectAddr(odictNumber, objectId, arraySubIndex, dimIndex, &address);
    return address.address;
}

int shmOdict_getObject(u32 odictNumber, u32 objectId, const NObjectData::SObjectData** object)
{
    CTargetOdictImpl* const odict = instance(__func__);
    return odict ? odict->getObjectPtr(odictNumber, objectId, *object) : SHM_ODICT_ERR_INIT;
}

u32 shmOdict_getFirstObjectId(u32 odictNumber)
{
    CTargetOdictImpl* const odict = instance(__func__);
    return odict ? odict->firstObjId(odictNumber) : CMemOdict::mcNoObject;
}

u32 shmOdict_getNextObjectId(u32 odictNumber, u32 objectId)
{
    CTargetOdictImpl* const odict = instance(__func__);
    return odict ? odict->nextObjId(odictNumber, objectId) : CMemOdict::mcNoObject;
}

int shmOdict_maxUnit()
{
    CTargetOdictImpl* const odict = instance(__func__);
    return odict ? odict->maxUnit() : 0;
}

const NUnits::SUnitInfo* shmOdict_unitInfo(NUnits::EObjectUnit unit)
{
    CTargetOdictImpl* const odict = instance(__func__);
    return odict ? odict->unitInfo(unit) : &NUnits::UNIT_TABLE[NUnits::UNIT_UNKNOWN];
}

int shm_readObject(u32 odictNumber, u32 objectId, u32 arraySubIndex, u32 dimIndex, u32 length, void* buffer)
{
    CTargetOdictImpl* const odict = instance(__func__);
    return odict ? odict->readObject(odictNumber, objectId, arraySubIndex, dimIndex, length, buffer)
                 : SHM_ODICT_ERR_INIT;
}

int shm_readObjectBytes(u32 odictNumber, u32 objectId, u32 byteSubIndex, u32 dimIndex, u32 length, void* buffer,
                        u32* remaining)
{
    CTargetOdictImpl* const odict = instance(__func__);
    u32 unwanted = 0;
    return odict ? odict->readObjectBytes(odictNumber, objectId, byteSubIndex, dimIndex, length, buffer,
                                          remaining ? *remaining : unwanted)
                 : SHM_ODICT_ERR_INIT;
}

int shm_writeObject(u32 odictNumber, u32 objectId, u32 arraySubIndex, u32 dimIndex, u32 length, void* buffer)
{
    CTargetOdictImpl* const odict = instance(__func__);
    return odict ? odict->writeObject(odictNumber, objectId, arraySubIndex, dimIndex, length, buffer)
                 : SHM_ODICT_ERR_INIT;
}

int shm_writeObjectBytes(u32 odictNumber, u32 objectId, u32 byteSubIndex, u32 dimIndex, u32 length, void* buffer,
                         u32* remaining)
{
    CTargetOdictImpl* const odict = instance(__func__);
    u32 unwanted = 0;
    return odict ? odict->writeObjectBytes(odictNumber, objectId, byteSubIndex, dimIndex, length, buffer,
                                           remaining ? *remaining : unwanted)
                 : SHM_ODICT_ERR_INIT;
}

void setUserLevel(unsigned short level)
{
    if (CTargetOdictImpl* const odict = instance(__func__))
        odict->setUserLevel(level);
}

unsigned short userLevel()
{
    CTargetOdictImpl* const odict = instance(__func__);
    return odict ? odict->userLevel() : 1;
}
