// The options that motionctl was started with. Filled before any module starts; afterwards everybody only reads.
#pragma once

#include "NTypes.h"

#include <QString>

namespace NCmdLine {

struct tsCmdLine {
    u8 mode = 0; // -create 1, -default 2, -sim 3

    // Optional modules
    bool bApplication = false;
    bool bNutrunner = false;
    bool bVX2 = true; // service access to drives of the older family
    bool bKrt88 = false;
    bool bLxc40 = false;
    bool bFieldbus = false;
    bool bDS402 = false;

    bool bWriteTypeplate = false;
    bool bLogToFile = false;
    bool bProfibus = false;
    bool bSerialNumber = false; // SerialNumber was given
    bool bScore = false;
    bool bForever = false;
    bool bNoInterruptWait = false;
    bool bPQ2 = false;
    bool b4kHz = false;
    bool bCAN = false;
    bool bOEM = false;
    bool bPCIe = false;
    bool bEthercatMaster = false;

    u8 ApplicationSelection = 0;
    u32 SerialNumber = 0;
    u64 DebugLevel = 1;      // groups of messages that are written, a bit each: 0 errors, 1 information, then by module
    i32 InterruptNumber = 0; // low 8 bits: the interrupt line, 0 to ask the driver; bits 8 to 11 go to the board

    char ParameterFile[64] = "user.xml";
    char LogFile[64] = "motionctl.log";
    char ProjectName[64] = "";
    QString MachineName;
};

extern tsCmdLine sCmdLine;

constexpr u64 cDebugErrors = 1 << 0;
constexpr u64 cDebugInformation = 1 << 1;

} // namespace NCmdLine

// Reads the options and finds the name of the machine. True when the program has nothing more to do: it was asked to
// write the dictionary, with this result.
bool executeCommandLine(int argc, char** argv, u32& exportResult);

// Publishes in block "PROGRAM_CONFIG" what runs here, with which options and parameter files.
void insertProgramInformations(int argc, char** argv);

// When a file was changed, packed as in that block; 0 for a file that can't be found.
u64 getFileDate(const char* path);
