// Another process of the controller: it knows the dictionary only through the plain functions.
//
//   odictPeer pattern        writes SampleObjects::pattern into every element of dictionary 0, prints how many
//   odictPeer read ID        prints the first byte of an object
//   odictPeer write ID BYTE  writes it, prints the result
//   odictPeer watch ID       waits for an object in all ten dictionaries, prints in how many it was whole at once
#include "z7tOdict.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "SampleObjects.h"

namespace {

constexpr u32 cNoObject = 0xFFFFFFFF;

int writePattern()
{
    int elements = 0;
    for (u32 id = shmOdict_getFirstObjectId(0); id != cNoObject; id = shmOdict_getNextObjectId(0, id)) {
        const NObjectData::SObjectData* object = nullptr;
        if (shmOdict_getObject(0, id, &object) != 0)
            return -1;
        for (u32 dim = 0; dim < object->dimCount; dim++) {
            for (u32 index = 0; index < object->arrayLength; index++) {
                NTargetOdict::SObjectAddress element = {};
                if (shm_getObjectAddr(0, id, index, dim, &element) != 0 || element.size != object->size)
                    return -1;
                for (u32 byte = 0; byte < element.size; byte++)
                    static_cast<u8*>(element.address)[byte] = SampleObjects::pattern(id, dim, index, byte);
                elements++;
            }
        }
    }
    return elements;
}

// Waits for the object in one dictionary after the other and looks at it the moment it can be found. The number of
// dictionaries in which it was whole.
int watch(u32 id)
{
    int whole = 0;
    for (u32 odictNo = 0; odictNo < 10; odictNo++) {
        const NObjectData::SObjectData* object = nullptr;
        if (shmOdict_getObject(odictNo, id, &object) == 0)
            return -1; // too late to see anything
        printf("watching\n");
        fflush(stdout);
        int result;
        do {
            result = shmOdict_getObject(odictNo, id, &object);
        } while (result == NTargetOdict::SHM_ODICT_ERR_INIT);
        whole += result == 0 && object->offset == SampleObjects::offsetOf(id) && object->dimCount == 1;
    }
    return whole;
}

} // namespace

int main(int argc, char** argv)
{
    const char* const command = argc > 1 ? argv[1] : "";
    const u32 id = argc > 2 ? static_cast<u32>(strtoul(argv[2], nullptr, 0)) : 0;
    if (strcmp(command, "pattern") == 0) {
        printf("%i\n", writePattern());
    } else if (strcmp(command, "read") == 0) {
        u8 byte = 0;
        const int count = shm_readObject(0, id, 0, 0, 1, &byte);
        printf("%i\n", count == 1 ? byte : count);
    } else if (strcmp(command, "write") == 0 && argc > 3) {
        u8 byte = static_cast<u8>(strtoul(argv[3], nullptr, 0));
        printf("%i\n", shm_writeObject(0, id, 0, 0, 1, &byte));
    } else if (strcmp(command, "watch") == 0) {
        printf("%i\n", watch(id));
    } else {
        return 1;
    }
    return 0;
}
