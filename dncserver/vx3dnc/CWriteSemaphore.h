// Tells the controller that a mailbox is being written. The toggle of a command lies before its parameters, so without
// this a drive could start with the target of the command before.
#pragma once

#include "NTypes.h"

class ICTargetOdict;

// Holds bit 0 of the controller's write semaphore from its construction to its end, if the object lies in a mailbox. A
// host that writes in several steps sets the bit itself: then it is left to that host.
class CWriteSemaphore
{
public:
    CWriteSemaphore(ICTargetOdict& odict, u32 odictId, u32 objectIndex);
    ~CWriteSemaphore();
    CWriteSemaphore(const CWriteSemaphore&) = delete;
    CWriteSemaphore& operator=(const CWriteSemaphore&) = delete;

    // A server that died in the middle of a write has left it set, which holds back every command.
    static void clear(ICTargetOdict& odict, u32 odictId);

private:
    u8* mpHeld = nullptr;
};
