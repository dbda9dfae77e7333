// The Ethernet and WLAN settings of a device, in their files and in streams.
#include "CNetworkSettingsFile.h"
#include "CWirelessSettingsFile.h"

#include "TestFiles.h"
#include "Streamed.h"

namespace {

const QString cPath = "/tmp/device.conf";

CNetworkSettings networkSettingsFrom(const QByteArray& text)
{
    writeFile(cPath, text);
    return CNetworkSettingsFile(cPath).networkSettings();
}

CWirelessSettings wirelessSettingsFrom(const QByteArray& text)
{
    writeFile(cPath, text);
    return CWirelessSettingsFile(cPath).wirelessSettings();
}

} // namespace

TEST(NetworkSettingsFile, TakesWhatPeopleWriteIntoIt)
{
    const struct {
        const char* text;
        QString (CNetworkSettings::*value)() const;
        const char* expected;
    } cases[] = {
        { "", &CNetworkSettings::modeStr, "DISABLED" },
        { "", &CNetworkSettings::address, "0.0.0.0" },
        { "ADDRESS=", &CNetworkSettings::address, "000.000.000.000" },
        { "  ADDRESS = \"10.0.0.1\" \r\n", &CNetworkSettings::address, "10.0.0.1" },
        { "ADDRESS=10.0.0.1\nADDRESS=10.0.0.2", &CNetworkSettings::address, "10.0.0.2" },
        { "#ADDRESS=10.0.0.1", &CNetworkSettings::address, "0.0.0.0" },
        { "MODE=dhcp", &CNetworkSettings::modeStr, "DHCP" },
        { "MODE=static ip", &CNetworkSettings::modeStr, "UNKNOWN" },
        { "NTP_MODE=ntp_set_on_startup", &CNetworkSettings::ntpModeStr, "NTP_SET_ON_STARTUP" },
        { "KERNEL_LOGLEVEL=0", &CNetworkSettings::kernelLogLevel, "0" },
        { "KERNEL_LOGLEVEL=8", &CNetworkSettings::kernelLogLevel, "4" },
        { "KERNEL_LOGLEVEL=x", &CNetworkSettings::kernelLogLevel, "4" },
    };
    for (const auto& c : cases)
        EXPECT_EQ((networkSettingsFrom(c.text).*c.value)(), c.expected) << c.text;
    EXPECT_EQ(networkSettingsFrom("NETCON_PORT=abc").netConsolePort(), 0u);
}

TEST(WirelessSettingsFile, TakesOnlyChannelsAndNamesThatExist)
{
    const struct {
        const char* text;
        int channel;
        const char* ssid;
    } cases[] = {
        { "", 8, "VX3" },
        { "CHANNEL=0\nSSID=", 0, "" },
        { "CHANNEL=13\nSSID=two words", 8, "VX3" },
        { "CHANNEL=abc\nSSID=\"quoted\"", 0, "quoted" },
        { "CHANNEL=12\nSSID=B\xFCro", 12, "Büro" }, // from before UTF-8
    };
    for (const auto& c : cases) {
        const CWirelessSettings settings = wirelessSettingsFrom(c.text);
        EXPECT_EQ(settings.channel(), c.channel) << c.text;
        EXPECT_EQ(settings.ssid(), c.ssid) << c.text;
    }
}

TEST(WirelessSettingsFile, GivesBackEveryNameThatItWrote)
{
    for (const char* name : { "My,Net", "a;b", "Büro", "a=b", "50%", "back\\slash", "#1" }) {
        CWirelessSettings settings;
        ASSERT_TRUE(settings.setSSID(name));
        CWirelessSettingsFile file;
        file.setWirelessSettings(settings);
        QByteArray buffer(5000, 'x');
        EXPECT_EQ(file.saveToBuffer(buffer), 0);
        EXPECT_EQ(wirelessSettingsFrom(buffer), settings) << name;
    }
}

TEST(NetworkSettingsFile, KeepsAValueWithALineBreakInItsLine)
{
    CNetworkSettings settings;
    settings.setAddress("10.0.0.1\nMODE=DHCP");
    CNetworkSettingsFile file;
    file.setNetworkSettings(settings);
    ASSERT_EQ(file.save(cPath), 0);
    EXPECT_EQ(CNetworkSettingsFile(cPath).networkSettings().modeStr(), "UNKNOWN");
}

TEST(NetworkSettingsFile, RemembersTheNameOfAMissingFile)
{
    CNetworkSettingsFile file;
    EXPECT_EQ(file.save(), 1);
    EXPECT_EQ(file.open("/tmp/new.conf"), 1);
    EXPECT_EQ(file.save(), 0);
    EXPECT_TRUE(readFile("/tmp/new.conf").contains("MODE=UNKNOWN\n"));
}

// Programs exchange these streams.
TEST(NetworkSettings, AreStreamedInAFixedOrder)
{
    const QByteArray bytes = streamed(4, QString("a"), QString("m"), QString("g"), QString("s"), QString("n"), 2,
                                      QString("c"), 7u, QString("5"));
    const CNetworkSettings settings = fromStream<CNetworkSettings>(bytes);
    EXPECT_EQ(settings.modeStr() + settings.address() + settings.subnetMask() + settings.gateway()
                  + settings.syslogAddress() + settings.ntpAddress() + settings.ntpModeStr()
                  + settings.netConsoleAddress() + QString::number(settings.netConsolePort())
                  + settings.kernelLogLevel(),
              "DHCPamgsnNTP_DAEMONc75");
    EXPECT_EQ(streamed(settings), bytes);
}
