// What every application task does around its own program:
//
//   machine runs -> eWaitParameters -> eWaitPower -> (the task switches on and homes) -> eRun
//
//     TaskFrame frame(app, {});
//     for (;;) {
//         const u16 state = frame.nextPass();
#pragma once

#include "applicationrecord.h"
#include "commandline.h"
#include "signoflife.h"

#include <optional>

namespace NApplication {

constexpr int cStartInput = 1; // the operator's: starts the homing, and then enables the program

// The module's own groups of messages, beside NCmdLine::cDebugErrors and cDebugInformation.
constexpr u64 cDebugFrame = 1 << 12;
constexpr u64 cDebugHoming = 1 << 14;

class TaskFrame
{
public:
    struct Style {
        u64 loopText = NCmdLine::cDebugInformation; // groups of its two messages
        u64 parameterText = NCmdLine::cDebugInformation;
        std::optional<u16> drive; // named in the second
        bool needsStartInput = true;
        bool hasHeartbeat = false;
        int machinePollMs = 1;
    };

    TaskFrame(tsAplData& app, const Style& style); // returns when the machine runs

    // Waits a cycle, and on until the task has something to do. eWaitPower: it may switch on now.
    u16 nextPass();

    // Waits until the operator releases the start input. If others have stopped the homing, the next press homes anew.
    void endHoming(u32 error);

private:
    void countPass(int count);
    bool isTasksTurn(u16 state);

    tsAplData& mApp;
    const Style mStyle;
    SignOfLife mHeartbeat { 127 };
};

// Why nothing moves any more: after an error, in homing too, the machine has to be switched on again. But when a host or a
// machine stop has ended the program, the operator can start it anew: he lets go of its input, and presses it again.
class LastError
{
public:
    void setForHoming(u32 error);
    void setForProgram(u32 error);
    u32 get() const { return mError; }
    bool isCancelled(bool isPressed); // in every pass: until he does

private:
    enum ERestart { eNever, eWhenReleased, eWhenPressed };

    u32 mError = 0;
    ERestart mRestart = eNever;
};

// The first message of the tests: "<start> task[block][argument], Drive: n".
void traceStart(const char* start, const void* argument, int drive);
void tracePowerOk(u64 groups = NCmdLine::cDebugInformation);

} // namespace NApplication
