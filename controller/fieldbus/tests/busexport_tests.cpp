// What `motionctl -create` publishes of the bus modules, read back as the object server reads it.
#include "BusFiles.h"
#include "CCreateObjectDictionary.h"
#include "CZor7ConfigFactory.h"
#include "SimulatedMachine.h"

#include <gmock/gmock.h>

using testing::HasSubstr, testing::Not;

namespace {

struct BusExport : testing::Test {
    void SetUp() override
    {
        rt_sim_drive_clock();
        Machine::makeFolders();
        NCmdLine::sCmdLine.bEthercatMaster = true;
    }

    void create()
    {
        ASSERT_EQ(NShMem::writeObjDictionary(), 0);
        const QString path = CCreateObjectDictionary::path(Nz7FileNames::DEFAULT_ODICT_FILENAME);
        const std::unique_ptr<ICZor7Config> reader(CZor7ConfigFactory::createObjectServerConfig(nullptr));
        ASSERT_TRUE(reader->loadConfig(path)) << reader->lastErrorMessage();
        EXPECT_FALSE(reader->hasWarnings());
        objects = reader->confData().value<NZor7Config::TMappingDictionaryMap>()[0].objects;
        text = readFile(path).replace('\0', "").toStdString(); // it is UTF-16
    }

    // "NAME UNIT block:offset", and " x8" when it is in a dimension.
    std::string object(u32 index) const
    {
        if (!objects.contains(index))
            return "none";
        const NZor7Config::SObjectMapping found = objects.value(index);
        const NObjectData::SObjectData data = found.object;
        return found.name.section(']', 1).toStdString() + ' ' + NUnits::UNIT_TABLE[data.unit].name + ' '
               + std::to_string(data.blockId) + ':' + std::to_string(data.offset)
               + (data.dimCount > 1 ? " x" + std::to_string(data.dimCount) : "");
    }

    void expectObjects(const std::map<u32, std::string>& expected) const
    {
        for (const auto& [index, description] : expected)
            EXPECT_EQ(object(index), description) << std::hex << index;
    }

    QMultiMap<u32, NZor7Config::SObjectMapping> objects;
    std::string text;
};

} // namespace

TEST_F(BusExport, PublishesTheEntriesOfTheBus)
{
    create();
    expectObjects({
        { 0x3B1C, "ECM_AL_STATES UNIT_U32 59:100" },
        { 0x3C00, "DOMAIN_ALL UNIT_U8 0:0" },
        { 0x3C10, "XO00.3101_Axis_position UNIT_I32 0:2048" },
        { 0x3C11, "XI00.3001_Distance UNIT_I32 0:4" },
        { 0x3C32, "XO01.7000_Output_2 UNIT_I16 0:2058" },
        { 0x3C70, "XO03.7000_BS UNIT_U8 0:2065" },
        { 0x3C72, "none" },
        { 0x3C91, "XI04.6000_BS UNIT_U8 0:18" },
        { 0x3C93, "none" }, // two bits
        { 0x3C97, "XI04.6000_BS UNIT_U8 0:18" },
        { 0x3C9B, "XI04.6000_BS UNIT_U8 0:19" },
        { 0x3C9D, "XI04.6000_Value UNIT_I16 0:20" },
        { 0x3CD3, "none" }, // eight bits across two bytes
        { 0x3CD7, "none" }, // 24 bits
        { 0x3CD9, "none" }, // eight bits of padding
        { 0x3CF1, "XI07.6000_ UNIT_I8 0:38" },
    });
    EXPECT_EQ(objects.value(0x3C10).sharedMemory, "ETHCAT");
    EXPECT_THAT(text, HasSubstr("(07)XO03.7000_Output_8"));
    EXPECT_THAT(text, HasSubstr("(07)XI04.6000_Toggle"));
    EXPECT_FALSE(QFile::exists("/run/ethercat-driver"));
}

TEST_F(BusExport, LeavesEverySlaveItsIndices)
{
    writeFile(cXml, busOf(inputSlave(entries(18, 8)) + inputSlave(entry(0x6000, 1, 16))));
    create();
    expectObjects({
        { 0x3C2F, "XI00.-7000_a_b UNIT_I8 0:15" },
        { 0x3C31, "XI01.6000_a_b UNIT_I16 0:18" },
        { 0x3C33, "XI00.-7000_a_b UNIT_I8 0:17" },
    });
}

TEST_F(BusExport, GoesOnWithoutABus)
{
    writeFile(cXml, "<broken");
    create();
    EXPECT_NE(object(0x3B10), "none");
    EXPECT_THAT(text, Not(HasSubstr("ETHCAT")));
}

TEST_F(BusExport, PublishesTheOtherModulesFromTheirBases)
{
    NCmdLine::tsCmdLine& options = NCmdLine::sCmdLine;
    options.bEthercatMaster = false;
    options.bFieldbus = options.bProfibus = options.bDS402 = options.bOEM = options.bCAN = options.bScore = true;
    create();
    expectObjects({
        { 0x2401, "runtime UNIT_U64 36:12" },
        { 0x3603, "DataOut UNIT_U16 54:154 x8" },
        { 0x3911, "State UNIT_U32 57:0" },
        { 0x3A12, "Outputs UNIT_U32 58:0" },
        { 0x16040, "O6040_ControlWord UNIT_U16 256:18 x8" },
        { 0x16083, "O6083_ProfileAcceleration UNIT_U32 256:218 x8" },
        { 0x160A4, "O60A4_ProfileJerk UNIT_U8 256:305 x8" },
        { 0x1FF01, "State UNIT_U16 256:1617 x8" },
        { 0x1FF61, "O6064_ActualPosition UNIT_I32 256:13438 x8" },
        { 0x1FFFF, "?INTERNAL? UNIT_U8 256:0" },
    });
    EXPECT_EQ(std::distance(objects.lowerBound(0x10000), objects.end()), 30);
    EXPECT_THAT(text, HasSubstr("<Name>SCORE</Name>"));
}
