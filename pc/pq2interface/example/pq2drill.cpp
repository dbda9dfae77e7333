// A host program that drills a plate, here with pulses of 100 µs for tool 10 and 200 µs for tool 11:
//
//   pq2drill DRILL_FILE 10=100 11=200
//
// Without tools it only reads the file, and says how the plate would lie. "pause", "resume", "rewind" and "abort" can be
// typed while it runs. After Ctrl-C nothing begins to move, and what moves is stopped. It talks on the standard error,
// as the library does on the standard output.
#include "PQ2_Interface.h"
#include "z7tScannerCard.h"

#include <QAbstractButton>
#include <QApplication>
#include <QCheckBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QRegularExpression>
#include <QSpinBox>

#include <atomic>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <future>
#include <map>
#include <poll.h>

namespace {

constexpr int cX = 0, cY = 1;
constexpr int cStage = 1 << cX | 1 << cY;
constexpr int cDrives = 4;
constexpr int cAllDrives = (1 << cDrives) - 1;
constexpr double cFlyVelocity = 10;   // mm/s
constexpr double cShortestPulse = 10; // µs

constexpr int cMachineStop = 280;

std::map<int, double> pulseTimes;   // of each tool, in µs. Without one it fires nothing
std::map<int, uint32_t> toldFaults; // of each drive, since the last reset
std::atomic<uint32_t> productionResult { PQ2_ABORT };
std::atomic<bool> isInterrupted { false };

// --- The stage ---

// Also when the machine stop isn't armed: then nothing else would keep the stage from moving.
bool isDoorOpen()
{
    constexpr uint32_t cStopCauses = 0x3805; // an object of the controller
    constexpr uint16_t cStoppingInput = 1 << 14;
    uint16_t causes = 0;
    PQ2_readObject(0, cStopCauses, 0, sizeof causes, &causes);
    if (causes & cStoppingInput)
        std::fputs("The door is open, or another stopping input isn't as it should be.\n", stderr);
    return causes & cStoppingInput;
}

void tellWhetherArmed()
{
    constexpr uint32_t cControl = 0x1310, cStoppingMask = 0x13CC, cReaction = 0x13CA; // objects of the controller
    constexpr uint8_t cIsArmed = 1 << 6;
    uint8_t control = cIsArmed;
    uint32_t inputs = 1;
    PQ2_readObject(0, cControl, 0, sizeof control, &control);
    PQ2_readObject(0, cStoppingMask, 0, sizeof inputs, &inputs);
    uint8_t reactions[] = { 1, 1 };
    for (const int drive : { cX, cY })
        PQ2_readObject(drive, cReaction, 0, sizeof reactions[drive], &reactions[drive]);
    if (!(control & cIsArmed))
        std::fputs("The machine stop isn't armed, so an open door stops nothing.\n", stderr);
    else if (inputs == 0)
        std::fputs("No input stops the machine, so an open door stops nothing.\n", stderr);
    else if (reactions[cX] == 0 || reactions[cY] == 0)
        std::fputs("An open door doesn't stop both X and Y: neither may have FAULT_REACTION_MODE 0.\n", stderr);
}

// A command that the controller refuses succeeds as a call, and leaves its drive faulty.
bool report(const char* step, int result)
{
    for (const int drive : { cX, cY }) {
        if (result <= PQ2_PENDING && PQ2_getError(drive) != 0)
            result = PQ2_getError(drive);
    }
    std::fprintf(stderr, "%s: %d\n", step, result);
    if (result == cMachineStop)
        isDoorOpen();
    return result == PQ2_OK;
}

// After Ctrl-C no step begins, and the one that runs is cancelled.
bool run(const char* step, const std::function<int()>& command)
{
    auto running = std::async(std::launch::async, [&] { return isInterrupted ? int(PQ2_ABORT) : command(); });
    while (running.wait_for(std::chrono::milliseconds(10)) != std::future_status::ready) {
        if (isInterrupted)
            PQ2_cancelCommand(cStage);
    }
    const int result = running.get();
    if (!isInterrupted)
        return report(step, result);
    std::fprintf(stderr, "%s: interrupted\n", step);
    return false;
}

bool connect()
{
    return run("connect", [] {
        const int result = PQ2_connect(nullptr);
        PQ2_cancelCommand(cAllDrives); // what an earlier host, or a machine stop, has left behind
        PQ2_resetFault(cAllDrives);
        return result;
    });
}

bool switchOn()
{
    return run("power on", [] { return PQ2_enableVoltage(cStage, 1); });
}

bool home()
{
    // The pulses tell the scanner card where the stage is, one each µm. The controller forgets them when it ends.
    const auto setUpPulses = [](int drive) {
        return run("encoder pulses", [=] { return PQ2_setEncEmulation(drive, 2, 1, 0, 0); });
    };
    return run("home", [] { return PQ2_doHoming(cStage); }) && setUpPulses(cX) && setUpPulses(cY);
}

// A reset wipes out what the drives show, so the operator must have read it before.
bool isAnyFaultNew()
{
    constexpr uint32_t cOwnFault = 0x0D41; // an object of each drive; PQ2_getError may know only of the machine stop
    bool isNew = false;
    for (int drive = 0; drive < cDrives; ++drive) {
        uint32_t fault = PQ2_getError(drive);
        if (fault == cMachineStop)
            PQ2_readObject(drive, cOwnFault, 0, sizeof fault, &fault);
        if (fault == 0 || std::exchange(toldFaults[drive], fault) == fault)
            continue;
        char text[256];
        PQ2_getErrorMessageU8(fault, text);
        std::fprintf(stderr, "Drive %d has fault %u, %s. Take away its cause, then type the same again.\n", drive,
                     fault, text);
        isNew = true;
    }
    return isNew;
}

// Whatever has stopped the machine in a pause, such as the door: that must be over first.
bool isReadyAgain()
{
    if (isDoorOpen() || isAnyFaultNew())
        return false;
    if (PQ2_isFaulty(cAllDrives))
        PQ2_resetFault(cAllDrives);
    toldFaults.clear();
    return switchOn() && (PQ2_isCalibrated(cStage) == PQ2_OK || home());
}

// --- The drill file ---

template<typename Widget>
Widget* find(const QString& toolTip)
{
    for (QWidget* widget : QApplication::allWidgets()) {
        if (auto* found = qobject_cast<Widget*>(widget); found && found->toolTip() == toolTip)
            return found;
    }
    return nullptr;
}

// What is new in the message log of the test window: what was read, and at the end what wasn't drilled.
QString showMessages()
{
    static int shown = 0;
    QApplication::processEvents();
    QString messages;
    for (QWidget* widget : QApplication::allWidgets()) {
        if (const auto* log = qobject_cast<QPlainTextEdit*>(widget))
            messages += log->toPlainText();
    }
    const QString added = messages.mid(shown);
    shown = messages.size();
    std::fprintf(stderr, "%s\n", qPrintable(added));
    return added;
}

// The settings that place the plate are those of the last one, whoever has drilled it.
void showPlacement(const QWidget& group, const QFileDialog& dialog)
{
    const auto edits = group.findChildren<QLineEdit*>(QString(), Qt::FindDirectChildrenOnly);
    const auto counts = dialog.findChildren<QSpinBox*>();
    const std::pair<const char*, double> settings[] = {
        { "ROTATE", dialog.findChild<QCheckBox*>()->isChecked() },
        { "ANGLE", edits[2]->text().toDouble() },
        { "OFFSET_X", edits[0]->text().toDouble() },
        { "OFFSET_Y", edits[1]->text().toDouble() },
        { "STEPS_X", counts[0]->value() },
        { "STEPS_Y", counts[1]->value() },
    };
    QString changes;
    for (const auto& [key, value] : settings) {
        if (value != 0)
            changes += QString("  manual/set %1 0      # now %2\n").arg(key).arg(value);
    }
    if (changes.isEmpty())
        std::fputs("plate: as in the file\n", stderr);
    else
        std::fprintf(stderr, "plate: NOT as in the file. It would be after\n%s", qPrintable(changes));
}

// Only the test window can load a file. It does so without a display, too.
bool load(const QString& drillFile)
{
    auto* const button = find<QAbstractButton>("load programm");
    button->click();
    auto* const dialog = find<QFileDialog>({});
    dialog->selectFile(drillFile);
    QMetaObject::invokeMethod(dialog, "accept");
    const QString messages = showMessages();
    const bool isLoaded = find<QAbstractButton>("start/pause programm")->isEnabled();
    if (!isLoaded || messages.contains("holes outside")) { // the others would be drilled
        std::fputs("The file can't be drilled: the lines above say why.\n", stderr);
        return false;
    }
    showPlacement(*button->parentWidget(), *dialog);
    return true;
}

// --- Drilling ---

int setUpTool(uint16_t /*head*/, uint16_t number, tPQ2_Tool* tool)
{
    tool->pulseTime = pulseTimes[number];
    return 0;
}

int noteEnd(uint32_t result)
{
    productionResult = result;
    return 0;
}

void obeyKeyboard(bool& isPauseAsked)
{
    constexpr struct {
        const char* word;
        int command;
    } cCommands[] = {
        { "pause", PQ2_PAUSE }, { "resume", PQ2_RESUME }, { "rewind", PQ2_REWIND }, { "abort", PQ2_ABORT }
    };

    static pollfd keyboard = { 0, POLLIN, 0 };
    char line[80];
    if (poll(&keyboard, 1, 100) <= 0)
        return;
    if (!std::fgets(line, sizeof line, stdin)) {
        keyboard.fd = -1; // nobody types
        return;
    }
    const QByteArray typed = QByteArray(line).trimmed();
    for (const auto& [word, command] : cCommands) {
        if (typed != word)
            continue;
        const bool goesOn = command == PQ2_RESUME || command == PQ2_REWIND;
        if (goesOn && PQ2_getProgramState() == PQ2_PAUSED && !isReadyAgain())
            return;
        const int result = PQ2_doProgramCommand(command);
        std::fprintf(stderr, "%s: %d\n", word, result);
        if (result == PQ2_OK)
            isPauseAsked = command == PQ2_PAUSE;
        return;
    }
    std::fputs("Type pause, resume, rewind or abort.\n", stderr);
}

void showErrors()
{
    for (const int drive : { cX, cY }) {
        char text[256];
        if (const int error = PQ2_getError(drive)) {
            PQ2_getErrorMessageU8(error, text);
            std::fprintf(stderr, "drive %d: %d, %s\n", drive, error, text);
        }
    }
}

// The simulated card knows where it has fired. Returns the number of new holes.
int showShots()
{
    constexpr double cBitsPerMm = 10485.76;
    int holes = 0;
    for (const SScannerShot& shot : scannercard_takeShots(1)) {
        if (shot.period == 0)
            continue;
        std::fprintf(stderr, "%8.3f %8.3f mm %4u µs\n", shot.x / cBitsPerMm, shot.y / cBitsPerMm, 10 * shot.period);
        ++holes;
    }
    return holes;
}

void drill()
{
    tPQ2_Callbacks callbacks = {};
    callbacks.toolChange = setUpTool;
    callbacks.end = noteEnd;
    PQ2_installOemCallBackFunctions(&callbacks);
    PQ2_setFlyVelocity(cFlyVelocity);
    if (isInterrupted)
        return;
    std::fprintf(stderr, "start: %d\n", PQ2_doProgramCommand(PQ2_START));

    int holes = 0;
    bool isPauseAsked = false;
    for (int idle = 0; idle < 2;) { // a rewind is idle for a moment, too
        obeyKeyboard(isPauseAsked);
        if (isInterrupted) {
            PQ2_doProgramCommand(PQ2_ABORT);
            PQ2_cancelCommand(cStage);
        }
        const int state = PQ2_getProgramState();
        holes += showShots();
        if (state == PQ2_PAUSED && std::exchange(isPauseAsked, false))
            std::fputs("The stage stands still, and nothing is fired until you type resume or rewind.\n", stderr);
        idle = state == PQ2_IDLE ? idle + 1 : 0;
    }
    showMessages();
    std::fprintf(stderr, "holes fired: %d\nend: %u\n", holes, productionResult.load());
    showErrors();
}

// --- Arguments ---

bool refuse(const char* argument, const char* reason)
{
    std::fprintf(stderr, "'%s' %s\n", argument, reason);
    return false;
}

bool readPulseTime(const char* argument)
{
    static const QRegularExpression cForm(R"(^\s*(\d{1,3})\s*=\s*(\d{1,9}(\.\d*)?(e\d)?)\s*$)");
    const QRegularExpressionMatch match = cForm.match(argument);
    if (!match.hasMatch())
        return refuse(argument, "isn't a tool with its pulse time in µs. Write 10=100, and a blank before the next.");
    const double time = match.captured(2).toDouble();
    if (time < cShortestPulse)
        return refuse(argument, "would fire nothing: a pulse has at least 10 µs. Leave out a tool that isn't to fire.");
    return pulseTimes.emplace(match.captured(1).toInt(), time).second
           || refuse(argument, "names a tool a second time.");
}

} // namespace

int main(int argc, char** argv)
{
    constexpr int cWrongArguments = 2;
    if (argc < 2) {
        std::fputs("usage: pq2drill DRILL_FILE TOOL=PULSE_TIME...     with the times in µs\n", stderr);
        return cWrongArguments;
    }
    const QFileInfo drillFile(argv[1]);
    if (!drillFile.isFile()) { // the window would ask for another, and nobody could answer
        refuse(argv[1], "is no file.");
        return cWrongArguments;
    }
    if (!std::all_of(argv + 2, argv + argc, readPulseTime))
        return cWrongArguments;

    for (const int signal : { SIGINT, SIGTERM, SIGHUP, SIGPIPE }) // the last one when nobody reads what it says
        std::signal(signal, [](int) { isInterrupted = true; });
    std::setvbuf(stdin, nullptr, _IONBF, 0); // poll() knows nothing of lines that wait in a buffer
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("QT_LOGGING_RULES", "*=false"); // what windows miss there
    const QApplication application(argc, argv);
    PQ2_initializeLibrary(0, nullptr, nullptr, nullptr, 0, 0);
    bool isOff = false;
    const bool isLoaded = load(drillFile.absoluteFilePath());
    if (isLoaded && pulseTimes.empty()) {
        std::fputs("To drill it, name each tool with its pulse time in µs, such as 10=100.\n", stderr);
    } else if (isLoaded && connect()) {
        tellWhetherArmed();
        if (switchOn() && home())
            drill();
        PQ2_cancelCommand(cStage);
        isOff = report("power off", PQ2_enableVoltage(cStage, 0));
    }
    PQ2_releaseLibrary();
    return productionResult == 0 && isOff ? EXIT_SUCCESS : EXIT_FAILURE;
}
