// The serial EEPROM of the board, edge by edge.
#include "CSerialEeprom.h"

#include "z7tBoard.h"
#include "z7tRealtime.h"

namespace {

constexpr u64 cWriteTime = 5'000'000; // ns

enum ECommand : u8 {
    eNone = 0,
    eWrite = 2,
    eRead = 3,
    eWriteDisable = 4,
    eReadStatus = 5,
    eWriteEnable = 6,
};
constexpr u8 cAddressBit8 = 0x08;

constexpr u8 cStatusIdle = 0xF0;
constexpr u8 cStatusBusy = 0x01;
constexpr u8 cStatusWriteEnabled = 0x02;

} // namespace

bool CSerialEeprom::isBusy() const
{
    return rt_timer_read() < mBusyUntil || board_panel().eepromStaysBusy != 0;
}

u8 CSerialEeprom::status() const
{
    if (isBusy())
        return cStatusIdle | cStatusWriteEnabled | cStatusBusy;
    return mWriteIsEnabled ? cStatusIdle | cStatusWriteEnabled : cStatusIdle;
}

void CSerialEeprom::setLines(bool isSelected, bool clock, bool data)
{
    if (isSelected != mIsSelected) {
        if (mIsSelected)
            endCommand();
        mIsSelected = isSelected;
        mBits = 0;
        mCommand = eNone;
    }
    if (clock != mClock && isSelected) {
        if (clock) {
            mByteIn = static_cast<u8>(mByteIn << 1 | (data ? 1 : 0));
            if (++mBits % 8 == 0)
                takeByte(mByteIn);
        } else {
            if (mBits % 8 == 0)
                mByteOut = nextByteOut();
            mOutput = (mByteOut >> (7 - mBits % 8) & 1) != 0;
        }
    }
    mClock = clock;
}

void CSerialEeprom::takeByte(u8 byte)
{
    if (mBits == 8) {
        takeCommand(byte);
    } else if (mBits == 16) {
        mAddress |= byte;
    } else if (mCommand == eWrite) {
        mBytes[mAddress] = byte;
        mAddress = SStoredEeprom::nextInPage(mAddress);
    }
}

void CSerialEeprom::takeCommand(u8 byte)
{
    mCommand = byte & 0xF0 ? u8 { eNone } : u8(byte & 0x07);
    mAddress = byte & cAddressBit8 ? 0x100 : 0;
    if (mCommand != eReadStatus && isBusy())
        mCommand = eNone;
    if (mCommand == eWrite && !mWriteIsEnabled)
        mCommand = eNone;
    if (mCommand == eRead || mCommand == eWrite)
        mBytes = mStored.load();
}

u8 CSerialEeprom::nextByteOut()
{
    if (mCommand == eReadStatus)
        return status();
    if (mCommand != eRead || mBits < 16)
        return 0xFF;
    const u8 byte = mBytes[mAddress];
    mAddress = (mAddress + 1) % SStoredEeprom::mcSize;
    return byte;
}

// What changes the chip takes effect only when the chip is deselected right after a whole byte.
void CSerialEeprom::endCommand()
{
    if (mBits % 8 != 0)
        return;
    if (mCommand == eWriteEnable || mCommand == eWriteDisable)
        mWriteIsEnabled = mCommand == eWriteEnable;
    if (mCommand == eWrite && mBits > 16) {
        mStored.store(mBytes);
        mWriteIsEnabled = false;
        mBusyUntil = rt_timer_read() + cWriteTime;
    }
}
