// The command that runs a meander (NMeander.h).
//
//   plan -> drives on -> focus at P0 -> to the start, encoder set up -> raster into the queue -> stop -> park -> off
//
// A plan that isn't sound, or that leads beyond the position limits, is refused before anything is touched. After any
// other error both drives brake at once.
#include "jobs.h"

#include "commandline.h"
#include "drive.h"
#include "driveroutines.h"
#include "encoderemulation.h"
#include "errorcodes.h"
#include "hostunits.h"
#include "log.h"
#include "machine.h"
#include "mathematics.h"
#include "meanderplan.h"
#include "meanderqueue.h"
#include "realtime.h"
#include "vx2.h"

#include <algorithm>
#include <atomic>
#include <cmath>

namespace NLxc40 {

using namespace NMeander;
using NCmdLine::cDebugErrors;
using NCmdLine::cDebugInformation;

namespace {

constexpr int cPatience = 66;     // cycles in which no point is taken; on a busy machine the cyclic task misses some
constexpr u32 cPointsAtOnce = 16; // then the other tasks get a turn

// The control word of the emulated encoder, on top of the drive's `EncConfig`.
constexpr u16 cEncoderOn = 0xC0;
constexpr u16 cEncoderOff = 0xC6;
constexpr u16 cEncoderDirection[] = { 0x44, 0x42 }; // by ME_DIR_STATE

constexpr double cFocusMsPerUnit = 2000;

std::atomic<bool> isQueueInUse { false };

// A job writes the pixels that it has worked out over the ME_PIXEL_COUNT of the host. Unless the host writes another
// number, the next job begins with the host's again, or copies of a raster would differ.
struct {
    u32 ofHost = 0, ofJob = 0;
} pixelCount;

MeanderAxis axisOf(u16 drive)
{
    return { InitPar[drive].p_factor, DV::DCMD_getTargetVelocity(drive), DV::DCMD_getAcceleration(drive),
             DV::DCMD_getJerk(drive) };
}

// What setEncoderEmulation_Mode0 takes: a stretch of Y with the pixels of a line, from P0 on. Rotated lines drift out of
// it, but each crosses it whole as long as its run-up is longer than that.
struct EncoderArea {
    double pixel, start, end;

    explicit EncoderArea(const tsMeander& plan)
    {
        const double resolution = static_cast<double>(InitPar[plan.ME_PA.ME_ID_Y].PIXEL_RESOLUTION);
        const double p0 = cHostUnitsInMillimetre * plan.ME_EX.ME_P0_Y;
        pixel = std::round(cHostUnitsInMillimetre * plan.ME_TR.ME_PIXEL_SIZE * resolution);
        start = std::round(p0);
        end = std::round(p0 + plan.ME_TR.ME_PIXEL_COUNT * pixel / resolution); // the rounding of thousands adds up
    }

    // Setting it up leaves Y in front of it with the pulses on: the way on to the meander's start mustn't cross it.
    bool suits(const tsMeander& plan) const
    {
        const bool liesAhead = plan.ME_ACT.ME_DY > 0 && startOf(plan).y <= 0;
        return liesAhead && pixel >= 1
               && std::fmax(pixel, std::fmax(std::fabs(start), std::fabs(end))) <= NTypes::I32_MAX
               && canCountPixels(plan.ME_PA.ME_ID_Y, static_cast<i32>(pixel));
    }
};

class MeanderJob
{
public:
    MeanderJob(tsMeander& record, const Lead& lead, u16 x, u16 y)
        : mRecord(record), mPlan(record), mLead(lead), mX(x), mY(y)
    {
        mPlan.ME_PA.ME_ID_X = static_cast<u8>(x);
        mRecord.ME_PA.ME_ID_Y = mPlan.ME_PA.ME_ID_Y = static_cast<u8>(y);
    }

    u32 run()
    {
        Log::trace(cDebugInformation,
                   "\n--- doCMD_Meander(Y: %d, X: %d) -------------------------------------------------", mY, mX);
        u32 result = plan();
        if (result == 0) {
            result = prepare();
            if (result == 0 && mPlan.ME_EX.ME_NO_TOTAL > 0)
                result = process();
            writeEncoderControl(cEncoderOff);
            if (result == 0)
                result = park();
            result = mReaction->faultOr(result); // a gantry that is switched off no longer shows it
            switchOff();
            if (mLead.has(mX))
                holdTarget(mX);
            result = resultOfJob(mY, result);
        }
        Log::trace(cDebugInformation, "\ndoCMD_Meander() ends. Result: %d", result);
        return result;
    }

private:
    // --- Before the lines ---

    u32 plan()
    {
        const u32 written = mPlan.ME_TR.ME_PIXEL_COUNT;
        const u32 ofHost = written == pixelCount.ofJob ? pixelCount.ofHost : written;
        mPlan.ME_TR.ME_PIXEL_COUNT = ofHost;
        if (const u32 error = planMeander(mPlan, axisOf(mX), axisOf(mY)))
            return error;
        if (hasOption(mPlan, eEnEncoderFct) && !EncoderArea(mPlan).suits(mPlan))
            return eERR_ParameterError;
        if (!staysWithinLimits())
            return eERR_PositionOutOfLimits;
        mRecord = mPlan;
        pixelCount = { ofHost, mPlan.ME_TR.ME_PIXEL_COUNT };
        if (hasOption(mPlan, eEnFocus))
            reserveOutput(mPlan.ME_PA.ME_IO_NO);
        return 0;
    }

    // Nothing else would stop the drives there: the generator doesn't guard a meander.
    bool staysWithinLimits() const
    {
        if (mPlan.ME_EX.ME_NO_TOTAL == 0 || hasOption(mPlan, eME_BN_CTRL_Simulation))
            return true;
        const std::array corners = cornersOf(mPlan);
        return std::all_of(corners.begin(), corners.end(), [this](tsPoint corner) { return isWithinLimits(corner); });
    }

    u32 prepare()
    {
        if (const u32 error = doEnableDrives())
            return error;
        if (const u32 error = do_AdjustFocus())
            return error;
        if (const u32 error = writeEncoderControl(cEncoderOff))
            return error;
        if (const u32 error = do_ConfigureEncoder())
            return error;
        const tsPoint start = trans_xy(mPlan, startOf(mPlan));
        Log::trace(cDebugInformation, "\nwill start at: %lf, %lf", start.x, start.y);
        const u32 error = writeEncoderControl(cEncoderOn);
        if (error != 0)
            Log::trace(cDebugErrors, "\ndoCMD_Meander(). encoder parameter falt!\n");
        return error;
    }

    u32 doEnableDrives()
    {
        const u16 both = maskOf(mX) | maskOf(mY);
        clearFaultsForJob(mY, both);
        mReaction.emplace(mY, both);
        if (const u32 error = hasOption(mPlan, eEnDrives) ? enableDrives(mY, { { mX, "" }, { mY, "" } }) : 0) {
            Log::trace(cDebugInformation, "\ndoEnableDrives(). could not enable drives!");
            return error;
        }
        clearFaultsForJob(mY, both);
        // Without a reference the start could lie anywhere. A drive that is off refuses the way there by itself.
        return PQ2_isTurnedOn(both) == 0 ? PQ2_isCalibrated(both) : 0;
    }

    u32 do_AdjustFocus() const
    {
        if (!hasOption(mPlan, eEnFocus))
            return 0;
        Log::trace(cDebugInformation, "\ndo_AdjustFocus(). executing adjustment at P0");
        enableFocus(false);
        if (const u32 error = moveBothTo({ mPlan.ME_EX.ME_P0_X, mPlan.ME_EX.ME_P0_Y }))
            return error;
        enableFocus(true);
        const u32 result = dwell(std::trunc(cFocusMsPerUnit * mPlan.ME_PA.ME_FOCUS_TIME));
        enableFocus(false);
        return result;
    }

    // By default it takes minutes, so it can be cancelled.
    u32 dwell(double milliseconds) const
    {
        const i64 begin = RealTime::RT_getTimeNS();
        for (; static_cast<double>(RealTime::RT_getTimeNS() - begin) < milliseconds * 1e6;
             RealTime::RT_waitNextNRTCycle())
            if (isWithdrawn(mY, eCMD_doMeander))
                return eERR_CommandCanceled;
        return 0;
    }

    u32 do_ConfigureEncoder() const
    {
        Log::trace(cDebugInformation, "\n--- do_ConfigureEncoder() -------------------------------------------------");
        const tsPoint start = trans_xy(mPlan, startOf(mPlan));
        Log::trace(cDebugInformation, "\ndo_ConfigureEncoder(). startpos: [%lf, %lf] [%lld, %lld]", start.x, start.y,
                   positionOfX(start), positionOfY(start));
        u32 result = moveBothTo(start);
        if (result == 0 && hasOption(mPlan, eEnEncoderFct)) {
            result = layPixelGrid();
            if (result == 0) // that has taken Y to the first pixel
                result = moveBothTo(start);
        }
        Log::trace(cDebugInformation, "\n--- do_ConfigureEncoder(). done: result: %d", result);
        return result;
    }

    u32 layPixelGrid() const
    {
        const tsActual& actual = mPlan.ME_ACT;
        Log::trace(cDebugInformation,
                   "\ndo_ConfigureEncoder(). ps.y: %10.6lf, pas.y: %10.6lf, psize: %10.6lf, pcount: %d, "
                   "s_offset: %10.6lf, t_offset: %10.6lf",
                   actual.ME_PS_Y, actual.ME_PAS_Y, mPlan.ME_TR.ME_PIXEL_SIZE, mPlan.ME_TR.ME_PIXEL_COUNT,
                   actual.ME_S_EX_START_OFFSET, actual.ME_T_EX_START_OFFSET);
        const EncoderArea area(mPlan);
        return setEncoderEmulation_Mode0(mY, static_cast<i32>(area.pixel), static_cast<i32>(area.start),
                                         static_cast<i32>(area.end), eMachineStop_Ignored);
    }

    // --- The lines ---

    u32 process()
    {
        const tsPoint start = startOf(mPlan);
        Log::trace(cDebugInformation, "\nprocess(). starting ----------------------------");
        const tsPoint inMachine = trans_xy(mPlan, start);
        if (hasLostADrive(mY))
            return eERR_CommandCanceled;
        if (!holdsAt(mX, positionOfX(inMachine)) || !holdsAt(mY, positionOfY(inMachine)))
            return eERR_ActualPositionNotDestinationPosition;

        Log::trace(cDebugInformation, "\nstart meander mode. PAS: [%lf, %lf]", start.x, start.y);
        MeanderQueue::open(mPlan, mRecord.ME_OUT, statusOf(mY).result_2);
        u32 result = PQ2_startMeander(mY, mX);
        DV::waitForGenerator(mY); // so that both get the first point in the same cycle
        DV::waitForGenerator(mX);
        if (result == 0)
            result = sampleRaster(mPlan, mRecord.ME_OUT, [this](const RasterPoint& point) { return do_queue(point); });
        result = waitCompletion(result);
        Log::trace(cDebugInformation, "\nprocess(). ends. result: %d\n", result);
        return result;
    }

    u32 do_queue(const RasterPoint& point)
    {
        u32 error = mPoints++ % cPointsAtOnce == 0 ? waitForDrives() : 0;
        while (error == 0 && MeanderQueue::isFull())
            error = waitForDrives();
        if (error != 0)
            return error;
        MeanderQueue::push(point);

        tsOutput& output = mRecord.ME_OUT;
        if (output.ME_DIR_REQUEST == 0)
            return 0;
        const bool direction = output.ME_DIR_STATE == 0;
        output.ME_DIR_STATE = direction;
        output.ME_DIR_REQUEST = 0;
        return writeEncoderControl(cEncoderDirection[direction]);
    }

    // One cycle, unless the meander can't go on.
    u32 waitForDrives() const
    {
        for (const u16 drive : { mY, mX }) {
            if (DV::xDCMD_getError(drive) == 0 && !DV::DCMD_isFlagSet(drive, TG::cDFR_VX2Fault))
                continue;
            brake(); // first: asking the drive what is wrong may take longer than the queue lasts
            const u32 error = DV::DCMD_getError(drive);
            Log::trace(cDebugErrors, "\ndo_queue(). %c-detects fault: %d", drive == mY ? 'y' : 'x', error);
            return error != 0 ? error : u32 { eERR_VX2Fault };
        }
        if (isWithdrawn(mY, eCMD_doMeander))
            return eERR_CommandCanceled;
        if (!takesPoints(mX) || !takesPoints(mY))
            return eERR_MeanderQueueNotTaken;
        RealTime::RT_waitNextNRTCycle();
        return 0;
    }

    u32 drain() const
    {
        Log::trace(cDebugInformation, "\nwait_completion(). waiting for empty buffer.");
        int idleCycles = 0;
        while (const u32 waiting = MeanderQueue::waitingPoints()) {
            if (idleCycles == cPatience) {
                Log::trace(cDebugInformation, "\nwait_completion(). timeout!!!");
                return eERR_MeanderQueueNotTaken;
            }
            if (const u32 error = waitForDrives())
                return error;
            idleCycles = MeanderQueue::waitingPoints() == waiting ? idleCycles + 1 : 0;
        }
        return waitForDrives(); // the last point once more: the velocity is 0, and the stop adds no way
    }

    u32 waitCompletion(u32 result) const
    {
        if (result == 0)
            result = drain();
        Log::trace(cDebugInformation, "\nwait_completion(). stopping dives ...");
        brake();
        // The points have switched it. If it isn't reserved, it follows the host again.
        if (hasOption(mPlan, eEnFocus) || isOutputReserved(mPlan.ME_PA.ME_IO_NO)) {
            Log::trace(cDebugInformation, "\nwait_completion(). disable focus control.");
            enableFocus(false);
        }
        MeanderQueue::close();
        if (mLead.has(mX))
            waitForStop(mX);
        waitForStop(mY);
        Log::trace(cDebugInformation, "\nwait_completion(). done. Result: %d", result);
        return result;
    }

    // Afterwards neither drive takes points.
    void brake() const
    {
        for (const u16 drive : { mX, mY })
            if (mLead.has(drive) && dataOf(drive).sg_function == TG::SG_STATE_Pos)
                DV::startStop(drive, DV::eStop_Standard);
        DV::waitForGenerator(mX);
        DV::waitForGenerator(mY);
    }

    // --- After the lines ---

    u32 park() const
    {
        if (!hasOption(mPlan, eME_BN_CTRL_UseParkPosition))
            return 0;
        const tsPoint place { mPlan.ME_PA.ME_S_PARK_Y, mPlan.ME_PA.ME_S_PARK_X }; // hosts rely on the crossing
        Log::trace(cDebugInformation, "\ndoCMD_Meander(). move to park-position. [%lf,%lf]", place.x, place.y);
        return moveBothTo(place);
    }

    void switchOff() const
    {
        if (!hasOption(mPlan, eEnDrives))
            return;
        for (const u16 drive : { mY, mX }) {
            Log::trace(cDebugInformation, "\ndoCMD_Meander(). will turnOff(%d)", drive);
            if (mLead.has(drive))
                PQ2_turnOff(drive);
        }
    }

    // --- The drives ---

    i64 positionOfX(tsPoint inMachine) const { return saturated<i64>(inMachine.x * mPlan.ME_TRANS.ME_TR_SG_X); }
    i64 positionOfY(tsPoint inMachine) const { return saturated<i64>(inMachine.y * mPlan.ME_TRANS.ME_TR_SG_Y); }

    bool isWithinLimits(tsPoint inMachine) const
    {
        const auto isValid = [](u16 drive, double position) {
            return fitsFixedPoint(position) && DV::DCMD_isValidPosition(drive, nearestPosition(position)) == 0;
        };
        return isValid(mX, inMachine.x * mPlan.ME_TRANS.ME_TR_SG_X)
               && isValid(mY, inMachine.y * mPlan.ME_TRANS.ME_TR_SG_Y);
    }

    u32 moveBothTo(tsPoint inMachine) const
    {
        if (!isWithinLimits(inMachine))
            return eERR_PositionOutOfLimits;
        const u32 error = PQ2_doVector(mY, mX, positionOfY(inMachine), positionOfX(inMachine), 0, mY);
        if (error != 0)
            stop();
        return error;
    }

    void stop() const
    {
        if (!mLead.has(mX))
            return stopAndWait({ mY }, DV::eStop_Standard);
        const Lead toTheEnd(mY, maskOf(mX), eFor_Command); // or the last hold would end a reaction that began meanwhile
        stopAndWait({ mY, mX }, DV::eStop_Standard);
    }

    // The host can switch X off.
    static bool takesPoints(u16 drive)
    {
        return dataOf(drive).sg_function == TG::SG_STATE_Pos && DV::DCMD_isDriveOk(drive) == 0;
    }

    // A vector doesn't move a drive for less than an increment.
    static bool holdsAt(u16 drive, i64 position)
    {
        return dataOf(drive).sg_function == TG::SG_STATE_Hold
               && magnitude(limited(i128 { DV::DCMD_getSetPointPosition(drive) } - position)) <= cIncrement;
    }

    void enableFocus(bool on) const { NMachine::MCMD_setOutput(mPlan.ME_PA.ME_IO_NO, on, 1); }

    u32 writeEncoderControl(u16 bits) const
    {
        return NVX2::setVX2Object(mY, eVX2_EncoderControl, static_cast<u16>(InitPar[mY].EncConfig | bits));
    }

    tsMeander& mRecord;
    tsMeander mPlan;
    const Lead& mLead;
    const u16 mX, mY;
    std::optional<SharedReaction> mReaction;
    u32 mPoints = 0;
};

} // namespace

u32 doCMD_Meander(const Command& command)
{
    Log::trace(cDebugErrors, "\neCMD_doMeander(). ParSetId: %d\n", command.P0);
    clearResults(command.drive);
    const u16 x = psQN_Lxc40->ME.ME_PA.ME_ID_X;
    if (command.P0 != 0) {
        Log::trace(cDebugErrors, "\neCMD_doMeander(). wrong parameter set id!\n");
        return eERR_ParameterError;
    }
    if (x == command.drive) {
        Log::trace(cDebugErrors, "\neCMD_doMeander(). drive-id not equal y-drive-id!\n");
        return eERR_ParameterError;
    }
    if (!isServed(x))
        return eERR_IllegalDriveNo;
    const Lead lead(command.drive, maskOf(x) | maskOf(command.drive), eFor_Job);
    if (lead.refusal() != 0)
        return lead.refusal();
    if (isQueueInUse.exchange(true))
        return eERR_SG_CmdBusy;

    const u32 result = MeanderJob(psQN_Lxc40->ME, lead, x, command.drive).run();
    isQueueInUse = false;
    Log::trace(cDebugErrors, "\neCMD_doMeander(). result: %d, 0x%x\n", result, result);
    return result;
}

} // namespace NLxc40
