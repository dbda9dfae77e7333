// A dictionary table in its own shared-memory area, and the way from an object to the place of its data.
//
//   block 0   COdictHeader
//   block 1   COdictEntry for each object
#pragma once

#include "CMemOdict.h"
#include "NTargetOdict.h"

class ICLogfile;

class CShmOdict : public CMemOdict
{
public:
    explicit CShmOdict(ICLogfile* logfile) : mpLogfile(logfile) { }

    int createNewShmOdict(const char* name, int maxCount);
    int openExistingShmOdict(const char* name);

    // False before that, and when the table was built anew with another size or its area was removed: open it again.
    bool isOpen() const;

    // Bytes from the start of the object's block, or a negative code. The offset counts in the array of the dimension.
    int calcShmBlockOffset(const NObjectData::SObjectData& data, u64 byteOffset, u32 dimIndex) const;

    int getObjAddress(u32 objectId, u32 arraySubIndex, u32 dimIndex, NTargetOdict::SObjectAddress& address) const;

private:
    ICLogfile* mpLogfile;
    void* mArea = nullptr;
};
