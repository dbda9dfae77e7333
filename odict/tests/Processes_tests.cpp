// The dictionary between processes: one makes it, another finds the controller's data with it.
#include <QFile>

#include "ICTargetOdictLoader.h"
#include "OdictTest.h"
#include "programs/SampleObjects.h"

using namespace NTargetOdict;
using namespace NUnits;
using SampleObjects::cServedByPlugin;

using OdictProcesses = OdictTest;

// As the controller exports it.
static const QString cDictionary = R"(<?xml version="1.0" encoding="UTF-16"?>
<Zor7ObjectServerConfig version="1.0">
   <Dictionary id="0">
      <Name>Controller</Name>
      <SharedMemory id="GLOBAL">
         <Group><Name>Blocks</Name>
            <Block id="7">
               <Group><Name>DICTIONARY</Name>
                  <Object id="0x0000"><Name>[0000]ObjDictClass</Name><Link offset="0"/><Unit>UNIT_U32</Unit></Object>
                  <Object id="0x0100" r="1" w="3"><Name>[0100]Höhe</Name><Link offset="4"/>
                     <Unit>UNIT_I32</Unit></Object>
                  <Object id="0x2000"><Name>[2000]Inverted</Name><Link offset="8"/><Unit>UNIT_U32</Unit></Object>
               </Group>
               <Group><Name>DRIVES</Name>
                  <Dimension count="16" elementsize="100">
                     <Object id="0x3000"><Name>[3000]Position</Name><Link offset="16"/><ArrayLength>5</ArrayLength>
                        <Unit>UNIT_U_POS</Unit></Object>
                     <Object id="0x3001"><Name>[3001]Text</Name><Link offset="56"/><ArrayLength>20</ArrayLength>
                        <Unit>UNIT_UTF16CHAR</Unit></Object>
                  </Dimension>
               </Group>
            </Block>
         </Group>
      </SharedMemory>
   </Dictionary>
</Zor7ObjectServerConfig>
)";

TEST_F(OdictProcesses, ReachEveryObjectOfAnExportedFile)
{
    installPlugin();

    QFile file("/tmp/dictionary.xml"); // UTF-16 without a byte-order mark
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(reinterpret_cast<const char*>(cDictionary.utf16()), cDictionary.size() * 2);
    file.close();
    const std::unique_ptr<ICTargetOdictLoader> loader(ICTargetOdictLoader::create(odict.get(), nullptr));
    QString error;
    ASSERT_EQ(loader->initOdictInShm(file.fileName(), 0, error), 0) << error;
    EXPECT_EQ(loader->indexByNameMap().value("[0100]Höhe"), 0x100u);

    // The other process writes every element through its address.
    EXPECT_EQ(Peer("pattern").answer(), std::to_string(3 + 16 * (5 + 20)));
    int elements = 0;
    for (u32 id = odict->firstObjId(0); id != 0xFFFFFFFF; id = odict->nextObjId(0, id)) {
        COdictEntry entry;
        ASSERT_EQ(odict->getObject(0, id, entry), 0);
        for (u32 dim = 0; dim < entry.object.dimCount; dim++) {
            for (u32 index = 0; index < entry.object.arrayLength; index++, elements++) {
                std::vector<u8> bytes(entry.object.size), expected(entry.object.size);
                for (u32 i = 0; i < expected.size(); i++) {
                    const u8 byte = SampleObjects::pattern(id, dim, index, i);
                    expected[i] = id == cServedByPlugin ? static_cast<u8>(~byte) : byte;
                }
                const u32 size = entry.object.size;
                ASSERT_EQ(odict->readObject(0, id, index, dim, size, bytes.data()), static_cast<int>(size));
                ASSERT_EQ(bytes, expected) << id << ' ' << dim << ' ' << index;
            }
        }
    }
    EXPECT_EQ(elements, 3 + 16 * (5 + 20));

    // Both see the plug-in's object through the plug-in.
    u32 value = 0x5A;
    EXPECT_EQ(odict->writeObject(0, cServedByPlugin, 0, 0, 4, &value), 4);
    EXPECT_EQ(peek<u32>(8), ~value);
    EXPECT_EQ(Peer("read 0x2000").answer(), std::to_string(0x5A));
    EXPECT_EQ(Peer("write 0x2000 0x77").answer(), "1");
    EXPECT_EQ(odict->readObject(0, cServedByPlugin, 0, 0, 4, &value), 4);
    EXPECT_EQ(value, 0x77u);

    EXPECT_EQ(Peer("write 0x100 1").answer(), std::to_string(SHM_ODICT_ACCESS_DENIED));
    bool ok = true;
    odict->readObjectValueF64(0, 0x3000, 15, 4, ok, error);
    EXPECT_TRUE(ok) << error;
    odict->readObjectValueI64(0, 0x3000, 15, 4, ok, error);
    EXPECT_FALSE(ok);
}

TEST_F(OdictProcesses, NeverSeeAnUnfinishedObject)
{
    // With a single object, the other process finds it within nanoseconds.
    constexpr u32 cOdictCount = 10;
    constexpr u32 cId = 4711;
    for (u32 odictNo = 0; odictNo < cOdictCount; odictNo++)
        ASSERT_EQ(odict->initNewOdict(odictNo, 1), 0);

    Peer peer("watch " + std::to_string(cId));
    for (u32 odictNo = 0; odictNo < cOdictCount; odictNo++) {
        ASSERT_EQ(peer.answer(), "watching");
        ASSERT_EQ(odict->addObject(odictNo, object(cId, UNIT_U8, SampleObjects::offsetOf(cId))), 0);
    }
    EXPECT_EQ(peer.answer(), std::to_string(cOdictCount));
}
