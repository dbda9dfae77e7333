// The datagrams between a CNC and krt88Dnc, little-endian. Each command is answered at once; nothing is acknowledged or
// repeated.
#pragma once

#include "NTypes.h"

#include <cstddef>

namespace NKrt88Dnc {

enum ECmd : u8 { eDebugFkt = 5, eError = 0xFF };
enum EDbgTyp : u8 { eGetHandle = 7, eSetHandle = 8 };
enum EHandle : u16 { eIMerker = 250, eRMerker = 251 };

constexpr u16 cRealFlag = 0x8000; // in a handle; only the trace looks at it
constexpr u8 cFirstDest = 2;      // the address of the CNC id 0

constexpr u16 handleNumber(u16 handle)
{
    return handle & (cRealFlag - 1);
}

#pragma pack(push, 1)
union UHandleData {
    u8 bytes[8];
    u16 words[4];
    u32 integer;
    double real; // on the wire with its words in reverse order
};

struct SCmdHdr {
    u16 returnPort; // on the sender's host
    u8 Dest;
    u8 Src;
    u8 Cmd;
    u8 OkCnt;
};

// Alone, with eError, it is the response to what can't be done.
struct SRespHdr {
    u8 Dest;
    u8 Src;
    u8 Cmd;
    u8 OkCnt;
};

// The body of DebugFkt, in both directions.
struct SHandleAccess {
    u8 DbgTyp;
    u8 DbgLen;
    u16 Handle;
    u16 HSI; // the element
    UHandleData data;
    u8 reserved[4];
};

struct SHandleCmd {
    SCmdHdr header;
    SHandleAccess access;
};

struct SHandleResp {
    SRespHdr header;
    SHandleAccess access;
};
#pragma pack(pop)

static_assert(sizeof(SCmdHdr) == 6 && sizeof(SRespHdr) == 4 && offsetof(SHandleAccess, data) == 6);
static_assert(sizeof(SHandleCmd) == 24 && sizeof(SHandleResp) == 22);

constexpr u8 cGetHandleDbgLen = 12; // handle, element and value

// Between the order of the wire and that of this machine.
inline void swapF64(UHandleData& data)
{
    const UHandleData before = data;
    for (int word = 0; word < 4; ++word)
        data.words[word] = before.words[3 - word];
}

} // namespace NKrt88Dnc
