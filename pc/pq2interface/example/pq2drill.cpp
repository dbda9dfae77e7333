// A host program that drills a plate, here with pulses of 100 µs for tool 10 and 200 µs for tool 11:
//
//   pq2drill DRILL_FILE 10=100 11=200
//
// "pause", "resume", "rewind" and "abort" can be typed while it runs, and Ctrl-C aborts, too. It talks on the standard
// error, as the library does on the standard output.
#include "PQ2_Interface.h"
#include "z7tScannerCard.h"

#include <QAbstractButton>
#include <QApplication>
#include <QFileDialog>
#include <QPlainTextEdit>

#include <atomic>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <poll.h>

namespace {

constexpr int cX = 0, cY = 1;
constexpr int cStage = 1 << cX | 1 << cY;
constexpr int cAllDrives = 0b1111;
constexpr double cFlyVelocity = 10; // mm/s

// Also what the controller has refused: that succeeds as a call, and leaves its drive faulty.
void check(const char* step, int result)
{
    for (const int drive : { cX, cY }) {
        if (result <= PQ2_PENDING && PQ2_getError(drive) != 0)
            result = PQ2_getError(drive);
    }
    std::fprintf(stderr, "%s: %d\n", step, result);
    if (result != PQ2_OK) {
        PQ2_enableVoltage(cStage, 0);
        PQ2_releaseLibrary();
        std::exit(EXIT_FAILURE);
    }
}

std::map<int, double> pulseTimes; // of each tool, in µs. Without one it fires nothing
std::atomic<uint32_t> productionResult { 0 };
std::atomic<bool> isInterrupted { false };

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

template<typename Widget>
Widget* find(const QString& toolTip = {})
{
    for (QWidget* widget : QApplication::allWidgets()) {
        if (auto* found = qobject_cast<Widget*>(widget); found && found->toolTip() == toolTip)
            return found;
    }
    return nullptr;
}

// What is new in the message log of the test window: what was read, and at the end what wasn't drilled.
void showMessages()
{
    static int shown = 0;
    QApplication::processEvents();
    QString messages;
    for (QWidget* widget : QApplication::allWidgets()) {
        if (const auto* log = qobject_cast<QPlainTextEdit*>(widget))
            messages += log->toPlainText();
    }
    std::fprintf(stderr, "%s\n", qPrintable(messages.mid(shown)));
    shown = messages.size();
}

// Only the test window can load a file. It does so without a display, too.
void load(const QString& drillFile)
{
    find<QAbstractButton>("load programm")->click();
    auto* const dialog = find<QFileDialog>();
    dialog->selectFile(drillFile);
    QMetaObject::invokeMethod(dialog, "accept");
    showMessages();
}

void obeyKeyboard()
{
    constexpr struct {
        const char* word;
        int command;
    } cCommands[] = {
        { "pause\n", PQ2_PAUSE }, { "resume\n", PQ2_RESUME }, { "rewind\n", PQ2_REWIND }, { "abort\n", PQ2_ABORT }
    };

    static pollfd keyboard = { 0, POLLIN, 0 };
    char line[80];
    if (poll(&keyboard, 1, 100) <= 0)
        return;
    if (!std::fgets(line, sizeof line, stdin)) {
        keyboard.fd = -1; // nobody types
        return;
    }
    for (const auto& [word, command] : cCommands) {
        if (qstrcmp(line, word) == 0)
            std::fprintf(stderr, "%d\n", PQ2_doProgramCommand(command));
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

} // namespace

int main(int argc, char** argv)
{
    for (int i = 2; i < argc; ++i) {
        const QStringList words = QString(argv[i]).split('=');
        pulseTimes[words.first().toInt()] = words.last().toDouble();
    }
    if (pulseTimes.empty() || !QFile::exists(argv[1])) { // the window would ask for a file, and nobody could answer
        std::fputs("usage: pq2drill DRILL_FILE TOOL=PULSE_TIME...\n"
                   "The file has to exist, and each tool needs its pulse time in µs.\n",
                   stderr);
        return 2;
    }
    std::signal(SIGINT, [](int) { isInterrupted = true; });
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("QT_LOGGING_RULES", "*=false"); // what windows miss there
    const QApplication application(argc, argv);
    PQ2_initializeLibrary(0, nullptr, nullptr, nullptr, 0, 0);
    const int connected = PQ2_connect(nullptr);
    PQ2_cancelCommand(cAllDrives); // what an earlier host, or a machine stop, has left behind
    PQ2_resetFault(cAllDrives);
    check("connect", connected);
    check("power on", PQ2_enableVoltage(cStage, 1));
    check("home", PQ2_doHoming(cStage));

    // The pulses that tell the scanner card where the stage is, one each µm. The controller forgets them when it ends.
    for (const int drive : { cX, cY })
        check("encoder pulses", PQ2_setEncEmulation(drive, 2, 1, 0, 0));
    PQ2_setFlyVelocity(cFlyVelocity);

    tPQ2_Callbacks callbacks = {};
    callbacks.toolChange = setUpTool;
    callbacks.end = noteEnd;
    PQ2_installOemCallBackFunctions(&callbacks);
    load(QFileInfo(argv[1]).absoluteFilePath());
    check("start", PQ2_doProgramCommand(PQ2_START));
    int holes = 0;
    for (bool hasEnded = false; !hasEnded;) {
        obeyKeyboard();
        if (isInterrupted.exchange(false))
            PQ2_doProgramCommand(PQ2_ABORT);
        hasEnded = PQ2_getProgramState() == PQ2_IDLE;
        holes += showShots();
    }
    showMessages();
    std::fprintf(stderr, "holes fired: %d\nend: %u\n", holes, productionResult.load());
    check("power off", PQ2_enableVoltage(cStage, 0));
    PQ2_releaseLibrary();
    return productionResult == 0 ? EXIT_SUCCESS : EXIT_FAILURE;
}
