// The controller inverts its first output every 1000 cycles. So the timer task can count the cycles from outside, and
// both counts cover the same time.
#include "Beats.h"

#include "Fill.h"
#include "Report.h"
#include "z7tBoard.h"

namespace {

constexpr u64 cPeriod = 500'000; // ns
constexpr i64 cBlinkCycles = 1000;

// The noise: the two don't beat in step, so a short stall takes a beat from one and not from the other.
constexpr double cMoreThanTimer = 1.25;
constexpr double cShareOfAll = 1e-4;

bool signOfLife()
{
    return (board_panel().outputs[0] & 1) != 0;
}

} // namespace

Beats::Beats()
{
    rt_task_create(&mTask, "timer", 0, 99, 0);
    rt_task_start(
        &mTask, [](void* self) { static_cast<Beats*>(self)->run(); }, this);
}

void Beats::run()
{
    Count count;
    bool sign = signOfLife();
    for (u64 next = rt_timer_read();;) {
        next += ((rt_timer_read() - next) / cPeriod + 1) * cPeriod;
        rt_sim_sleep_until(next);
        ++count.timerRuns;
        if (signOfLife() == sign)
            continue;
        sign = !sign;
        count.cycles += cBlinkCycles;
        count.time = rt_timer_read();
        mLast = count;
        if (mFirst.time == 0)
            mFirst = count;
    }
}

void Beats::stopAndReport()
{
    rt_task_delete(&mTask);
    const i64 beats = static_cast<i64>((mLast.time - mFirst.time + cPeriod / 2) / cPeriod);
    const i64 byController = beats - (mLast.cycles - mFirst.cycles);
    const i64 byTimer = beats - (mLast.timerRuns - mFirst.timerRuns);
    Report::judge(beats > 0 && double(byController) <= cMoreThanTimer * double(byTimer) + cShareOfAll * double(beats),
                  fill("cycles: the controller has missed %1 of %2, a bare timer %3", byController, beats, byTimer));
}
