// The objects of a drive that the controller uses, by their numbers on the service channel (vx2.h).
#pragma once

#include "NTypes.h"

enum EDriveObject : u16 {
    eVX2_FirmwareIdent = 16, // each is followed by the version
    eVX2_FpgaIdent = 24,
    eVX2_Error = 69,
    eVX2_FirstError = 70,
    eVX2_FurtherError = 421, // counts from cVX2_FurtherErrors on
    eVX2_Reference = 87,
    eVX2_Position = 143,
    eVX2_CurrentResolution = 181,
    eVX2_CurrentLimit = 209,

    // The latch for the zero pulse of the encoder
    eVX2_Latch = 260, // writing 1 arms it; bit 0 stays until the pulse has come
    eVX2_LatchedPosition = 261,

    eVX2_CompensationTable = 411,
    eVX2_CompensationOn = 412,

    // The pulse generator and the encoder emulation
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

constexpr u32 cVX2_FurtherErrors = 64;

// Bits of eVX2_Reference
constexpr u32 cVX2_ReferenceDoubtful = 1 << 16;
constexpr u32 cVX2_ReferenceLost = 1 << 17;
