// Byte queues for the log, with any number of writers, who never wait, and one reader. A full queue drops bytes.
#pragma once

namespace RealTime {

int RT_OpenRTF();
int RT_WriteRTF(int fifo, const char* data, int length);
int RT_ReadRTF(int fifo, char* buffer, int maxLength, int = 0); // buffer: maxLength + 1 bytes; empty: waits a second

} // namespace RealTime
