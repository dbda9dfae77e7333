// The queue between the task that samples a meander and the set-point generators of its two drives.
//
//   task of Y --push--> [ 64 points, 32 ms ] --cyclic task, one point a cycle--> set points of X and Y, focus output
//
// Every process can write to the record, so the queue has its own plan, points and counters. The record only shows them.
#pragma once

#include "meanderraster.h"

namespace NLxc40::MeanderQueue {

// Both drives hold at the start of the plan. From DV::DCMD_startMeander on they take points, and repeat the last one
// when there is no other. `status` gets the events and the number of the line.
void open(const NMeander::tsMeander& plan, NMeander::tsOutput& shown, i32& status);
void close(); // when both drives have left the meander

u32 waitingPoints(); // that haven't become a set point of both drives yet
bool isFull();
void push(const RasterPoint& point);

} // namespace NLxc40::MeanderQueue
