#include "CObjectFinder.h"

#include "COdictEntry.h"
#include "Fill.h"
#include "ICLogfile.h"

#include <QCoreApplication>

namespace {
constexpr u32 cDictionary = 0;
constexpr u32 cReadyWordIndex = 0;
constexpr u16 cUserLevel = 1;
} // namespace

CObjectFinder::CObjectFinder(const char* owner, ICLogfile* log)
    : mOwner(owner), mpLogfile(log), mpOdict(ICTargetOdict::create(cUserLevel, log))
{
}

bool CObjectFinder::findReadyWord()
{
    mpReadyWord = static_cast<const u32*>(getObjAddr(cReadyWordIndex, sizeof(u32)));
    return mpReadyWord != nullptr;
}

bool CObjectFinder::areValuesReady() const
{
    return mpReadyWord && __atomic_load_n(mpReadyWord, __ATOMIC_ACQUIRE) != 0;
}

void* CObjectFinder::getObjAddr(u32 index, u32 size)
{
    void* const address = elementAddress(index, 0, 0, size);
    if (address) {
        logText(mpLogfile, eTraceStart,
                mOwner
                    + fill(tr("::getObjAddr() : Object with Index = %1 and SubId = %2 : Addr = 0x%3, size = %4."),
                           index, 0, hex(address, 8), size));
    }
    return address;
}

SFoundObject CObjectFinder::findObject(u32 index, u32 size, const char* name)
{
    COdictEntry entry;
    if (const int code = mpOdict->getObject(cDictionary, index, entry)) {
        fail("initObjectAddresses", fill(tr("Odict Error: Cannot get definition of %1 Object %2 : "
                                            "NShmOdict::shmOdict_getObject=\"%3\" (%4) -> %5"),
                                         name, index, odictErrorStr(code), code, odictErrorText(code)));
        return {};
    }
    const NObjectData::SObjectData& object = entry.object;
    void* const first = elementAddress(index, 0, 0, size);
    // The dictionary can describe more than the block holds.
    if (!first || !elementAddress(index, object.arrayLength - 1, object.dimCount - 1, size))
        return {};
    return { static_cast<u8*>(first), size, object.arrayLength, object.dimCount, object.dimSize };
}

void* CObjectFinder::elementAddress(u32 index, u32 subIndex, u32 dimension, u32 size)
{
    NTargetOdict::SObjectAddress found = {};
    if (const int code = mpOdict->getObjAddress(cDictionary, index, subIndex, dimension, found)) {
        fail("getObjAddr", fill(tr("Odict Error: Cannot get address of Object with Index %1 and SubId %2: "
                                   "NShmOdict::getObjectAddr()=\"%3\" (%4) -> %5"),
                                index, dimension, odictErrorStr(code), code, odictErrorText(code)));
        return nullptr;
    }
    if (found.size != size) {
        fail("getObjAddr",
             fill(tr("Odict Error: Size of Object with Index %1 and SubId %2 is %3, but %4 was expected."), index,
                  dimension, found.size, size));
        return nullptr;
    }
    return found.address;
}

void CObjectFinder::fail(const char* operation, const QString& error)
{
    mLastError = error;
    logText(mpLogfile, fill("%1::%2() %3", mOwner, operation, error));
}

QString CObjectFinder::tr(const char* text) const
{
    return QCoreApplication::translate(mOwner, text);
}
