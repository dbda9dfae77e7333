// Type plates in the I2C EEPROMs and in their file.
#include "FullDisk.h"
#include "TestFiles.h"
#include "commandline.h"
#include "eeprom.h"
#include "errorcodes.h"
#include "typeplate.h"
#include "z7tBoard.h"
#include "z7tRealtime.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFile>

#include <cstdarg>
#include <cstring>
#include <functional>
#include <linux/i2c-dev.h>
#include <sys/syscall.h>
#include <unistd.h>

// Called for every selection of a bus address on a bus of files, see below.
static std::function<int(long busAddress)> onSelect;

extern "C" int ioctl(int file, unsigned long request, ...)
{
    va_list arguments;
    va_start(arguments, request);
    const long argument = va_arg(arguments, long);
    va_end(arguments);
    if (request == I2C_SLAVE && onSelect)
        return onSelect(argument);
    return static_cast<int>(syscall(SYS_ioctl, file, request, argument));
}

namespace {

struct TypePlate : testing::Test {
    void SetUp() override
    {
        rt_sim_drive_clock();
        QDir().mkpath("/opt/QUILLON/etc/conf");
    }
    static NTypePlate::tsTypePlate stored()
    {
        NTypePlate::tsTypePlate plate {};
        EXPECT_EQ(iCEEProm.readBlock(eDT_Unit, 0, sizeof plate, reinterpret_cast<u8*>(&plate)), 0u);
        return plate;
    }
};

// The bus as an ordinary file: what is sent and what is received stand one behind the other.
struct BusFile : TypePlate {
    QFile bus { "/dev/i2c-0" };

    void SetUp() override
    {
        TypePlate::SetUp();
        ASSERT_TRUE(bus.open(QFile::ReadWrite | QFile::Unbuffered));
        onSelect = [](long) { return 0; };
    }
    void TearDown() override { onSelect = nullptr; }
};

} // namespace

TEST_F(TypePlate, ReplacesAnErasedEepromByDefaults)
{
    EXPECT_EQ(iCTypePlate.read(eDT_Unit), u32 { eERR_EEPromCheckSum });
    EXPECT_EQ(iCTypePlate.read(eDT_Unit), 0u);
    EXPECT_EQ(iCTypePlate.read(eDT_OptionA), u32 { eERR_EEPromCheckSum });
    EXPECT_EQ(iCTypePlate.read(eDT_OptionA), 0u);
    EXPECT_EQ(iCTypePlate.read(eDT_OptionB), 281u);
    EXPECT_EQ(stored().FeatureSet, 4871u);
    EXPECT_EQ(QString::fromUtf16(iCTypePlate.mUnit.ProductID), "047100011");
}

TEST_F(TypePlate, ComesFromTheFileOnlyOnCommand)
{
    iCTypePlate.setDefaults(eDT_Unit);
    iCTypePlate.mUnit.SerialNumber = 4711;
    std::fill(std::begin(iCTypePlate.mUnit.ProductID), std::end(iCTypePlate.mUnit.ProductID), 'P');
    iCTypePlate.writeToFile(eDT_Unit);

    EXPECT_EQ(NTypePlate::loadDataFromFile(), u32 { eERR_EEProm });
    EXPECT_EQ(stored().SerialNumber, 0u) << "the EEPROM was erased, and the file doesn't count";

    EXPECT_EQ(NTypePlate::writeTypePlateFromFile(), 0u);
    EXPECT_EQ(stored().SerialNumber, 4711u);
    EXPECT_EQ(stored().ProductID[31], 'P') << "a text may fill its field";
    EXPECT_EQ(stored().NoOfDrives, 8u);
}

TEST_F(TypePlate, KeepsTheDateOfManufactureOfEitherKindOfFile)
{
    writeFile("/opt/QUILLON/etc/conf/eeprom.xml",
              "<C_SETTINGS_FORMAT Version='1.0'><GENERAL><Day Type='REAL64'>29</Day><Month Type='REAL64'>2</Month>"
              "<Year Type='REAL64'>2016</Year></GENERAL></C_SETTINGS_FORMAT>");
    NCmdLine::sCmdLine.bWriteTypeplate = true;
    for (const char* writer : { "a PC tool", "the controller" }) {
        ASSERT_EQ(NTypePlate::loadDataFromFile(), 0u);
        const NTypePlate::tsTypePlate plate = stored();
        EXPECT_EQ(plate.Year * 10000 + plate.Month * 100 + plate.Day, 2016'02'29) << "from the file of " << writer;
    }
}

TEST_F(TypePlate, KeepsItsFileOnAFullDisk)
{
    iCTypePlate.setDefaults(eDT_Unit);
    iCTypePlate.mUnit.SerialNumber = 4711;
    iCTypePlate.writeToFile(eDT_Unit);
    {
        const FullDisk disk;
        NTypePlate::writeTypePlateFromFile();
    }
    EXPECT_EQ(NTypePlate::writeTypePlateFromFile(), 0u);
    EXPECT_EQ(stored().SerialNumber, 4711u);
}

TEST_F(TypePlate, ReportsAnEepromThatDoesNotTakeIt)
{
    EXPECT_EQ(iCTypePlate.getHardwareVersion(), 2);
    board_panel().unitEepromIsMissing = 1;
    NCmdLine::sCmdLine.bWriteTypeplate = true;
    EXPECT_EQ(NTypePlate::loadDataFromFile(), u32 { eERR_EEProm });
    EXPECT_EQ(NTypePlate::writeTypePlateFromFile(), 306u);
}

TEST_F(BusFile, SurvivesADisturbedTransfer)
{
    iCTypePlate.setDefaults(eDT_Unit);
    const NTypePlate::tsTypePlate plate = iCTypePlate.mUnit;
    int selections = 0;
    onSelect = [&](long) {
        const bool isFirstTransfer = ++selections <= 2; // each selects twice
        bus.seek(1);                                    // behind the address that is sent
        bus.write(reinterpret_cast<const char*>(&plate), sizeof plate);
        bus.seek(1 + offsetof(NTypePlate::tsTypePlate, reserved));
        if (isFirstTransfer)
            bus.write("?", 1);
        return 0;
    };
    EXPECT_EQ(iCTypePlate.read(eDT_Unit), 0u);
    EXPECT_EQ(selections, 4) << "nothing was written";
    EXPECT_EQ(std::memcmp(&iCTypePlate.mUnit, &plate, sizeof plate), 0);
}

TEST_F(BusFile, NeverWritesTheSecondHalfOverTheFirst)
{
    onSelect = [](long busAddress) { return busAddress == 0x57 ? -1 : 0; };
    u8 data[512] = {};
    EXPECT_EQ(iCEEProm.writeBlock(eDT_Unit, 0, sizeof data, data), 304u);
    EXPECT_EQ(bus.size(), 16 * (1 + 16)) << "the pages of the first half, each behind its address";
    EXPECT_EQ(iCEEProm.readBlock(eDT_Unit, 256, 16, data), 304u);
}

TEST_F(BusFile, ReportsATransferOfAnotherLength)
{
    u8 data[16];
    EXPECT_EQ(iCEEProm.readBlock(eDT_Unit, 0, sizeof data, data), 281u) << "nothing at all";
    bus.write("\0 12345678", 10);
    EXPECT_EQ(iCEEProm.readBlock(eDT_Unit, 0, sizeof data, data), 281u);
}
