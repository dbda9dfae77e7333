// Small services of the controller: scripts, pipes to ordinary processes, console input, version texts.
#pragma once

#include "NTypes.h"

#include <QString>

#include <cstdio>

class CUtil
{
public:
    virtual ~CUtil() = default;

    // Runs a command line in the shell and waits for it; calls from several threads take turns. 0 when it succeeded,
    // else the raw status of the shell (256 times the exit code); -1 when it wasn't run, also for more than 255 bytes.
    static int executeScript(const QString& commandLine);

    // The message pipes of the real-time framework, "/dev/rtp0" and so on. Results as of open(), read() and write().
    static int NRT_openPipe(int number, bool blocking);
    static int NRT_closePipe(int pipe);
    static int NRT_readPipe(int pipe, void* buffer, int length);
    static int NRT_writePipe(int pipe, const void* data, int length);

    static bool isKeyPressed();
    // The length of the line, 0 after the time-out; without one (0) it waits until there is a line. `line` and `size`
    // are those of getline(): the buffer grows, and the caller frees it.
    static int getLine(char** line, size_t* size, std::FILE* stream, int timeoutUs);

    // Versions in one number: 259 with 256 is "1.3".
    static QString VersionToStr(u32 value, u32 divisor);
    static u32 StrToVersion(const QString& text, u32 factor);
};

extern CUtil iCUtil;
