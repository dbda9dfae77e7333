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

// From the first to the last index. A new object needs no place here.
using Indices = std::initializer_list<std::pair<u32, u32>>;

template<typename Objects>
void expectKnown(const Objects& objects, u32 block, Indices known)
{
    for (const auto& [first, last] : known)
        for (u32 index = first; index <= last; ++index)
            EXPECT_TRUE(objects.contains(index) && objects.value(index).object.blockId == block)
                << "Other programs know an object 0x" << std::hex << index << " in block " << std::dec << block;
}

// Every row of the table must come out of the dictionary as it went in.
template<size_t rows>
void compare(const NZor7Config::SDictionary& dictionary, u32 block, const NShMem::Row (&table)[rows], Indices known)
{
    expectKnown(dictionary.objects, block, known);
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
    EXPECT_EQ(dictionary.objects.size(), NShMem::NrOfObjects) << "two objects have the same index";

    compare(dictionary, 0, TG::cDictionaryObjects, { { 0x0, 0x3 } });
    compare(dictionary, 1, NTypePlate::cTypePlateObjects, { { 0x100, 0x100 }, { 0x105, 0x105 }, { 0x110, 0x115 } });
    compare(dictionary, 2, TG::cProgramConfigObjects,
            { { 0x200, 0x201 }, { 0x208, 0x20B }, { 0x210, 0x213 }, { 0x218, 0x21B }, { 0x220, 0x222 } });
    compare(dictionary, 3, TG::cMachineConfigObjects, { { 0x300, 0x302 } });
    compare(dictionary, 6, TG::cProgramInitObjects, { { 0x600, 0x600 } });
    compare(dictionary, 7, TG::cMachineInitObjects, { { 0x700, 0x700 } });
    compare(dictionary, 10, TG::cProgramDataObjects, { { 0xA00, 0xA03 } });
    compare(dictionary, 11, TG::cMachineDataObjects, { { 0xB00, 0xB21 }, { 0xB28, 0xB28 } });
    compare(dictionary, 4, TG::cUnitConfigObjects, { { 0x400, 0x40B } });
    compare(dictionary, 8, TG::cUnitInitObjects, { { 0x800, 0x800 } });
    compare(dictionary, 12, TG::cUnitDataObjects, { { 0xC00, 0xC00 } });
    compare(dictionary, 5, TG::cDriveConfigObjects, { { 0x500, 0x505 } });
    compare(dictionary, 9, TG::cDriveInitObjects, { { 0x901, 0x904 }, { 0x91E, 0x91E }, { 0x940, 0x96C } });
    compare(dictionary, 13, TG::cDriveDataObjects, { { 0xD10, 0xD14 }, { 0xD40, 0xDFD }, { 0x2500, 0x2568 } });
    compare(dictionary, 14, TG::cPowerConfigObjects, { { 0xE00, 0xE10 } });
    compare(dictionary, 15, TG::cPowerInitObjects, { { 0xF00, 0xF12 } });
    compare(dictionary, 16, TG::cPowerDataObjects, { { 0x1000, 0x100D } });
    compare(dictionary, 17, TG::cFactorObjects, { { 0x1100, 0x1103 } });
    compare(dictionary, 32, NFPGA::cFpgaObjects, { { 0x2000, 0x200D } });
    compare(dictionary, 34, NFPGA::cDriveFpgaObjects, { { 0x2200, 0x2208 } });
    compare(dictionary, 53, NVX2::cVx2Objects, { { 0x3500, 0x3519 } });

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
    NCmdLine::sCmdLine.bLxc40 = true;
    ASSERT_EQ(NShMem::writeObjDictionary(), 0);
    const auto objects = load<NZor7Config::TMappingDictionaryMap>(CZor7ConfigFactory::createObjectServerConfig(nullptr),
                                                                  "BrennaDictionary_V1.xml")[0]
                             .objects;
    EXPECT_EQ(objects.size(), NShMem::NrOfObjects) << "two objects have the same index";
    expectKnown(objects, 56,
                { { 0x1300, 0x1303 },
                  { 0x1305, 0x1309 },
                  { 0x1310, 0x13CE },
                  { 0x3800, 0x3802 },
                  { 0x3804, 0x380A },
                  { 0x380F, 0x380F } });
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
    NCmdLine::sCmdLine.bNutrunner = NCmdLine::sCmdLine.bApplication = NCmdLine::sCmdLine.bKrt88 = true;
    ASSERT_EQ(NShMem::writeObjDictionary(), 0);

    const std::unique_ptr<ICZor7Config> reader(CZor7ConfigFactory::createObjectServerConfig(nullptr));
    ASSERT_TRUE(reader->loadConfig(CCreateObjectDictionary::path("BrennaDictionary_V1.xml")));
    const auto objects = reader->confData().value<NZor7Config::TMappingDictionaryMap>()[0].objects;
    expectKnown(objects, 35, { { 0x2300, 0x2302 } });
    expectKnown(objects, 37, { { 0x2500, 0x251E } }); // drive objects have these indices too
    expectKnown(objects, 52, { { 0x340F, 0x3410 }, { 0x3420, 0x3436 } });
    expectObjects(objects, 35, { { 0x2301, "runtime", 4, 8, 1 }, { 0x2302, "Section", 12, 4128, 8 } });
    expectObjects(objects, 37,
                  { { 0x2501, "State", 4, 2, 8 },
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
