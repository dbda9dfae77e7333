// The drives on the bus of the simulated board, one in every slot, each with its axis. The controller meets them only in
// the images of the bus. Whoever plays the machine uses their panels.
//
//   switch N         cam            zero pulse    start             zero pulse      switch P
//   ====|___________|===|_______________|___________o___________________|______________|====
//     -250       -230   -220            40          50                 290            350  mm
//
// A drive's axis is where its last set point was, as long as its status says that it follows (bit 12).
#pragma once

#include "NTypes.h"
#include "z7Export.h"

#include <atomic>
#include <cstddef>

constexpr int cBusSlots = 24; // drive n of the controller has slot 2n, unless its parameters say otherwise
constexpr int cDriveObjects = 576;

// What can be seen and changed of a drive, at any time. It lasts until the machine is switched off, so an axis stays where
// it is when the controller starts anew, and a drive in its fault. That of slot n lies in block 100 + n of the shared
// memory "BOARD". Programs use board_drive(), persons the tool: "panel drive 0" shows it, "panel drive 0 raiseFault 26"
// changes it.
// Positions are increments of 0.1 µm, as the encoder counts them.
struct SDrivePanel {
    // What the drive shows
    std::atomic<i32> position; //  0: the true one; change it only while the drive is switched off
    std::atomic<u32> status;   //  4: the word that it sends
    std::atomic<u32> jumps;    //  8: set points that no axis could have followed. Each is fault 3.

    // Mishaps
    std::atomic<u32> raiseFault; // 12: the number of a fault; the drive takes it and writes 0
    std::atomic<u32>
        isBlocked;             // 16: 1: the axis stands. Unless object 209 limits the current, 2 mm behind is fault 39.
    std::atomic<u32> isSilent; // 20: 1: the drive neither hears nor sends; its image stays as it is
    std::atomic<u32> losePiece; // 24: n: the n-th piece from now on the service channel doesn't arrive

    // The axis. Running into a limit switch is a quick stop, 75 or 76; the way out is free.
    std::atomic<i32> negativeSwitch; // 28: pressed from here on downwards
    std::atomic<i32> positiveSwitch; // 32
    std::atomic<i32> camBegin;       // 36
    std::atomic<i32> camEnd;         // 40
    std::atomic<u32> camInput;       // 44: is on over the cam. Drives 0 to 7: 3, 11, 19, 27, 4, 12, 20, 28.
    std::atomic<i32> firstZeroPulse; // 48: the others lie above it
    std::atomic<u32> zeroPulseGap;   // 52: 0: there is only the first
    std::atomic<u32> isAbsolute;     // 56: 1: the latch gives the position at once, without a zero pulse

    // What counts as a jump. Stopping dead is allowed, and so is going back to where the controller last saw the axis.
    std::atomic<u32> longestStep; // 60: in one cycle; at first 2 m/s
    std::atomic<u32> largestGain; // 64: how much longer a step may be than the one before; at first 200 m/s²

    // The objects of the drive. Those that it doesn't have are refused on the bus, whatever stands here.
    std::atomic<u32> objects[cDriveObjects]; // 68
    u8 compensationTable[1044];              // object 411
    u8 dataMemory[1028];                     // object 112
    u8 designation[64];                      // object 212
};
static_assert(sizeof(SDrivePanel) == 4508 && offsetof(SDrivePanel, negativeSwitch) == 28);
static_assert(offsetof(SDrivePanel, longestStep) == 60 && offsetof(SDrivePanel, objects) == 68);

Z7_EXPORT SDrivePanel& board_drive(int slot);

// What a drive answers on the service channel when it refuses.
constexpr u32 cDriveHasNoSuchObject = 0x81;
constexpr u32 cDriveHasNoMoreData = 0x87;
