// The EtherCAT master in a whole controller, on the simulated bus.
#include "BusFiles.h"
#include "CECatBase.h"
#include "CECatMaster.h"
#include "SimulatedMachine.h"
#include "errorcodes.h"
#include "z7tEtherCatBus.h"

#include <cstring>

using namespace NECatMaster;

namespace {

bool reaches(EState state, int cycles = 20 * Machine::cSecond)
{
    return Machine::runUntil([&] { return piCECatMaster->getState() == state; }, cycles);
}

template<typename T>
T input(i16 device, u16 index, u16 subIndex)
{
    T value;
    std::memcpy(&value, piCECatMaster->getObjectAddress(device, index, subIndex), sizeof value);
    return value;
}

template<typename T>
void setOutput(i16 device, u16 index, u16 subIndex, T value, u32 offset = cStagingOffset)
{
    std::memcpy(static_cast<u8*>(piCECatMaster->getObjectAddress(device, index, subIndex)) + offset, &value,
                sizeof value);
}

SEtherCatSlavePanel& slave(int position)
{
    return ethercat_panel().slaves[position];
}

struct OperatingBus : testing::Test {
    void SetUp() override
    {
        Machine::start({ "-ec" });
        ASSERT_TRUE(reaches(eECM_Operating)) << piCECatMaster->getFault();
    }
};

} // namespace

TEST_F(OperatingBus, ComesUpFromNothingAndExchangesInEveryCycle)
{
    EXPECT_TRUE(QFile::exists(cXml));
    EXPECT_EQ(readFile(cCache).size(), 54080);
    const u32 exchanges = psAct->ECM_CYCLE_COUNTER;
    Machine::runCycles(100);
    EXPECT_EQ(psAct->ECM_CYCLE_COUNTER - exchanges, 100u);
    EXPECT_EQ(psAct->ECM_FAULT, 0u);
    EXPECT_EQ(psAct->ECM_ENABLED, 1);
    EXPECT_EQ(psAct->ECM_NO_CONF_SLAVES, 8);
    EXPECT_EQ(psAct->ECM_NO_IN_OBJ, 20);
    EXPECT_EQ(psAct->ECM_NO_OUT_OBJ, 16);
    EXPECT_EQ(psAct->ECM_AL_STATES, 0x18u);
    EXPECT_EQ(psAct->ECM_WORK_CNT, 16u);
    EXPECT_EQ(psAct->ECM_WORK_CNT_STATE, u32 { eEcCounterComplete });
}

// Slaves 2, 4 and 6 begin with an input; 4, 6 and 7 have padding.
TEST_F(OperatingBus, BringsEveryValueToItsPlace)
{
    slave(1).inputs[0] = 0x11223344;
    slave(2).inputs[0] = 1;
    slave(4).inputs[2] = 3; // bits 2 and 3
    slave(4).inputs[6] = 1; // the last bit of the second byte
    slave(4).inputs[7] = 0xFFFE;
    slave(6).inputs[1] = 0xAB; // four bits into a byte
    slave(6).inputs[3] = 77;
    slave(7).inputs[0] = 120;
    setOutput<i32>(0, 0x3101, 1, -5);
    setOutput<u16>(1, 0x7000, 2, 4711);
    setOutput<u8>(7, 0x7000, 1, 0b10);
    setOutput<u8>(7, 0x7000, 3, 99);
    Machine::runCycles(3);

    EXPECT_EQ(input<u32>(1, 0x6000, 1), 0x11223344u);
    EXPECT_EQ(input<u32>(-1, 0x6000, 1), 0x11223344u) << "of the first slave that has it";
    EXPECT_EQ(input<u8>(2, 0x6000, 1), 1);
    EXPECT_EQ(input<u16>(4, 0x6000, 1), 0x800C);
    EXPECT_EQ(input<i16>(4, 0x6000, 17), -2);
    EXPECT_EQ(input<u16>(6, 0x6000, 2), 0x0AB0);
    EXPECT_EQ(input<u32>(6, 0x6000, 4), 77u);
    EXPECT_EQ(input<u8>(7, 0x6000, 1), 120);
    EXPECT_EQ(slave(0).outputs[0], static_cast<u32>(-5));
    EXPECT_EQ(slave(1).outputs[0], 0u);
    EXPECT_EQ(slave(1).outputs[1], 4711u);
    EXPECT_EQ(slave(7).outputs[0], 0u);
    EXPECT_EQ(slave(7).outputs[1], 1u);
    EXPECT_EQ(slave(7).outputs[2], 99u);

    EXPECT_EQ(piCECatMaster->getObjectAddress(2, 0x6010, 1), nullptr) << "only the first PDO is exchanged";
    EXPECT_EQ(piCECatMaster->getObjectAddress(-1, 0, 0), nullptr) << "padding is no object";
}

TEST_F(OperatingBus, FetchesNoStagedOutputsForASlaveWithoutInputs)
{
    setOutput<u8>(3, 0x7000, 1, 0b01);
    setOutput<u8>(3, 0x7000, 1, 0b10, 0);
    setOutput<u16>(1, 0x7000, 1, 5, 0);
    Machine::runCycles(3);
    EXPECT_EQ(slave(3).outputs[0], 0u);
    EXPECT_EQ(slave(3).outputs[1], 1u);
    EXPECT_EQ(slave(1).outputs[0], 0u) << "here the staged one holds";
}

TEST_F(OperatingBus, HasASensorThatFollowsTheZAxis)
{
    ethercat_panel().focusPosition = 1000;
    for (const i32 position : { 400, 1003 }) {
        Machine::axis(2).position = position;
        Machine::runCycles(3);
        EXPECT_EQ(input<i32>(0, 0x3001, 1), (1000 - position) * 10);
    }
}

TEST_F(OperatingBus, WaitsForWhatIsLostAndGoesOnWhenItIsBack)
{
    setOutput<u16>(1, 0x7000, 1, 42);
    for (std::atomic<u32>* mishap : { &slave(1).isPulled, &ethercat_panel().linkIsDown }) {
        *mishap = 1;
        ASSERT_TRUE(reaches(eECM_PreOperating, 40));
        const u32 exchanges = psAct->ECM_CYCLE_COUNTER;
        EXPECT_FALSE(reaches(eECM_Operating, Machine::cSecond));
        EXPECT_NEAR(psAct->ECM_CYCLE_COUNTER - exchanges, 100, 2) << "only the supervisor exchanges";
        EXPECT_LT(psAct->ECM_SLAVES_RESP, 8u);
        EXPECT_EQ(slave(1).outputs[0], 0u);

        *mishap = 0;
        ASSERT_TRUE(reaches(eECM_Operating, Machine::cSecond));
        EXPECT_EQ(slave(1).outputs[0], 42u);
        EXPECT_EQ(psAct->ECM_FAULT, 0u);
    }
}

TEST_F(OperatingBus, ReadsAndWritesBySdo)
{
    u32 value = 4711, size = 0, abortCode = 0;
    EXPECT_EQ(piCECatMaster->writeSDO(1, 0x8000, 1, &value, 4, &abortCode), 0u);
    EXPECT_EQ(slave(1).setting, 4711u);
    EXPECT_EQ(piCECatMaster->readSDO(1, 0x1018, 2, &value, 4, &size, &abortCode), 0u);
    EXPECT_EQ(value, 0x101u);
    EXPECT_EQ(size, 4u);

    EXPECT_EQ(piCECatMaster->readSDO(1, 0x1234, 0, &value, 4, &size, &abortCode), eERR_EtherCatSdo);
    EXPECT_EQ(abortCode, cSdoNoSuchObject);
    EXPECT_EQ(piCECatMaster->writeSDO(1, 0x1018, 2, &value, 4, &abortCode), eERR_EtherCatSdo);
    EXPECT_EQ(abortCode, cSdoReadOnly);
    EXPECT_EQ(piCECatMaster->readSDO(1, 0x1018, 2, &value, 2, &size, &abortCode), eERR_EtherCatSdo) << "no room";
    EXPECT_EQ(piCECatMaster->readSDO(8, 0x1018, 2, &value, 4, &size, &abortCode), eERR_EtherCatSdo) << "nobody";

    ASSERT_EQ(piCECatMaster->enableConfiguration(eEC_UnLoad), 0u);
    EXPECT_EQ(piCECatMaster->readSDO(1, 0x1018, 2, &value, 4, &size, &abortCode), eERR_EtherCatNoMaster);
}

TEST_F(OperatingBus, SurvivesWhatTheNetworkWritesIntoItsBlock)
{
    ASSERT_EQ(piCECatMaster->enableConfiguration(eEC_UnLoad), 0u);
    psAct->ECM_CYCLE_TIME = 0;
    for (const u8 state : { 2, 3, 4, 5, 200 }) {
        psAct->ECM_STATE = state;
        const u32 passes = psAct->ECM_THREAD_CNT;
        Machine::runCycles(2 * Machine::cSecond);
        EXPECT_LE(psAct->ECM_THREAD_CNT - passes, 201u);
        EXPECT_NE(piCECatMaster->getState(), eECM_Operating);
    }
}

TEST_F(OperatingBus, ClosesWithItsOutputsOffAndTheDriverStopped)
{
    setOutput<u16>(1, 0x7000, 1, 42);
    Machine::runCycles(3);
    StartStop::DoShutDown();
    EXPECT_EQ(piCECatMaster->getState(), eECM_Idle);
    EXPECT_EQ(slave(1).outputs[0], 0u);
    EXPECT_EQ(ecrt_request_master(0), nullptr);
}

TEST(EtherCatMaster, StaysInItsFaultUntilACommandHelps)
{
    writeFile(cXml, "<EtherCATInfoList><EtherCATInfo>");
    Machine::start({ "-ec" });
    ASSERT_TRUE(reaches(eECM_Fault));
    EXPECT_FALSE(reaches(eECM_Init));
    EXPECT_EQ(piCECatMaster->getFault(), eERR_EtherCatFile);
    EXPECT_EQ(psAct->ECM_ENABLED, 0);
    EXPECT_EQ(piCECatMaster->getObjectAddress(0, 0x3001, 1), nullptr);

    EXPECT_EQ(piCECatMaster->doModuleCommand(0, eEC_LoadXmlFile), eERR_EtherCatFile);
    EXPECT_EQ(piCECatMaster->getState(), eECM_Idle);
    EXPECT_EQ(piCECatMaster->doModuleCommand(0, eEC_ScanBus), 0u);
    EXPECT_TRUE(reaches(eECM_Operating));
    EXPECT_EQ(piCECatMaster->getFault(), 0u);
}

TEST(EtherCatMaster, DoesNotOperateWithAnotherSlaveThanTheFileNames)
{
    Machine::start({ "-ec" });
    ASSERT_EQ(piCECatBase->getConfigurationFromBus(cXml), 0u);
    writeFile(cXml, readFile(cXml).replace("#x00000103", "#x00000999"));
    ASSERT_TRUE(reaches(eECM_PreOperating));
    EXPECT_FALSE(reaches(eECM_Operating, Machine::cSecond));
    EXPECT_EQ(psAct->ECM_AL_STATES, 0x1Au);
    EXPECT_EQ(psAct->ECM_WORK_CNT_STATE, u32 { eEcCounterIncomplete });
}

TEST(EtherCatMaster, LetsARescanWaitForTheConfigurationThatIsUnderWay)
{
    Machine::start({ "-ec" });
    Machine::runCycles(2 * Machine::cSecond + 100); // the pause of the rescan then ends during the supervisor's scan
    EXPECT_EQ(piCECatMaster->enableConfiguration(eEC_ScanBus), 0u);
    EXPECT_EQ(psAct->ECM_ENABLED, 1);
    EXPECT_EQ(piCECatMaster->getFault(), 0u);
    EXPECT_FALSE(reaches(eECM_PreOperating, Machine::cSecond));
    EXPECT_EQ(piCECatMaster->getState(), eECM_Idle);
}
