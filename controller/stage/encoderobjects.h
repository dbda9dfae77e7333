// The objects of a drive that make up its pulse generator and encoder emulation, and its versions.
#pragma once

#include "NTypes.h"

namespace NLxc40 {

enum EDriveObject : u16 {
    eVX2_FirmwareIdent = 16, // each is followed by the version
    eVX2_FpgaIdent = 24,
    eVX2_PulseMode = 401,
    eVX2_Divider = 402,
    eVX2_PulseDelay = 403,
    eVX2_Counter = 413,
    eVX2_PixelCompare = 414,
    eVX2_PixelStart = 415,
    eVX2_DividerError16 = 416,
    eVX2_EncoderControl = 417,
    eVX2_OutputMode = 418,
    eVX2_PulseWidth = 419,
    eVX2_CountFrequency = 420,
    eVX2_PulseDelay_N = 422,
    eVX2_PixelMax_N = 423,
    eVX2_PixelMin_N = 424,
    eVX2_DividerError32 = 441,
    eVX2_CounterMax = 506,
    eVX2_EncoderState = 507,
    eVX2_Remainder = 508,
    eVX2_RemainderMax = 509,
    eVX2_PulseOffset_P = 545,
    eVX2_PulseOffset_N = 546,
};

struct DriveVersion {
    i32 ident = 0, version = 0;
    u32 error = 0; // of reading the version
};
DriveVersion readVersion(u16 drive, EDriveObject ident);

// How the drive's pulses leave it; the encoder takes that over at once.
u32 setOutputMode(u16 drive, i32 mode);

} // namespace NLxc40
