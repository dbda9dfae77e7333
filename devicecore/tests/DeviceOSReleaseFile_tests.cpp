// Reading and changing the release file of a device's operating system.
#include "CDeviceOSReleaseFile.h"

#include <gtest/gtest.h>

TEST(DeviceOSReleaseFile, ChangesOnlyTheLinesOfChangedValues)
{
    CDeviceOSReleaseFile file(nullptr);
    ASSERT_EQ(file.openFromBuffer("# a=b=c\n\nPRODUCT=\"old one\"\nFOO=\"b\xFCro\"=1\n\nPRODUCT=\"old\"\n# a=b=c\r\n"
                                  "KERNEL_IMAGE=a=b\nPLATFORM=x"),
              0);
    EXPECT_EQ(file.product(), "old") << "the last one holds";
    EXPECT_EQ(file.kernelImage(), "a");
    file.setKernelImage("a");
    file.setPlatform("\"y\nz");
    file.setQtVersion("5");

    QByteArray text(5000, 'x');
    EXPECT_EQ(file.saveToBuffer(text), 0);
    EXPECT_EQ(text, "# a=b=c\n\nPRODUCT=\"old\"\nFOO=\"b\xFCro\"=1\n\n# a=b=c\r\n"
                    "KERNEL_IMAGE=a=b\nPLATFORM=\"y z\nQT_VERSION=5\n");
}

TEST(DeviceOSReleaseFile, IsValidWhenEachLineHasAKeyAndAValue)
{
    const struct {
        const char* text;
        bool valid;
        const char* product;
    } cases[] = {
        { "PRODUCT=\"a\"b\"\r\nFOO=bar\n", true, "a\"b" },
        { "PRODUCT = x", true, "" },
        { "PRODUCT=x\n\nFOO=bar", false, "x" },
        { "PRODUCT=", false, "" },
        { "PRODUCT", false, "" },
        { "\n", false, "" },
    };
    for (const auto& c : cases) {
        const CDeviceOSReleaseFile file(QByteArray(c.text), nullptr);
        EXPECT_FALSE(file.isNull()) << c.text;
        EXPECT_EQ(file.isValid(), c.valid) << c.text;
        EXPECT_EQ(file.product(), c.product) << c.text;
    }
    CDeviceOSReleaseFile file(nullptr);
    EXPECT_TRUE(file.isNull() && file.isValid());
    EXPECT_EQ(file.openFromBuffer(""), 6);
}
