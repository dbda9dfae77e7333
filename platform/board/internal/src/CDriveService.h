// The drive's end of the service channel: its objects are read and written in pieces of up to four bytes.
#pragma once

#include "BusElements.h"
#include "z7tDrives.h"

#include <optional>

enum EDriveObject : u16 {
    eObject_FirmwareIdent = 16,
    eObject_FirmwareVersion = 17,
    eObject_FpgaIdent = 24,
    eObject_FpgaVersion = 25,
    eObject_Fault = 69,
    eObject_FirstFault = 70,
    eObject_Position = 143,
    eObject_CurrentResolution = 181,
    eObject_CurrentLimit = 209,
    eObject_Latch = 260, // bit 0: armed
    eObject_LatchedPosition = 261,
    eObject_QuickStop = 421, // its number, less 64
};

class CDriveService
{
public:
    // Serves the piece that is waiting, if there is one.
    void exchange(SDrivePanel& panel, const SToDrive& from, SFromDrive& to);

private:
    bool isLost(SDrivePanel& panel, const SToDrive& piece);
    u32 serve(SDrivePanel& panel, const SToDrive& piece); // 0, or why it is refused

    u8 mStatus = 0;
    u32 mValue = 0;
    u16 mObject = 0;
    u32 mWriteOffset = 0;
    std::optional<u8> mLostControl; // of the piece that got lost, until the controller gives it up
};
