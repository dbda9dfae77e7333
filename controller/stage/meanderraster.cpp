// Samples a planned meander, segment by segment:
//
//   ramp up | line | turn and step | line | turn and step | ... | line | ramp down
//   .  .  .  .  .  .  .  .  .  .  .  .  .  .  .  .  .  .  .  .  .  .  .  .  .  .
//
// The segments don't end on cycles. What one leaves over after its last point counts for the first point of the next.
#include "meanderraster.h"

#include "commandline.h"
#include "log.h"
#include "meanderplan.h"
#include "meanderprofiles.h"

#include <cmath>

namespace NLxc40 {

using namespace NMeander;
using NCmdLine::cDebugInformation;

namespace {

constexpr double cCycle = 1 / cPointsPerSecond;

// True for the first point of a segment at or behind a time.
class Mark
{
public:
    explicit Mark(double time) : mTime(time) { }

    bool isPassedAt(double t)
    {
        const bool isFirst = !mIsPassed && t >= mTime;
        mIsPassed |= isFirst;
        return isFirst;
    }

private:
    double mTime;
    bool mIsPassed = false;
};

class Raster
{
public:
    Raster(const tsMeander& plan, tsOutput& progress, const std::function<u32(const RasterPoint&)>& take)
        : mPlan(plan), mProgress(progress), mTake(take), mStart(startOf(plan))
    {
        showProgress();
    }

    u32 process()
    {
        u32 error = do_ramp(false);
        if (error == 0)
            error = do_move(true);
        const u32 linesOfSegment = mPlan.ME_EX.ME_NO_SEG;
        for (u32 line = 1; error == 0 && line < mPlan.ME_EX.ME_NO_TOTAL; ++line) {
            Log::trace(cDebugInformation, "\nprocess(). step: %d\n", line);
            error = do_step(linesOfSegment != 0 && line % linesOfSegment == 0 ? 1 : 0);
            if (error == 0)
                error = do_move(false);
        }
        return error != 0 ? error : do_ramp(true);
    }

private:
    // `pointAt` gives the point at a time of the segment, measured from its start and with y along the line under way.
    template<typename PointAt>
    u32 sample(double duration, PointAt pointAt)
    {
        const double first = firstTime();
        double t = first;
        for (double count = 1; t <= duration; t = first + cCycle * count++) {
            RasterPoint point = pointAt(t);
            point.at = { mStart.x + point.at.x, mStart.y + mDirection * point.at.y };
            if (mPlan.ME_ACT.ME_FRAME_LOW <= point.at.y && point.at.y <= mPlan.ME_ACT.ME_FRAME_HIGH)
                point.events |= eME_BN_EV_EnableFocusCtrl;
            if (const u32 error = mTake(point))
                return error;
        }
        mLeftOver = duration - (t - cCycle);
        mTime += duration;
        mLastDuration = duration;
        return 0;
    }

    u32 do_ramp(bool down)
    {
        Log::trace(cDebugInformation, "\ndo_ramp(). down: %s\n", down ? "true" : "false");
        Log::trace(cDebugInformation, "\ndo_ramp(). t_in: %21.18lf, t: %21.18lf", mLeftOver, firstTime());
        const u32 error = sample(mPlan.ME_RAMP_Y.t_all, [&](double t) {
            return RasterPoint { { 0, down ? wayOfRampDown(mPlan, t) : wayOfRampUp(mPlan, t) }, 0, false };
        });
        if (error != 0) {
            Log::trace(cDebugInformation, "\ndo_ramp(). queue-result: %d", error);
            return error;
        }
        traceEnd("ramp_y");
        mStart.y += mDirection * mPlan.ME_RAMP_Y.s_all;
        showProgress();
        return 0;
    }

    u32 do_move(bool withRampOffset)
    {
        const tsActual& actual = mPlan.ME_ACT;
        const double duration = mPlan.ME_MOVE_Y.t_all + (withRampOffset ? actual.ME_T_RAMP_START_OFFSET : 0);
        const double length = mPlan.ME_MOVE_Y.s_all + (withRampOffset ? actual.ME_S_RAMP_START_OFFSET : 0);
        const u32 error = sample(duration, [&](double t) {
            return RasterPoint { { restOfStep(t), t * mPlan.ME_PG.ME_VEL_Y }, 0, false };
        });
        mStart.y += mDirection * length;
        showProgress();
        return error;
    }

    u32 do_step(int index)
    {
        const u8 mode = index == 0 ? mPlan.ME_ACT.ME_MODE0 : mPlan.ME_ACT.ME_MODE1;
        Log::trace(cDebugInformation, "\nprocess(). step-mode: %d\n", mode);
        Log::trace(cDebugInformation, "\nprocess(). %s-x\n", index == 0 ? "short" : "large");
        mStep = index == 0 ? &mPlan.ME_STEP_X0 : &mPlan.ME_STEP_X1;
        mStepIndex = index;
        const u32 error = mode == 0 ? do_step_m0() : do_step_m1();
        mStart.x += widthOfStep();
        mDirection = -mDirection;
        showProgress();
        return error;
    }

    u32 do_step_m0()
    {
        Mark begin(0);
        Mark middle(mPlan.ME_STEP_Y.t_all);
        const u32 error = sample(2 * mPlan.ME_STEP_Y.t_all, [&](double t) {
            mProgress.ME_STEP_MARK = begin.isPassedAt(t);
            return RasterPoint { { wayOfStep(t), wayOfTurn(mPlan, t) }, 0, middle.isPassedAt(t) };
        });
        traceEnd("do_step_m0");
        Log::trace(cDebugInformation, "\ndo_step0_end(). t_out: %21.18lf, t: %21.18lf", mLeftOver, mTime);
        return error;
    }

    u32 do_step_m1()
    {
        const double ramp = mPlan.ME_RAMP_Y.t_all;
        Log::trace(cDebugInformation, "\ndo_step_m1()");
        Log::trace(cDebugInformation, "\nstep(). t_g: %10.6lf, t_idle: %10.6lf", ramp, mStep->t_idle);
        Mark begin(0);
        Mark standstill(ramp);
        double lastWay = 0;
        const u32 error = sample(ramp + mStep->t_idle, [&](double t) {
            const double way = wayOfPausedTurn(mPlan, *mStep, t);
            if (std::fabs(way - lastWay) < 1e-9 && (t <= ramp || t > mStep->t_idle))
                Log::trace(cDebugInformation, "\ndo_step_m1(). diff-0. t: %21.18f, s: %21.18f, s_last: %21.18f", t, way,
                           lastWay);
            lastWay = way;
            const u8 events = (begin.isPassedAt(t) ? eME_BN_EV_ChangeDir : 0)
                              | (standstill.isPassedAt(t) ? eME_BN_EV_IncrementStep : 0);
            mProgress.ME_EV = events;
            return RasterPoint { { wayOfStep(t), way }, events, false };
        });
        traceEnd("do_step_m1");
        Log::trace(cDebugInformation, "\ndo_step_m1(). t_out: %21.18f, t: %21.18f", mLeftOver, mTime);
        return error;
    }

    double firstTime() const { return cCycle - mLeftOver; }
    double wayOfStep(double t) const { return do_step_x(mPlan, t, *mStep, mStepIndex); }
    double widthOfStep() const { return mStep->s_all * mPlan.ME_OUT.ME_DIR_X; }

    // A smooth step reaches into the line behind its turn.
    double restOfStep(double t) const { return mStep != nullptr ? wayOfStep(mLastDuration + t) - widthOfStep() : 0; }

    void showProgress() const
    {
        mProgress.ME_S = mStart;
        mProgress.ME_T = mTime;
        mProgress.ME_DT = mLeftOver;
        mProgress.ME_DIR_Y = mDirection;
    }

    void traceEnd(const char* segment) const
    {
        Log::trace(cDebugInformation, "\n%s(). t_all: %20.16lf, t: %20.16lf, dt: %20.16lf", segment, mLastDuration,
                   mLastDuration - mLeftOver, mLeftOver);
    }

    const tsMeander& mPlan;
    tsOutput& mProgress;
    const std::function<u32(const RasterPoint&)>& mTake;
    tsPoint mStart;                     // of the segment
    double mDirection = 1;              // of the line; in a turn, of the line before
    double mTime = 0;                   // of all finished segments
    double mLastDuration = 0;           // of the last one
    double mLeftOver = 0;               // from its last point to its end
    const tsPG_Params* mStep = nullptr; // the latest
    int mStepIndex = 0;
};

} // namespace

u32 sampleRaster(const tsMeander& plan, tsOutput& progress, const std::function<u32(const RasterPoint&)>& take)
{
    return Raster(plan, progress, take).process();
}

} // namespace NLxc40
