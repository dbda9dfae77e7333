// The objects of block 53 "VX2", the mailbox for objects of drives of the older family.
#pragma once

#include "NVX2Block.h"
#include "machinerecords.h"

namespace NVX2 {

static_assert(sizeof(tsVX2Block) == NShMem::blockSize(NShMem::eBlock_VX2) && cInternalCount == TG::cMaxDrives);

} // namespace NVX2
