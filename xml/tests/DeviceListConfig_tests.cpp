// The reader of device lists.
#include "ConfigTest.h"

TEST(DeviceListConfig, ReadsDevicesAndTheirDrives)
{
    const std::unique_ptr<ICZor7Config> reader(CZor7ConfigFactory::createDeviceListConfig(nullptr));
    ASSERT_TRUE(reader->loadConfig(TEST_DATA_DIR "/devices.xml")) << reader->lastErrorMessage();

    const auto devices = reader->confData().value<NZor7Config::TDeviceMap>();
    EXPECT_EQ(devices.keys(), QList<u32>({ 16, 17 }));
    const auto machine = devices[16];
    EXPECT_EQ(machine.name, "Drilling machine");
    EXPECT_EQ(machine.host, "192.168.0.7");
    EXPECT_EQ(machine.port, 0x3603);
    EXPECT_EQ(machine.subDevices.keys(), QList<u8>({ 0, 5 }));
    EXPECT_EQ(machine.subDevices[0].port, 0x3603) << "the port of the device";
    EXPECT_EQ(machine.subDevices[5].port, 7000);
    EXPECT_EQ(devices[17].host, "saw");
}

TEST(DeviceListConfig, TellsWhereAFileIsWrong)
{
#define LIST(CONTENT) "<Zor7DeviceListConfig version='1'>\n<DeviceList>" CONTENT "</DeviceList></Zor7DeviceListConfig>"
#define DEVICE(START, CONTENT) LIST("<Device serialNo='1'" START "><Name/><Host/><Port>7</Port>" CONTENT "</Device>")
    expectMessages(
        "DeviceList", "CZor7DeviceListConfig",
        {
            { LIST("<Device|/>"), "Device must have serialNo attribute" },
            { LIST("<Device serialNo=''|/>"), "Specified serialNo attribute has non-numeric value " },
            { LIST("<Device serialNo='4294967296'|/>"),
              "Specified serialNo attribute has non-numeric value 4294967296" },
            { LIST("<Device serialNo='1'|/>"), "no child element Name found" },
            { LIST("<Device serialNo='1'|><Name/></Device>"), "no child element Host found" },
            { LIST("<Device serialNo='1'|><Name/><Host/></Device>"), "no child element Port found" },
            { LIST("<Device serialNo='1'><Name/><Host/><Port|>70000</Port></Device>"),
              "non-numeric port 70000 specified" },
            { DEVICE("|", "<SubDevice id='1'><Name/></SubDevice>"), "subId 0 ist missing in sub device list" },
            { DEVICE("", "<SubDevice|/>"), "SubDevice must have id attribute" },
            { DEVICE("", "<SubDevice id='x'|/>"), "Specified id attribute has non-numeric value x" },
            { DEVICE("", "<SubDevice id='0x100'|/>"), "Value of id attribute is 256 and exceeds u8 limit." },
            { DEVICE("", "<SubDevice id='0'|/>"), "no child element Name found" },
            { DEVICE("", "<SubDevice id='0'><Name/><Port|>x</Port></SubDevice>"), "non-numeric port x specified" },
        });
#undef DEVICE
#undef LIST
}
