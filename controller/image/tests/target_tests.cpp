// The process image at start and stop.
#include "ProcessImage.h"
#include "TestFiles.h"
#include "commandline.h"
#include "errorcodes.h"

#include <unistd.h>

TEST_F(ProcessImage, NeedsASecondStartAfterItHasCompletedTheParameters)
{
    createBlocks();
    EXPECT_EQ(TG::initModule(nullptr), u32 { eERR_WrongParameterValue });
    EXPECT_EQ(restart(), 0u);

    EXPECT_EQ(TG::psDictionaryData->eO0000_objDictClass, 1u);
    EXPECT_EQ(TG::psDictionaryData->eO0001_objDictVersion, 258u);
    EXPECT_EQ(QString::fromUtf16(TG::psDictionaryData->eO0002_objDictName), "BRENNA_OBJECT_DICTIONARY");
    EXPECT_EQ(TG::psDictionaryData->eO0003_objFeatureSet, 1u);
    EXPECT_EQ(TG::psMachineConfig->Version, 1u);
    EXPECT_EQ(TG::psMachineData->ActiveDrives, 8);
    EXPECT_EQ(TG::psMachineData->VX2_Drives, 8);
    EXPECT_EQ(TG::psMachineData->MachineState, 0u);
    EXPECT_EQ(TG::psMachineData->Paramized, 1u);
    EXPECT_EQ(TG::psProgramData->eO0A01_State, 0u);
    EXPECT_EQ(TG::psProgramConfig->VX2SERVER.reserved[115], 0);

    const QByteArray completed = readFile("/QUILLON/param/parameter.xml");
    TG::closeModule();
    EXPECT_TRUE(readFile("/QUILLON/param/parameter.xml") == completed);
}

TEST_F(ProcessImage, HasAtMostEightDrivesAllOfTheOlderFamily)
{
    createBlocks();
    setParameter("MACHINE_CONFIG", "VX2_Drives", 12);
    setParameter("MACHINE_CONFIG", "VX3_Drives", 2);
    setParameter("MACHINE_CONFIG", "VX3_Power", 1);
    NCmdLine::sCmdLine.MachineName = QString(40, 'n');
    TG::initModule(nullptr);
    EXPECT_EQ(TG::psMachineConfig->VX2_Drives, 8);
    EXPECT_EQ(TG::psMachineConfig->TotalDrives, 8);
    EXPECT_EQ(TG::psMachineData->ActiveDrives, 8);
    EXPECT_EQ(TG::psMachineData->VX3_Drives, 0);
    EXPECT_EQ(TG::psMachineData->VX3_Power, 0);
    EXPECT_EQ(QString::fromUtf16(TG::psMachineConfig->Name), QString(31, 'n'));
}

TEST_F(ProcessImage, IsFilledAsFarAsThereAreBlocks)
{
    createBlocks(NShMem::eBlock_MachineConfig);
    EXPECT_EQ(TG::initModule(nullptr), u32 { eERR_ShmNotFound });
    EXPECT_EQ(TG::psMachineConfig, nullptr);
    EXPECT_EQ(TG::psDictionaryData->eO0000_objDictClass, 1u);
    EXPECT_EQ(TG::psMachineData->ActiveDrives, 0);
    EXPECT_EQ(TG::psProgramInitData->Version, 0u);
}

TEST_F(ProcessImage, DoesNotStartWithoutItsArea)
{
    EXPECT_EQ(TG::initModule(nullptr), u32 { eERR_ShmNotFound });
    EXPECT_EQ(TG::pcParamFile, nullptr);
}

TEST_F(ProcessImage, EndsTheThreadsThatUseItBeforeItCloses)
{
    createBlocks();
    TG::initModule(nullptr);
    const auto useBlocks = [](void*) {
        for (;;) {
            ++TG::psMachineData->runtime_application;
            RealTime::RT_sleepMS(1);
        }
    };
    ASSERT_NE(RealTime::RT_createThread("module", 10, false, false, useBlocks, nullptr, false, true), 0);
    RealTime::RT_sleepMS(10);
    const u16 threads = RealTime::getNoOfThreads();
    TG::closeModule();
    EXPECT_EQ(RealTime::getNoOfThreads(), threads - 1);
    EXPECT_EQ(NShMem::findBlock<TG::tsDictionaryData>(0)->eO0000_objDictClass, 0u);
    RealTime::RT_sleepMS(10);
}

// On the real clock: the driven one stands still while a task stays away from its waits.
TEST(ProcessImageAtTheEnd, StaysForATaskThatCannotBeDeleted)
{
    static TG::tsMachineData machine {};
    static std::atomic<bool> isStuck { false };
    TG::psMachineData = &machine;
    const auto stuck = [](void*) {
        for (isStuck = true; isStuck;)
            usleep(1000);
        TG::psMachineData->TimingCount = 7;
    };
    RealTime::RT_createThread("stuck", 10, false, false, stuck, nullptr, false, true);
    while (!isStuck)
        RealTime::RT_sleepMS(1);

    testing::internal::CaptureStdout();
    TG::closeModule();
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "\n!!!! ERR, task stuck doesn't end and is left behind\n");
    isStuck = false;
    while (RealTime::isTaskLeftBehind())
        RealTime::RT_sleepMS(1);
    EXPECT_TRUE(machine.TimingCount == 7);
}
