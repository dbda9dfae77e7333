// Drive commands, one after the other, so that a program reads like the list of its steps:
//
//     Sequence steps(cEnableInput);
//     steps.line(x, y).pause(10).goTo(cZ, depth);
//
// A command is given only while none has failed and the enable input is on. Once one has been left out, so are all that
// follow, also when the input comes back: they count on where it would have left the tool. Pauses always take their time.
#pragma once

#include "drive.h"
#include "machine.h"
#include "moduletasks.h"
#include "steps.h"

#include <optional>

namespace NApplication {

constexpr int cX = 0; // the drives that make lines and arcs
constexpr int cY = 1;

inline bool isOn(int input)
{
    return NMachine::MCMD_getInput(input, 1) != 0;
}

inline void waitForInput(int input, bool on)
{
    RealTime::waitUntil([=] { return isOn(input) == on; });
}

class Sequence
{
public:
    Sequence() : Sequence(std::nullopt) { } // needs no enable
    explicit Sequence(std::optional<int> enableInput, u32 earlierResult = 0)
        : mEnableInput(enableInput), mSteps(earlierResult)
    {
    }

    u32 result() const { return mSteps.result(); }
    bool mayGoOn()
    {
        if (mEnableInput && !isOn(*mEnableInput))
            mHasLostEnable = true;
        return !mSteps.hasFailed() && !mHasLostEnable;
    }

    template<typename... Call>
    Sequence& then(Call... call)
    {
        return mayGoOn() ? thenUnasked(call...) : *this;
    }
    // Also while the enable input is off.
    template<typename... Call>
    Sequence& thenUnasked(Call... call)
    {
        mSteps.then(call...);
        return *this;
    }
    Sequence& pause(int ms)
    {
        mSteps.pause(ms);
        return *this;
    }

    Sequence& turnOn(int drive) { return then(DV::DCMD_turnOn, drive, 0); }
    Sequence& turnOff(int drive);
    Sequence& home(int drive);
    Sequence& setLimits(int drive, i64 lower, i64 upper);

    // All of these return when the move has ended. On a line X and Y stop when one of them or the `tool` drops out.
    Sequence& goTo(int drive, i64 target) { return then(DV::DCMD_goPosition, drive, target, 0); }
    Sequence& travel(int drive, i64 target, int tool); // the same, but the drive also stops when the tool drops out
    Sequence& line(i64 x, i64 y, i64 velocity = 0, int tool = cX);
    Sequence& lineBy(i64 dx, i64 dy);

    Sequence& unlessCancelled(int master, int slave); // goes on only if the host has cancelled neither drive

    // A gantry that is switched off and uncoupled comes to life in these steps. They belong to one order (powerorders.h): an
    // "off" of either drive between them counts, and for both.
    Sequence& turnOnPair(int master, int slave);
    Sequence& couplePair(int master, int slave); // where they stand

private:
    std::optional<int> mEnableInput;
    bool mHasLostEnable = false;
    Steps mSteps;
};

// Waits for the end of what two drives do together; the second may be the first again. Half of a line or an arc would cut on
// alone, so an error or a cancel of one drive stops both, and so does one of the drive that holds the tool.
u32 waitForBoth(int first, int second, int tool);
inline u32 waitForXAndY(int tool = cX)
{
    return waitForBoth(cX, cY, tool);
}

// A drive that the machine doesn't have is left out, and one that isn't homed is refused: its 0 could be anywhere.
u32 goToZero(int drive);

} // namespace NApplication
