// The options that motionctl was started with. Filled before any module starts; afterwards everybody only reads.
#pragma once

#include "NTypes.h"

#include <QString>

namespace NCmdLine {

struct tsCmdLine {
    u8 mode = 0;          // -create 1, -default 2, -sim 3
    bool bExport = false; // only write the layout files and the dictionary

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
constexpr u64 cDebugMoves = 1ULL << 38; // stops, velocity moves, gears, lines and the sections of homing

// Fills the record. False when only the usage was asked for.
bool readOptions(int argc, char** argv);

} // namespace NCmdLine

// The switches of the exchange with the board.
namespace NFPGA {

extern bool gSimulationMode; // the inputs stay as other processes set them
extern bool gSimulatePower;
extern bool gZ7DriveAvail;

} // namespace NFPGA
