// The EEPROMs on the I2C bus that hold type plates.
//
// Each answers on two bus addresses, one for each half: the ninth bit of the EEPROM's address travels in the bus
// address.
#include "eeprom.h"

#include "errorcodes.h"
#include "qn047100001.h"
#include "realtime.h"
#include "typeplate.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <fcntl.h>
#include <linux/i2c-dev.h>
#include <mutex>
#include <sys/ioctl.h>
#include <unistd.h>

CEEProm iCEEProm;

namespace {

constexpr int cHalfSize = 256;
constexpr int cPageSize = 16;
constexpr int cWriteTime = 4; // ms that the chip needs to store a page

constexpr const char* cBusFile = "/dev/i2c-0";

std::mutex busMutex; // setting the position and reading from there belong together; nobody sleeps while holding it
std::atomic<bool> optionAWasFound { false };

// The bus for the time of one operation. On a machine without this hardware it is the simulated one.
class Bus
{
public:
    Bus()
    {
        mFile = open(cBusFile, O_RDWR | O_CLOEXEC);
        mIsSimulated = mFile < 0 && errno == ENOENT && access(QN47100001::cRegisterFile, F_OK) != 0;
    }
    ~Bus()
    {
        if (mFile >= 0)
            close(mFile);
    }
    Bus(const Bus&) = delete;
    Bus& operator=(const Bus&) = delete;

    bool isOpen() const { return mFile >= 0 || mIsSimulated; }

    // Selects the half of the EEPROM in which `address` lies.
    bool select(int baseAddress, int address)
    {
        mBusAddress = baseAddress + (address >= cHalfSize ? 1 : 0);
        return mIsSimulated || ioctl(mFile, I2C_SLAVE, mBusAddress) >= 0;
    }
    int send(const u8* bytes, int length) const
    {
        if (mIsSimulated)
            return board_i2cWrite(mBusAddress, bytes, length);
        return static_cast<int>(write(mFile, bytes, static_cast<size_t>(length)));
    }
    int receive(u8* buffer, int length) const
    {
        if (mIsSimulated)
            return board_i2cRead(mBusAddress, buffer, length);
        return static_cast<int>(read(mFile, buffer, static_cast<size_t>(length)));
    }

private:
    int mFile = -1;
    bool mIsSimulated = false;
    int mBusAddress = 0;
};

// 0 for a device without an EEPROM. The option boards share their addresses.
int baseAddressOf(u8 device)
{
    switch (device) {
    case eDT_Unit:
        return 0x56;
    case eDT_OptionA:
    case eDT_OptionB:
        return 0x52;
    default:
        return 0;
    }
}

const char* nameOf(u8 device)
{
    constexpr const char* cNames[] = { "unknown", "unit", "option-a", "option-b" };
    return cNames[device < std::size(cNames) ? device : 0];
}

} // namespace

u32 CEEProm::readBlock(u8 device, int address, int length, u8* buffer)
{
    const int baseAddress = baseAddressOf(device);
    if (baseAddress == 0)
        return eERR_EEPromNoDevice;
    const std::lock_guard<std::mutex> lock(busMutex);
    Bus bus;
    if (!bus.isOpen())
        return eERR_EEPromNoDevice;
    if (!bus.select(baseAddress, 0)) {
        std::puts("\nreadBlock(). option not available");
        return eERR_EEPromNoDevice;
    }
    if (!bus.select(baseAddress, address)) {
        std::puts("\nreadBlock(). ioctrl fault");
        return eERR_EEPromNoDevice;
    }
    const u8 position = static_cast<u8>(address);
    // Read from a wrong position, a sound record would look damaged, and be given up.
    const bool isPositioned = bus.send(&position, 1) == 1;
    const int received = isPositioned ? bus.receive(buffer, length) : -1; // goes on into the second half by itself
    if (received == length)
        return 0;
    const int error = received < 0 ? errno : 0;
    std::printf("\nread block(): fault. No: %d, '%s', \n", error, std::strerror(error));
    return eERR_EEPromTransfer;
}

u32 CEEProm::writeBlock(u8 device, int address, int length, const u8* data)
{
    const int baseAddress = baseAddressOf(device);
    if (baseAddress == 0)
        return eERR_EEPromNoDevice;
    Bus bus;
    if (!bus.isOpen())
        return eERR_EEPromNoDevice;
    const bool selected = bus.select(baseAddress, 0);
    std::printf("\nwriteBlock(#1). Result: %d", selected ? 0 : -1);
    if (!selected)
        return eERR_EEPromNoDevice;

    while (length > 0) {
        // With the other half not selected, this page would overwrite one of the first half.
        if (!bus.select(baseAddress, address))
            return eERR_EEPromNoDevice;
        const int count = std::min(length, cPageSize - address % cPageSize);
        u8 page[1 + cPageSize] = { static_cast<u8>(address) };
        std::copy_n(data, count, page + 1);
        {
            const std::lock_guard<std::mutex> lock(busMutex);
            if (bus.send(page, 1 + count) != 1 + count) {
                std::printf("\nwriteBlock(). Write Fault.");
                return eERR_EEPromWrite;
            }
        }
        RealTime::RT_sleepMS(cWriteTime);
        address += count;
        data += count;
        length -= count;
    }
    return 0;
}

bool CEEProm::isAvailable(u8 device)
{
    if (device == eDT_OptionA && optionAWasFound)
        return true;
    if (baseAddressOf(device) == 0)
        return true;
    if (!Bus().isOpen())
        return false;
    u8 byte = 0;
    const bool available = readBlock(device, 0, 1, &byte) == 0;
    std::printf("\nisAvailable(%s). Available: %s", nameOf(device), available ? "true" : "false");
    if (device == eDT_OptionA)
        optionAWasFound = available;
    return available;
}
