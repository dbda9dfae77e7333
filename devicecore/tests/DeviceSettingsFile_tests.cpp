// The file with the names of a device: what is read, refused and set aside.
#include "CDeviceSettingsFile.h"
#include "CDeviceSettingsFileV10.h"

#include <QDir>

#include "PostedTexts.h"
#include "TestFiles.h"
#include "TestLog.h"

namespace {

QByteArray document(const QByteArray& device, const QByteArray& attributes = "version=\"1.0\"")
{
    return "<Zor7DeviceSettings " + attributes + ">" + device + "</Zor7DeviceSettings>";
}

} // namespace

TEST(DeviceSettingsFile, ReadsWhateverNamesTheFileHolds)
{
    const QByteArray odd = "<Device><Name></Name>"
                           "<SubDevice><DriveNo>1</DriveNo><Name>first</Name></SubDevice>"
                           "<SubDevice><DriveNo>1</DriveNo><Name>second</Name></SubDevice>"
                           "<SubDevice><DriveNo>300</DriveNo></SubDevice>"
                           "<SubDevice><DriveNo>x</DriveNo><Name>no number</Name></SubDevice>"
                           "<SubDevice><Name>no number either</Name></SubDevice></Device>";
    CDeviceSettingsFile file(nullptr);
    ASSERT_EQ(file.openFromBuffer(document(odd), "1.0"), 0);
    const CDeviceSettings settings = file.deviceSettings();
    EXPECT_EQ(settings.deviceName("default"), "default");
    EXPECT_EQ(settings.subDeviceNameMap(), (QMap<u8, QString> { { 1, "second" }, { 44, "" } }));
    EXPECT_EQ(settings.subDeviceName(44, "default"), "");
    EXPECT_EQ(settings.subDeviceName(45, "default"), "default");

    ASSERT_EQ(file.openFromBuffer(document("<Device><SubDevice><DriveNo>1</DriveNo></SubDevice></Device>", ""), "1.0"),
              0);
    EXPECT_TRUE(file.deviceSettings().isNull()) << "without a name of the device there are no others";
}

TEST(DeviceSettingsFile, TellsWhyABufferIsRefusedAndKeepsItsSettings)
{
    const struct {
        QByteArray buffer;
        const char* version;
        int result;
    } cases[] = {
        { document("<Device><Name>new</Name></Device>"), "1.1", 1 },
        { "", "1.0", 1 },
        { "<Zor7DeviceSettings>", "1.0", 2 },
        { "<Other/>", "1.0", 3 },
        { document("<Device><Name>new</Name></Device>", "version=\"2\""), "1.0", 4 },
    };
    CPostedTexts posted;
    const TestLog log(eTraceDebug);
    CDeviceSettingsFile file(log.get());
    CDeviceSettings settings;
    settings.setDeviceName("old");
    file.setDeviceSettings(settings);
    for (const auto& c : cases) {
        EXPECT_EQ(file.openFromBuffer(c.buffer, c.version), c.result) << c.buffer.constData();
        EXPECT_EQ(file.deviceSettings().deviceName(), "old");
    }
    const QStringList messages = posted.take();
    EXPECT_TRUE(messages.contains("Error, Device settings file version error: required 65536, existing 131072"))
        << qPrintable(messages.join('\n'));
}

TEST(DeviceSettingsFileV10, TellsWhetherItRefusedTheLastFileForItsVersion)
{
    const struct {
        const char* attributes;
        int result;
        int openResult;
    } cases[] = { { "version=\"2.0\"", 1, 4 }, { "version=\"x\"", 1, 1 }, { "version=\"1.0\"", 0, 0 } };
    CDeviceSettingsFileV10 file(nullptr);
    for (const auto& c : cases) {
        writeFile("/tmp/settings.7conf", document("", c.attributes));
        EXPECT_EQ(file.open("/tmp/settings.7conf", "1.0"), c.result) << c.attributes;
        EXPECT_EQ(file.openResult(), c.openResult) << c.attributes;
    }
}

// The controller does so at each start: a name of its own for the one that it can't read.
TEST(DeviceSettingsFile, NeverOverwritesAFileThatItCouldNotRead)
{
    writeFile("/tmp/settings.7conf", "<Zor7DeviceSettings><Device>names of 8 drives</Device>");
    CDeviceSettingsFile file(nullptr);
    EXPECT_EQ(file.open("/tmp/settings.7conf", "1.0"), 1);
    EXPECT_EQ(file.save("/tmp/settings.7conf", "1.0"), 0);
    const QStringList aside = QDir("/tmp").entryList({ "settings.7conf.unreadable*" });
    ASSERT_EQ(aside.size(), 1);
    EXPECT_TRUE(readFile("/tmp/" + aside.first()).contains("names of 8 drives"));
}
