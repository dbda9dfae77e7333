// The files of `motionctl -create`, read back by the readers that their users have.
#include "CCreateObjectDictionary.h"
#include "CZor7ConfigFactory.h"
#include "FullDisk.h"
#include "NZor7XmlTags.h"
#include "TestFiles.h"
#include "commandline.h"
#include "dictionaryexport.h"
#include "dictionaryrecord.h"
#include "drivedataobjects.h"
#include "errorcodes.h"
#include "factorrecord.h"
#include "fpgarecords.h"
#include "machinerecords.h"
#include "objectwriter.h"
#include "powerrecords.h"
#include "programrecords.h"
#include "shmem.h"
#include "typeplateobjects.h"
#include "unitrecords.h"
#include "vx2record.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFile>

#include <memory>
#include <vector>

namespace {

template<typename Map>
Map load(ICZor7Config* newReader, const QString& fileName)
{
    const std::unique_ptr<ICZor7Config> reader(newReader);
    EXPECT_TRUE(reader->loadConfig(CCreateObjectDictionary::path(fileName))) << qPrintable(reader->lastErrorMessage());
    EXPECT_FALSE(reader->hasWarnings());
    return reader->confData().value<Map>();
}

struct Export : testing::Test {
    void SetUp() override { QDir().mkpath("/opt/QUILLON/etc/conf"); }
};

// The records are packed, and gtest takes references: the fields go through a copy.
u32 number(u32 field)
{
    return field;
}

struct KnownObject {
    u32 index;
    const char* name;
    u32 offset, bytes, dimensions;
};

template<typename Objects>
void expectObjects(const Objects& objects, u32 block, std::initializer_list<KnownObject> known)
{
    for (const KnownObject& k : known) {
        const NZor7Config::SObjectMapping mapping = objects.value(k.index);
        EXPECT_EQ(mapping.name, QString::asprintf("[%04X]%s", k.index, k.name));
        EXPECT_EQ(number(mapping.object.blockId), block) << k.name;
        EXPECT_EQ(number(mapping.object.offset), k.offset) << k.name;
        EXPECT_EQ(mapping.object.size * mapping.object.arrayLength, k.bytes) << k.name;
        EXPECT_EQ(number(mapping.object.dimCount), k.dimensions) << k.name;
    }
}

// Every row of the table must come out of the dictionary as it went in.
template<size_t rows>
int compare(const NZor7Config::SDictionary& dictionary, u32 block, const NShMem::Row (&table)[rows])
{
    int objects = 0;
    std::vector<NShMem::Row> open = { NShMem::dimension(1, 1) }; // the dimension that holds at each depth
    for (const NShMem::Row& row : table) {
        if (row.kind == NShMem::Row::eDimension)
            open.push_back(row);
        if (row.kind == NShMem::Row::eGroup)
            open.push_back(open.back());
        if (row.kind == NShMem::Row::eEnd)
            open.pop_back();
        if (row.kind != NShMem::Row::eObject)
            continue;
        ++objects;
        const NZor7Config::SObjectMapping mapping = dictionary.objects.value(row.index);
        EXPECT_EQ(mapping.name, QString::asprintf("[%04X]%s", row.index, row.name));
        EXPECT_EQ(mapping.sharedMemory, "GLOBAL") << row.name;
        EXPECT_EQ(number(mapping.object.blockId), block) << row.name;
        EXPECT_EQ(number(mapping.object.offset), row.offset) << row.name;
        EXPECT_EQ(number(mapping.object.unit), row.unit) << row.name;
        EXPECT_EQ(number(mapping.object.arrayLength), row.count == 0 ? 1 : row.count) << row.name;
        EXPECT_EQ(number(mapping.object.dimSize), open.back().size) << row.name;
        EXPECT_EQ(number(mapping.object.dimCount), open.back().count) << row.name;
    }
    return objects;
}

} // namespace

TEST_F(Export, DescribesEveryAreaWithItsBlocks)
{
    ASSERT_EQ(NShMem::writeObjDictionary(), 0);
    const struct {
        const char *file, *area;
        int blocks;
    } files[] = { { "shm_br_v1.xml", "GLOBAL", 38 }, { "shm_zf4.xml", "ZFBUS4", 4 }, { "ETHCAT.xml", "ETHCAT", 1 } };
    for (const auto& f : files) {
        const auto areas =
            load<NZor7Config::TSharedMemoryMap>(CZor7ConfigFactory::createSharedMemoryConfig(nullptr), f.file);
        ASSERT_EQ(areas.keys(), QStringList { f.area });
        EXPECT_EQ(areas[f.area].blocks.size(), f.blocks);
        for (const auto& block : NShMem::ShMemBlocks) {
            if (f.blocks != 38)
                break;
            EXPECT_EQ(areas[f.area].blocks[block.id].name, block.name);
            EXPECT_EQ(areas[f.area].blocks[block.id].size, block.size);
        }
    }
}

TEST_F(Export, DescribesEveryFieldOfTheRecords)
{
    ASSERT_EQ(NShMem::writeObjDictionary(), 0);
    const auto dictionaries = load<NZor7Config::TMappingDictionaryMap>(
        CZor7ConfigFactory::createObjectServerConfig(nullptr), "BrennaDictionary_V1.xml");
    ASSERT_EQ(dictionaries.keys(), QList<u32> { 0 });
    const NZor7Config::SDictionary& dictionary = dictionaries[0];
    EXPECT_EQ(dictionary.name, "mainOdict");
    EXPECT_EQ(dictionary.objects.size(), NShMem::NrOfObjects);

    EXPECT_EQ(compare(dictionary, 0, TG::cDictionaryObjects), 4);
    EXPECT_EQ(compare(dictionary, 1, NTypePlate::cTypePlateObjects), 8);
    EXPECT_EQ(compare(dictionary, 2, TG::cProgramConfigObjects), 17);
    EXPECT_EQ(compare(dictionary, 3, TG::cMachineConfigObjects), 3);
    EXPECT_EQ(compare(dictionary, 6, TG::cProgramInitObjects), 1);
    EXPECT_EQ(compare(dictionary, 7, TG::cMachineInitObjects), 1);
    EXPECT_EQ(compare(dictionary, 10, TG::cProgramDataObjects), 4);
    EXPECT_EQ(compare(dictionary, 11, TG::cMachineDataObjects), 35);
    EXPECT_EQ(compare(dictionary, 4, TG::cUnitConfigObjects), 12);
    EXPECT_EQ(compare(dictionary, 8, TG::cUnitInitObjects), 1);
    EXPECT_EQ(compare(dictionary, 12, TG::cUnitDataObjects), 1);
    EXPECT_EQ(compare(dictionary, 5, TG::cDriveConfigObjects), 6);
    EXPECT_EQ(compare(dictionary, 9, TG::cDriveInitObjects), 50);
    EXPECT_EQ(compare(dictionary, 13, TG::cDriveDataObjects), 300);
    EXPECT_EQ(compare(dictionary, 14, TG::cPowerConfigObjects), 17);
    EXPECT_EQ(compare(dictionary, 15, TG::cPowerInitObjects), 19);
    EXPECT_EQ(compare(dictionary, 16, TG::cPowerDataObjects), 14);
    EXPECT_EQ(compare(dictionary, 17, TG::cFactorObjects), 4);
    EXPECT_EQ(compare(dictionary, 32, NFPGA::cFpgaObjects), 14);
    EXPECT_EQ(compare(dictionary, 34, NFPGA::cDriveFpgaObjects), 9);
    EXPECT_EQ(compare(dictionary, 53, NVX2::cVx2Objects), 26);

    // As other programs know them
    EXPECT_EQ(number(dictionary.objects.value(0x222).object.offset), 200u);
    EXPECT_EQ(number(dictionary.objects.value(0x222).object.dimSize), 128u);
    EXPECT_EQ(number(dictionary.objects.value(0xB28).object.offset), 120u);
    EXPECT_EQ(number(dictionary.objects.value(0xB1C).object.arrayLength), 24u);
    EXPECT_EQ(number(dictionary.objects.value(0x115).object.offset), 14u);
    EXPECT_EQ(number(dictionary.objects.value(0x2533).object.offset), 27290u);
    EXPECT_EQ(number(dictionary.objects.value(0x1101).object.arrayLength), 2048u);
    EXPECT_EQ(number(dictionary.objects.value(0x3517).object.offset), 1628u);
}

TEST_F(Export, LeavesOutAModuleThatIsSwitchedOff)
{
    NCmdLine::sCmdLine.bVX2 = false;
    ASSERT_EQ(NShMem::writeObjDictionary(), 0);
    const auto dictionaries = load<NZor7Config::TMappingDictionaryMap>(
        CZor7ConfigFactory::createObjectServerConfig(nullptr), "BrennaDictionary_V1.xml");
    EXPECT_FALSE(dictionaries[0].objects.contains(0x3500));
    EXPECT_TRUE(dictionaries[0].objects.contains(0x1200));
}

TEST_F(Export, DescribesTheScannerStageAsHostsKnowIt)
{
    ASSERT_EQ(NShMem::writeObjDictionary(), 0);
    const int without = std::exchange(NShMem::NrOfObjects, 0);
    NCmdLine::sCmdLine.bLxc40 = true;
    ASSERT_EQ(NShMem::writeObjDictionary(), 0);
    const auto objects = load<NZor7Config::TMappingDictionaryMap>(CZor7ConfigFactory::createObjectServerConfig(nullptr),
                                                                  "BrennaDictionary_V1.xml")[0]
                             .objects;
    EXPECT_EQ(objects.size(), without + 206);
    expectObjects(objects, 56,
                  {
                      { 0x3801, "PDO_SPT", 4, 160, 1 },
                      { 0x3802, "PDO_ACT", 164, 160, 1 },
                      { 0x3806, "CompensationTable", 1052, 1038, 1 },
                      { 0x1300, "ME_EX", 2090, 64, 1 },
                      { 0x1301, "ME_PG", 2154, 56, 1 },
                      { 0x1302, "ME_TR", 2210, 80, 1 },
                      { 0x1303, "ME_PA", 2290, 64, 1 },
                      { 0x1305, "FOCUS_DEBUG", 996, 2, 1 },
                      { 0x1306, "PixelResolution", 356, 8, 8 },
                      { 0x1307, "JC_PAR", 5782, 64, 1 },
                      { 0x1308, "JC_BUFFER", 5886, 1024, 1 },
                      { 0x1309, "JC_PG", 5846, 40, 1 },
                      { 0x1329, "result_2_high", 210, 2, 8 },
                      { 0x134F, "ME_CTRL_FLAGS", 2294, 1, 1 },
                      { 0x13A6, "ME_S", 3622, 8, 1 },
                      { 0x13AE, "ME_V", 4694, 1024, 1 },
                  });
}

TEST_F(Export, DescribesTheApplicationsAsHostsKnowThem)
{
    ASSERT_EQ(NShMem::writeObjDictionary(), 0);
    const int without = std::exchange(NShMem::NrOfObjects, 0);
    NCmdLine::sCmdLine.bNutrunner = NCmdLine::sCmdLine.bApplication = NCmdLine::sCmdLine.bKrt88 = true;
    ASSERT_EQ(NShMem::writeObjDictionary(), 0);
    EXPECT_EQ(NShMem::NrOfObjects, without + 3 + 31 + 25);

    const std::unique_ptr<ICZor7Config> reader(CZor7ConfigFactory::createObjectServerConfig(nullptr));
    ASSERT_TRUE(reader->loadConfig(CCreateObjectDictionary::path("BrennaDictionary_V1.xml")));
    const auto objects = reader->confData().value<NZor7Config::TMappingDictionaryMap>()[0].objects;
    expectObjects(objects, 35, { { 0x2301, "runtime", 4, 8, 1 }, { 0x2302, "Section", 12, 4128, 8 } });
    expectObjects(objects, 37,
                  { { 0x2501, "State", 4, 2, 8 }, // a drive object has this index too
                    { 0x250D, "gear_m_periode", 56, 8, 8 },
                    { 0x251E, "n_steps_meander_y", 205, 4, 8 } });
    expectObjects(objects, 52,
                  { { 0x340F, "IMerker", 64, 1024, 8 },
                    { 0x3410, "RMerker", 1088, 2048, 8 },
                    { 0x3436, "SLAVE_ID", 3136, 1, 8 } });
}

TEST_F(Export, WritesNamesOfBitsAndValuesInOrder)
{
    struct Record {
        u16 head;
        u16 state[3];
        u32 mode;
    };
    static constexpr NShMem::BitName cBits[] = { { 11, "Late" }, { 5, "Early", true } };
    static constexpr NShMem::ValueName cValues[] = { { 3, "three" }, { -1, "none" } };
    static constexpr NShMem::Row cTable[] = {
        NShMem::group("OUTER"),
        NShMem::dimension(12, 2),
        Z7_OBJECT(0x340F, UNIT_U16, Record, state).with(cBits),
        Z7_OBJECT_NAMED("low byte", 0x10000, UNIT_U8, Record, mode).with(cValues),
        NShMem::end(),
        NShMem::end(),
    };
    static_assert(NShMem::isSound(cTable, 24));
    static_assert(!NShMem::isSound(cTable, 23), "the second element reaches beyond the block");
    static constexpr NShMem::Row cTwice[] = { NShMem::group("OUTER"), cTable[2], cTable[2], NShMem::end() };
    static_assert(!NShMem::isSound(cTwice, 24), "two objects have the same index");

    u32 result = 1;
    const auto writer = std::make_unique<CCreateObjectDictionary>("block.xml", result);
    ASSERT_EQ(result, 0u);
    NShMem::of = writer.get();
    NShMem::writeBlock(13, cTable);
    NShMem::of = nullptr;
    ASSERT_EQ(writer->finish(), 0u);
    QFile file("/opt/QUILLON/etc/conf/block.xml");
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QByteArray bytes = file.readAll();
    EXPECT_EQ(QString::fromUtf16(reinterpret_cast<const u16*>(bytes.constData()), bytes.size() / 2), R"(
<Block id="13">
    <Group>
        <Name>OUTER</Name>
        <Dimension elementsize="12" count="2">
            <Object id="0x340f">
                <Name>[340F]state</Name>
                <Unit>UNIT_U16</Unit>
                <BitSet>
                    <Bit pos="5" invert="true">(05)Early</Bit>
                    <Bit pos="11" invert="false">(11)Late</Bit>
                </BitSet>
                <Link offset="0x2"/>
                <ArrayLength>0x3</ArrayLength>
            </Object>
            <Object id="0x10000">
                <Name>[10000]low byte</Name>
                <Unit>UNIT_U8</Unit>
                <Enum>
                    <Item value="-1">(-1)none</Item>
                    <Item value="3">(03)three</Item>
                </Enum>
                <Link offset="0x8"/>
            </Object>
        </Dimension>
    </Group>
</Block>
)");
}

TEST_F(Export, FailsWhenAFileCannotBeWrittenButWritesTheOthers)
{
    std::snprintf(NCmdLine::sCmdLine.ProjectName, sizeof NCmdLine::sCmdLine.ProjectName, "p1");
    EXPECT_EQ(NShMem::writeObjDictionary(), int { eERR_CreateXMLFile }) << "the project has no folder";

    const QString folder = "/opt/QUILLON/configurations/p1/conf/";
    QDir().mkpath(folder + "shm_br_v1.xml"); // a folder is in its way
    EXPECT_EQ(NShMem::writeObjDictionary(), int { eERR_CreateXMLFile });
    EXPECT_TRUE(QFileInfo(folder + "BrennaDictionary_V1.xml").isFile());
    QDir().rmdir(folder + "shm_br_v1.xml");
    EXPECT_EQ(NShMem::writeObjDictionary(), 0);
}

TEST_F(Export, KeepsTheOldFilesOnAFullDisk)
{
    const QString dictionary = CCreateObjectDictionary::path("BrennaDictionary_V1.xml");
    const QString layout = CCreateObjectDictionary::path("shm_zf4.xml");
    ASSERT_EQ(NShMem::writeObjDictionary(), 0);
    for (const QString& file : { dictionary, layout }) {
        const FullDisk disk(static_cast<rlim_t>(QFileInfo(file).size() - 1)); // only the very last byte doesn't fit
        writeFile(file, "old");
        EXPECT_EQ(NShMem::writeObjDictionary(), int { eERR_CreateXMLFile });
        EXPECT_EQ(readFile(file), "old");
    }
}
