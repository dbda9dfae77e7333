// The settings files that say what a device is: type plate and hardware description.
#include "CDeviceEepromFile.h"
#include "CDeviceHwFile.h"

#include "TestFiles.h"

namespace {

const QString cPath = "/tmp/eeprom.xml";

} // namespace

TEST(DeviceEepromFile, WritesNumbersAsTheControllerDoes)
{
    CDeviceEepromFile file(nullptr);
    file.create("1.0");
    file.setVersion(10);
    file.setHardwareId(0x123);
    file.setDay(1.5);
    file.setYear(2016);
    file.setDate("today");
    QByteArray text;
    ASSERT_EQ(file.saveToBuffer(text), 0);
    for (const char* expected :
         { "<Version Type=\"UINT32\">0x0000000a</Version>", "<HWIdNo Type=\"UINT64\">0x0000000000000123</HWIdNo>",
           "<Day Type=\"REAL64\">1.5</Day>", "<Year Type=\"REAL64\">2016</Year>" }) {
        EXPECT_TRUE(text.contains(expected)) << expected << "\n" << text.constData();
    }
    EXPECT_GT(text.indexOf("<DATE Type=\"STRING\">today</DATE>"), text.indexOf("</GENERAL>"));
}

TEST(DeviceEepromFile, IgnoresWhatStandsElsewhereOrHasAnotherType)
{
    const QByteArray text = "<C_SETTINGS_FORMAT Version=\"1.0\"><Date Type=\"STRING\">no</Date><GENERAL>"
                            "<DATE Type=\"STRING\">no</DATE><NoOfDrives Type=\"UINT64\">8</NoOfDrives>"
                            "<Year Type=\"UINT32\">2016</Year><Version Type=\"UINT32\">abc</Version>"
                            "<SerialNumber Type=\"UINT32\">012</SerialNumber></GENERAL></C_SETTINGS_FORMAT>";
    const CDeviceEepromFile file(text, "1.0", nullptr);
    EXPECT_EQ(file.date(), "");
    EXPECT_EQ(file.noOfDrives(), 0u);
    EXPECT_EQ(file.year(), 0.0);
    EXPECT_EQ(file.version(), 0xFFFFFFFF);
    EXPECT_EQ(file.serial(), 10u);
}

TEST(DeviceEepromFile, ReadsAndChangesADateThatTheControllerWrote)
{
    const QByteArray text = "<C_SETTINGS_FORMAT><GENERAL><Day Type=\"UINT8\">14</Day><Month Type=\"UINT8\">3</Month>"
                            "<Year Type=\"UINT16\">2016</Year></GENERAL></C_SETTINGS_FORMAT>";
    CDeviceEepromFile file(text, "1.0", nullptr);
    EXPECT_EQ(std::tuple(file.day(), file.month(), file.year()), std::tuple(14.0, 3.0, 2016.0));
    file.setDay(15);
    EXPECT_EQ(file.day(), 15.0);
}

TEST(DeviceEepromFile, WritesChangesOfAnOpenFileAtTheEnd)
{
    {
        CDeviceEepromFile file(cPath, "1.0", nullptr);
        file.setSerial(7);
    }
    CDeviceEepromFile file(cPath, "1.0", nullptr);
    EXPECT_EQ(file.serial(), 7u);

    file.setSerial(8);
    EXPECT_EQ(file.open(cPath, "1.0"), 0);
    EXPECT_EQ(file.serial(), 8u);
}

TEST(DeviceEepromFile, DoesNothingWithoutATypePlate)
{
    CDeviceEepromFile file(nullptr);
    QByteArray buffer;
    file.setSerial(7);
    EXPECT_EQ(file.serial(), 0u);
    EXPECT_EQ(file.save(cPath), 5);
    EXPECT_EQ(file.saveToBuffer(buffer), 5);
    EXPECT_EQ(file.open("", "1.0"), 6);
    EXPECT_EQ(file.openFromBuffer("", "1.0"), 6);
    file.create("1.0");
    EXPECT_EQ(file.save(""), 5);
}

TEST(DeviceHwFile, IsValidWithANameAndAnId)
{
    const struct {
        const char* product;
        int result;
        u32 id;
    } cases[] = {
        { "<NAME Type=\"STRING\">VX3</NAME>", 0, 2 }, // the id of a new object
        { "<NAME Type=\"STRING\">VX3</NAME><ID Type=\"UINT32\">0x0</ID>", 6, 0 },
        { "<ID Type=\"UINT32\">0x3</ID>", 6, 3 },
    };
    CDeviceHwFile file(nullptr);
    EXPECT_FALSE(file.isNull() || file.isValid());
    for (const auto& c : cases) {
        const QByteArray text =
            QByteArray("<C_SETTINGS_FORMAT><PRODUCT>") + c.product + "</PRODUCT></C_SETTINGS_FORMAT>";
        EXPECT_EQ(file.openFromBuffer(text, "1.0"), c.result) << c.product;
        EXPECT_EQ(file.productID(), c.id) << c.product;
        EXPECT_EQ(file.isValid(), c.result == 0) << c.product;
    }
}
