// The driver of the PCI FPGA board: its registers, its serial EEPROM with the type plate, its interrupt.
#pragma once

#include "NTypes.h"
#include "z7tBoard.h"

namespace NTypePlate {
struct tsTypePlate;
}

namespace QN47100001 {

enum te_block_id : int {
    eBlock_Registers = 0,
    eBlock_DriveOut = 3,
    eBlock_DriveIn = 4,
    eBlock_IoOut = 5,
    eBlock_IoIn = 6,
};

inline constexpr char cRegisterFile[] = "/dev/qn_tos/bar0"; // there only with a real board

extern CBoardRegisters pBar0; // the registers of the supported version; empty before the start

// Drives the real board when its kernel driver is there, else the simulated one.
u32 initModule(void*);
void closeModule();

int mapBlock_qn047100001(int id, const char* path, int length);
int getBlockAddress(te_block_id id, void*& address, int* length); // null and 0 for a block that isn't mapped

u32 getFPGAVersion();
void setControlRegister(u32 word); // 0 stops the board
u32 doInterruptAcknowledge();      // the state of the links: the low 24 bits are 1 while they are good
void enableInterrupt(bool enable); // takes two seconds
bool isInterruptEnabled();
u32 getInterruptNumber(u16& irq);
u32 getZeroCounterRegister();
void setBRAM_DataAddr(u32 address);

// The EEPROM holds 512 bytes in pages of 16; a write must stay within one page. These functions sleep, so they are for
// the main thread only.
void doCS_EEProm(bool select);
u8 doByte_EEProm(u8 out);
u8 readState_EEProm();
int readBlock_EEProm(int address, int length, u8* buffer);
int writeBlock_EEProm(int address, int length, u8* data);
u8 computeCheckSum(u8* data, int length);
int readEEProm(NTypePlate::tsTypePlate* plate);
int writeEEProm(NTypePlate::tsTypePlate* plate);
u32 readSerialNumber(u64& serial);

} // namespace QN47100001
