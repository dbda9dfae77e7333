// Building the window, refreshing it, and its dialogs.
#include "CMainWindow.h"

#include "CConfigFileEditor.h"
#include "CDriveInfoGroup.h"
#include "CECatGroup.h"
#include "CIconButton.h"
#include "CLedGroup.h"
#include "CMachinePlot.h"
#include "CMessageBox.h"
#include "CMirrorGroup.h"
#include "CPQ2_CyclicThread.h"
#include "CPQ2_Data.h"
#include "CProduct.h"
#include "CProgrammGroup.h"
#include "CSliderGroup.h"
#include "IP4Validator.h"
#include "TestWindow.h"

#include <QApplication>
#include <QCheckBox>
#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>
#include <QMenuBar>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScreen>
#include <QSplitter>
#include <QStatusBar>
#include <QVBoxLayout>

using namespace NLxc40;

namespace {

// Green digits need a dark ground to be read.
constexpr char cStyleSheet[] = R"(
    QMainWindow, #Monitor {
        background: qlineargradient(x1: 0, y1: 0, x2: 0, y2: 1, stop: 0 rgb(218, 219, 220), stop: 1 rgb(157, 157, 159));
    }
    QMenuBar, QScrollArea, #Groups, QScrollArea > #qt_scrollarea_viewport { background: transparent; }
    QGroupBox {
        border: 2px solid rgb(150, 150, 150); border-radius: 7px; margin-top: 1.3em;
        background-image: url(:/brushedmetal.png);
    }
    QGroupBox#Plot { background: white; }
    QGroupBox::title { subcontrol-origin: margin; subcontrol-position: top center; }
    QLCDNumber { border: none; border-radius: 7px; background: rgb(28, 32, 36); color: rgb(0, 255, 0); }
    QPlainTextEdit { background: white; color: black; alternate-background-color: rgb(200, 200, 200); }
    CIconButton { border: none; }
)";

constexpr QSize cFirstSize(720, 1000);
constexpr double cShareOfScreen = 0.94;

constexpr int cStatusIconSize = 32;

// The bits of the configuration's Visibility. The last has no panel, and is only stored.
enum EPanel { eSliders, eInputs, eOutputs, ePlot, eHeads, eDrives, eProgram, eGCode };
constexpr const char* cPanelChoices[] = {
    QT_TRANSLATE_NOOP("CMainWindow", "show sliders"),
    QT_TRANSLATE_NOOP("CMainWindow", "show inputs"),
    QT_TRANSLATE_NOOP("CMainWindow", "show outputs"),
    QT_TRANSLATE_NOOP("CMainWindow", "show table plot"),
    QT_TRANSLATE_NOOP("CMainWindow", "show heads"),
    QT_TRANSLATE_NOOP("CMainWindow", "show drive info"),
    QT_TRANSLATE_NOOP("CMainWindow", "show program control"),
    QT_TRANSLATE_NOOP("CMainWindow", "show g-code interpreter"),
};

// What isn't refreshed in every update takes turns.
enum ETurn { eFlagsTurn, eInputsTurn, eOutputsTurn, eScalesTurn, eMessageTurn, eTurns = 8 };

// Shows the rows one below the other, and deletes itself when it is closed.
QDialog* openDialog(QWidget* parent, const QString& title, const QWidgetList& rows,
                    QDialogButtonBox::StandardButtons buttons)
{
    auto* const dialog = new QDialog(parent);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setWindowTitle(title);
    dialog->setMinimumWidth(300); // for the title
    auto* const box = new QDialogButtonBox(buttons);
    QObject::connect(box, &QDialogButtonBox::accepted, dialog, &QDialog::accept);
    QObject::connect(box, &QDialogButtonBox::rejected, dialog, &QDialog::reject);
    auto* const layout = new QVBoxLayout(dialog);
    for (QWidget* const row : rows)
        layout->addWidget(row);
    layout->addWidget(box);
    dialog->open();
    return dialog;
}

} // namespace

std::unique_ptr<QWidget> createTestWindow(CPQ2_CyclicThread& cyclicThread, CProduct& engine)
{
    Q_INIT_RESOURCE(images); // a static library brings along only what somebody asks for
    return std::make_unique<CMainWindow>(cyclicThread, engine);
}

// --- Building ---

CMainWindow::CMainWindow(CPQ2_CyclicThread& cyclicThread, CProduct& engine)
{
    setObjectName("MainWindow");
    setWindowTitle(QCoreApplication::translate("MainWindow", "MainWindow"));
    setWindowIcon(iconOf(":/logo", ":/logo"));
    setStyleSheet(cStyleSheet);
    createCentralWidget(engine);
    createStatusBar();
    createMenus();

    connect(&cyclicThread, &CPQ2_CyclicThread::update, this, &CMainWindow::slotUpdate);
    connect(&cyclicThread, &CPQ2_CyclicThread::connectionChanged, this, &CMainWindow::slotConnectionInfo);
    connect(&engine, &CProduct::layoutChanged, this, [this, &engine] {
        const std::shared_ptr<const SLayout> product = engine.layout();
        mPanels.plot->updateProgram(product->bounds.area(), product->plotX, product->plotY, cStripeWidth);
    });
    slotConnectionInfo(pq2Data().online);
    showConfiguration();
    chooseSize();
}

// Wide enough for all groups, where the screen allows.
void CMainWindow::chooseSize()
{
    for (QWidget* const widget : findChildren<QWidget*>())
        widget->updateGeometry(); // a window that isn't shown yet doesn't notice what was hidden
    resize(sizeHint().expandedTo(cFirstSize).boundedTo(screen()->availableSize() * cShareOfScreen));
}

void CMainWindow::createCentralWidget(CProduct& engine)
{
    auto* const tabs = new CPQ2_DLL_TabWidget(engine, pq2Data().configuration.get());
    mPanels = tabs->panels();
    mpLog = new CMessageBox("MessageBox", tabs);

    auto* const splitter = new QSplitter(Qt::Vertical);
    splitter->addWidget(tabs);
    splitter->addWidget(mpLog);
    splitter->setCollapsible(1, true);
    splitter->setStretchFactor(0, 1);

    auto* const central = new QWidget;
    central->setObjectName("centralWidget");
    auto* const layout = new QVBoxLayout(central);
    layout->setContentsMargins(11, 11, 11, 11);
    layout->addWidget(splitter);
    setCentralWidget(central);
}

void CMainWindow::createStatusBar()
{
    const auto button = [](const char* onImage, const char* offImage, const QString& toolTip) {
        auto* const made = new CIconButton(onImage, offImage, cStatusIconSize, cStatusIconSize);
        made->setToolTip(toolTip);
        return made;
    };
    mpInfoButton = button(":/square_info_red_32x32", ":/square_info_black_32x32", tr("show message box"));
    connect(mpInfoButton, &CIconButton::clicked, this, &CMainWindow::slotInfoButtonClicked);
    mpConnectionButton =
        button(":/square_connected_green_32x32", ":/square_connected_red_32x32", "communication state");
    mpConnectionButton->setEnabled(false);
    CIconButton* const logo = button(":/logo", ":/logo", {});
    logo->setEnabled(false);

    auto* const container = new QWidget;
    auto* const line = new QHBoxLayout(container);
    line->setSpacing(0);
    line->setContentsMargins(0, 0, 0, 0);
    line->addWidget(mpInfoButton);
    line->addWidget(mpConnectionButton);
    line->addWidget(new QLabel(" IP: " + pq2Data().configuration.get().IP_Address));
    line->addSpacing(8);
    line->addWidget(logo);
    statusBar()->addPermanentWidget(container);
    statusBar()->showMessage("PQ2");
}

void CMainWindow::createMenus()
{
    mpEditor = new CConfigFileEditor(this);
    connect(mpEditor, &QDialog::accepted, this, &CMainWindow::showConfiguration);

    menuBar()->setStyleSheet(" QMenuBar::item { background-color: transparent; }");
    QMenu* const configuration = menuBar()->addMenu(tr("&Configuration"));
    configuration->addAction(tr("&Visibility"), this, &CMainWindow::slotActionSetVisibility);
    configuration->addAction(tr("&IP-Address"), this, &CMainWindow::slotActionNewIpAddress);
    configuration->addAction(tr("&Edit Config File"), this, &CMainWindow::slotEditConfigFile);
    menuBar()->addMenu(tr("&Help"))->addAction(tr("&About"), this, &CMainWindow::slotActionAbout);
}

// --- What is shown ---

void CMainWindow::showConfiguration()
{
    const SConfiguration configuration = pq2Data().configuration.get();
    mPanels.drives->setVisibility(configuration.NoOfDrives);
    mPanels.program->showPlacement();
    slotSetVisibility(configuration.Visibility);
}

void CMainWindow::slotSetVisibility(int aVisibility)
{
    pq2Data().configuration.change([&](SConfiguration& values) { values.Visibility = aVisibility; });
    const auto isChosen = [&](EPanel panel) { return (aVisibility & 1 << panel) != 0; };
    mPanels.sliders->setVisible(isChosen(eSliders));
    mPanels.inputs->setVisible(isChosen(eInputs));
    mPanels.outputs->setVisible(isChosen(eOutputs));
    mPanels.plot->setVisible(isChosen(ePlot));
    setVisibleHeads(isChosen(eHeads) ? pq2Data().configuration.get().NoOfHeads : 0);
    mPanels.drives->setVisible(isChosen(eDrives));
    mPanels.program->setVisible(isChosen(eProgram));
}

void CMainWindow::setVisibleHeads(int aNoOfHeads)
{
    for (int head = 0; head < mPanels.heads.size(); ++head)
        mPanels.heads[head]->setVisible(head < aNoOfHeads);
}

// Closing the log empties it.
void CMainWindow::slotInfoButtonClicked(bool)
{
    const bool wasOpen = !mpLog->isHidden();
    mpInfoButton->setToolTip(wasOpen ? tr("show message box") : tr("hide message box"));
    if (wasOpen) {
        mpLog->pane().clear();
        pq2Data().newMessage = false;
    }
    mpInfoButton->setChecked(mpLog->pane().blockCount() > 1);
    mpLog->setVisible(!wasOpen);
    mpLog->pane().moveCursor(QTextCursor::End);
}

void CMainWindow::slotConnectionInfo(bool aOn)
{
    mpConnectionButton->setChecked(aOn);
    if (mPanels.etherCat && !aOn)
        mPanels.etherCat->showOffline();
}

// --- The refresh ---

void CMainWindow::slotUpdate(int aMode)
{
    ++mUpdates;
    if (aMode != 1)
        return;
    const SConfiguration configuration = pq2Data().configuration.get();
    const SImages images = pq2Data().images.get();
    showMachineView();
    showPositions(configuration, images);
    showNextHead(configuration.NoOfHeads);
    showSlowValues(configuration, images);
}

void CMainWindow::showMachineView()
{
    const std::optional<SMachineView> view = pq2Data().replotRequest.set({});
    if (!view)
        return;
    const NMeander::tsExposure& meander = view->meander;
    mPanels.plot->setMachineArea(view->area);
    mPanels.plot->setMeanderPath({ { meander.ME_P0_X, meander.ME_P0_Y },
                                   { meander.ME_P1_X, meander.ME_P1_Y },
                                   meander.ME_WIDTH_X1,
                                   int(meander.ME_NO_TOTAL),
                                   meander.ME_WIDTH_X2,
                                   int(meander.ME_NO_SEG),
                                   view->alongY });
    mPanels.plot->refreshPlot();
    print("\nCMainWindow::slotUpdate: %d", mReplots++);
}

void CMainWindow::showPositions(const SConfiguration& configuration, const SImages& images)
{
    for (int drive = 0; drive < configuration.NoOfDrives; ++drive)
        mPanels.drives->updateValue(drive, images.status.DRV[drive].s_actual / cUnitsPerMm);

    const CPQ2_Data& shared = pq2Data();
    const auto [driveX, driveY] = mPanels.etherCat ? shared.axisSubDevices.get() : std::array { 0, 1 };
    const double x = shared.actualPosition(driveX);
    const double y = shared.actualPosition(driveY);
    const SHeadState& head = shared.heads[0]; // its mirrors point from the middle of the field
    mPanels.plot->updatePosition(x, y, x + head.mirrorX, y + head.mirrorY, cStripeWidth / 2);
}

// A laser system hides its heads at the start, but a person can call them up.
void CMainWindow::showNextHead(int noOfHeads)
{
    if (noOfHeads == 0)
        return;
    mHead = (mHead + 1) % noOfHeads;
    if (mPanels.etherCat)
        mPanels.etherCat->updateValues(u16(mHead));
    if (!mPanels.heads[mHead]->isHidden())
        mPanels.heads[mHead]->updateValues();
}

void CMainWindow::showSlowValues(const SConfiguration& configuration, const SImages& images)
{
    switch (mUpdates % eTurns) {
    case eFlagsTurn:
        for (int drive = 0; drive < configuration.NoOfDrives; ++drive) {
            const u16 toggle = images.command.DRV[drive].Control & eCTRL_CmdToggle;
            mPanels.drives->updateFlags(drive, images.status.DRV[drive].State ^ toggle);
        }
        break;
    case eInputsTurn:
        mPanels.inputs->updateLeds(images.status.HDR.Inputs[0], images.status.HDR.Inputs[1]);
        break;
    case eOutputsTurn:
        mPanels.outputs->updateLeds(images.status.HDR.Outputs[0], images.status.HDR.Outputs[1]);
        break;
    case eScalesTurn:
        mPanels.sliders->setValue(0, images.command.HDR.v_scale);
        mPanels.sliders->setValue(1, images.command.HDR.a_scale);
        mPanels.sliders->setValue(2, images.command.HDR.j_scale);
        break;
    case eMessageTurn:
        mpInfoButton->setChecked(pq2Data().newMessage);
        break;
    }
}

// --- The menus ---

void CMainWindow::slotActionSetVisibility()
{
    const int visibility = pq2Data().configuration.get().Visibility;
    QWidgetList boxes;
    for (const char* const choice : cPanelChoices) {
        auto* const box = new QCheckBox(tr(choice));
        box->setChecked(visibility & 1 << boxes.size());
        boxes += box;
    }
    QDialog* const dialog = openDialog(this, "select visible windows", boxes, QDialogButtonBox::Ok);
    connect(dialog, &QDialog::accepted, this, [this, boxes] {
        int chosen = 0;
        for (int bit = 0; bit < boxes.size(); ++bit)
            chosen |= static_cast<QCheckBox*>(boxes[bit])->isChecked() << bit;
        slotSetVisibility(chosen);
    });
}

void CMainWindow::slotActionNewIpAddress()
{
    auto* const text = new QLabel(
        tr("<strong>Select new ip address for connected PQ2 device.\nrestart software for new connection</strong>")
            .replace('\n', "<br>"));
    auto* const edit = new QLineEdit(pq2Data().configuration.get().IP_Address);
    edit->setValidator(new IP4Validator(edit));
    QDialog* const dialog =
        openDialog(this, "Select IP-Address", { text, edit }, QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    QPushButton* const ok = dialog->findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok);
    const auto admit = [=] { ok->setEnabled(edit->hasAcceptableInput()); };
    connect(edit, &QLineEdit::textChanged, ok, admit);
    admit();
    connect(dialog, &QDialog::accepted, this, [edit] {
        pq2Data().configuration.change([&](SConfiguration& values) { values.IP_Address = edit->text(); });
    });
}

void CMainWindow::slotEditConfigFile()
{
    mpEditor->exec();
}

void CMainWindow::slotActionAbout()
{
    auto* const text = new QLabel(tr("The test window of the machine interface library.\n"
                                     "It shows the machine while a host program drives it."));
    openDialog(this, QApplication::applicationName(), { text }, QDialogButtonBox::Ok);
}
