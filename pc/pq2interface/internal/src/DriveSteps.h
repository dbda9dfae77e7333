// The steps that all drive functions are made of. Each answers a message number, and 0 lets the next one follow.
#pragma once

#include "CPQ2_CyclicThread.h"
#include "CPQ2_Data.h"

#include <functional>

constexpr int cTimeOutMs = 35000; // of commands

// Calls the cyclic thread's object, which a release in another thread can't take away meanwhile.
template<typename Method, typename... Arguments>
int onConnection(Method method, Arguments&&... arguments)
{
    const std::shared_ptr<CPQ2_CyclicThread> thread = pq2Data().cyclicThread.get();
    return thread ? (*thread.*method)(arguments...) : PQ2_NO_CONNECTION;
}

// The parameters are in the units of the mailbox, but not yet cut to whole numbers.
struct SCommand {
    u8 code;
    u8 p0 = 0;
    double p1 = 0, p2 = 0, p3 = 0;

    bool fits() const;
    NLxc40::tsPDO_SPT_DRV record() const; // of one that fits
};

u16 configuredDrives();

// Is the library online, and are the drives configured? If not, the last message says so.
int checkOnline();
int checkDrive(u16 drive);
int checkDrives(u16 drives);

// The same, and then: is the drive free, and does the command fit?
int admit(u16 drive, const SCommand& command);

// For the functions that have a number of their own for a drive that isn't free.
constexpr int asBusy(int result)
{
    return result == PQ2_PENDING ? PQ2_BUSY : result;
}

// 0, or why one of the drives can't be sent anywhere.
int checkOnAndHomed(const SImages& now, u16 drives);

// `free` are the drives that must be free at this very moment: another thread may have been faster.
int startCommand(u16 drives, const SCommand& command, u16 free);
// Until they have acknowledged it. `runs` tells with which errors, and what has become of the drives since.
int startAndWait(u16 drives, const SCommand& command, u16 free, Runs* runs = nullptr);
u16 errorIn(const Runs& runs, u16 drives); // of one of them, or 0

// Exchanges until each of the drives has been in the set that `readyIn` takes from the images.
int waitUntil(u16 drives, const std::function<u16(const SImages&)>& readyIn, int timeOutMs = cTimeOutMs);

// A length among the objects of a drive, in the units of the mailbox.
int readLength(u16 drive, u32 index, double& length);
