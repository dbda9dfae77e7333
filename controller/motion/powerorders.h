// Power follows the latest order. Whatever a task does is as old as the command that asked for it. It neither switches on
// nor homes a drive that was switched off since, or in the same cycle. And when it fails, it leaves a drive on that was
// switched on in a later cycle.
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

void noteOff(int drive); // by the host or a fault reaction: now, right before the drive is switched off
void noteOn(int drive);
void takeBackOn(int drive); // it hasn't come on

bool isOffSince(int drive); // since the calling task's command, or in the same cycle
bool isOnSince(int drive);  // in a later cycle, and not switched off after that

} // namespace DV
