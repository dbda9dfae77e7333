// The serial EEPROM of the board, as a chip of the kind 25xx040: 512 bytes behind four wires.
//
//   select  ‾‾\______________________________/‾‾    a command begins and ends with it
//   clock   ‾‾‾‾\_/‾\_/‾\_/‾\_/‾\_/‾\_/‾\_/‾‾‾‾‾    takes data in as it rises, puts data out as it falls
//
// The command comes in the first byte, with the ninth address bit in its bit 3, the other address bits in the second.
#pragma once

#include "SStoredEeprom.h"

class CSerialEeprom
{
public:
    void setLines(bool isSelected, bool clock, bool data);
    bool output() const { return mOutput; }

private:
    bool isBusy() const;
    u8 status() const;
    void takeByte(u8 byte);
    void takeCommand(u8 byte);
    u8 nextByteOut();
    void endCommand();

    SStoredEeprom mStored { "board-eeprom" };
    SStoredEeprom::Bytes mBytes {}; // of the file, while a command reads or writes
    bool mIsSelected = false;
    bool mClock = true;
    bool mOutput = true;
    bool mWriteIsEnabled = false;
    u64 mBusyUntil = 0;

    u32 mBits = 0; // of this command, so far
    u8 mByteIn = 0;
    u8 mByteOut = 0;
    u8 mCommand = 0;
    u32 mAddress = 0;
};
