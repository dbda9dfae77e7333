// What the scanner stage knows of each of its drives: filled from the parameter file at start, and private to the
// controller. Afterwards the drive's task owns it. Motion values are in the units of the drive: increments with 32 bits
// of fraction, and cycles.
#pragma once

#include "stagerecords.h"
#include "userparameters.h"

namespace NLxc40 {

enum EFaultReaction : u8 { eFR_None, eFR_Off, eFR_StopOff, eFR_Stop, eFR_GoToParkPosition };

struct tsInitPar : TG::tsUserParameters {
    i64 ip_s_park;
    u8 FaultReactionCode;  // EFaultReaction; any other value does nothing
    u8 cal_NoParkPosition; // not 0: the drive stays where homing ends
    u8 EncStartMode;

    // A value of the host × p_factor × one of these is a value of the drive. s_factor and p_factor are never 0 for a
    // drive that is served.
    i64 s_factor, v_factor, a_factor, j_factor;
    i32 encoder_scale;
    i64 p_factor; // increments in 100 nm
    i64 e_factor;
    double F_Scanner; // kHz
    double F_ScannerScale;

    i32 CompensationStart;         // position of the first value of the table, in whole increments
    char CompensationFileName[32]; // empty: the drive has no table
    tsCompensationTable CompensationTable;
    char TableCompensationFileName[32]; // only that of drive 0 counts

    // The emulated encoder that the scanner cards count
    u16 EncDivider;                     // increments in a pixel - 1
    u32 EncDividerError;                // what the divider leaves over
    i32 EncMinPosition, EncMaxPosition; // first and last pixel of the area
    i32 PixelMin, PixelMax;             // the same for the negative direction
    i32 PixelSize;
    i32 EncPulseDelay, EncPulseDelay_N, EncPulseWidth; // 96 in a unit of the file
    i32 EncCountFreq;
    i32 EncMode;
    u16 EncConfig;                           // what every control word of the encoder starts from
    u16 EncVersion;                          // 0: the drive doesn't report its remainder
    u8 EncParamApplied;                      // an area is set up: moves set the direction of counting first
    u8 EncLegacyMode;                        // the emulation is off, and moves leave it alone
    i64 PIXEL_RESOLUTION;                    // units of a pixel size in 100 nm
    double EncPulseShift_N, EncPulseShift_P; // pm
    i16 EncMovedOffset_N, EncMovedOffset_P;  // what moving the area has left in the drive
    i64 EncPixelPm;                          // `PixelSize` of an area, in pm
    i64 EncAreaStart, EncAreaEnd;

    u8 FocusEnInputNo;
    u16 MotorType;
    char DriveName[32];
};

} // namespace NLxc40
