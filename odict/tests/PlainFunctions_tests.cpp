// The plain functions, which work on the one dictionary object of a process.
#include "OdictTest.h"

using namespace NTargetOdict;
using namespace NUnits;

class PlainFunctions : public OdictTest
{
protected:
    SObjectAddress address = {};
    const NObjectData::SObjectData* description = nullptr;
    u32 value = 0;
    u32 remaining = 0;
};

TEST_F(PlainFunctions, ReachTheDictionaryOfTheProcess)
{
    EXPECT_EQ(shm_getObjectAddr(0, 1, 0, 0, &address), SHMODICT_ERR_SHM) << "nobody has made it yet";
    fill({ object(0, UNIT_U32, 0), object(1, UNIT_U32, 8, 2, 2) });
    poke<u32>(20, 0xCAFE); // element 1 of dimension 1

    EXPECT_EQ(shm_getObjectAddr(0, 1, 1, 1, &address), 0);
    EXPECT_EQ(address.address, block + 20);
    EXPECT_EQ(shmOdict_getObject(0, 1, &description), 0);
    EXPECT_EQ(u32 { description->arrayLength }, 2u);
    EXPECT_EQ(shmOdict_getFirstObjectId(0), 0u);
    EXPECT_EQ(shmOdict_getNextObjectId(0, 0), 1u);
    EXPECT_EQ(shm_readObject(0, 1, 1, 1, 4, &value), 4);
    EXPECT_EQ(value, 0xCAFEu);
    EXPECT_EQ(shm_readObjectBytes(0, 1, 5, 1, 1, &value, &remaining), 1);
    EXPECT_EQ(remaining, 2u);
    EXPECT_EQ(shm_writeObject(0, 1, 0, 0, 4, &value), 4);
    EXPECT_EQ(shm_writeObjectBytes(0, 1, 4, 0, 1, &value, nullptr), 1);
    EXPECT_EQ(shmOdict_maxUnit(), 125);

    setUserLevel(0);
    EXPECT_EQ(userLevel(), 0);
    EXPECT_EQ(shm_readObject(0, 1, 0, 0, 4, &value), SHM_ODICT_ACCESS_DENIED);
    EXPECT_EQ(odict->userLevel(), 1) << "the other object keeps its own";
}

TEST_F(PlainFunctions, KeepTheFirstFailureOfAChain)
{
    fill({ object(0, UNIT_U32, 0), object(1, UNIT_U32, 8) });
    int status = 0;
    EXPECT_EQ(shm_getObjectPtr(1, &status, 0, 0, 0), block + 8);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(shm_getObjectPtr(2, &status, 0, 0, 0), nullptr);
    EXPECT_EQ(status, SHM_ODICT_ERR_NOTFOUND);
    EXPECT_EQ(shm_getObjectPtr(1, &status, 0, 0, 0), nullptr);
    EXPECT_EQ(status, SHM_ODICT_ERR_NOTFOUND);
    EXPECT_EQ(shm_getObjectPtr(1, nullptr, 0, 0, 0), nullptr);
}

TEST_F(PlainFunctions, SayWhenThereIsNoDictionaryObject)
{
    targetOdict_Exit();
    testing::internal::CaptureStdout();
    EXPECT_EQ(shm_readObject(0, 1, 0, 0, 4, &value), SHM_ODICT_ERR_INIT);
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "[z7tOdict][" + std::to_string(getpid())
                  + "] ERR  targetOdict::shm_readObject: There is no instance of the target Odict ! \n");
    int status = 0;
    EXPECT_EQ(shm_getObjectPtr(1, &status, 0, 0, 0), nullptr);
    EXPECT_EQ(status, SHM_ODICT_ERR_INIT);
    EXPECT_EQ(shmOdict_getFirstObjectId(0), 0xFFFFFFFF);
    EXPECT_EQ(shmOdict_maxUnit(), 0);
    EXPECT_STREQ(shmOdict_unitInfo(UNIT_U8)->name, "UNIT_UNKNOWN");
    EXPECT_EQ(userLevel(), 1);

    targetOdict_Init();
    setUserLevel(5);
    targetOdict_Init();
    EXPECT_EQ(userLevel(), 5) << "the second call keeps the first object";
}
