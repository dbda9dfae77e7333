// Descriptions of EtherCAT devices, from their list file and from a stream.
#include "CEtherCatMasterInfoListFile.h"

#include "FullDisk.h"
#include "PostedTexts.h"
#include "Streamed.h"
#include "TestFiles.h"

using SDevice = CEtherCatMasterInfo::SDevice;
using SPdo = CEtherCatMasterInfo::SPdo;

namespace {

const QString cListFile = TEST_DATA_DIR "/EtherCATInfoList.xml";

QByteArray info(const QByteArray& content)
{
    return "<EtherCATInfo>" + content + "</EtherCATInfo>";
}

const QByteArray cDevice = "<Descriptions><Devices><Device/></Devices></Descriptions>";

} // namespace

TEST(EtherCatMasterInfoListFile, ReadsWhatAMasterNeedsOfEachDevice)
{
    CEtherCatMasterInfoListFile file(nullptr);
    ASSERT_EQ(file.load(cListFile), 0);
    ASSERT_EQ(file.etherCatInfos().size(), 2);

    const CEtherCatMasterInfo drives = file.etherCatInfos().first();
    EXPECT_EQ(drives.vendor(), 0x2Au);
    ASSERT_EQ(drives.descriptions().size(), 2);
    SDevice expected;
    expected.type = { "#x00001001", "#x00000002", "DRV-1" };
    expected.name = "Servo drive";
    expected.syncManagers = { { "1", "#x1800", "#x26", "128" }, { "0", "#x1C00", "", "" } };
    expected.rxPdo = { "2", "1", "true", "#x1600", "Outputs", {} };
    expected.rxPdo.entries = { { "#x6040", "0", "16", "Control word", "UINT" }, { "#x0", "", "8", "", "" } };
    expected.txPdo = { "3", "", "", "#x1A00", "Inputs", {} };
    EXPECT_TRUE(drives.description(0) == expected);
    EXPECT_EQ(drives.description(1).type.text, "DRV-2");
    EXPECT_TRUE(drives.description(2).isEmpty());
    EXPECT_TRUE(drives.description(-1).isEmpty());

    EXPECT_EQ(file.etherCatInfos().last().vendor(), 0u) << "a number in the notation of the vendors' files";
    EXPECT_EQ(file.load(cListFile), 0);
    EXPECT_EQ(file.etherCatInfos().size(), 4) << "each file adds to the list";
}

TEST(EtherCatMasterInfoListFile, FindsTheDocumentsBelowAnyRoot)
{
    const struct {
        QByteArray text;
        int result;
        int count;
    } cases[] = {
        { info(cDevice), 0, 1 },
        { "<Other><EtherCATInfoList>" + info(cDevice) + "</EtherCATInfoList>" + info(cDevice) + "</Other>", 0, 1 },
        { "<Other><Group>" + info(cDevice) + info(cDevice) + "</Group></Other>", 0, 2 },
        { "<EtherCATInfoList>" + info("<Vendor/>") + info(cDevice) + "</EtherCATInfoList>", 6, 2 },
        { "<Other/>", 6, 0 },
        { "<EtherCATInfoList>", 6, 0 },
    };
    for (const auto& c : cases) {
        CEtherCatMasterInfoListFile file(nullptr);
        EXPECT_EQ(file.loadFromBuffer(c.text), c.result) << c.text.constData();
        EXPECT_EQ(file.etherCatInfos().size(), c.count) << c.text.constData();
    }
}

TEST(EtherCatMasterInfoListFile, TellsWhatIsWrongWithAFile)
{
    CPostedTexts posted;
    CEtherCatMasterInfoListFile file(posted.log());
    writeFile("/tmp/100%s.xml", "<EtherCATInfoList>\n<EtherCATInfo>");
    EXPECT_EQ(file.load("/tmp/missing"), 6);
    EXPECT_EQ(file.load("/tmp"), 6);
    EXPECT_EQ(file.load("/tmp/100%s.xml"), 6);
    {
        FullDisk disk;
        EXPECT_EQ(file.create("/tmp/new/list.xml"), 1);
    }
    const QStringList messages = posted.take();
    ASSERT_EQ(messages.size(), 4) << qPrintable(messages.join('\n'));
    EXPECT_EQ(messages[0], "Error, File '/tmp/missing' does not exist.");
    EXPECT_TRUE(messages[1].startsWith("Error, Cannot open file '/tmp': ")) << qPrintable(messages[1]);
    EXPECT_TRUE(messages[2].startsWith("Error, File '/tmp/100%s.xml': Parse error at line 2, column "))
        << qPrintable(messages[2]);
    EXPECT_EQ(messages[3], "Error, Cannot create file /tmp/new/list.xml: File too large");

    EXPECT_EQ(file.create("/tmp/new/list.xml"), 0);
    EXPECT_EQ(readFile("/tmp/new/list.xml"), "\xEF\xBB\xBF<EtherCATInfoList/>\n");
}

TEST(EtherCatMasterInfo, SurvivesADamagedStream)
{
    const CEtherCatMasterInfo original = CEtherCatMasterInfoListFile(cListFile, nullptr).etherCatInfos().first();
    QByteArray bytes = streamed(original);
    EXPECT_TRUE(fromStream<CEtherCatMasterInfo>(bytes).data() == original.data());

    bytes.replace(4, 4, "\x7F\xFF\xFF\xFF"); // the count of the devices
    EXPECT_TRUE(fromStream<CEtherCatMasterInfo>(bytes).data() == original.data()) << "all that was there";
    bytes.replace(4, 4, "\xFF\xFF\xFF\xFF");
    EXPECT_TRUE(fromStream<CEtherCatMasterInfo>(bytes).descriptions().isEmpty()) << "a negative count is none";
}
