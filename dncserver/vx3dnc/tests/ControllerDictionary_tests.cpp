// The dictionary that the controller writes, as a client on the network finds it.
#include "CZor7ConfigFactory.h"
#include "NUnits.h"
#include "RunProgram.h"
#include "Vx3Dnc.h"
#include "z7tShm.h"

#include <algorithm>
#include <memory>
#include <random>

namespace {

constexpr char cDictionaryFile[] = "/opt/QUILLON/etc/conf/BrennaDictionary_V1.xml";

QByteArray bytesOf(u32 number)
{
    return { reinterpret_cast<const char*>(&number), sizeof number };
}

// Piece by piece, as long as the server has more. Null when it refuses.
QByteArray readObject(UdpPeer& client, u32 index, u32 element)
{
    constexpr int cStatus = 11, cNextOffset = 14, cData = 18;
    QByteArray value;
    for (QByteArray offset = bytesOf(0); value.isEmpty() || offset != bytesOf(0);) {
        client.sendRaw(client.port() + QByteArray::fromHex("0a 00 00 00 01000000 03") + char(element)
                       + QByteArray::fromHex("00000000 0000") + offset + bytesOf(index));
        const QByteArray answer = client.receiveRaw();
        if (answer.size() <= cData || answer[cStatus] != '\0')
            return {};
        value += answer.mid(cData);
        offset = answer.mid(cNextOffset, 4);
    }
    return value;
}

} // namespace

TEST(ControllerDictionary, EveryObjectIsServedInEveryDimension)
{
    requireChecksums(false);
    ASSERT_EQ(runProgram(PROGRAM_DIR "/motionctl", { "-create" }).status, 0);
    ASSERT_EQ(runProgram(PROGRAM_DIR "/shmsetup", {}).status, 0);
    const std::unique_ptr<ICZor7Config> reader(CZor7ConfigFactory::createObjectServerConfig(nullptr));
    ASSERT_TRUE(reader->loadConfig(cDictionaryFile));
    const auto objects = reader->confData().value<NZor7Config::TMappingDictionaryMap>()[0].objects;
    ASSERT_GT(objects.size(), 540);

    const Vx3Dnc server({ QStringLiteral("-f=") + cDictionaryFile });
    UdpPeer client(cObjectServerPort);
    *static_cast<u32*>(shmMu_findBlock(shm_getHandleByName("GLOBAL"), 0, sizeof(u32))) = 1; // the objects are filled
    std::minstd_rand random;
    for (const NZor7Config::SObjectMapping& mapping : objects) {
        const auto& object = mapping.object;
        const u32 size = NUnits::UNIT_TABLE[object.unit].size * object.arrayLength;
        for (u32 element = 0; element < object.dimCount; ++element) {
            const u32 offset = object.offset + element * object.dimSize;
            void* block =
                shmMu_findBlock(shm_getHandleByName(qPrintable(mapping.sharedMemory)), object.blockId, offset + size);
            ASSERT_NE(block, nullptr) << mapping.name;
            char* field = static_cast<char*>(block) + offset;
            if (object.objectId != 0)
                std::generate_n(field, size, [&] { return char(random() | 1); }); // no 0 that could end a text
            ASSERT_EQ(readObject(client, object.objectId, element).toHex(), QByteArray(field, int(size)).toHex())
                << mapping.name << ", element " << element;
        }
    }
}
