// The table in shared memory while it is made, made anew, removed or damaged.
#include "OdictTest.h"
#include "TestLog.h"

using namespace NTargetOdict;
using namespace NUnits;

TEST(ReturnCodes, AreExplainedByTheLibraryThatGivesThem)
{
    EXPECT_STREQ(odictErrorStr(-33), "SHMODICT_ERR_GENERIC");
    EXPECT_STREQ(odictErrorStr(-48), "SHM_ODIC_PLUIN_NOT_RESPONSIBLE");
    EXPECT_STREQ(odictErrorStr(-51), "SHM_ODICT_ERROR_TASK_RESUME");
    EXPECT_STREQ(odictErrorText(-49), "Odict Error: Access denied. User level is too low.");
    for (const int code : { -52, -32, -5, 0 }) {
        EXPECT_STREQ(odictErrorStr(code), shmErrorStr(code));
        EXPECT_STREQ(odictErrorText(code), shmErrorText(code));
    }
}

class OdictTable : public OdictTest
{
protected:
    std::unique_ptr<ICTargetOdict> other { ICTargetOdict::create(1, nullptr) };
    COdictEntry entry;
};

TEST_F(OdictTable, AnswersOnlyWhenItsLastObjectIsInAndThenInUnsignedOrder)
{
    ASSERT_EQ(odict->initNewOdict(9, 3), 0);
    EXPECT_EQ(odict->addObject(9, object(10, UNIT_U32, 0)), 0);
    EXPECT_EQ(odict->addObject(9, object(10, UNIT_U32, 0)), SHM_ODICT_ERR_SEQUENCE);
    EXPECT_EQ(odict->addObject(9, object(0x7FFFFFFF, UNIT_U32, 0)), 0);
    for (ICTargetOdict* user : { odict.get(), other.get() }) {
        EXPECT_EQ(user->getObject(9, 10, entry), SHM_ODICT_ERR_INIT);
        EXPECT_EQ(user->firstObjId(9), 0xFFFFFFDC);
    }

    EXPECT_EQ(odict->addObject(9, object(0x80000000, UNIT_U32, 0)), 0);
    EXPECT_EQ(odict->addObject(9, object(0x80000001, UNIT_U32, 0)), SHM_ODICT_ERR_FULL);
    for (ICTargetOdict* user : { odict.get(), other.get() }) {
        EXPECT_EQ(user->firstObjId(9), 10u);
        EXPECT_EQ(user->nextObjId(9, 10), 0x7FFFFFFFu);
        EXPECT_EQ(user->nextObjId(9, 0x7FFFFFFF), 0x80000000);
        EXPECT_EQ(user->nextObjId(9, 0x80000000), 0xFFFFFFFF);
        EXPECT_EQ(user->nextObjId(9, 11), 0xFFFFFFFF);
        EXPECT_EQ(user->getObject(9, 10, entry), 0);
        EXPECT_EQ(entry.readPlugin, COdictEntry::mcNoPlugin);
        EXPECT_EQ(entry.writePlugin, COdictEntry::mcNoPlugin);
    }
}

TEST_F(OdictTable, IsNeverLostToADictionaryThatCantBeMade)
{
    fill({ object(1, UNIT_U32, 0), object(2, UNIT_U32, 4) });

    testing::internal::CaptureStdout();
    EXPECT_EQ(other->initNewOdict(0, 0), SHM_ODICT_ERR_FULL);
    EXPECT_NE(testing::internal::GetCapturedStdout().find(
                  "CMemOdict::init() ERROR : mMaxObjCount = 0. This odict cannot take any entries.  \n"),
              std::string::npos);
    EXPECT_EQ(other->initNewOdict(0, -1), SHM_ODICT_ERR_FULL);
    EXPECT_EQ(other->initNewOdict(0, 3), SHM_ODICT_ERR_INVALID) << "the area has room for two";
    EXPECT_EQ(other->initNewOdict(0, 0x7FFFFFFF), SHMODICT_ERR_SHM) << "52 bytes each exceed 32 bits";
    EXPECT_EQ(other->initNewOdict(10, 1), SHM_ODICT_NOT_FOUND);

    EXPECT_EQ(odict->getObject(0, 2, entry), 0);
    EXPECT_EQ(other->getObject(0, 2, entry), 0);
}

TEST_F(OdictTable, IsOpenedAgainWhenAnotherProcessMakesItAnew)
{
    EXPECT_EQ(other->getObject(0, 1, entry), SHMODICT_ERR_SHM);
    fill({ object(1, UNIT_U32, 0), object(2, UNIT_U32, 0), object(3, UNIT_U32, 0) });
    EXPECT_EQ(other->getObject(0, 3, entry), 0);

    ASSERT_EQ(odict->initNewOdict(0, 2), 0);
    EXPECT_EQ(other->getObject(0, 1, entry), SHM_ODICT_ERR_INIT);
    fill({ object(4, UNIT_U32, 0), object(5, UNIT_U32, 0) });
    EXPECT_EQ(other->getObject(0, 5, entry), 0);
    EXPECT_EQ(other->getObject(0, 3, entry), SHM_ODICT_ERR_NOTFOUND);
}

// What lies in shared memory can have been written by anybody.
TEST_F(OdictTable, IsTestedBeforeItIsTrusted)
{
    const struct {
        i32 version, maxCount, count;
        int result;
    } headers[] = {
        { 2, 2, 2, SHM_ODICT_ERR_VERSION },
        { 4, 0, 2, SHM_ODICT_ERR_VERSION },
        { 3, 0, 0, SHM_ODICT_ERR_FULL },
        { 3, -5, 0, SHM_ODICT_ERR_FULL },
        { 3, 3, 2, SHMODICT_ERR_SHM_BLOCK },
        { 3, 82595525, 2, SHMODICT_ERR_SHM_BLOCK }, // times 52 it is 4 in 32 bits
        { 3, 2, -1, SHM_ODICT_ERR_INIT },
        { 3, 2, 1, SHM_ODICT_ERR_INIT },
        { 3, 2, 0x7FFFFFFF, 0 },
    };
    fill({ object(1, UNIT_U32, 0), object(2, UNIT_U32, 4) });
    void* const header = shmMu_findBlock(shm_getHandleByName("ODICT0"), 0, 12);
    for (const auto& row : headers) {
        const i32 words[] = { row.version, row.maxCount, row.count };
        std::memcpy(header, words, sizeof(words));
        other.reset(ICTargetOdict::create(1, nullptr));
        EXPECT_EQ(other->getObject(0, 2, entry), row.result) << row.version << ' ' << row.maxCount << ' ' << row.count;
        if (row.result == 0) {
            EXPECT_EQ(other->getObject(0, 3, entry), SHM_ODICT_ERR_NOTFOUND);
        }
    }
}

TEST_F(OdictTable, IsOpenedAgainWhenItsAreaWasRemovedAndLoadedAnew)
{
    u32 value = 4711;
    fill({ object(1, UNIT_U32, 0), object(2, UNIT_U32, 4) });
    ASSERT_EQ(other->getObject(0, 1, entry), 0);
    ASSERT_EQ(shm_remove("ODICT0"), 0);
    EXPECT_EQ(other->writeObject(0, 1, 0, 0, 4, &value), SHMODICT_ERR_SHM);

    fill({ object(1, UNIT_U32, 4), object(2, UNIT_U32, 0) });
    EXPECT_EQ(other->writeKnownObject(0, entry, 0, 0, 4, &value), SHM_ODICT_ERR_INIT) << "an entry of the old table";
    EXPECT_EQ(other->writeObject(0, 1, 0, 0, 4, &value), 4);
    EXPECT_EQ(peek<u32>(4), value);
    EXPECT_EQ(peek<u32>(0), 0u);
}

TEST_F(OdictTable, EndsAWalkAtAnIdThatStandsTwice)
{
    fill({ object(1, UNIT_U32, 0), object(2, UNIT_U32, 4), object(3, UNIT_U32, 8) });
    static_cast<COdictEntry*>(shmMu_findBlock(shm_getHandleByName("ODICT0"), 1, 0))[2].object.objectId = 2;
    EXPECT_EQ(other->nextObjId(0, 1), 2u);
    EXPECT_EQ(other->nextObjId(0, 2), 0xFFFFFFFF);
}

TEST_F(OdictTable, ReportsErrorsToThePeopleAndTheLog)
{
    const std::string text = "CTargetOdictImpl::addObject(Odict = 3) ERROR : The odict is not initialized yet. Call "
                             "initNewOdict() first !";
    const TestLog log;
    odict.reset(ICTargetOdict::create(1, log.get()));

    testing::internal::CaptureStdout();
    EXPECT_EQ(odict->addObject(3, object(1, UNIT_U32, 0)), SHM_ODICT_ERR_INIT);
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "[z7tOdict][" + std::to_string(getpid()) + "] ERR  " + text + " \n");
    EXPECT_TRUE(log.contains('\n' + text + '\n'));
}

TEST_F(OdictTable, KnowsTheUnits)
{
    EXPECT_EQ(odict->maxUnit(), 125);
    EXPECT_STREQ(odict->unitInfo(UNIT_J)->name, "UNIT_J");
    EXPECT_STREQ(odict->unitInfo(UNIT_COUNT)->name, "UNIT_UNKNOWN");
}
