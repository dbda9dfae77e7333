// Runs scripts for the controller.
#pragma once

#include "NTypes.h"

#include <QString>

class CUtil
{
public:
    // Runs a command line in the shell and waits for it; calls from several threads take turns. 0 when it succeeded,
    // else the raw status of the shell (256 times the exit code); -1 when it wasn't run, also for more than 255 bytes.
    static int executeScript(const QString& commandLine);
};
