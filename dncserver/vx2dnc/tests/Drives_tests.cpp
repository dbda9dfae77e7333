// From a PC tool to a simulated drive and back, through the real programs.
#include "RunningMachine.h"
#include "Vx2Tool.h"

TEST(DrivesBehindTheGateway, AreReachedByEveryCommand)
{
    RunningMachine::setParameter("MACHINE_CONFIG", "VX2_Drives", u16 { 2 });
    const RunningMachine machine;
    setUpGateway(cNever, cNever);
    const RunningServer gateway("vx2Dnc");
    Vx2Tool tool;
    EXPECT_EQ(tool.ping().rfind("VX2 Zefbus IV Gateway on ", 0), 0u);

    SDrivePanel& drive = board_drive(2); // of servo address 1
    const struct {
        const char* what;
        const char* command;
        const char* response;
    } exchanges[] = {
        { "write data memory", "04 00  02 1000 a1a2a3a4", "84 00 00 00" },
        { "read it", "03 00  02 1000", "83 00 04 00 a1 a2 a3 a4" },
        { "read more of it", "03 00  04 1000", "83 00 08 00 a1 a2 a3 a4 00 00 00 00" },
        { "write behind its end", "04 00  01 0010 a1a2", "84 00 00 02" },
        { "start an operation", "09 00  02 11 22 3344", "89 00 00 00" },
        { "check it", "0a 00", "8a 00 04 00 11 22 33 44" },
        { "write a parameter", "0c 00  9d01 00 00 7856341200000000", "8c 00 01 00 00" },
        { "read it, with the toggle flag", "4b 00  9d01 00", "cb 00 05 00 00 78 56 34 12" },
        { "a parameter that it doesn't have", "0b 00  0100 00", "8b 00 01 00 81" },
        { "write a wide object", "0e 00  d400 38000000 06 414243444546", "8e 00 01 00 00" },
        { "read it to its end", "0d 00  d400 38000000", "8d 00 0a 00 08 00 41 42 43 44 45 46 00 00" },
    };
    for (const auto& exchange : exchanges) {
        drive.losePiece = 3; // of the long ones; the bus repeats them
        EXPECT_EQ(tool.command(1, exchange.command), exchange.response) << exchange.what;
    }
    EXPECT_EQ(drive.dataMemory[4 + 0x10], 0xA1);
    EXPECT_EQ(drive.objects[0x87], 0x44332211u);
    EXPECT_EQ(drive.objects[413], 0x12345678u);
    EXPECT_EQ(drive.designation[0x38], 'A');
    EXPECT_EQ(board_drive(0).objects[413], 0u);

    EXPECT_EQ(tool.command(2, "0b 00  9d01 00"), "8b 00 01 01 00") << "no such drive";
    drive.isSilent = 1;
    EXPECT_EQ(tool.command(1, "0b 00  9d01 00"), "8b 00 01 01 00");
}
