// Work that a task does with drives of its own accord: a built-in application for its operator, the CNC interface for its
// own host. The stage's mailbox runs no command for it that its host could end. So a cancel there ends all work that has
// begun with the drive before, and then it is over: what begins later isn't refused, nor are the stage's own commands. An
// "off" counts like a cancel.
//
// Threads without a slot in realtime.h have no work.
#pragma once

#include "NTypes.h"

namespace DV {

void beginWork();
// The next round of a program that repeats. It hears also of a cancel that came behind the last drive command before it.
void goOnWorking();

// For a task that does a part of the work of another one.
u64 beginOfWork(); // in cycles
void shareWork(u64 begin);

void cancelWork(int drive, u64 cycle); // of any task: what has begun until then, and in that one, too

// --- For the stage ---

bool isLeavingWork(int drive); // it was cancelled, and still brakes
bool isAtWork(int drive);

// --- For all that move drives. A gantry is cancelled with either drive. ---

u32 isWorkCancelled(int drive);   // 0: no
bool hasHeardOfCancel();          // for any drive, in this round
u32 stopCancelledWork(int drive); // the same, but then it brakes the drive, and waits until that stands

// For the scope the work of the calling task moves the drive.
class InWork
{
public:
    explicit InWork(int drive);
    ~InWork();
    InWork(const InWork&) = delete;
    InWork& operator=(const InWork&) = delete;

private:
    static constexpr int cNoDrive = -1; // for a task without work, too

    const int mDrive;
};

} // namespace DV
