// Plug-ins of the dictionary: how long they live, and which accesses they serve.
#include <dlfcn.h>

#include "ICOdictPlugin.h"
#include "OdictTest.h"
#include "programs/SampleObjects.h"

using namespace NTargetOdict;
using namespace NUnits;
using SampleObjects::cServedByPlugin;
using SampleObjects::cStages;

class OdictPlugins : public OdictTest
{
protected:
    OdictPlugins() { installPlugin(); }

    static bool isLoaded()
    {
        void* const handle =
            dlopen((std::string(mcPluginFolder) + "/invertingPlugin.so").c_str(), RTLD_NOW | RTLD_NOLOAD);
        return handle && dlclose(handle) == 0;
    }

    const std::vector<NObjectData::SObjectData> objects = { object(0, UNIT_U32, 0), object(1, UNIT_U8, 4),
                                                            object(cServedByPlugin, UNIT_U16, 8, 2),
                                                            object(cStages, UNIT_U32, 12) };
    u32 remaining = 0;
};

TEST_F(OdictPlugins, LiveAsLongAsAnybodyUsesADictionary)
{
    std::unique_ptr<ICTargetOdict> other(ICTargetOdict::create(1, nullptr));
    EXPECT_TRUE(isLoaded());
    odict.reset();
    EXPECT_TRUE(isLoaded());
    other.reset();
    EXPECT_FALSE(isLoaded());
    other.reset(ICTargetOdict::create(1, nullptr));
    EXPECT_TRUE(isLoaded());
}

TEST_F(OdictPlugins, AreToldTheStagesOfEachDictionary)
{
    fill(objects);
    EXPECT_EQ(peek<u32>(12), 1u);
    odict->firstObjId(0);
    EXPECT_EQ(peek<u32>(12), 1u) << "the controller's data are not valid yet";
    poke<u32>(0, 1);
    odict->firstObjId(0);
    odict->firstObjId(0);
    EXPECT_EQ(peek<u32>(12), 123u);

    fill(objects);
    EXPECT_EQ(peek<u32>(12), 123123u) << "a new dictionary begins anew";
}

TEST_F(OdictPlugins, ServeTheObjectsTheyNameAndNoRawAccess)
{
    fill(objects);
    u32 value = 0x11223344;
    EXPECT_EQ(odict->writeObject(0, cServedByPlugin, 0, 0, 4, &value), 4);
    EXPECT_EQ(peek<u32>(8), ~value);

    u16 half = 0;
    EXPECT_EQ(odict->readObjectBytes(0, cServedByPlugin, 1, 0, 2, &half, remaining), 2);
    EXPECT_EQ(half, 0x2233);
    EXPECT_EQ(remaining, 1u);
    EXPECT_EQ(odict->readObject(0, cServedByPlugin, 1, 0, 2, &half), 2);
    EXPECT_EQ(half, 0x1122);
    EXPECT_EQ(odict->readRawObjectBytes(0, cServedByPlugin, 0, 0, 2, &half, remaining), 2);
    EXPECT_EQ(half, u16(~0x3344));

    EXPECT_EQ(odict->readObject(0, cServedByPlugin, 9, 0, 2, &half), SHM_ERR_INVALID_SUBINDEX) << "the plug-in's code";
    EXPECT_EQ(odict->readObject(0, cServedByPlugin, 0x80000000, 0, 2, &half), SHM_ERR_INVALID_SUBINDEX);
}

TEST_F(OdictPlugins, ThatAreNotLoadedTransferNothing)
{
    fill(objects);
    COdictEntry entry;
    ASSERT_EQ(odict->getObject(0, cServedByPlugin, entry), 0);
    EXPECT_EQ(entry.readPlugin, 0);
    EXPECT_EQ(entry.writePlugin, 0);

    entry.readPlugin = entry.writePlugin = 1;
    u16 value = 4711;
    EXPECT_EQ(odict->readKnownObject(0, entry, 0, 0, 2, &value), 0);
    EXPECT_EQ(value, 4711);
    EXPECT_EQ(odict->writeKnownObject(0, entry, 0, 0, 2, &value), 0);
    EXPECT_EQ(peek<u16>(8), 0);
}
