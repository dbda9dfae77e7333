// The settings of the object client of PC programs. They count for clients that are created afterwards.
#pragma once

#include "CPath.h"
#include "TestFiles.h"

constexpr int cPatienceMs = 30000; // where time isn't what is tested

// By itself the client gives a server up that is silent for 0.3 s, which a busy machine may need.
inline void setUpDncClient(int acknTimeoutMs = cPatienceMs, int repeats = 2)
{
    writeFile(CPath::configPath(false) + "dncClient.xml",
              "<C_SETTINGS_FORMAT Version='1.0'><Repeats><MaxCmdRepeat>" + QByteArray::number(repeats)
                  + "</MaxCmdRepeat></Repeats><Timing><AcknTimeoutMs>" + QByteArray::number(acknTimeoutMs)
                  + "</AcknTimeoutMs></Timing></C_SETTINGS_FORMAT>");
}
