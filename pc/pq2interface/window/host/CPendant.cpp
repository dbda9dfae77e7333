// What each button calls. Switching, homing and stopping concern all drives, jogging the chosen one.
#include "CPendant.h"

#include "PQ2_Interface.h"

#include <QApplication>
#include <QComboBox>
#include <QLabel>
#include <QMainWindow>
#include <QPointer>
#include <QSpinBox>
#include <QToolButton>

namespace {

constexpr uint16_t cMaxDrives = 8;
constexpr uint16_t cStage = 0b11;                     // the drives that a product needs
constexpr double cSteps[] = { 0.01, 0.1, 1, 10, 50 }; // mm
constexpr double cFirstStep = 10;

// Offline it takes all, and the call that gets them says what is wrong.
uint16_t allDrives()
{
    uint16_t drives = 0;
    double position = 0;
    for (uint16_t drive = 0; drive < cMaxDrives && PQ2_getPosition(drive, &position) != PQ2_ILLEGAL_DRIVE; ++drive)
        drives |= 1 << drive;
    return drives;
}

// A command that the controller refuses succeeds as a call: the drive has the reason. PQ2_PENDING has the number of a
// drive's error, but isn't one.
int outcomeOf(int result, uint16_t drives)
{
    for (uint16_t drive = 0; drive < cMaxDrives; ++drive) {
        if (const int fault = drives >> drive & 1 ? PQ2_getError(drive) : 0)
            return fault;
    }
    return result == PQ2_PENDING ? int(PQ2_BUSY) : result;
}

int onAllDrives(const std::function<int(uint16_t drives)>& command)
{
    const uint16_t drives = allDrives();
    return outcomeOf(command(drives), drives);
}

int jog(uint16_t drive, double way)
{
    double position = 0;
    const int refusal = PQ2_getPosition(drive, &position);
    return refusal ? refusal : outcomeOf(PQ2_goPosition(drive, position + way), 1 << drive);
}

QString textOf(int result)
{
    uint16_t text[1024];
    PQ2_getErrorMessageU16(uint32_t(result), text);
    return QString::fromUtf16(text);
}

// --- The product ---

QPointer<QLabel> productState; // only for the thread of the widgets

// Why a product can't go on with the drive.
int obstacleOf(uint16_t drive)
{
    if (const int error = PQ2_getError(drive))
        return error;
    const uint16_t ofStage = 1 << drive & cStage; // the others may be off
    const int off = PQ2_isTurnedOn(ofStage);
    return off ? off : PQ2_isCalibrated(ofStage);
}

QString stageFault()
{
    if (PQ2_isFaulty(cStage) == PQ2_NO_CONNECTION)
        return "stage fault, " + textOf(PQ2_NO_CONNECTION);
    QString text = "stage fault";
    const uint16_t drives = allDrives();
    for (uint16_t drive = 0; drives >> drive; ++drive) {
        if (const int obstacle = obstacleOf(drive))
            text += QString(", drive %1: %2").arg(QString::number(drive), textOf(obstacle));
    }
    return text;
}

// The results aren't message numbers.
QString endOf(uint32_t result)
{
    switch (result) {
    case PQ2_OK:
        return "finished";
    case PQ2_STAGE_FAULT:
        return stageFault();
    case PQ2_TIME_OUT:
        return "time-out, the stage didn't arrive";
    case PQ2_REWIND:
        return "begins anew";
    default:
        return "aborted";
    }
}

// Queued, because a release waits for the callbacks; the window may be gone before the text gets there.
int showProduct(const QString& text)
{
    const auto show = [text = "Product" + text] {
        if (!productState)
            return;
        productState->setText(text);
        productState->setToolTip(text);
    };
    QMetaObject::invokeMethod(qApp, show, Qt::QueuedConnection);
    return 0;
}

constexpr tPQ2_Callbacks cCallbacks = {
    [](uint16_t, uint32_t) { return showProduct(" ..."); }, // else the end of the last one would stay in sight
    [](uint32_t result) { return showProduct(": " + endOf(result)); },
    nullptr,
    nullptr,
    nullptr,
    nullptr,
};

} // namespace

CPendant* CPendant::attach()
{
    for (QWidget* const widget : QApplication::topLevelWidgets()) {
        if (auto* const window = qobject_cast<QMainWindow*>(widget); window && window->isVisible()) {
            auto* const pendant = new CPendant;
            window->addToolBar(pendant);
            return pendant;
        }
    }
    return nullptr;
}

CPendant::CPendant() : QToolBar("Pendant"), mpState(new QLabel)
{
    setMovable(false);
    setStyleSheet("QToolBar { spacing: 4px; padding: 2px 8px; }");
    mThreads.setMaxThreadCount(2); // a command, and the stop that ends it

    const auto addForAll = [this](const QString& name, int (*command)(uint16_t drives)) {
        addCommand(name, [command] { return [command] { return onAllDrives(command); }; });
    };
    addForAll("Power on", [](uint16_t drives) { return PQ2_enableVoltage(drives, 1); });
    addForAll("Power off", [](uint16_t drives) { return PQ2_enableVoltage(drives, 0); });
    addForAll("Home", PQ2_doHoming);
    addForAll("Reset faults", PQ2_resetFault);
    addSeparator();
    addJogging();
    addSeparator();
    addAction("Stop", this, [this] {
        mWasStopped = true;
        mThreads.start([] {
            PQ2_doProgramCommand(PQ2_ABORT);
            if (PQ2_getProgramState() == PQ2_IDLE) // a production ends its own motion
                PQ2_cancelCommand(allDrives());
        });
    });
    addSeparator();
    mpState->setObjectName("PendantState");
    addWidget(mpState);
    addSeparator();
    addProductState();

    for (QToolButton* const button : findChildren<QToolButton*>())
        button->setAutoRaise(false);
}

CPendant::~CPendant()
{
    PQ2_installOemCallBackFunctions(nullptr);
}

void CPendant::addJogging()
{
    auto* const drive = new QSpinBox;
    drive->setRange(0, cMaxDrives - 1);
    drive->setPrefix("drive ");
    addWidget(drive);

    auto* const step = new QComboBox;
    for (const double way : cSteps)
        step->addItem(QString("%1 mm").arg(way), way);
    step->setCurrentIndex(step->findData(cFirstStep));
    addWidget(step);

    for (const int sign : { -1, 1 }) {
        addCommand(sign < 0 ? "Jog -" : "Jog +", [=] {
            return [number = uint16_t(drive->value()), way = sign * step->currentData().toDouble()] {
                return jog(number, way);
            };
        });
    }
}

// A toolbar hides what doesn't fit. This takes the room that is left, and its tool tip has the whole text.
void CPendant::addProductState()
{
    productState = new QLabel;
    productState->setObjectName("ProductState");
    productState->setMinimumWidth(1);
    productState->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    addWidget(productState);
    PQ2_installOemCallBackFunctions(&cCallbacks);
}

// The job is made at the click, in the thread of the widgets.
void CPendant::addCommand(const QString& name, const std::function<Job()>& makeJob)
{
    mCommands += addAction(name, this, [this, name, makeJob] {
        if (PQ2_getProgramState() == PQ2_IDLE)
            start(name, makeJob());
        else
            showState(name + ": not during a production", true);
    });
}

void CPendant::connectToController()
{
    start("Connect", [] { return PQ2_connect(nullptr); });
}

void CPendant::start(const QString& name, const Job& job)
{
    mWasStopped = false;
    showState(name + " ...", false);
    mThreads.start([this, name, job] {
        const int result = job();
        if (result != PQ2_NO_CONNECTION && !mPlotKnowsMachine) // the controller may come later than the host
            mPlotKnowsMachine = PQ2_adaptGui(0) == PQ2_OK;
        QMetaObject::invokeMethod(this, [this, name, result] {
            const char* const success = mWasStopped ? "stopped" : "done"; // a cancelled move ends without an error
            showState(name + ": " + (result == PQ2_OK ? success : textOf(result)), true);
        });
    });
}

void CPendant::showState(const QString& text, bool isFree)
{
    mpState->setText(text);
    for (QAction* const command : qAsConst(mCommands))
        command->setEnabled(isFree);
}
