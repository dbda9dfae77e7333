// The targets of a drive are a fixed series in which no value comes twice for a long time. So two witnesses can tell a
// command that was lost or ran twice: the axis after every move, and in the end the controller's trace of its commands.
#include "Host.h"

#include "Eventually.h"
#include "Fill.h"
#include "PQ2_Interface.h"

#include <QList>

#include <numeric>

namespace {

constexpr u16 cAllDrives = (1 << cDrives) - 1;
constexpr double cUnitsPerMm = 10'000; // of the mailbox, and of the axes too
constexpr double cVelocity = 100;      // mm/s
constexpr double cJerk = 50'000;       // mm/s³
constexpr u32 cLargestGain = 10;       // increments a cycle²: four times the acceleration

// Even moves go up and odd ones down, by 2 to 22 mm. Before the first the drive is at 0.
i32 targetOf(u16 drive, int number)
{
    constexpr i64 cLeast = 10'000, cRange = 100'003, cStride = 7919; // primes
    const i32 distance = static_cast<i32>(cLeast + (number + 1000 * drive) * cStride % cRange);
    return number < 0 ? 0 : number % 2 == 0 ? distance : -distance;
}

// Half a unit more, since the library cuts.
double millimetres(i32 units)
{
    return (units + (units < 0 ? -0.5 : 0.5)) / cUnitsPerMm;
}

void require(int result)
{
    if (result != PQ2_OK)
        giveUp(fill("host: result %1, %2", result, QString(PQ2_getLastMessageU8())));
}

} // namespace

Host::Host()
{
    require(PQ2_connect("127.0.0.1"));
    require(PQ2_enableVoltage(cAllDrives, 1));
    require(PQ2_doHoming(cAllDrives));
    for (u16 drive = 0; drive < cDrives; ++drive) {
        require(PQ2_setTargetVelocity(drive, cVelocity));
        require(PQ2_setAcceleration(drive, cAcceleration));
        require(PQ2_setJerk(drive, cJerk));
        require(PQ2_goPosition(drive, 0));
    }
    std::this_thread::sleep_for(std::chrono::milliseconds(100)); // "in position" may come a little before the end
    for (u16 drive = 0; drive < cDrives; ++drive) {
        mZero[drive] = panelOf(drive).position;
        panelOf(drive).largestGain = cLargestGain;
    }
}

Host::~Host()
{
    stop();
    PQ2_disconnect();
}

void Host::start()
{
    for (u16 drive = 0; drive < cDrives; ++drive)
        mThreads.emplace_back([this, drive](int number) { move(drive, number); });
}

void Host::stop()
{
    for (u16 drive = 0; !mThreads.empty(); mThreads.pop_front())
        mMoves[drive++] = mThreads.front().stop();
}

// Without a connection a command may or may not have arrived. As any host must, this one looks where the drive is when
// the connection is back, and only gives the command again when it hasn't moved.
void Host::move(u16 drive, int number)
{
    const i32 target = targetOf(drive, number);
    while (const int result = PQ2_goPosition(drive, millimetres(target))) {
        if (result != PQ2_NO_CONNECTION)
            giveUp(fill("host: move %1 of drive %2 ends with %3", number, drive, result));
        ++mInterrupted;
        double position = 0;
        if (!eventually([&] {
                return PQ2_waitCommandReady(1 << drive) != PQ2_NO_CONNECTION
                       && PQ2_getPosition(drive, &position) == PQ2_OK;
            }))
            giveUp("host: the connection doesn't come back");
        if (std::abs(position - millimetres(targetOf(drive, number - 1))) > 1)
            break;
        ++mGivenAgain;
    }
    const auto miss = [&] { return panelOf(drive).position - mZero[drive] - target; };
    if (!eventually([&] { return miss() == 0; }))
        giveUp(fill("host: move %1 leaves drive %2 off its target by %3 increments, error %4", number, drive, miss(),
                    PQ2_getError(drive)));
}

void Host::report(const QByteArray& trace) const
{
    int ran[cDrives] = {}; // of the series, in its order
    int others = 0;
    for (const QByteArray& line : trace.split('\n')) {
        unsigned drive = 0, code = 0, target = 0;
        if (std::sscanf(line, "I: LXC40. Command, Drv: %u, CmdNo: %u, Par0..3: %*x, %x", &drive, &code, &target) != 3
            || drive >= cDrives || (ran[drive] == 0 && target != u32(targetOf(u16(drive), 0))))
            continue; // no command, or one of the preparations
        if (code == NLxc40::eCMD_goPosition && target == u32(targetOf(u16(drive), ran[drive])))
            ++ran[drive];
        else
            ++others;
    }
    const int given = std::accumulate(std::begin(mMoves), std::end(mMoves), 0);
    Report::judge(given > 0 && std::equal(std::begin(ran), std::end(ran), mMoves) && others == 0,
                  fill("host: %1 moves given, %2 run in their order, %3 other commands run; %4 calls lost the "
                       "connection, %5 of them were given again",
                       given, std::accumulate(std::begin(ran), std::end(ran), 0), others, mInterrupted.load(),
                       mGivenAgain.load()));
}
