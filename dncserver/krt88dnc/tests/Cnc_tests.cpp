// A CNC that knows nothing but datagrams commands the simulated drives, through the real programs.
#include "NKrt88Block.h"
#include "RunningMachine.h"
#include "UdpPeer.h"

#include <QtEndian>

using namespace NKrt88;

namespace {

constexpr i32 mm = 10'000;
constexpr i32 cZeroPulse = 40 * mm; // of the simulated axes
constexpr i32 cCalibrated = FLG_Cal | FLG_On | FLG_INPos;

enum EMarker : u8 { eCommand = 0, ePar = 1, eState = 4, eResult = 5, eErrorCode = 7, eActualPosition = 128 };

class Cnc
{
public:
    i32 get(int drive, EMarker marker) { return access(drive, 7, marker, 0); }

    void give(int drive, ECommand command, i32 par = 0)
    {
        EXPECT_TRUE(eventually([&] { return get(drive, eState) & FLG_Init; }));
        access(drive, 8, ePar, par);
        access(drive, 8, eCommand, command);
    }

    i32 result(int drive)
    {
        EXPECT_TRUE(eventually([&] { return get(drive, eCommand) == CMD_None; }));
        return get(drive, eErrorCode);
    }

private:
    i32 access(int drive, char function, EMarker marker, i32 value)
    {
        QByteArray command =
            mPeer.port() + QByteArray::fromHex("00 01 05 00  00 0c fa00 0000 0000000000000000 00000000");
        command[2] = char(drive + 2);
        command[6] = function;
        command[10] = char(marker);
        qToLittleEndian(value, command.data() + 12);
        mPeer.sendRaw(command);
        const QByteArray response = mPeer.receiveRaw();
        if (response.size() != 22)
            throw std::runtime_error("the server refuses");
        return qFromLittleEndian<i32>(response.constData() + 10);
    }

    UdpPeer mPeer { cCncServerPort };
};

void setCover(bool isClosed)
{
    constexpr u32 cCover = 1 << 3;
    board_panel().inputs[0] = (board_panel().inputs[0] & ~cCover) | (isClosed ? cCover : 0);
}

std::atomic<i32>& position(int drive)
{
    return board_drive(2 * drive).position;
}

} // namespace

TEST(CncOnTheNetwork, CalibratesAndPositionsAndWaitsForTheCover)
{
    constexpr int cMaster = 0, cSlave = 1, cSingle = 2;
    RunningMachine::setParameter("DRIVE-0/CONFIG", "GANTRY_SLAVE_ID", u8 { cSlave }, "user.xml");
    setCover(true);
    const RunningMachine machine({ "-k88" });
    const RunningServer server("krt88Dnc");
    Cnc cnc;

    cnc.give(cSingle, CMD_Pos, mm);
    EXPECT_EQ(cnc.result(cSingle), eRES_NotCalibrated);
    const i32 skew = position(cSlave) - position(cMaster);
    for (const int drive : { cMaster, cSingle })
        cnc.give(drive, CMD_Cal);
    for (const int drive : { cMaster, cSingle })
        ASSERT_EQ(cnc.result(drive), 0) << drive;
    for (const int drive : { cMaster, cSlave, cSingle })
        EXPECT_EQ(cnc.get(drive, eState) & cCalibrated, cCalibrated) << drive;

    constexpr i32 cTarget = 120 * mm;
    for (const int drive : { cMaster, cSingle }) {
        cnc.give(drive, CMD_SetVel, 20); // mm/s: so slow that the cover opens on the way, also on a busy machine
        ASSERT_EQ(cnc.result(drive), 0) << drive;
        const i32 start = cnc.get(drive, eActualPosition); // calibrating has left it somewhere behind the zero pulse
        cnc.give(drive, CMD_Pos, cTarget);
        ASSERT_TRUE(eventually([&] { return cnc.get(drive, eActualPosition) > start + mm; })) << drive;
    }
    setCover(false);
    const auto standsStill = [&] {
        const i32 before = cnc.get(cSingle, eActualPosition);
        for (int i = 0; i < 40; i++)
            if (cnc.get(cSingle, eActualPosition) != before)
                return false;
        return true;
    };
    ASSERT_TRUE(eventually(standsStill));
    for (const int drive : { cMaster, cSingle }) {
        EXPECT_LT(cnc.get(drive, eActualPosition), cTarget) << drive;
        EXPECT_EQ(cnc.get(drive, eCommand), CMD_Pos) << drive;
    }

    setCover(true);
    for (const int drive : { cMaster, cSingle }) {
        EXPECT_EQ(cnc.result(drive), 0) << drive;
        EXPECT_EQ(cnc.get(drive, eResult), cTarget) << drive;
        EXPECT_TRUE(eventually([=] { return position(drive) == cZeroPulse + cTarget; })) << position(drive);
    }
    EXPECT_TRUE(eventually([=] { return position(cSlave) == cZeroPulse + cTarget + skew; })) << position(cSlave);
    EXPECT_EQ(RunningMachine::jumps(), 0u);
}
