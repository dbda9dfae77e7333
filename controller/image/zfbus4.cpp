// The images of the drive bus that the board exchanges with drives and IO nodes.
#include "zfbus4.h"

#include "NZor7XmlTags.h"
#include "errorcodes.h"
#include "objectwriter.h"
#include "shmem.h"
#include "startstop.h"
#include "z7tShm.h"

#include <cstdio>
#include <cstring>

using namespace NZor7XmlTags;

namespace NZfbus4 {

void* ps = nullptr;
u8* pAllDriveOut = nullptr;
u8* pAllDriveIn = nullptr;
u8* pIO_In = nullptr;
u8* pIO_Out = nullptr;

namespace {

struct Image {
    u8*& pointer;
    u32 block;
    u32 size;
};
const Image cImages[] = {
    { pAllDriveOut, eBlock_DriveOut, sizeof(tsDriveOutImage) },
    { pAllDriveIn, eBlock_DriveIn, sizeof(tsDriveInImage) },
    { pIO_In, eBlock_IoIn, sizeof(tsIoInImage) },
    { pIO_Out, eBlock_IoOut, sizeof(tsIoOutImage) },
};

void clearImages()
{
    for (const Image& image : cImages)
        std::memset(image.pointer, 0, image.size);
}

} // namespace

u32 initModule(void*)
{
    ps = shm_getHandleByName(NShMem::cSHM_ZF4MemoryName);
    if (ps == nullptr)
        return eERR_ShmNotFound;
    for (const Image& image : cImages) {
        image.pointer = static_cast<u8*>(shmMu_findBlock(ps, image.block, image.size));
        if (image.pointer == nullptr)
            return eERR_ShmNotFound;
    }
    clearImages();
    StartStop::QueueShutDownFunction(closeModule, "zfbus-4");
    return 0;
}

void closeModule()
{
    clearImages();
}

u32 writeObjectDictionary(int level, CCreateObjectDictionary* dictionary, u32)
{
    if (level != 2)
        return 0;
    std::printf("\n  ... ZF4. writeing object dictionary");
    dictionary->writeStartElement(TAG_SHARED_MEMORY);
    dictionary->writeAttribute(ATTR_ID, NShMem::cSHM_ZF4MemoryName);
    dictionary->writeStartElement(TAG_GROUP);
    dictionary->writeTextElement(TAG_NAME, "ZF4");
    NShMem::writeBlock(eBlock_DriveOut, cDriveOutObjects);
    NShMem::writeBlock(eBlock_DriveIn, cDriveInObjects);
    NShMem::writeBlock(eBlock_IoIn, cIoInObjects);
    NShMem::writeBlock(eBlock_IoOut, cIoOutObjects);
    dictionary->writeEndElement(); // Group
    dictionary->writeEndElement(); // SharedMemory
    return 0;
}

} // namespace NZfbus4
