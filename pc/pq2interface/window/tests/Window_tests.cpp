// What the window does without a controller.
#include "CECatGroup.h"
#include "CMachinePlotCursor.h"
#include "CPendant.h"
#include "CProgrammGroup.h"
#include "FullDisk.h"
#include "IP4Validator.h"
#include "WindowTest.h"
#include "z7tScannerCard.h"

#include <QAbstractItemView>
#include <QCheckBox>
#include <QClipboard>
#include <QLabel>
#include <QScrollArea>
#include <QScrollBar>
#include <QSpinBox>

#include <future>

using testing::HasSubstr;

namespace {

QString shownGroups(const QWidget& window)
{
    QString titles;
    for (const QGroupBox* const group : window.findChildren<QGroupBox*>())
        titles += group->isVisible() ? group->title() : "";
    return titles.simplified();
}

// While it exists, every call that needs the controller waits, as behind an exchange that gets no answer.
class StuckExchange
{
public:
    StuckExchange() { mBegun.get_future().wait(); }
    ~StuckExchange() { mEnd.set_value(); }

private:
    std::promise<void> mBegun, mEnd;
    const std::future<void> mThread = std::async(std::launch::async, [this] {
        pq2Data().cyclicThread.get()->changeHeader([this](NLxc40::tsPDO_SPT_HDR&) {
            mBegun.set_value();
            mEnd.get_future().wait();
        });
    });
};

} // namespace

TEST(AddressValidator, TellsWhatCanStillBecomeAnAddress)
{
    const std::pair<QValidator::State, QStringList> cases[] = {
        { QValidator::Acceptable, { "", "192.168.0.255" } },
        { QValidator::Intermediate, { "192.168", "1.2.3.", "..." } },
        { QValidator::Invalid, { "....", "256.1.1.1", "1.2.3.4.5", "a.b.c.d", "-1.2.3.4" } },
    };
    int cursor = 0;
    for (const auto& [state, texts] : cases) {
        for (QString text : texts)
            EXPECT_EQ(IP4Validator().validate(text, cursor), state) << text;
    }
}

TEST_F(Window, EveryLampLooksDifferentWhenItIsLit)
{
    open(cLaserSystem);
    const auto greyOf = [](CIconButton* button, bool on) {
        button->setChecked(on);
        return button->grab().toImage().convertToFormat(QImage::Format_Grayscale8);
    };
    for (const char* const group : { "DriveInfo", "ECat", "head_0", "LedInputs", "LedOutputs" }) {
        for (CIconButton* const lamp : all<CIconButton>(group).mid(0, eLampsOfDrive))
            EXPECT_NE(greyOf(lamp, true), greyOf(lamp, false)) << group;
    }
    for (const CIconButton* const any : window->findChildren<CIconButton*>()) {
        for (const QIcon::Mode mode : { QIcon::Normal, QIcon::Disabled })
            EXPECT_FALSE(any->icon().availableSizes(mode, QIcon::On).isEmpty()) << any->toolTip();
    }
}

TEST_F(Window, ShowsTheGroupsThatAPersonChooses)
{
    open(cLaserSystem);
    EXPECT_EQ(shownGroups(*window), "MACHINE SCALE CNC ECAT OUTPUTS INPUTS");

    QWidget* dialog = choose("&Visibility");
    dialog->findChildren<QCheckBox*>()[0]->click();
    QTest::keyClick(dialog, Qt::Key_Escape);
    EXPECT_EQ(configuration().Visibility, ~0xD0);

    dialog = choose("&Visibility");
    for (const int box : { 1, 3, 4, 6 })
        dialog->findChildren<QCheckBox*>()[box]->click();
    answer(dialog, QDialogButtonBox::Ok);
    EXPECT_EQ(shownGroups(*window), "SCALE CNC ECAT HEAD_0 HEAD_1 PRODUCT OUTPUTS");
    EXPECT_EQ(configuration().Visibility, 0x75);
}

TEST_F(Window, TakesANewAddressOnlyWithOk)
{
    open("<IP_Address>10.0.0.1</IP_Address>");
    for (const auto& [reply, expected] :
         { std::pair(QDialogButtonBox::Cancel, "10.0.0.1"), std::pair(QDialogButtonBox::Ok, "10.1.2.30") }) {
        QWidget* const dialog = choose("&IP-Address");
        type(dialog->findChild<QLineEdit*>(), "10.0.");
        QTest::keyClick(dialog, Qt::Key_Return);
        ASSERT_TRUE(dialog->isVisible());
        type(dialog->findChild<QLineEdit*>(), "10.x1.2.300");
        answer(dialog, reply);
        EXPECT_EQ(configuration().IP_Address, expected);
    }
}

TEST_F(Window, TheConfigurationIsEditedAndReadBack)
{
    open(cStandardMachine);
    PQ2_setFlyVelocity(47.11);
    const auto edit = [this](QDialogButtonBox::StandardButton reply) {
        QWidget* const dialog = choose("&Edit Config File");
        auto* const editor = dialog->findChild<QPlainTextEdit*>();
        EXPECT_THAT(editor->toPlainText().toStdString(), HasSubstr("47.11")); // which wasn't saved yet
        editor->setPlainText(editor->toPlainText()
                                 .replace("<NoOfDrives>4<", "<NoOfDrives>7<")
                                 .replace("<ANGLE>0<", "<ANGLE>12.3456789<")
                                 .replace("<NAME>A0<", "<NAME>Süd<"));
        answer(dialog, reply);
        EXPECT_FALSE(dialog->isVisible());
    };
    edit(QDialogButtonBox::Cancel);
    EXPECT_EQ(configuration().NoOfDrives, 4);
    EXPECT_THAT(contentOf(configurationFile()), HasSubstr("<NoOfDrives>4<"));

    edit(QDialogButtonBox::Save);
    EXPECT_EQ(configuration().DRIVE[0].NAME, "Süd");
    EXPECT_THAT(contentOf(configurationFile()), HasSubstr("<NoOfDrives>7<"));
    EXPECT_TRUE(all<CNumberDisplay>("DriveInfo")[6]->isVisible());
    EXPECT_FALSE(all<CNumberDisplay>("DriveInfo")[7]->isVisible());
    EXPECT_EQ(all<QLineEdit>("ProgrammInfo")[2]->text(), "12.3456789");
}

TEST_F(Window, AMistakeInTheEditedConfigurationIsToldAndKept)
{
    open(cStandardMachine);
    for (const auto& [typed, told] :
         { std::pair("10,5", "'10,5' for V_FLY"), std::pair("10.5<", "error in its XML") }) {
        QWidget* const dialog = choose("&Edit Config File");
        auto* const editor = dialog->findChild<QPlainTextEdit*>();
        editor->setPlainText(editor->toPlainText().replace("<V_FLY>10", QString("<V_FLY>") + typed));
        answer(dialog, QDialogButtonBox::Save);
        EXPECT_THAT(log(), HasSubstr(told));

        choose("&Edit Config File")->close(); // it shows the values that count, and has saved them
        const QFileInfoList aside = QDir(path("etc/conf")).entryInfoList({ "*.unreadable-*" });
        ASSERT_EQ(aside.size(), 1);
        EXPECT_THAT(contentOf(aside[0].filePath()), HasSubstr(typed));
        EXPECT_THAT(log(), HasSubstr(aside[0].fileName().toStdString()));
        QFile::remove(aside[0].filePath());
    }
}

TEST_F(Window, AConfigurationThatCannotBeSavedStaysInTheEditorAndSparesTheFile)
{
    open(cStandardMachine);
    QWidget* const dialog = choose("&Edit Config File");
    const std::string before = contentOf(configurationFile());
    const FullDisk full;
    answer(dialog, QDialogButtonBox::Save);
    EXPECT_TRUE(dialog->isVisible());
    EXPECT_EQ(contentOf(configurationFile()), before);
}

TEST_F(Window, OffsetsAndAngleKeepToTheirLimits)
{
    open(cStandardMachine);
    const std::tuple<int, const char*, double> entries[] = {
        { 0, "1000", 1000 }, { 0, "1000.5", 1000 }, { 0, "", 1000 },       { 1, "-0.1", 0 },
        { 1, "2.5", 2.5 },   { 2, "-180", -180 },   { 2, "180.01", -180 }, { 2, "nan", -180 },
    };
    for (const auto& [number, text, expected] : entries) {
        QLineEdit* const edit = all<QLineEdit>("ProgrammInfo")[number];
        type(edit, text);
        QTest::keyClick(edit, Qt::Key_Return);
        const SProgramSettings program = configuration().PROGRAMM;
        EXPECT_EQ((std::array { program.OFFSET_X, program.OFFSET_Y, program.ANGLE })[number], expected) << text;
        EXPECT_EQ(edit->text(), QString::number(expected)) << text;
    }
}

TEST_F(Window, LoadsADrillFileWithItsCopiesAndOffersNoStartForABrokenOne)
{
    open(cStandardMachine);
    const auto repeatOnce = [](QWidget* dialog) {
        dialog->findChildren<QSpinBox*>()[0]->setValue(1);
        dialog->findChildren<QDoubleSpinBox*>()[0]->setValue(80);
        return dialog;
    };
    answer(repeatOnce(offerDrillFile(cThreeHoles)), QDialogButtonBox::Cancel);
    EXPECT_EQ(configuration().PROGRAMM.STEPS_X, 0);
    EXPECT_FALSE(button("start/pause programm")->isEnabled());

    answer(repeatOnce(offerDrillFile(cThreeHoles)), QDialogButtonBox::Open);
    EXPECT_EQ(curve("HOLES").dataSize(), 6u);
    EXPECT_EQ(curve("HOLES").boundingRect(), QRectF(10, 10, 140, 30));
    EXPECT_EQ(configuration().PROGRAMM.LastFilePath, path("data/jobs"));
    EXPECT_EQ(all<QLabel>("ProgrammInfo")[1]->text(), "board.gbx");
    EXPECT_TRUE(button("start/pause programm")->isEnabled());

    // The engine drops its product in another thread, while the plot still shows it.
    std::async(std::launch::async, [this] { load(*pq2Data().engine.get(), "X1Y1D03*"); }).get();
    plot().replot();
    EXPECT_EQ(curve("HOLES").boundingRect(), QRectF(10, 10, 140, 30));

    pq2Data().configuration.change([this](SConfiguration& values) { values.PROGRAMM.LastFilePath = path("data"); });
    answer(offerDrillFile("X1Y1D03*?"), QDialogButtonBox::Open);
    EXPECT_TRUE(soon([&] { return curve("HOLES").dataSize() + curve("STRIPE").dataSize() == 0; }));
    EXPECT_EQ(all<QLabel>("ProgrammInfo")[1]->text(), "---");
    EXPECT_FALSE(button("start/pause programm")->isEnabled());
}

TEST_F(Window, SaysThatTheLoadedHolesStayWhereTheyAre)
{
    open(cStandardMachine);
    QLineEdit* const offset = all<QLineEdit>("ProgrammInfo")[0];
    const auto enter = [&](const char* text) {
        type(offset, text);
        QTest::keyClick(offset, Qt::Key_Return);
    };
    const auto remarks = [this] { return QString::fromStdString(log()).count("the holes stay where they are"); };
    enter("5");
    EXPECT_EQ(remarks(), 0);

    answer(offerDrillFile(cThreeHoles), QDialogButtonBox::Open);
    enter("5.0");
    EXPECT_EQ(remarks(), 0);
    enter("6");
    EXPECT_EQ(remarks(), 1);
    for (const char* const angle : { "0", "90" }) {
        QWidget* const dialog = choose("&Edit Config File");
        auto* const editor = dialog->findChild<QPlainTextEdit*>();
        editor->setPlainText(editor->toPlainText().replace("<ANGLE>0", QString("<ANGLE>") + angle));
        answer(dialog, QDialogButtonBox::Save);
        EXPECT_EQ(remarks(), *angle == '0' ? 1 : 2);
    }
}

// A list that stayed would take the keys and the next click from the main window.
TEST_F(Window, ATypedFileNameLeavesNoListOfCompletionsBehind)
{
    open(cStandardMachine);
    writeFile(path("data/board.gbx"), cThreeHoles);
    click(button("load programm"));
    QWidget* const dialog = QApplication::activeModalWidget();
    ASSERT_TRUE(QTest::qWaitForWindowActive(dialog, 60'000));
    ASSERT_TRUE(soon([&] { // the directory is read in the background
        const auto* const files = dialog->findChild<QAbstractItemView*>("listView");
        return files->model()->rowCount(files->rootIndex()) > 0;
    }));
    type(dialog->findChild<QLineEdit*>("fileNameEdit"), "board.gbx");
    ASSERT_TRUE(soon([] { return QApplication::activePopupWidget() != nullptr; }));

    QTest::keyClick(QApplication::activePopupWidget(), Qt::Key_Return);
    ASSERT_TRUE(soon([&] { return curve("HOLES").dataSize() == 3; }));
    EXPECT_EQ(QApplication::activePopupWidget(), nullptr);
}

TEST_F(Window, TheInfoButtonTellsOfMessagesAndClosingTheLogEmptiesIt)
{
    open(cStandardMachine);
    QAbstractButton* const info = button("show message box");
    PQ2_log8(0, "from the host");
    for (int update = 0; update < 8; ++update)
        window->slotUpdate(1);
    EXPECT_TRUE(info->isChecked());

    click(info);
    EXPECT_TRUE(window->findChild<CMessageBox*>()->isVisible());
    EXPECT_EQ(log(), "MessageBox\nfrom the host");
    click(info);
    EXPECT_FALSE(info->isChecked() || pq2Data().newMessage || window->findChild<CMessageBox*>()->isVisible());
    EXPECT_EQ(log(), "");
}

TEST_F(Window, TheMessageLogCanBeCopiedButNotChanged)
{
    open(cStandardMachine);
    PQ2_log8(0, "from the host");
    click(button("show message box"));
    QPlainTextEdit& pane = window->findChild<CMessageBox*>()->pane();
    QTest::keyClick(&pane, Qt::Key_A, Qt::ControlModifier);
    QTest::keyClick(&pane, Qt::Key_C, Qt::ControlModifier);
    QTest::keyClicks(&pane, "x ");
    EXPECT_EQ(log(), "MessageBox\nfrom the host");
    EXPECT_EQ(QApplication::clipboard()->text().toStdString(), log());
}

// The rewind can't be pressed again while the product runs, so it gives the focus away.
TEST_F(Window, TheSpaceBarPausesAfterARewindAndSwitchesNoOutput)
{
    open(cStandardMachine);
    auto* const program = window->findChild<CProgrammGroup*>();
    program->updateButtons(0, CProduct::eStartButton | CProduct::eRewindButton);
    click(button("rewind programm"));
    program->updateButtons(CProduct::eStartButton, CProduct::eStartButton);
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Space);
    EXPECT_FALSE(button("start/pause programm")->isChecked());

    click(all<CIconButton>("LedOutputs")[5]);
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Space);
    EXPECT_TRUE(isLit("LedOutputs", 5)) << "only a click switches it";
}

// The window's thread waits for the production as a release does: a callback that waited for the window would hang.
TEST_F(Window, ThePendantSaysHowAProductEndsWithoutBeingWaitedFor)
{
    open(cStandardMachine);
    CPendant::attach();
    const tPQ2_Callbacks callbacks = pq2Data().callbacks.get();
    const auto begin = [&] { std::async(std::launch::async, callbacks.preprocessing, 1, cMaxTools).get(); };
    const auto end = [&](u32 result) { std::async(std::launch::async, callbacks.end, result).get(); };
    const std::pair<u32, const char*> ends[] = {
        { PQ2_OK, "Product: finished" },
        { PQ2_ABORT, "Product: aborted" },
        { PQ2_STAGE_FAULT, "Product: stage fault, eERR_NoConnection to PQ2" },
        { PQ2_TIME_OUT, "Product: time-out, the stage didn't arrive" },
    };
    const QLabel* const state = window->findChild<QLabel*>("ProductState");
    for (const auto& [result, text] : ends) {
        begin();
        EXPECT_TRUE(soon([&] { return state->text() == "Product ..."; })) << "the last end stays in sight";
        end(result);
        EXPECT_TRUE(soon([&, text = text] { return state->text() == text; })) << state->text();
    }

    end(PQ2_STAGE_FAULT);
    PQ2_releaseLibrary();
    QApplication::processEvents(); // the text comes after the window has gone
    EXPECT_EQ(pq2Data().callbacks.get().end, nullptr);
}

TEST_F(Window, AHeadShowsItsCardAndItsCounters)
{
    open(cLaserSystem);
    window->slotSetVisibility(0x10);
    scannercard_setEncoders(2, 1000, -250);
    pq2Data().heads[1].currentTool = 127; // more digits than the display is made for
    window->slotUpdate(1);
    EXPECT_EQ(display("head_1", 0) + " " + display("head_1", 1), "-1.000 0.250");
    EXPECT_EQ(all<CNumberDisplay>("head_1")[3]->intValue(), 127);
    EXPECT_EQ(all<CNumberDisplay>("head_1")[3]->digitCount(), 3);
}

TEST_F(Window, TheCursorOfALaserSystemFollowsTheDrivesOfTheMeander)
{
    open(cLaserSystem);
    SImages images = {};
    images.status.DRV[2].s_actual = 300000;
    images.status.DRV[3].s_actual = 1200000;
    pq2Data().images.set(images);
    pq2Data().setAxisSubDevices(3, 2);
    pq2Data().replotRequest.set(SMachineView { { -10, -10, 210, 200 }, { 0, 0, 0, 50, 1, 1, 100, 10, {} }, true });
    window->slotUpdate(1);

    EXPECT_EQ(plot().axisInterval(QwtPlot::xBottom), QwtInterval(-20, 210));
    EXPECT_EQ(plot().axisInterval(QwtPlot::yLeft), QwtInterval(-20, 200));
    EXPECT_EQ(curve("MIRROR").dataSize(), 200u);
    const int x = int(plot().transform(QwtPlot::xBottom, 120));
    const int y = int(plot().transform(QwtPlot::yLeft, 30));
    const QRegion lines = plot().canvas()->findChild<QWidget*>()->mask();
    EXPECT_TRUE(lines.contains(QPoint(x, 20)) && lines.contains(QPoint(20, y)));
    EXPECT_FALSE(lines.contains(QPoint(x + 5, y + 5)));
}

// Whatever waited here would wait for ever.
TEST_F(Window, NeverWaitsForTheController)
{
    open(cLaserSystem);
    pq2Data().cyclicThread.get()->turnTo(QHostAddress::LocalHost);
    const StuckExchange stuck;

    CECatGroup offline(1, {});
    offline.updateValues(1); // which has no row
    offline.updateValues(0);
    EXPECT_TRUE(soon([&] { return offline.findChild<CNumberDisplay*>()->text() == "???"; })) << "it asked";

    pq2Data().online = true;
    for (int update = 0; update < 100; ++update)
        window->slotUpdate(1);
    click(all<CIconButton>("LedOutputs")[5]);
    drag(all<QwtSlider>("ScaleSliders")[0], 50);
    EXPECT_NE(choose("&About"), nullptr); // and the library is released under an open dialog
}
