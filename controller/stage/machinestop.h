// When the machine has to stop: something is wrong anywhere in it, and the host has asked for a stop in that case.
//
// A stop is an event. It may be over in the next cycle, as a host can reset or switch on the faulty drive at once, but
// every drive that moves hears of it:
//
//   a command that moves drives       heeds every stop since it came. One that goes on all the same forgets the stop,
//                                     or its answer would stop the machine again, long after
//   a drive that moves without one    heeds every stop since its task last looked: in a gear, for a job or an application
//   a drive that rests                heeds what is wrong now, but not the old errors of drives that are being switched on
//                                     or homed: the first to come on would lose its power again for the others
//   a drive that has reacted          heeds nothing until its next command. But when an application or the CNC works with
//                                     it all the same, they heed the door and a silent host
#pragma once

#include "NTypes.h"

namespace NLxc40 {

// In every cycle: collects the errors of the drives and what else is wrong, the upper bits of `ErrorFlags`. `arrived` are
// the drives that have a new command.
void watchMachine(u16 otherErrors, u16 arrived);

// A command has failed in this cycle. The host may reset its drive before the next one, which then sees no error.
void noteFailure(u16 drive, u64 cycle);

// A drive shows only now that it has stopped, for what was wrong in that cycle.
void noteLateStop(u16 drive, u64 cycle);

// For the task of a command.
bool isMachineStop(u16 task);
void forgetMachineStop(u16 task); // in every cycle in which it hears of one and goes on; it takes 50 ms
void traceMachineStop();

// For a homing of this drive. It doesn't heed the errors of drives, from which it is to recover the machine.
bool isStopForHoming(u16 drive);

// For the task of a drive that has none. It asks in every cycle.
bool mustReact(u16 drive);
void noteReaction(u16 drive);  // it begins
void noteParking(u16 drive);   // as a part of it
void awaitNextStop(u16 drive); // after a reaction there is no other until this

// For a job, which clears the errors of its drives: they don't react to those, nor to what was before its command.
void forgetOldErrors(u16 drives);

// For a job whose one reaction is that of its commanded drive (SharedReaction), when it has cleared the errors of its
// drives. What others show that have only stopped for those errors doesn't concern it.
bool startHeeding(u16 commanded, u16 drives); // true when something concerns it already
bool concernsJob(u16 commanded);

} // namespace NLxc40
