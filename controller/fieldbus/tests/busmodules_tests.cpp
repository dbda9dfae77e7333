// The start and the end of all bus modules, and the little that the frames among them do.
#include "CECatMaster.h"
#include "ProcessImageBlocks.h"
#include "SimulatedMachine.h"
#include "TestFiles.h"
#include "errorcodes.h"
#include "fieldbus.h"
#include "iec61800_7_201.h"
#include "profibus.h"
#include "score.h"
#include "skeletons.h"

#include <gmock/gmock.h>

namespace {

std::vector<std::string> taskNames()
{
    std::vector<std::string> names;
    for (u16 slot = 0; slot < 18; ++slot)
        names.emplace_back(RealTime::getNameOfThread(slot));
    return names;
}

QByteArray bytesOf(u32 block)
{
    return QByteArray(static_cast<const char*>(NShMem::findBlock(block)), static_cast<int>(NShMem::blockSize(block)));
}

} // namespace

TEST(BusModules, StartWithTheirParametersAndEndTheirTasks)
{
    using testing::Contains, testing::Not;
    Machine::setParameter<u32>("PARAMETER", "bit_rate", 9600, "fieldbus.xml");
    Machine::setParameter<u32>("GENERAL", "dummy", 'x', "user.xml");
    Machine::start({ "-fieldbus", "-ds402", "-profibus", "-score", "-can", "-oem" }, 2);

    const NFieldbus::tsFieldBus& bus = *NFieldbus::psFieldBus;
    EXPECT_EQ(u32 { bus.bit_rate }, 9600u);
    EXPECT_EQ(u32 { bus.Version }, 256u);
    EXPECT_EQ(u16 { bus.bus_flags }, NFieldbus::cFBF_BusAvail);
    EXPECT_LT(u64 { bus.runtime }, cCycleTime);
    EXPECT_TRUE(readFile("/QUILLON/param/fieldbus.xml").contains("bus_type"));
    EXPECT_EQ(bytesOf(NShMem::eBlock_CAN), QByteArray("x").leftJustified(4, 0));
    EXPECT_EQ(bytesOf(NShMem::eBlock_OEM), QByteArray("x").leftJustified(4096, 0));

    EXPECT_THAT(taskNames(), testing::IsSupersetOf({ "TA_FB", "TA_0", "TA_D0", "TA_D1", "CAN", "OEM" }));
    EXPECT_THAT(taskNames(), Not(Contains("TA_D2"))) << "three are wanted, but the machine has two drives";
    for (const auto close :
         { NFieldbus::closeModule, NIEC61800_7_201::closeModule, NCAN::closeModule, NOEM::closeModule })
        close();
    EXPECT_THAT(taskNames(), Not(Contains(testing::AnyOf("TA_FB", "TA_0", "CAN", "OEM"))));
}

TEST(BusModules, NeedTheirMemoryAndClearIt)
{
    for (const auto start : { NFieldbus::initModule, NIEC61800_7_201::initModule, NProfibus::initModule,
                              NScore::initModule, NECatMaster::initModule, NCAN::initModule, NOEM::initModule })
        EXPECT_EQ(start(nullptr), eERR_ShmNotFound);

    createBlocks();
    EXPECT_EQ(NECatMaster::initModule(nullptr), eERR_ShmNotFound) << "no area for the process image";
    shmMu_initialize(NShMem::cECatSharedMemoryName, 1 << 13, 0);
    EXPECT_EQ(NECatMaster::initModule(nullptr), eERR_ShmNotFound) << "no block in it";

    EXPECT_EQ(NProfibus::initModule(nullptr), 0u);
    EXPECT_EQ(bytesOf(NShMem::eBlock_Profibus), QByteArray(634, 0));
}

TEST(BusModules, DoNotStartWithoutRoomForTheirTasks)
{
    Machine::start();
    Machine::useUpTasks();
    for (const auto start : { NFieldbus::initModule, NIEC61800_7_201::initModule, NScore::initModule,
                              NECatMaster::initModule, NCAN::initModule, NOEM::initModule })
        EXPECT_EQ(start(nullptr), eERR_TaskCreate);
    StartStop::DoShutDown();
}

TEST(Score, PutsEveryParameterIntoBothRecordsOfTheDrive)
{
    Machine::start({ "-score" });
    NScore::InitPar[1] = { 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 13, 14, 15, 16, 11, 12, 0, 0, 0, 0 };
    ASSERT_EQ(NScore::setParameter(1), 0u);
    EXPECT_EQ(NScore::setParameter(8), eERR_IllegalDriveNo);

    const struct {
        int start, working, value; // offsets in the two records
    } places[] = { { 56, 27346, 1 },  { 40, 27330, 2 },  { 32, 27322, 3 },  { 208, 480, 4 },  { 216, 488, 5 },
                   { 160, 432, 6 },   { 168, 440, 7 },   { 300, 572, 8 },   { 184, 456, 9 },  { 144, 416, 10 },
                   { 468, 1376, 11 }, { 476, 1384, 11 }, { 460, 1368, 12 }, { 316, 588, 13 }, { 324, 596, 14 },
                   { 340, 612, 15 },  { 336, 608, 16 } };
    for (const auto& place : places) {
        EXPECT_EQ(reinterpret_cast<u8*>(TG::getDriveInitDataPointer(1))[place.start], place.value);
        EXPECT_EQ(reinterpret_cast<u8*>(TG::getDriveDataPointer(1))[place.working], place.value);
    }
}
