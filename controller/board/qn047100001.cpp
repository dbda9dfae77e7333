// The driver of the PCI FPGA board.
//
// The window of the board holds one block of registers, at one of three places: the one that shows a supported version.
//
//         reading                                writing
//   0x00  acknowledges the interrupt, links      control word
//   0x18  version                                data address
//   0x28  zero-data telegrams                    0 clears the counter
//   0x2C  data from the EEPROM                   the wires of the EEPROM, latch of the serial number
//   0x30  serial number, 64 bits
#include "qn047100001.h"

#include "commandline.h"
#include "cyclic.h"
#include "errorcodes.h"
#include "log.h"
#include "realtime.h"
#include "startstop.h"

#include <atomic>
#include <cstdio>
#include <fcntl.h>
#include <sys/ioctl.h>
#include <sys/mman.h>
#include <unistd.h>

namespace QN47100001 {

CBoardRegisters pBar0;

namespace {

using NCmdLine::cDebugErrors;
using NCmdLine::cDebugInformation;

constexpr unsigned long cInterruptNumberRequest = 0x80046F01;

enum Register : u32 {
    cControl = 0x00,
    cAcknowledge = 0x00,
    cVersion = 0x18,
    cDataAddress = 0x18,
    cZeroDataTelegrams = 0x28,
    cSerialLines = 0x2C,
    cSerialNumberLow = 0x30,
    cSerialNumberHigh = 0x34,
};

struct Block {
    void* address = nullptr;
    int length = 0;
    int file = -1;
};
Block block_id[7];

std::atomic<bool> IsrEnabled { false };
bool isSimulated = false;

} // namespace

// --- Start and stop ---

int mapBlock_qn047100001(int id, const char* path, int length)
{
    Block& block = block_id[id];
    block.file = open(path, O_RDWR | O_CLOEXEC);
    if (block.file < 0) {
        Log::trace(cDebugErrors, "\nERR: EOpen: %d, %d", -1, id);
        return -1;
    }
    void* address = mmap(nullptr, static_cast<size_t>(length), PROT_READ | PROT_WRITE, MAP_SHARED, block.file, 0);
    if (address == MAP_FAILED) {
        Log::trace(cDebugErrors, "\nERR: EMap: %d", -1);
        return -1;
    }
    block.address = address;
    block.length = length;
    return 0;
}

namespace {

// Without the images in its windows the board works all the same, without its registers it doesn't.
bool openRealBoard()
{
    const int result = mapBlock_qn047100001(eBlock_Registers, cRegisterFile, 220);
    mapBlock_qn047100001(eBlock_DriveOut, "/dev/qn_tos/drv_out", 1024);
    mapBlock_qn047100001(eBlock_DriveIn, "/dev/qn_tos/drv_in", 1024);
    mapBlock_qn047100001(eBlock_IoOut, "/dev/qn_tos/io_out", 1024);
    mapBlock_qn047100001(eBlock_IoIn, "/dev/qn_tos/io_in", 1024);
    if (result != 0)
        return false;
    std::printf("\n!!!! %s is there, but this real-time framework delivers no interrupts of a real board",
                cRegisterFile);
    pBar0 = CBoardRegisters(block_id[eBlock_Registers].address);
    return true;
}

void openSimulatedBoard()
{
    std::printf("\nNo %s: the board is simulated", cRegisterFile);
    board_powerOn();
    isSimulated = true;
    pBar0 = CBoardRegisters::simulated();
}

// All three places lie in the first page of memory, which is mapped whole.
void selectRegisters()
{
    const CBoardRegisters window = pBar0;
    for (u32 place = 0; place < 3; ++place) {
        const CBoardRegisters registers = window.block(place * 1024);
        const u32 version = registers.read(cVersion);
        std::printf("\nBar0[%u]: %x", place, version);
        if (version < 0x206 || version > 0x209)
            continue;
        std::printf("\nUse Bar0[%u]: %x\n", place, version);
        pBar0 = registers;
        return;
    }
}

} // namespace

u32 initModule(void*)
{
    if (access(cRegisterFile, F_OK) != 0)
        openSimulatedBoard();
    else if (!openRealBoard())
        return eERR_FileNotFound;
    selectRegisters();
    StartStop::QueueShutDownFunction(closeModule, "047100001");
    return 0;
}

void closeModule()
{
    setControlRegister(0);
}

int getBlockAddress(te_block_id id, void*& address, int* length)
{
    address = block_id[id].address;
    *length = block_id[id].length;
    return 0;
}

// --- Registers of the cycle ---

u32 getFPGAVersion()
{
    const u32 version = pBar0.read(cVersion);
    Log::trace(cDebugInformation, "\nI: QN047100001, FPGA-Version: %x", version);
    return version;
}

void setControlRegister(u32 word)
{
    pBar0.write(cControl, word);
}

u32 doInterruptAcknowledge()
{
    return pBar0.read(cAcknowledge);
}

u32 getZeroCounterRegister()
{
    return pBar0.read(cZeroDataTelegrams);
}

void setBRAM_DataAddr(u32 address)
{
    pBar0.write(cDataAddress, address);
}

// --- Interrupt ---

void enableInterrupt(bool enable)
{
    u32 control = enable ? 0x33 : 0x10;
    if (NCmdLine::sCmdLine.b4kHz)
        control |= 0x40;
    control |= static_cast<u32>(NCmdLine::sCmdLine.InterruptNumber) & 0xF00;

    Cyclic::CycleCounter = 0;
    setControlRegister(control);
    RealTime::RT_sleepMS(2000);
    if (Cyclic::CycleCounter <= 9) {
        // An old interrupt that nobody has acknowledged keeps the next ones back.
        Log::trace(cDebugInformation, "\nI: QN047100001, enableInterrupt() no interrupts. do ackn.\n");
        doInterruptAcknowledge();
    } else {
        Log::trace(cDebugInformation, "\nI: QN047100001, enableInterrupt() got interrupts. don't ackn.\n");
    }
    IsrEnabled = enable;
}

bool isInterruptEnabled()
{
    return IsrEnabled;
}

u32 getInterruptNumber(u16& irq)
{
    irq = 0;
    if (isSimulated) {
        irq = cBoardInterruptLine;
        return 0;
    }
    if (block_id[eBlock_Registers].file < 0) {
        Log::trace(cDebugErrors, "\nERR: GetInterruptNumber: No valid file pointer");
        return eERR_NoValidInterruptID;
    }
    u32 number = 0;
    if (ioctl(block_id[eBlock_Registers].file, cInterruptNumberRequest, &number) != 0) {
        Log::trace(cDebugErrors, "\nERR: etInterruptNumber: No valid interrupt number");
        return eERR_NoValidInterruptID;
    }
    irq = static_cast<u16>(number);
    return 0;
}

// --- Serial EEPROM, driven wire by wire ---
//
//   select ‾‾\____________________   (low: the chip listens)
//   clock  ‾‾‾‾\__/‾‾\__/‾‾\__/‾‾    data changes while it is low and is taken as it rises

namespace {

constexpr u32 cDeselected = 1 << 0; // wires of the register
constexpr u32 cClock = 1 << 1;
constexpr u32 cDataOut = 1 << 2;
constexpr u32 cDataIn = 1 << 3;

constexpr u8 cWriteEnable = 0x06;
constexpr u8 cWrite = 0x02;
constexpr u8 cRead = 0x03;
constexpr u8 cReadStatus = 0x05;
constexpr u8 cStatusIdle = 0xF0;

constexpr int cEepromSize = 512;
constexpr int cPageSize = 16;
constexpr int cCheckSumPosition = cEepromSize - 2; // followed by its complement

// The board expects every value twice.
void setLines(u32 lines)
{
    pBar0.write(cSerialLines, lines);
    pBar0.write(cSerialLines, lines);
}

void waitMicrosecond()
{
    RealTime::RT_sleepNS(1000);
}

// The ninth bit of the address travels in the command.
u8 withAddress(u8 command, int address)
{
    return address < 256 ? command : command | 0x08;
}

void beginTransfer(u8 command, int address)
{
    doCS_EEProm(true);
    doByte_EEProm(withAddress(command, address));
    doByte_EEProm(static_cast<u8>(address));
}

} // namespace

void doCS_EEProm(bool select)
{
    waitMicrosecond();
    if (select) {
        setLines(cClock | cDataOut);
        waitMicrosecond();
    } else {
        setLines(cDeselected | cClock | cDataOut);
        RealTime::RT_sleepMS(4);
    }
}

u8 doByte_EEProm(u8 out)
{
    u8 in = 0;
    for (int bit = 7; bit >= 0; --bit) {
        const u32 data = (out >> bit & 1) != 0 ? cDataOut : 0;
        setLines(data);
        waitMicrosecond();
        in = static_cast<u8>(in << 1 | ((pBar0.read(cSerialLines) & cDataIn) != 0 ? 1 : 0));
        setLines(data | cClock);
        waitMicrosecond();
    }
    return in;
}

u8 readState_EEProm()
{
    doCS_EEProm(true);
    doByte_EEProm(cReadStatus);
    const u8 state = doByte_EEProm(0xFF);
    doCS_EEProm(false);
    return state;
}

int readBlock_EEProm(int address, int length, u8* buffer)
{
    beginTransfer(cRead, address);
    for (int i = 0; i < length; ++i)
        buffer[i] = doByte_EEProm(0);
    doCS_EEProm(false);
    return 0;
}

int writeBlock_EEProm(int address, int length, u8* data)
{
    doCS_EEProm(true);
    doByte_EEProm(withAddress(cWriteEnable, address));
    doCS_EEProm(false);

    beginTransfer(cWrite, address);
    for (int i = 0; i < length; ++i)
        doByte_EEProm(data[i]);
    doCS_EEProm(false);

    u8 state = 0;
    for (int poll = 0; poll < 100; ++poll) {
        state = readState_EEProm();
        if (state == cStatusIdle)
            return 0;
        RealTime::RT_sleepNS(100'000);
    }
    Log::trace(cDebugErrors, "\nE: QN047100001, Write timeout fault, state: %x", state);
    return eERR_EEPromTimeOut;
}

// --- Type plate ---

u8 computeCheckSum(u8* data, int length)
{
    u32 sum = 0;
    for (int i = 0; i < length; ++i)
        sum += data[i];
    return static_cast<u8>(sum);
}

int readEEProm(NTypePlate::tsTypePlate* plate)
{
    u8* bytes = reinterpret_cast<u8*>(plate);
    Log::trace(cDebugInformation, "\nI: QN047100001, Reading EEProm");
    for (int address = 0; address < cEepromSize; address += cPageSize)
        readBlock_EEProm(address, cPageSize, bytes + address);

    const u8 sum = computeCheckSum(bytes, cCheckSumPosition);
    const u8 expected[] = { sum, static_cast<u8>(~sum) };
    for (int i = 0; i < 2; ++i) {
        const u8 found = bytes[cCheckSumPosition + i];
        if (found == expected[i])
            continue;
        Log::trace(cDebugInformation, "\nI: QN047100001, EEProm: Check should: %x, Check is: %x", expected[i], found);
        return eERR_EEPromCheckSum;
    }
    Log::trace(cDebugInformation, ", result: %x ", 0);
    return 0;
}

int writeEEProm(NTypePlate::tsTypePlate* plate)
{
    u8* bytes = reinterpret_cast<u8*>(plate);
    Log::trace(cDebugInformation, "\nI: QN047100001, Writeing EEProm ");
    const u8 sum = computeCheckSum(bytes, cCheckSumPosition);
    bytes[cCheckSumPosition] = sum;
    bytes[cCheckSumPosition + 1] = static_cast<u8>(~sum);

    int result = 0;
    for (int page = 0; page < cEepromSize / cPageSize && result == 0; ++page) {
        result = writeBlock_EEProm(page * cPageSize, cPageSize, bytes + page * cPageSize);
        if (result != 0)
            Log::trace(cDebugErrors, "\nE: EEProm, Write fault, Block: %x, result: %x", page, result);
    }
    Log::trace(cDebugInformation, "\nE: QN047100001, Writeing EEProm, result: %x ", result);
    return result;
}

u32 readSerialNumber(u64& serial)
{
    constexpr u32 cIdle = 0x0F;
    constexpr u32 cLatch = 0x1F;
    for (int attempt = 0; attempt < 3; ++attempt) {
        for (const u32 lines : { cIdle, cLatch }) {
            setLines(lines);
            pBar0.read(cSerialLines); // the write has arrived when this is answered
            RealTime::RT_sleepMS(10);
        }
        setLines(cIdle);
        serial = u64 { pBar0.read(cSerialNumberHigh) } << 32 | pBar0.read(cSerialNumberLow);
        if (serial != 0 && serial != ~u64 { 0 })
            return 0;
    }
    return eERR_NoValidSerialNumber;
}

} // namespace QN47100001
