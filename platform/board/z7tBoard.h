// The PCI board of the controller and what hangs on it, simulated: registers, interrupt, serial EEPROM, the drive
// bus, I2C EEPROMs. The driver works on it as on the real board. Whoever plays the machine uses its panel, below.
//
// What the EEPROMs hold lies in the folder /QUILLON/simulation, a file for each, and survives a restart. A new EEPROM
// is erased (all 0xFF). A file may be changed at any time: the chip delivers the new bytes at once.
#pragma once

#include "NTypes.h"
#include "z7Export.h"

#include <atomic>
#include <cstddef>

// The switches, wires and faults of the simulated board. They work at once, while the controller runs, and keep their
// position until the machine is switched off. They lie in block 1 of the shared memory "BOARD". Programs use
// board_panel(), persons the tool: "panel board" shows them, "panel board inputs.0 0x0707070F" switches input 3 on.
struct SBoardPanel {
    // Digital inputs. At first the three lowest of every eight in the first word are on. Drives of the current family
    // would take them for emergency stop, positive and negative limit switch; those on this bus don't read them, and have
    // their own switches (z7tDrives.h), whose cams add to these inputs. The controller ends when inputs 0 to 7 are all off
    // (with -pq2: when the board's own input 0 is off).
    std::atomic<u32> inputs[4];   //  0: of the drive bus, input 0 is bit 0 of the first word
    std::atomic<u32> localInputs; // 16: of the board itself

    std::atomic<u32> links;                // 20: a bit for each link of the drive bus, 1 while it is good
    std::atomic<u32> interruptIsPulled;    // 24: 1: no interrupt reaches the controller
    std::atomic<u32> zeroDataTelegrams;    // 28: what the counter of the board shows
    std::atomic<u32> eepromStaysBusy;      // 32: 1: the serial EEPROM never ends its write
    std::atomic<u32> unitEepromIsMissing;  // 36: 1: nobody answers at I2C addresses 0x56 and 0x57
    std::atomic<u32> optionBoardIsMissing; // 40: 1: nobody answers at I2C addresses 0x52 and 0x53
    std::atomic<u32> reserved;             // 44
    std::atomic<u64> serialNumber;         // 48: of the board

    // Digital outputs, as the controller has switched them. Output 0 blinks as its sign of life.
    std::atomic<u32> outputs[4];   // 56: of the drive bus
    std::atomic<u32> localOutputs; // 72: of the board itself, with -pq2: eight outputs, then the digit on display
    std::atomic<u32> reserved76;
};
static_assert(sizeof(SBoardPanel) == 80 && offsetof(SBoardPanel, localInputs) == 16);
static_assert(offsetof(SBoardPanel, eepromStaysBusy) == 32 && offsetof(SBoardPanel, outputs) == 56);

Z7_EXPORT SBoardPanel& board_panel();

// --- For the driver of the board ---

constexpr u16 cBoardInterruptLine = 19;

// Switches the board on; it stays on until the process ends. Every 500 µs, unless its control word is 0, it exchanges
// the images in the shared memory "ZFBUS4", which must be there when the control word is written. Then it raises
// the interrupt, when that is enabled and the last one was acknowledged.
Z7_EXPORT void board_powerOn();
Z7_EXPORT u32 board_readRegister(u32 offset);
Z7_EXPORT void board_writeRegister(u32 offset, u32 value);

// The registers of a board, 32 bits at a byte offset: the mapped window of a real one, or the simulated ones. An empty
// object stands for no board at all: it reads 0, and what is written gets lost.
class CBoardRegisters
{
public:
    CBoardRegisters() = default;
    explicit CBoardRegisters(void* window) : mWindow(static_cast<volatile u32*>(window)) { }
    static CBoardRegisters simulated()
    {
        CBoardRegisters registers;
        registers.mIsSimulated = true;
        return registers;
    }
    // The registers that begin at `offset` of these.
    CBoardRegisters block(u32 offset) const
    {
        CBoardRegisters registers = *this;
        registers.mBegin += offset;
        return registers;
    }

    u32 read(u32 offset) const
    {
        if (mWindow != nullptr)
            return mWindow[(mBegin + offset) / sizeof(u32)];
        return mIsSimulated ? board_readRegister(mBegin + offset) : 0;
    }
    void write(u32 offset, u32 value) const
    {
        if (mWindow != nullptr)
            mWindow[(mBegin + offset) / sizeof(u32)] = value;
        else if (mIsSimulated)
            board_writeRegister(mBegin + offset, value);
    }

private:
    volatile u32* mWindow = nullptr;
    u32 mBegin = 0;
    bool mIsSimulated = false;
};

// --- The I2C bus with the type plates of the unit and of the option board, for when there is no "/dev/i2c-0" ---

// As write() and read() on the device file after the bus address was selected: the number of bytes, or -1 with errno
// set when nobody answers. The first byte written sets the position in the EEPROM's half, the others are stored from
// there on within one page of 16 bytes. Reading goes on from the position, across the halves.
Z7_EXPORT int board_i2cWrite(int busAddress, const void* bytes, int length);
Z7_EXPORT int board_i2cRead(int busAddress, void* buffer, int length);
