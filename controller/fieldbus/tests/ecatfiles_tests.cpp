// From the bus to its description: the scripts, the XML file and the cache.
#include "BusFiles.h"
#include "CECatBase.h"
#include "CECatMaster.h"
#include "errorcodes.h"
#include "z7tRealtime.h"

#include <QDateTime>
#include <QTextCodec>

#include <gmock/gmock.h>

#include <cstring>
#include <random>

using namespace NECatMaster;
using testing::AnyOf, testing::HasSubstr;

namespace {

struct EtherCatFiles : testing::Test {
    void SetUp() override
    {
        rt_sim_drive_clock();
        QTextCodec::setCodecForLocale(QTextCodec::codecForName("UTF-8"));
        QDir().mkpath("/QUILLON/param");
    }

    u32 parse(int mode = eEC_LoadXmlFile) { return base.parseECatConfigurationFile(mode, cBusFiles); }
    u32 parseXml(const QByteArray& content)
    {
        writeFile(cXml, content);
        return parse();
    }
    u32 parseCache(const QByteArray& content, int msNewer = 1)
    {
        writeFile(cCache, content);
        QFile cache(cCache);
        cache.open(QFile::ReadOnly);
        cache.setFileTime(QFileInfo(cXml).lastModified().addMSecs(msNewer), QFile::FileModificationTime);
        return parse(eEC_LoadBinaryFile);
    }
    static void replaceScript(const QString& name, const QByteArray& commands)
    {
        writeFile("/tmp/scripts/" + name, "#!/bin/sh\n" + commands);
        QFile::setPermissions("/tmp/scripts/" + name, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
        qputenv("PATH", "/tmp/scripts:" + qgetenv("PATH"));
    }

    CECatBase base;
    const tsConfFile& bus = base.configuration();
};

} // namespace

// Fields of packed records are compared with a "+": gtest would take them by reference.
TEST_F(EtherCatFiles, ReadsWhatAScanWrites)
{
    ASSERT_EQ(parse(), 0u);
    ASSERT_EQ(+bus.noOfDevices, 8);
    const tsConfDevice* slaves = bus.devices;
    EXPECT_EQ(+slaves[0].vendorId, 0xE00004D8);
    EXPECT_EQ(+slaves[0].noOfSyncs, 2) << "of four";
    EXPECT_EQ(+slaves[1].noOfSyncs, 4);
    EXPECT_EQ(+slaves[1].syncs[3].startAddress, 0x1180u);
    EXPECT_EQ(+slaves[1].rxPdoFirst, 1);
    EXPECT_EQ(+slaves[2].noOfTxPdos, 1) << "of two";
    EXPECT_EQ(+slaves[3].syncs[0].enable, 9u);
    EXPECT_EQ(+slaves[3].rxPdos[0].fixed, 1u);
    EXPECT_STREQ(slaves[4].productName, "Measuring terminal, 1 channel, -10 V < U < +10 V, 16 bits, diff");
    EXPECT_STREQ(slaves[5].productName, "");
    EXPECT_STREQ(slaves[6].productName, "Z\uFFFDhler, 0,1 \uFFFDm");
    EXPECT_EQ(+slaves[6].rxPdoFirst, 0);
    EXPECT_EQ(std::strlen(slaves[7].productName), 63u);

    const tsConfObject& output = bus.objects[slaves[1].rxPdos[0].objects[1]];
    EXPECT_STREQ(output.name, "Output_2");
    EXPECT_THAT((std::vector<int> { output.device, output.index, output.subIndex, output.direction, output.dataType,
                                    output.bitSize, output.byteSize }),
                testing::ElementsAre(1, 0x7000, 2, 1, 3, 16, 2));
    const tsConfObject& padding = bus.objects[slaves[4].txPdos[0].objects[6]];
    const tsConfObject nothingInherited { 4, 0, 0, eInput, 0, 6, 0, "" };
    EXPECT_EQ(std::memcmp(&padding, &nothingInherited, sizeof padding), 0);
}

TEST_F(EtherCatFiles, ReadsAFileWithoutWhiteSpaceAndCutsNamesBetweenCharacters)
{
    const QByteArray name = QByteArray(62, 'x') + "\u00E4";
    ASSERT_EQ(
        parseXml(busOf(element(
            "EtherCATInfo", element("Name", name) + element("Id", "-536869672")
                                + element("RxPdo", element("Name", "") + element("Index", "6041") + entry(1, 2, 8))))),
        0u);
    EXPECT_EQ(bus.devices[0].productName, std::string(62, 'x'));
    EXPECT_EQ(+bus.devices[0].vendorId, 0xE00004D8);
    EXPECT_EQ(+bus.devices[0].rxPdos[0].index, 0x41);
    EXPECT_EQ(+bus.objects[0].subIndex, 2);
}

TEST_F(EtherCatFiles, TakesWhatFitsTheRecordAndRefusesTheRest)
{
    const QByteArray full = inputSlave(entries(32, 255));
    const QByteArray pdo = element("TxPdo", entries(32, 1));
    const struct {
        const char* what;
        QByteArray slaves;
        u32 result;
    } cases[] = {
        { "no slave", "", 0 },
        { "9 slaves", inputSlave("").repeated(9), eERR_EtherCatFile },
        { "5 sync managers", element("EtherCATInfo", QByteArray("<Sm/>").repeated(5)), 0 },
        { "6 sync managers", element("EtherCATInfo", QByteArray("<Sm/>").repeated(6)), eERR_EtherCatFile },
        { "33 entries in a PDO", inputSlave(entries(33, 1)), eERR_EtherCatFile },
        { "64 entries", full + full, 0 },
        { "65 entries", full + full + inputSlave(entries(1, 1)), eERR_EtherCatFile },
        { "many PDOs that aren't exchanged", full + element("EtherCATInfo", "<Sm/>" + pdo.repeated(40)), 0 },
        { "entries without a slave", pdo, eERR_EtherCatFile },
    };
    for (const auto& c : cases) {
        EXPECT_EQ(parseXml(busOf(c.slaves)), c.result) << c.what;
        EXPECT_EQ(QFile::exists(cCache), c.result == 0) << c.what;
        EXPECT_TRUE(c.result != 0 || base.configureDevices() == 0) << c.what;
    }
}

TEST_F(EtherCatFiles, UsesOnlyACacheThatIsNewerAndWhole)
{
    ASSERT_EQ(parse(), 0u);
    const QByteArray ofEight = readFile(cCache);
    ASSERT_EQ(parseXml(busOf(inputSlave(""))), 0u);
    const QByteArray ofOne = readFile(cCache);
    EXPECT_LT(ofOne.size() - ofOne.count('\0'), 10) << "nothing of the bus before is left";

    EXPECT_EQ(parseCache(ofEight), 0u);
    EXPECT_EQ(+bus.noOfDevices, 8);
    EXPECT_EQ(parseCache(ofEight, 0), 0u);
    EXPECT_EQ(+bus.noOfDevices, 1);
    EXPECT_EQ(readFile(cCache), ofOne);

    EXPECT_EQ(parseCache(ofEight.chopped(1)), eERR_FileNotFound);
    EXPECT_EQ(parseCache(ofEight + '\0'), eERR_FileNotFound);
    for (const size_t count :
         { offsetof(tsConfFile, noOfDevices), offsetof(tsConfFile, noOfObjects),
           offsetof(tsConfFile, devices[0].noOfSyncs), offsetof(tsConfFile, devices[0].noOfRxPdos),
           offsetof(tsConfFile, devices[0].txPdos[0].noOfObjects), offsetof(tsConfFile, devices[0].txPdos[0].objects),
           offsetof(tsConfFile, objects[0].device) })
        for (const char* value : { "\x41\x00", "\xFF\xFF" })
            EXPECT_EQ(parseCache(QByteArray(ofEight).replace(static_cast<int>(count), 2, value, 2)), eERR_FileNotFound)
                << count;
    EXPECT_EQ(+bus.noOfDevices, 1);
}

TEST_F(EtherCatFiles, SurvivesCutAndShuffledFiles)
{
    ASSERT_EQ(parse(), 0u);
    const QByteArray xml = readFile(cXml);
    const QByteArray cache = readFile(cCache);
    std::mt19937 random(1);
    const auto below = [&](int limit) { return static_cast<int>(random() % static_cast<u32>(limit)); };
    const auto useIfRead = [&](u32 result, u32 refusal) {
        EXPECT_THAT(result, AnyOf(0u, refusal));
        if (result != 0)
            return;
        CECatBase::showConfigurationFile(bus);
        EXPECT_THAT(base.configureDevices(), AnyOf(0u, eERR_EtherCatRegistration));
        for (int exchange = 0; exchange < 10 && base.canExchange(); ++exchange) {
            base.receiveInputs();
            base.sendOutputs();
        }
    };

    testing::internal::CaptureStdout();
    for (int round = 0; round < 150; ++round) {
        EXPECT_EQ(parseXml(xml.left(below(xml.size() - 1))), eERR_EtherCatFile);
        EXPECT_FALSE(QFile::exists(cCache));

        QList<QByteArray> lines = xml.split('\n');
        for (int swaps = 1 + below(3); swaps > 0; --swaps)
            lines.swapItemsAt(below(lines.size()), below(lines.size()));
        useIfRead(parseXml(lines.join()), eERR_EtherCatFile);

        QByteArray bytes = cache;
        for (int swaps = 1 + below(2000); swaps > 0; --swaps)
            std::swap(bytes.data()[below(bytes.size())], bytes.data()[below(bytes.size())]);
        useIfRead(parseCache(bytes), eERR_FileNotFound);
    }
    testing::internal::GetCapturedStdout();
}

TEST_F(EtherCatFiles, TakesEveryFailureOfAScriptAsOne)
{
    replaceScript("start_ECScan.sh", "exit 1");
    EXPECT_EQ(parse(eEC_ScanBus), eERR_EtherCatScript);
    EXPECT_FALSE(QFile::exists(cCache));
    replaceScript("start_ECScan.sh", "exit 0");
    EXPECT_EQ(parse(), eERR_EtherCatFile) << "it has written nothing";

    replaceScript("ethercatQN.sh", "exit 0");
    QFile::remove("/run/ethercat-driver");
    EXPECT_EQ(base.configureDevices(), eERR_EtherCatNoMaster);
    EXPECT_EQ(base.startCycle(), eERR_EtherCatNoMaster);

    qputenv("PATH", "/nowhere");
    EXPECT_EQ(base.unloadDeviceDriver(), eERR_EtherCatScript);
    EXPECT_EQ(base.configureDevices(), eERR_EtherCatScript);
    EXPECT_EQ(base.startCycle(), eERR_EtherCatNoDriver);
}

TEST_F(EtherCatFiles, GivesTheScanAnyPathAsItIs)
{
    const QString odd = "/tmp/it's a $HOME; `false` \"bus\".xml";
    EXPECT_EQ(base.getConfigurationFromBus(odd), 0u);
    EXPECT_TRUE(QFile::exists(odd));
    EXPECT_EQ(base.getConfigurationFromBus("/tmp/" + QString(230, 'x')), eERR_EtherCatScript);
}

TEST_F(EtherCatFiles, ShowsTheTablesThatTheLibraryGets)
{
    ASSERT_EQ(parse(), 0u);
    ASSERT_EQ(base.configureDevices(), 0u);
    testing::internal::CaptureStdout();
    base.showSYNCs(7);
    base.showPDOs(7);
    base.showOBJs(7);
    base.showAddrList();
    base.showDOMAIN();
    const std::string text = testing::internal::GetCapturedStdout();
    for (const char* line : {
             "Index: 1, Dir: IN , Type: MBOX, n_pdos:  0, pPDO: 0x0000, WatchDog: OFF\n",
             "Index: 2, Dir: OUT, Type: PDO , n_pdos:  1",
             "WatchDog: ON , pdo_list_offset: 0\n",
             "WatchDog: OFF, pdo_list_offset: 1\n",
             "Index: 0x1600, NoEntries:  4",
             "Index: 0x0000, SubIndex:  0, BitLength:  6",
             "Position:  4, VendorId: 0xabcdef, ProductId: 0x00000104, Index: 0x6000, SubIndex:  15, Offset:  19, "
             "BitOffset:  6",
         })
        EXPECT_THAT(text, HasSubstr(line));
}
