// What the TCP classes log besides errors, and how they show a port.
#pragma once

#include "Fill.h"
#include "ICLogfile.h"

enum ETcpTrace : unsigned int {
    eTraceBlocks = 0x80,
    eTraceBlockItems = 0x88,
    eTraceBytes = 0x40000080,
    eTracePassEnd = 0x80000000,
    eTracePasses = 0x80000080, // each pass of the receiver, each attempt to connect
};

inline QString portText(quint16 port)
{
    return hex(port, 4);
}
