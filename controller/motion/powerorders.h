// Power follows the latest order. Whatever a task does is as old as the command that asked for it. It neither switches on
// nor homes a drive that was switched off since, or in the same cycle. And it leaves a drive alone that is switched on in a
// later cycle: it waits for that, and at its end, failed or not, the drive stays on.
//
// The age is the number of the cycle in which the command came, however late its task takes it. Threads without a slot in
// realtime.h have none, and nothing stops them.
#pragma once

#include "cyclic.h"

namespace DV {

// For the scope, the calling task does what it does for a command of that age. Inside another scope it changes nothing.
class Order
{
public:
    explicit Order(u64 cycle = Cyclic::CycleNumber);
    ~Order();
    Order(const Order&) = delete;
    Order& operator=(const Order&) = delete;

private:
    u64* const mAge; // null: that of the outer scope counts
};

// For the scope, the calling task is switching the drive on. That counts as an "on" from its beginning, and afterwards only
// if it has succeeded.
class ComingOn
{
public:
    explicit ComingOn(int drive);
    ~ComingOn();
    ComingOn(const ComingOn&) = delete;
    ComingOn& operator=(const ComingOn&) = delete;

    void succeed();

private:
    const int mDrive;
    const u64 mAge; // a task that is deleted has none any more
};

// By the host or a fault reaction, right before the drive is switched off. An "off" counts as of now. Only that of a task
// without a command, which reacts, is as old as its reaction: what has come while it brakes is newer.
void noteOff(int drive, u64 reactionCycle = Cyclic::CycleNumber);
bool isOffLast(int drive); // the latest order, whoever asks: the drive may still be on its way

// --- Since the calling task's command ---

bool hasComeSince(u64 cycle);    // what came in that cycle, also if it is the command's own
bool isOffSince(int drive);      // or in the same cycle
bool isOnSince(int drive);       // in a later cycle, and not switched off after that
bool isComingOnSince(int drive); // such an order is being carried out

} // namespace DV
