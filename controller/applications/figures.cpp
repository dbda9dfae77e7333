// The figures of the applications, as lists of moves; the header has their drawings.
#include "figures.h"

#include "application.h"
#include "driveunits.h"
#include "errorcodes.h"
#include "log.h"
#include "mathematics.h"
#include "target.h"
#include "taskframe.h"
#include "userparameters.h"

#include <cmath>

namespace NApplication {

namespace {

using namespace DV;
using NCmdLine::cDebugInformation;

// Steps that are skipped take no time, and a host can ask for billions of them.
void giveWayNowAndThen(u32& steps)
{
    constexpr u32 cAtOnce = 1000;
    if (++steps % cAtOnce == 0)
        RealTime::RT_waitNextNRTCycle();
}

// 0 is the last one. A file can name a direction, too, which lines ignore as well. What is too fast becomes the limit, but
// what is too slow would leave the last speed, however fast.
u32 setSpeed(int drive, i64 velocity)
{
    const i64 speed = magnitude(velocity);
    if (speed == 0 || DCMD_setTargetVelocity(drive, speed) == 0 || DCMD_getTargetVelocity(drive) <= speed)
        return 0;
    return eERR_VelocityOutOfLimits;
}

void cutBy(Sequence& steps, int drive, i64 distance, int tool)
{
    const i64 target = DCMD_getSetPointPosition(drive) + distance;
    if (steps.then(DCMD_startPositioningRelative, drive, distance, 0).thenUnasked(waitForXAndY, tool).result() == 0)
        return;
    Log::trace(NCmdLine::cDebugErrors, "\nERR %c, result: %x, Pos: %x:%08x", drive == cX ? 'x' : 'y', steps.result(),
               upperHalf(target), lowerHalf(target));
}

double radians(i64 degrees)
{
    return static_cast<double>(degrees) * M_PI / 180;
}

} // namespace

u32 doZ(int drive, i64 target, i64 velocity)
{
    const u32 error = setSpeed(drive, velocity);
    const bool isUp = target == 0; // at any speed
    return error != 0 && !isUp ? error : DCMD_goPosition(drive, target, 0);
}

u32 doArc(i64 radius, u16 unitDrive, i64 velocity, int tool)
{
    const tsAplData& app = *paAplData;
    const double size = static_cast<double>(radius) * TG::unitFactorsOf(unitDrive).s;
    const u32 error =
        startArc(cX, cY, size, radians(app.phi_start), radians(app.phi_end), app.clockwize != 0, magnitude(velocity));
    return error != 0 ? error : waitForXAndY(tool);
}

u32 doMeander(i64 dx, i64 dy, int lines, i64 vx, int zDrive)
{
    const tsAplData& app = *paAplData;
    Sequence steps(cStartInput, setSpeed(cX, vx));
    Log::trace(cDebugInformation, "\nZ-Down");
    steps.thenUnasked(doZ, zDrive, app.s_depth_meander, app.v_feed);

    u32 count = 0;
    for (int line = 0; line < lines; ++line) {
        const bool isForward = line % 2 == 0;
        Log::trace(cDebugInformation, "\ngo y vor");
        cutBy(steps, cY, dy, zDrive);
        Log::trace(cDebugInformation, isForward ? "\ngo x vor" : "\ngo x zurueck");
        cutBy(steps, cX, isForward ? dx : -dx, zDrive);
        giveWayNowAndThen(count);
    }

    Log::trace(cDebugInformation, "\nZ-Up");
    steps.thenUnasked(doZ, zDrive, 0, app.v_retract);
    if (vx != 0)
        DCMD_setTargetVelocity(cX, TG::getDriveInitDataPointer(cX)->pg_v_spt);
    return steps.result();
}

void doSocked(Sequence& steps, int perRow, int rows, i64 dx, i64 dy, i64 depth, i64 dwell, int zDrive)
{
    const tsAplData& app = *paAplData;
    const auto goBy = [&](int drive, i64 distance) {
        steps.travel(drive, DCMD_getSetPointPosition(drive) + distance, zDrive);
    };
    u32 count = 0;
    for (int row = 0; row < rows; ++row) {
        const bool isForward = row % 2 == 0;
        for (int socket = 0; socket < perRow; ++socket) {
            steps.then(doZ, zDrive, depth, app.v_feed).pause(static_cast<i32>(dwell));
            if (!isForward || steps.mayGoOn())
                steps.thenUnasked(doZ, zDrive, 0, app.v_retract);
            if (socket < perRow - 1)
                goBy(cX, isForward ? dx : -dx);
            giveWayNowAndThen(count);
        }
        goBy(cY, dy);
        giveWayNowAndThen(count);
    }
}

void drillPattern(Sequence& steps, int xDrive, void (*drill)(Sequence&))
{
    constexpr int cPasses = 10;
    constexpr int cHoles = 10;
    const tsAplData& app = *paAplData;
    for (int pass = 0; pass < cPasses; ++pass) {
        for (int hole = 1; hole <= cHoles; ++hole)
            drill(steps.goTo(xDrive, hole * app.s_dest));
        steps.goTo(cY, 2 * app.s_dest);
        for (int hole = cHoles - 1; hole >= 1; --hole)
            drill(steps.goTo(xDrive, hole * app.s_dest));
        steps.goTo(cY, 0);
    }
}

} // namespace NApplication
