// Two EEPROMs of 512 bytes on the I2C bus. Each answers at two addresses, one for each half of its bytes.
#include "SStoredEeprom.h"
#include "z7tBoard.h"

#include <cerrno>
#include <mutex>

namespace {

struct SChip {
    int busAddress; // of the lower half
    SStoredEeprom stored;
    std::atomic<u32> SBoardPanel::*isMissing;
    u32 position;
};
SChip chips[] = {
    { 0x56, { "unit-eeprom" }, &SBoardPanel::unitEepromIsMissing, 0 },
    { 0x52, { "option-eeprom" }, &SBoardPanel::optionBoardIsMissing, 0 },
};
std::mutex bus;

SChip* chipAt(int busAddress)
{
    for (SChip& chip : chips)
        if ((busAddress & ~1) == chip.busAddress && board_panel().*chip.isMissing == 0)
            return &chip;
    errno = ENXIO;
    return nullptr;
}

} // namespace

int board_i2cWrite(int busAddress, const void* bytes, int length)
{
    const std::lock_guard lock(bus);
    SChip* chip = chipAt(busAddress);
    if (chip == nullptr)
        return -1;
    if (length < 1)
        return 0;
    const u8* data = static_cast<const u8*>(bytes);
    chip->position = static_cast<u32>(busAddress & 1) * 0x100 + data[0];
    if (length == 1)
        return length;

    SStoredEeprom::Bytes content = chip->stored.load();
    for (int i = 1; i < length; ++i) {
        content[chip->position] = data[i];
        chip->position = SStoredEeprom::nextInPage(chip->position);
    }
    chip->stored.store(content);
    return length;
}

int board_i2cRead(int busAddress, void* buffer, int length)
{
    const std::lock_guard lock(bus);
    SChip* chip = chipAt(busAddress);
    if (chip == nullptr)
        return -1;
    const SStoredEeprom::Bytes content = chip->stored.load();
    for (int i = 0; i < length; ++i) {
        static_cast<u8*>(buffer)[i] = content[chip->position];
        chip->position = (chip->position + 1) % SStoredEeprom::mcSize;
    }
    return length;
}
