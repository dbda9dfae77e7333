// The example host that drills a plate, at the keyboard of somebody who makes mistakes and opens the door.
#include "Fill.h"
#include "LibraryTest.h"
#include "RunningMachine.h"

using testing::HasSubstr;

namespace {

constexpr int cX = 0, cY = 2; // slots on the drive bus
constexpr i32 cFarAway = 2'300'000;
constexpr int cHoles = 120;

class Drilling : public Installation
{
protected:
    Drilling()
    {
        writeFile(configurationFile(), configuration({}));
        QByteArray holes = "%FSLAX33Y33*%%MOMM*%G54D10*";
        for (int y = 1; y <= cHoles; ++y)
            holes += fill("X1000Y%1D03*", 1000 * y).toLatin1();
        writeFile(mFile, holes + "M02*");
    }

    static QByteArray configuration(const QByteArray& placement)
    {
        return "<PQ2_CONFIG><IP_Address>127.0.0.1</IP_Address><PROGRAMM><FILLMAX>20</FILLMAX>" + placement
               + "</PROGRAMM></PQ2_CONFIG>";
    }

    SProgramResult runWith(const QStringList& tools) const
    {
        return runProgram(PROGRAM_DIR "/pq2drill", QStringList(mFile) + tools);
    }

    const QString mFile = path("plate.gbx");
};

// On a machine that stops when input 2 goes off.
class DrillingWithDoor : public Drilling
{
protected:
    DrillingWithDoor()
    {
        RunningMachine::setParameter("", "VERSION", u8 { 2 }, "user.xml");
        RunningMachine::setParameter("IO", "STOPPING_INPUTS_MASK", u32 { cDoor }, "user.xml");
        RunningMachine::setParameter("IO", "STOPPING_INPUTS", u32 { cDoor }, "user.xml");
        constexpr u8 cBrake = 3;
        for (int drive = 0; drive < 4; ++drive)
            RunningMachine::setParameter(fill("DRIVE%1/CONFIG", drive), "FAULT_REACTION_MODE", cBrake, "user.xml");
        mMachine.emplace(QStringList("-lxc40"));
        EXPECT_EQ(runProgram(PROGRAM_DIR "/dncclient", { "127.0.0.1", "write", "0x1310", "0x40" }).status, 0);
    }
    ~DrillingWithDoor() override { EXPECT_EQ(RunningMachine::jumps(), 0u); }

    void start()
    {
        mSaid.clear();
        mHost.setStandardOutputFile("/dev/null");
        mHost.start(PROGRAM_DIR "/pq2drill", { mFile, "10=100" });
    }
    bool says(const char* text)
    {
        const int from = mSaid.size();
        return eventually([&] {
            mHost.waitForReadyRead(10);
            mSaid += mHost.readAllStandardError();
            return mSaid.indexOf(text, from) >= 0;
        });
    }
    void type(const char* line) { mHost.write(line); }
    int end()
    {
        EXPECT_TRUE(mHost.waitForFinished(-1));
        mSaid += mHost.readAllStandardError();
        return mHost.exitCode();
    }

    static void openDoor() { board_panel().inputs[0] &= ~cDoor; }
    static void closeDoor() { board_panel().inputs[0] |= cDoor; }
    static bool isStoppedByDoor() // all drives have
    {
        return runProgram(PROGRAM_DIR "/dncclient", { "127.0.0.1", "read", "0x3805" }).output.contains("0x400f");
    }
    static std::pair<i32, i32> places() { return { board_drive(cX).position, board_drive(cY).position }; }

    QProcess mHost;
    QByteArray mSaid;

private:
    static constexpr u32 cDoor = 1 << 2;

    std::optional<RunningMachine> mMachine;
};

} // namespace

TEST_F(Drilling, RefusesWhatItCantFireBeforeItConnects)
{
    const std::pair<QStringList, const char*> cases[] = {
        { { "10", "=", "100" }, "'10' isn't a tool" },
        { { "10=" }, "'10=' isn't a tool" },
        { { "=100" }, "'=100' isn't a tool" },
        { { "10=1,5" }, "'10=1,5' isn't a tool" },
        { { "10=0x64" }, "'10=0x64' isn't a tool" },
        { { "10=100", "10=200" }, "'10=200' names a tool a second time" },
        { { "10=9.9" }, "'10=9.9' would fire nothing" },
    };
    for (const auto& [tools, reason] : cases) {
        const SProgramResult result = runWith(tools);
        EXPECT_EQ(result.status, 2) << reason;
        EXPECT_THAT(result.errors.toStdString(), HasSubstr(reason));
    }

    writeFile(mFile, "%FSLAX33Y33*%G54D10*X1000Y1000D03*X-1000D03*M02*");
    const SProgramResult centred = runWith({ "10=100" });
    EXPECT_EQ(centred.status, 1);
    EXPECT_THAT(centred.errors.toStdString(), HasSubstr("The file can't be drilled"));
    EXPECT_THAT(centred.errors.toStdString(), Not(HasSubstr("connect")));
}

TEST_F(Drilling, TellsWhichSettingsMoveThePlate)
{
    EXPECT_THAT(runWith({}).errors.toStdString(), HasSubstr("plate: as in the file\n"));
    writeFile(configurationFile(),
              configuration("<ROTATE>1</ROTATE><ANGLE>-90</ANGLE><OFFSET_X>2.5</OFFSET_X><OFFSET_Y>3</OFFSET_Y>"
                            "<STEPS_X>4</STEPS_X><STEPS_Y>5</STEPS_Y>"));
    const std::string said = runWith({}).errors.simplified().toStdString();
    EXPECT_THAT(said, HasSubstr("plate: NOT as in the file. It would be after manual/set ROTATE 0 # now 1 "
                                "manual/set ANGLE 0 # now -90 manual/set OFFSET_X 0 # now 2.5 manual/set OFFSET_Y 0 # now 3 "
                                "manual/set STEPS_X 0 # now 4 manual/set STEPS_Y 0 # now 5"));
}

TEST_F(DrillingWithDoor, NothingBeginsToMoveAfterCtrlC)
{
    const std::pair<const char*, bool> moments[] = { { "plate: ", false }, { "power on: 0", true }, { " µs", true } };
    for (const auto& [moment, isMoving] : moments) {
        SCOPED_TRACE(moment);
        board_drive(cX).position = board_drive(cY).position = cFarAway;
        start();
        EXPECT_TRUE(says(moment));
        EXPECT_TRUE(eventually([isMoving = isMoving] { return !isMoving || board_drive(cY).position < cFarAway; }));
        ::kill(pid_t(mHost.processId()), SIGINT);
        EXPECT_EQ(end(), 1) << mSaid.toStdString();
        constexpr u32 cFollows = 1 << 12;
        EXPECT_EQ((board_drive(cX).status | board_drive(cY).status) & cFollows, 0u);
        EXPECT_EQ(mSaid.contains("home: 0"), mSaid.contains(" µs"));
        EXPECT_EQ(places() == std::pair(cFarAway, cFarAway), !isMoving);
    }
}

TEST_F(DrillingWithDoor, CtrlCStopsTheStageOnItsWayToAStripe)
{
    writeFile(mFile, "%FSLAX33Y33*%%MOMM*%G54D10*X190000Y1000D03*X1000D03*M02*");
    start();
    EXPECT_TRUE(says("start: 0"));
    const i32 home = board_drive(cX).position;
    EXPECT_TRUE(eventually([=] { return std::abs(board_drive(cX).position - home) > 20'000; }));
    ::kill(pid_t(mHost.processId()), SIGINT);
    const i32 place = board_drive(cX).position;
    EXPECT_EQ(end(), 1) << mSaid.toStdString();
    EXPECT_LT(std::abs(board_drive(cX).position - place), 100'000) << mSaid.toStdString();
}

TEST_F(DrillingWithDoor, EachHoleIsFiredOnceThoughTheDoorOpensInAPause)
{
    start();
    EXPECT_TRUE(says(" µs"));
    type("pause\n");
    EXPECT_TRUE(says("The stage stands still"));
    const auto stop = places();
    const int shots = mSaid.count(" µs");

    openDoor();
    EXPECT_TRUE(eventually(isStoppedByDoor));
    board_drive(cX).raiseFault = 26; // which the stop hides
    EXPECT_TRUE(eventually([] { return board_drive(cX).raiseFault == 0; }));
    type("resume\n");
    EXPECT_TRUE(says("The door is open"));
    closeDoor();
    EXPECT_TRUE(eventually([] { return !isStoppedByDoor(); }));
    type("resume\n");
    EXPECT_TRUE(says("Drive 0 has fault 26"));
    EXPECT_EQ(places(), stop);
    EXPECT_EQ(mSaid.count(" µs"), shots);

    type("resume\n");
    EXPECT_EQ(end(), 0) << mSaid.toStdString();
    for (int y = 1; y <= cHoles; ++y)
        EXPECT_EQ(mSaid.count(fill("%1.000 mm  100 µs", QString::number(y).rightJustified(5)).toUtf8()), 1) << y;
    EXPECT_EQ(mSaid.count(" µs"), cHoles);
}
