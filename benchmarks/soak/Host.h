// The host: through the machine interface library it sends eight drives to and fro, each from a thread of its own.
#pragma once

#include "NLxc40Mailbox.h"
#include "Repeater.h"
#include "z7tDrives.h"

#include <list>

constexpr u16 cDrives = NLxc40::cMailboxDrives;
constexpr double cAcceleration = 1000; // mm/s²

inline SDrivePanel& panelOf(int drive)
{
    return board_drive(2 * drive);
}

class Host
{
public:
    Host(); // connects, switches on and homes
    ~Host();

    void start();
    void stop();
    // Against the commands that the controller has traced.
    void report(const QByteArray& trace) const;

private:
    void move(u16 drive, int number);

    i32 mZero[cDrives] = {}; // where the axes truly are at position 0
    int mMoves[cDrives] = {};
    std::atomic<int> mInterrupted { 0 }; // calls that the library ended for want of a connection
    std::atomic<int> mGivenAgain { 0 };
    std::list<Repeater> mThreads;
};
