// What the operator's clicks and entries do to the engine and the configuration.
#include "CProgrammGroup.h"

#include "CFileDialog.h"
#include "CPQ2_Data.h"
#include "CProduct.h"
#include "Fill.h"
#include "Widgets.h"
#include "errorcodes.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QLineEdit>
#include <QLocale>

namespace {

constexpr struct {
    double SProgramSettings::*value;
    double lowest, highest;
    int row, column;
} cEdits[] = {
    { &SProgramSettings::OFFSET_X, 0, 1000, 3, 0 },
    { &SProgramSettings::OFFSET_Y, 0, 1000, 3, 1 },
    { &SProgramSettings::ANGLE, -180, 180, 5, 0 },
};

constexpr struct {
    const char* onImage;
    const char* offImage;
    const char* disabledImage;
    const char* toolTip;
    const char* shortcut;
} cButtons[] = {
    { ":/pause_blue_64", ":/play_blue_64", ":/play_grey_64",
      QT_TRANSLATE_NOOP("CProgrammGroup", "start/pause programm"), QT_TRANSLATE_NOOP("CProgrammGroup", "F1") },
    { ":/rewind_blue_64", ":/rewind_blue_64", ":/rewind_grey_64",
      QT_TRANSLATE_NOOP("CProgrammGroup", "rewind programm"), QT_TRANSLATE_NOOP("CProgrammGroup", "F2") },
    { ":/load_blue_64", ":/load_blue_64", ":/load_grey_64", QT_TRANSLATE_NOOP("CProgrammGroup", "load programm"),
      QT_TRANSLATE_NOOP("CProgrammGroup", "F3") },
};

SProgramSettings settings()
{
    return pq2Data().configuration.get().PROGRAMM;
}

// With all its digits: what an edit shows is stored again when it loses the focus.
QString textOf(double value)
{
    return QString::number(value, 'f', QLocale::FloatingPointShortest);
}

void reportBusy()
{
    showMessage(eInformation, fill("programm busy. result: %1 ", int(eERR_SG_CmdBusy)));
}

// Says so in the message log.
bool isBusy(const CProduct& engine)
{
    const u16 state = engine.programState();
    const bool busy = state == PQ2_RUNNING || state == PQ2_PAUSED;
    if (busy)
        reportBusy();
    return busy;
}

void tellOfNextLoading()
{
    if (pq2Data().productLoaded)
        showMessage(eInformation, "the holes stay where they are: offset and angle count from the next loading");
}

} // namespace

CProgrammGroup::CProgrammGroup(CProduct& engine, const QString& title) : QGroupBox(title), mEngine(engine)
{
    auto* const layout = new QVBoxLayout(this);
    layout->addLayout(createFileBlock());
    layout->addStretch();
    layout->addLayout(createButtons());

    connect(&engine, &CProduct::updateButtons, this, &CProgrammGroup::updateButtons);
    updateButtons(0, CProduct::eLoadButton);
    setFileName(settings().LastGerberFileName);
    showPlacement();
}

QLayout* CProgrammGroup::createFileBlock()
{
    auto* const grid = new QGridLayout;
    grid->setVerticalSpacing(2);
    mpFileName = boldLabel({});
    mpFileName->setTextFormat(Qt::PlainText);
    mpFileName->setStyleSheet("QLabel {background-color: rgb(255, 255, 255);}");
    mpFileName->setMargin(3);
    grid->addWidget(boldLabel(tr("FILE ")), 0, 0, 1, 2);
    grid->addWidget(mpFileName, 1, 0, 1, 2);
    grid->addWidget(boldLabel(tr("X-OFFSET [mm]")), 2, 0);
    grid->addWidget(boldLabel(tr("Y-OFFSET [mm]")), 2, 1);
    grid->addWidget(boldLabel(fill(tr("ANGLE [%1]"), QString(QChar(0xB0)))), 4, 0);

    for (const auto& entry : cEdits) {
        auto* const edit = new QLineEdit;
        edit->setStyleSheet("QLineEdit {background-color: rgb(255, 255, 255);}");
        edit->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed); // as wide as its label
        grid->addWidget(edit, entry.row, entry.column);
        mEdits.append(edit);
        connect(edit, &QLineEdit::editingFinished, this, [this, id = mEdits.size()] { slotEditFinished(id); });
    }

    auto* const singleStep = new QCheckBox(tr("single step"));
    singleStep->setChecked(pq2Data().singleStep);
    connect(singleStep, &QCheckBox::stateChanged, this, &CProgrammGroup::slotSingleStep);
    grid->addWidget(singleStep, 5, 1);
    return grid;
}

QLayout* CProgrammGroup::createButtons()
{
    auto* const line = new QHBoxLayout;
    line->setSpacing(0);
    for (const auto& entry : cButtons) {
        auto* const button = new CIconButton(iconOf(entry.onImage, entry.offImage, entry.disabledImage), 48, 64);
        button->setToolTip(tr(entry.toolTip));
        button->setShortcut(tr(entry.shortcut));
        connect(button, &CIconButton::clicked, this, [this, id = mButtons.size()] { slotButtonClicked(id); });
        line->addWidget(button);
        mButtons.append(button);
    }
    line->addStretch();
    return line;
}

// --- Showing ---

void CProgrammGroup::showPlacement()
{
    bool isNew = false;
    for (int i = 0; i < mEdits.size(); ++i) {
        const double value = settings().*cEdits[i].value;
        isNew |= mEdits[i]->text().toDouble() != value;
        mEdits[i]->setText(textOf(value));
    }
    if (isNew)
        tellOfNextLoading();
}

void CProgrammGroup::updateButtons(int aClicked, int aEnabled)
{
    for (int id = 0; id < mButtons.size(); ++id) {
        mButtons[id]->setChecked(aClicked >> id & 1);
        const bool isEnabled = aEnabled >> id & 1;
        if (!isEnabled && mButtons[id] == window()->focusWidget())
            mButtons[eStart]->setFocus(); // so that the space bar pauses; Qt would take whatever comes next
        mButtons[id]->setEnabled(isEnabled);
    }
}

void CProgrammGroup::setFileName(const QString& aFileName)
{
    mpFileName->setText(aFileName.isEmpty() ? tr("---") : aFileName);
}

// --- Entries ---

// The ids count from 1.
void CProgrammGroup::slotEditFinished(int aId)
{
    QLineEdit* const edit = mEdits.value(aId - 1);
    if (!edit)
        return;
    const auto& entry = cEdits[aId - 1];
    bool isNumber = false;
    const double value = edit->text().toDouble(&isNumber);
    const double before = settings().*entry.value;
    const bool isValid = isNumber && value >= entry.lowest && value <= entry.highest;
    if (!isValid) {
        edit->setText(textOf(before));
    } else if (value != before) {
        pq2Data().configuration.change([&](SConfiguration& values) { values.PROGRAMM.*entry.value = value; });
        tellOfNextLoading();
    }
}

void CProgrammGroup::slotSingleStep(int aState)
{
    pq2Data().singleStep = aState != 0;
}

// --- Buttons ---

void CProgrammGroup::slotButtonClicked(int aId)
{
    if (aId == eStart) // which the click has toggled already
        giveCommand(mButtons[eStart]->isChecked() ? PQ2_START : PQ2_PAUSE, "start programm. result: %1 ");
    else if (aId == eRewind)
        giveCommand(PQ2_REWIND, "rewind programm. result: %1 ");
    else if (aId == eLoad && !isBusy(mEngine))
        askForFile();
}

void CProgrammGroup::giveCommand(int command, const QString& report)
{
    if (const int refusal = mEngine.doProgramCommand(u16(command)))
        showMessage(eInformation, fill(report, refusal));
}

void CProgrammGroup::askForFile()
{
    if (!mpFileDialog) {
        mpFileDialog = new CFileDialog(this);
        connect(mpFileDialog, &CFileDialog::accepted, this, &CProgrammGroup::loadChosenFile);
    }
    mpFileDialog->fillFrom(settings());
    mpFileDialog->open();
}

void CProgrammGroup::loadChosenFile()
{
    if (isBusy(mEngine)) // the host may have started it meanwhile
        return;
    SProgramSettings chosen = settings();
    mpFileDialog->storeIn(chosen);
    pq2Data().configuration.change([&](SConfiguration& values) { values.PROGRAMM = chosen; });

    const int result = mEngine.loadGerberFile(chosen.LastGerberFileName, chosen.LastFilePath, chosen.ROTATE,
                                              chosen.STEPS_X, chosen.STEPS_Y, chosen.STEPWIDTH_X, chosen.STEPWIDTH_Y);
    if (result == eERR_SG_CmdBusy) // the host was quicker: the old product is being drilled
        return reportBusy();
    // Why a file was refused stands in the message log.
    updateButtons(0, result == PQ2_OK ? CProduct::eStartButton | CProduct::eLoadButton : CProduct::eLoadButton);
    setFileName(result == PQ2_OK ? chosen.LastGerberFileName : QString());
}
