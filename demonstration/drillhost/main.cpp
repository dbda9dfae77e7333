// The host of the demonstration: from a machine that is switched off to a drilled product, told on the way.
//
//   drillhost DRILL_FILE REPORT_FILE
//
// The story goes to the standard error, because the library talks on the standard output. No exported function loads a
// drill file, so this host links the library's modules. After Ctrl-C it ends its step and switches the drives off.
#include "CPQ2_Data.h"
#include "CProduct.h"
#include "CProgress.h"
#include "Fill.h"
#include "z7tDrives.h"
#include "z7tScannerCard.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QFileInfo>

#include <csignal>
#include <fstream>

namespace {

constexpr u16 cX = 0, cY = 1, cZ = 2;
constexpr u16 cAllDrives = 0b1111;
constexpr double cTravelVelocity = 100; // mm/s

constexpr u32 cCard = 1;
constexpr double cCardTimeUnit = 10; // µs

constexpr u32 cEtherCatState = 0x3B10; // an object of the controller
constexpr u8 cEtherCatOperates = 3;
constexpr u8 cDistanceSensor = 0; // its place on that bus
constexpr i32 cInFocus = 200;     // nm

constexpr int cLookEvery = 50;    // ms
constexpr int cPatience = 60'000; // ms

std::atomic<bool> isInterrupted { false };
std::atomic<u32> productionResult { 0 };

struct SFailure {
    QString text;
};
struct SInterruption {
};

// --- Telling and waiting ---

void tell(const QString& text)
{
    std::fprintf(stderr, "    %s\n", qUtf8Printable(text));
}

void beginStep(const char* text)
{
    if (isInterrupted)
        throw SInterruption {};
    std::fprintf(stderr, "\n\033[1m%s\033[0m\n", text);
}

// A command that the controller refuses succeeds as a call, and leaves its drive faulty.
void check(int result)
{
    for (u16 drive = 0; result <= PQ2_PENDING && cAllDrives >> drive; ++drive) {
        if (const u16 fault = PQ2_getError(drive))
            throw SFailure { fill("Drive %1 has fault %2: %3", drive, fault, pq2Data().catalogue.getMessage(fault)) };
    }
    if (result == PQ2_PENDING) // has the number of a drive's error, but isn't one
        result = PQ2_BUSY;
    if (result != PQ2_OK)
        throw SFailure { fill("Result %1: %2", result, pq2Data().catalogue.getMessage(u32(result))) };
}

template<typename Condition>
void waitUntil(const char* what, Condition holds)
{
    for (const QDeadlineTimer deadline(cPatience); !holds(); QThread::msleep(cLookEvery)) {
        if (isInterrupted)
            throw SInterruption {};
        if (deadline.hasExpired())
            throw SFailure { fill("Waited in vain for %1.", what) };
    }
}

QString positionOf(u16 drive)
{
    return fill("%1 %2 mm", pq2Data().configuration.get().DRIVE[drive].NAME,
                QString::number(pq2Data().actualPosition(drive), 'f', 4));
}

// --- Making the machine ready ---

void switchOnAndHome()
{
    beginStep("A host program connects through the machine interface library.");
    check(PQ2_connect(nullptr));
    check(PQ2_setCycleTime(cLookEvery));

    beginStep("It switches the four drives on and homes them: each axis looks for the zero pulse of its encoder.");
    check(PQ2_enableVoltage(cAllDrives, 1));
    check(PQ2_doHoming(cAllDrives));
    tell(fill("%1, %2, %3", positionOf(cX), positionOf(cY), positionOf(cZ)));
}

void findFocus()
{
    beginStep("A distance sensor on the EtherCAT bus leads Z into the focus, and holds it there.");
    waitUntil("the EtherCAT bus", [] {
        u8 state = 0;
        check(PQ2_readObject(0, cEtherCatState, 0, sizeof state, &state));
        return state == cEtherCatOperates;
    });
    const double start = pq2Data().actualPosition(cZ);
    check(PQ2_startFocusControlCommand(cZ, cDistanceSensor, 0));
    waitUntil("the focus", [&] {
        i32 deviation = 0; // also before the first measurement
        check(PQ2_getResult(cZ, &deviation));
        return std::abs(deviation) <= cInFocus && std::abs(pq2Data().actualPosition(cZ) - start) > 0.01;
    });
    tell(positionOf(cZ));
}

// --- The product ---

// In µs, for a diameter in mm. This laser is a weak one, so that the eye can follow.
double pulseTimeFor(double diameter)
{
    return cCardTimeUnit * qRound(diameter * 4000);
}

constexpr tPQ2_Callbacks cCallbacks = {
    nullptr,
    [](u32 result) {
        productionResult = result;
        return 0;
    },
    nullptr,
    nullptr,
    [](u16, u16, tPQ2_Tool* tool) {
        tool->pulseTime = pulseTimeFor(tool->diameter);
        return 0;
    },
    nullptr,
};

// As the file has them: what the engine makes of them is to be inspected.
Spots holesIn(const QString& drillFile)
{
    QFile file(drillFile);
    const QByteArray text = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    CGerberReader reader(text, false);
    if (reader.parseGerber() != 0 || reader.holes.empty())
        throw SFailure { fill("No holes can be read from %1.", drillFile) };
    Spots holes;
    for (const SHole& hole : reader.holes)
        holes.push_back({ { hole.x, hole.y }, pulseTimeFor(reader.diameters[hole.tool]) });
    return holes;
}

// So that a shot misses its hole when the stage isn't really near it, whatever the controller reports.
void mountScannerOnTrueAxes()
{
    const double bitsPerIncrement = pq2Data().configuration.get().HEAD[0].SCALE / cUnitsPerMm;
    const auto bitsOf = [bitsPerIncrement](u16 drive) {
        const SDrivePanel& axis = board_drive(2 * drive);
        return qRound((axis.position - axis.firstZeroPulse) * bitsPerIncrement);
    };
    scannercard_mount(cCard, [bitsOf] { return SScannerPlace { bitsOf(cX), bitsOf(cY) }; });
}

void collectShots(Spots& shots)
{
    const double bitsPerMm = pq2Data().configuration.get().HEAD[0].SCALE;
    for (const SScannerShot& shot : scannercard_takeShots(cCard))
        shots.push_back({ QPointF(shot.x, shot.y) / bitsPerMm, shot.period * cCardTimeUnit });
}

Spots drill(const QFileInfo& drillFile, const Spots& holes)
{
    beginStep("The stage carries the scanner over the product, stripe by stripe, and the laser fires at the holes.");
    const std::shared_ptr<CProduct> engine = pq2Data().engine.get();
    check(engine->loadGerberFile(drillFile.fileName(), drillFile.path(), 0, 0, 0, 0, 0));
    check(PQ2_setTargetVelocity(cX, cTravelVelocity));
    check(PQ2_setTargetVelocity(cY, cTravelVelocity));
    check(PQ2_installOemCallBackFunctions(&cCallbacks));
    mountScannerOnTrueAxes();
    check(PQ2_doProgramCommand(PQ2_START));

    CProgress progress(stderr, holes, engine->layout()->bounds);
    Spots shots;
    for (bool hasEnded = false; !hasEnded; QThread::msleep(cLookEvery)) {
        if (isInterrupted)
            PQ2_doProgramCommand(PQ2_ABORT);
        hasEnded = PQ2_getProgramState() == PQ2_IDLE;
        collectShots(shots);
        progress.show(shots, { pq2Data().actualPosition(cX), pq2Data().actualPosition(cY) });
    }
    return shots;
}

// False when the product is no good. One that was broken off may lack holes.
bool report(std::ostream& out, const Spots& holes, const Spots& shots)
{
    const SInspection found = inspect(holes, shots);
    const int badShots = int(shots.size()) - found.goodHoles;
    out << fill(
               "%1 of the drill file's %2 holes were fired, each once and with the pulse of its tool; %3 other shots.\n"
               "The largest distance between a shot and its hole is %4 µm, with the stage where its axes really were.\n"
               "Within their reach, the simulated mirrors and their fly correction have no errors of their own.\n",
               found.goodHoles, holes.size(), badShots, QString::number(found.largestDeviation * 1000, 'f', 2))
               .toStdString();
    return badShots == 0 && (isInterrupted || shots.size() == holes.size());
}

void produce(const QString& drillFile, const char* reportFile)
{
    const Spots holes = holesIn(drillFile);
    switchOnAndHome();
    findFocus();
    const Spots shots = drill(drillFile, holes);

    std::ofstream out(reportFile);
    const bool isGood = report(out, holes, shots);
    check(PQ2_OK);
    if (productionResult != 0 && productionResult != PQ2_ABORT)
        throw SFailure { fill("The production ended with result %1.", productionResult.load()) };
    if (!isGood)
        throw SFailure { "The product differs from its drill file." };
}

void switchOff()
{
    if (!pq2Data().online)
        return;
    PQ2_cancelCommand(cAllDrives);
    const int result = PQ2_enableVoltage(cAllDrives, 0);
    tell(result == PQ2_OK ? "The drives are switched off." : PQ2_getLastMessageU8());
}

} // namespace

int main(int argc, char** argv)
{
    if (argc != 3) {
        std::fputs("usage: drillhost DRILL_FILE REPORT_FILE\n", stderr);
        return 2;
    }
    for (const int signal : { SIGINT, SIGTERM })
        std::signal(signal, [](int) { isInterrupted = true; });
    const QCoreApplication application(argc, argv); // with it the library makes no window
    PQ2_initializeLibrary(0, nullptr, nullptr, nullptr, 0, 0);

    int status = EXIT_SUCCESS;
    try {
        produce(QString::fromLocal8Bit(argv[1]), argv[2]);
    } catch (const SInterruption&) {
    } catch (const SFailure& failure) {
        tell(failure.text);
        status = EXIT_FAILURE;
    }
    switchOff();
    PQ2_releaseLibrary();
    return status;
}
