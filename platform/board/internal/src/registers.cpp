// The registers of the board with what reading and writing them sets going, and its beat.
#include "CSerialEeprom.h"
#include "drivebus.h"
#include "z7tBoard.h"
#include "z7tRealtime.h"

#include <mutex>

namespace {

constexpr u64 cPeriod = 500'000; // ns

// The board has three windows of 1024 bytes, and its registers in the second: a driver has to look for them.
constexpr u32 cWindow = 1024;
constexpr u32 cVersion = 0x209;

enum ERegister : u32 {
    eControl = cWindow + 0x00, // reading acknowledges the interrupt
    eVersion = cWindow + 0x18,
    eZeroDataTelegrams = cWindow + 0x28,
    eSerialLines = cWindow + 0x2C,
    eSerialNumberLow = cWindow + 0x30,
    eSerialNumberHigh = cWindow + 0x34,
};

constexpr u32 cInterruptEnabled = 0x23; // bits of the control word

constexpr u32 cEepromDeselected = 1 << 0; // bits of the serial lines
constexpr u32 cEepromClock = 1 << 1;
constexpr u32 cEepromDataIn = 1 << 2;
constexpr u32 cEepromDataOut = 1 << 3;
constexpr u32 cLatchSerialNumber = 1 << 4;

std::atomic<u32> control { 0 };
std::atomic<bool> isUnacknowledged { false };

// Only the thread that works on the EEPROM and reads the serial number uses these.
CSerialEeprom eeprom;
u32 serialLines = 0;
u64 latchedSerialNumber = 0;

void setSerialLines(u32 value)
{
    eeprom.setLines((value & cEepromDeselected) == 0, (value & cEepromClock) != 0, (value & cEepromDataIn) != 0);
    if ((value & ~serialLines & cLatchSerialNumber) != 0)
        latchedSerialNumber = board_panel().serialNumber;
    serialLines = value;
}

void raiseInterrupt()
{
    if ((control & cInterruptEnabled) != cInterruptEnabled || board_panel().interruptIsPulled != 0)
        return;
    if (!isUnacknowledged.exchange(true))
        rt_sim_raise_interrupt(cBoardInterruptLine);
}

void runBoard(void*)
{
    for (u64 next = rt_timer_read() + cPeriod;;) {
        rt_sim_sleep_until(next);
        next += ((rt_timer_read() - next) / cPeriod + 1) * cPeriod; // beats that were missed don't come later
        if (control == 0)
            continue;
        exchangeBusImages();
        raiseInterrupt();
    }
}

} // namespace

void board_powerOn()
{
    static std::once_flag isOn;
    std::call_once(isOn, [] {
        powerOnDrives();
        static RtTask task;
        rt_task_create(&task, "board", 0, 99, 0);
        rt_task_start(&task, runBoard, nullptr);
    });
}

u32 board_readRegister(u32 offset)
{
    switch (offset) {
    case eControl:
        isUnacknowledged = false;
        return board_panel().links;
    case eVersion:
        return cVersion;
    case eZeroDataTelegrams:
        return board_panel().zeroDataTelegrams;
    case eSerialLines:
        return (serialLines & ~cEepromDataOut) | (eeprom.output() ? cEepromDataOut : 0);
    case eSerialNumberLow:
        return static_cast<u32>(latchedSerialNumber);
    case eSerialNumberHigh:
        return static_cast<u32>(latchedSerialNumber >> 32);
    default:
        return 0;
    }
}

void board_writeRegister(u32 offset, u32 value)
{
    switch (offset) {
    case eControl:
        findBusImages();
        control = value;
        if (value == 0)
            dropOutputs();
        break;
    case eZeroDataTelegrams:
        board_panel().zeroDataTelegrams = value;
        break;
    case eSerialLines:
        setSerialLines(value);
        break;
    default: // the data address at the version's place has no effect here
        break;
    }
}
