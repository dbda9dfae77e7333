// A person at the window, and the real controller on the simulated machine behind it.
#include "CMachinePlotCursor.h"
#include "CPendant.h"
#include "RunningMachine.h"
#include "WindowTest.h"
#include "z7tEtherCatBus.h"

#include <QCheckBox>
#include <QLabel>
#include <QSpinBox>

using testing::HasSubstr;

namespace {

class Commissioning : public Window
{
protected:
    ~Commissioning() override { PQ2_releaseLibrary(); }

    void startMachine(const QStringList& options)
    {
        RunningMachine::setParameter("MACHINE_CONFIG", "VX2_Drives", u16 { 2 });
        requireChecksums(false);
        machine.emplace(options);
    }

    void openWithPendant(const QByteArray& elements)
    {
        open(elements + "<IP_Address>127.0.0.1</IP_Address><NoOfDrives>2</NoOfDrives><V_FLY>100</V_FLY>");
        PQ2_setCycleTime(10);
        bePatient(true);
        CPendant::attach()->connectToController();
        outcome(); // on a busy machine the connection comes later
        ASSERT_TRUE(soon([&] { return isOnline() && pq2Data().images.get().with(NLxc40::eFLG_Init) == 0b11; }));
    }

    bool isOnline() const { return button("communication state")->isChecked(); }

    QString outcome() const
    {
        const QLabel* const state = window->findChild<QLabel*>("PendantState");
        soon([&] { return !state->text().endsWith("..."); });
        return state->text().section(": ", 1);
    }

    QString command(const QString& name) const
    {
        click(button(name));
        return outcome();
    }

    bool saysOfProduct(const QString& text) const
    {
        return soon([&] { return window->findChild<QLabel*>("ProductState")->text() == "Product: " + text; });
    }

    QPointF cursorInMm() const
    {
        const QLine line = window->findChild<CMachinePlotCursor*>()->lines().last(); // the upright one of the beam
        return { plot().invTransform(QwtPlot::xBottom, line.x1()),
                 plot().invTransform(QwtPlot::yLeft, line.center().y()) };
    }

    void switchOnHomeAndJog();
    void useInputsOutputsAndScales();
    void produce();
    void breakOffProducts();

    std::optional<RunningMachine> machine;
};

void Commissioning::switchOnHomeAndJog()
{
    EXPECT_EQ(command("Power on"), "done");
    EXPECT_TRUE(soon([&] { return isLit("DriveInfo", ePower) && isLit("DriveInfo", eLampsOfDrive + ePower); }));
    EXPECT_NE(command("Jog +"), "done") << "before the homing";
    EXPECT_TRUE(soon([&] { return isLit("DriveInfo", eFault); }));
    EXPECT_EQ(command("Reset faults"), "done");

    ASSERT_EQ(command("Home"), "done");

    PQ2_startPositioningJL(0, pq2Data().actualPosition(0), 10); // runs until it is cancelled
    for (const char* const refused : { "Power off", "Jog +" })
        EXPECT_EQ(command(refused), "eERR_DriveCommandBusy");
    PQ2_cancelCommand(1);

    PQ2_setTargetVelocity(0, 0.01); // the jog would take a quarter of an hour
    click(button("Jog +"));
    EXPECT_TRUE(soon([&] { return isLit("DriveInfo", eCommand) && pq2Data().actualPosition(0) > 0.001; }));
    EXPECT_EQ(command("Stop"), "stopped");
    PQ2_setTargetVelocity(0, 50);

    const i32 before = board_drive(2).position;
    QTest::keyClick(window->findChild<QSpinBox*>(), Qt::Key_Up);
    EXPECT_EQ(command("Jog +"), "done");
    EXPECT_TRUE(soon([&] {
        return std::abs(display("DriveInfo", 1).toDouble() - 10) < 0.1 && isLit("DriveInfo", eInPosition)
               && !isLit("DriveInfo", eCommand) && !isLit("DriveInfo", eFault);
    })) << display("DriveInfo", 1);
    EXPECT_NEAR(board_drive(2).position - before, 100000, 1000);
}

void Commissioning::useInputsOutputsAndScales()
{
    for (const bool on : { true, false }) {
        ASSERT_TRUE(soon([&] { return isLit("LedOutputs", 37) != on; }));
        click(all<CIconButton>("LedOutputs")[37]);
        EXPECT_TRUE(soon([&] { return board_panel().outputs[1] == u32(on) << 5 && PQ2_getOutputs(37, 1) == on; }));
        board_panel().inputs[1] = u32(on) << 9;
        EXPECT_TRUE(soon([&] { return isLit("LedInputs", 41) == on; }));
    }

    QwtSlider* const acceleration = all<QwtSlider>("ScaleSliders")[1];
    drag(acceleration, 80, [&] {
        for (int update = 0; update < 8; ++update)
            window->slotUpdate(1);
        EXPECT_NEAR(acceleration->value(), 80, 1) << "while it is held";
    });
    EXPECT_TRUE(soon([] { return std::abs(pq2Data().images.get().command.HDR.a_scale - 80) <= 1; }));
    PQ2_setJerkScale(110);
    EXPECT_TRUE(soon([&] { return all<QwtSlider>("ScaleSliders")[2]->value() == 110; }));
}

void Commissioning::produce()
{
    QAbstractButton* const start = button("start/pause programm");
    QAbstractButton* const load = button("load programm");
    answer(offerDrillFile(cThreeHoles), QDialogButtonBox::Open);
    QCheckBox* const singleStep = all<QCheckBox>("ProgrammInfo")[0];
    singleStep->click();
    click(start);
    ASSERT_TRUE(soon([&] { return PQ2_getProgramState() == PQ2_PAUSED && !start->isChecked(); })) << log();
    EXPECT_TRUE(soon([&] { return display("head_0", 2) == "1"; }));
    EXPECT_FALSE(load->isEnabled());
    EXPECT_EQ(command("Home"), "not during a production");

    singleStep->click();
    click(start);
    EXPECT_TRUE(soon([&] { return load->isEnabled() && display("head_0", 2) == "3"; })) << log();
    EXPECT_THAT(log(), HasSubstr("processing stripe 1"));
    const QPointF stage(pq2Data().actualPosition(0), pq2Data().actualPosition(1));
    EXPECT_NEAR(stage.x(), 70, 0.1); // the last hole: the stage isn't sent past the product
    EXPECT_TRUE(soon([&] { return QLineF(cursorInMm(), stage).length() < 3; }));
    EXPECT_TRUE(saysOfProduct("finished"));
}

void Commissioning::breakOffProducts()
{
    QAbstractButton* const start = button("start/pause programm");
    all<QCheckBox>("ProgrammInfo")[0]->click(); // single step
    click(start);
    ASSERT_TRUE(soon([&] { return PQ2_getProgramState() == PQ2_PAUSED && !start->isChecked(); })) << log();
    click(button("Stop"));
    EXPECT_TRUE(saysOfProduct("aborted"));
    ASSERT_TRUE(soon([] { return PQ2_getProgramState() == PQ2_IDLE; }));

    board_drive(2).raiseFault = 26;
    ASSERT_TRUE(soon([&] { return isLit("DriveInfo", eLampsOfDrive + eFault); }));
    click(start);
    EXPECT_TRUE(saysOfProduct("stage fault, drive 1: eERR_MotorTemperature"));
}

} // namespace

// In one test, since the machine takes its time to start.
TEST_F(Commissioning, FromSwitchingOnToTheFinishedProduct)
{
    startMachine({ "-lxc40" });
    ASSERT_NO_FATAL_FAILURE(openWithPendant(cStandardMachine));
    ASSERT_NO_FATAL_FAILURE(switchOnHomeAndJog());
    useInputsOutputsAndScales();
    produce();
    breakOffProducts();
    EXPECT_EQ(RunningMachine::jumps(), 0u);
}

TEST_F(Commissioning, ALaserSystemShowsItsBusAndOutlastsItsController)
{
    const QStringList options = { "-lxc40", "-ec" };
    startMachine(options);
    ASSERT_NO_FATAL_FAILURE(openWithPendant(cLaserSystem));
    constexpr int cInput = 2, cOutput = 3; // the displays of head 1
    constexpr int cFault = 0, cInit = 1, cOp = 4, cLinkUp = 5;

    ethercat_panel().slaves[1].inputs[0] = u32(-2000000000);
    const u16 twoBytes = 0xFFFE;
    EXPECT_EQ(PQ2_writeObject(0, 0x3C30, 0, sizeof twoBytes, &twoBytes), PQ2_OK);
    EXPECT_TRUE(soon([&] { return display("ECat", cInput) == "-2000000000" && display("ECat", cOutput) == "65534"; }))
        << display("ECat", cInput) << " " << display("ECat", cOutput);
    EXPECT_TRUE(soon([&] {
        return isLit("ECat", cOp) && isLit("ECat", cLinkUp) && !isLit("ECat", cInit) && !isLit("ECat", cFault);
    }));

    bePatient(false);
    machine->killController();
    EXPECT_TRUE(soon([&] { return !isOnline() && display("ECat", cInput) == "???"; }));
    EXPECT_THAT(command("Power on").toStdString(), HasSubstr("Connection"));

    machine->startController(options);
    bePatient(true);
    EXPECT_TRUE(soon([&] { return isOnline() && display("ECat", cInput) != "???"; }));
}
