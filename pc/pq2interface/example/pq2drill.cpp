// A host program that drills a plate:  pq2drill DRILL_FILE
//
// "pause", "resume", "rewind" and "abort" can be typed while it runs. It talks on the standard error, as the library does
// on the standard output.
#include "PQ2_Interface.h"
#include "z7tScannerCard.h"

#include <QAbstractButton>
#include <QApplication>
#include <QFileDialog>
#include <QPlainTextEdit>

#include <cstdio>
#include <cstdlib>
#include <poll.h>

namespace {

constexpr int cX = 0, cY = 1;
constexpr int cStage = 1 << cX | 1 << cY;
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
        PQ2_releaseLibrary();
        std::exit(EXIT_FAILURE);
    }
}

// A tool without a pulse time fires nothing.
int setUpTool(uint16_t /*head*/, uint16_t number, tPQ2_Tool* tool)
{
    tool->pulseTime = number == 10 ? 100 : 200; // µs, in steps of 10
    return 0;
}

int tellEnd(uint32_t result)
{
    std::fprintf(stderr, "end: %u\n", result);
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

// Only the test window can load a file. It does so without a display, too, and tells in its message log what was read.
void load(const QString& drillFile)
{
    find<QAbstractButton>("load programm")->click();
    auto* const dialog = find<QFileDialog>();
    dialog->selectFile(drillFile);
    QMetaObject::invokeMethod(dialog, "accept");
    QApplication::processEvents();
    std::fprintf(stderr, "%s\n", qPrintable(find<QPlainTextEdit>()->toPlainText()));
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

// The simulated card knows where it has fired.
void showShots()
{
    constexpr double cBitsPerMm = 10485.76;
    for (const SScannerShot& shot : scannercard_takeShots(1))
        std::fprintf(stderr, "%8.3f %8.3f mm %4u µs\n", shot.x / cBitsPerMm, shot.y / cBitsPerMm, 10 * shot.period);
}

} // namespace

int main(int argc, char** argv)
{
    if (argc != 2 || !QFile::exists(argv[1])) {
        std::fputs("usage: pq2drill DRILL_FILE\n", stderr);
        return 2;
    }
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("QT_LOGGING_RULES", "*=false"); // what windows miss there
    const QApplication application(argc, argv);
    PQ2_initializeLibrary(0, nullptr, nullptr, nullptr, 0, 0);
    check("connect", PQ2_connect(nullptr));
    check("power on", PQ2_enableVoltage(cStage, 1));
    check("home", PQ2_doHoming(cStage));

    // The pulses that tell the scanner card where the stage is, one each µm. The controller forgets them when it ends.
    for (const int drive : { cX, cY })
        check("encoder pulses", PQ2_setEncEmulation(drive, 2, 1, 0, 0));
    PQ2_setFlyVelocity(cFlyVelocity);

    tPQ2_Callbacks callbacks = {};
    callbacks.toolChange = setUpTool;
    callbacks.end = tellEnd;
    PQ2_installOemCallBackFunctions(&callbacks);
    load(QFileInfo(argv[1]).absoluteFilePath());
    check("start", PQ2_doProgramCommand(PQ2_START));
    while (PQ2_getProgramState() != PQ2_IDLE) {
        obeyKeyboard();
        showShots();
    }
    showShots();
    check("power off", PQ2_enableVoltage(cStage, 0));
    PQ2_releaseLibrary();
    return EXIT_SUCCESS;
}
