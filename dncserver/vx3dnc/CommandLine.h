// The command line of vx3Dnc.
#pragma once

#include "NTypes.h"

#include <QStringList>

struct SCommandLine {
    // A request to the server that is running already.
    enum eIpcCmds { eNone, eKill, eToggleTrace, eStatistics };

    eIpcCmds request = eNone;
    bool daemon = false;
    QString odictFile;
    QString debugFile;
    u16 userLevel = 0; // 0: not given

    // For the server without a controller. Device type and result code are accepted and not used.
    bool dummy = false;
    QString deviceName = "PQ2 failsafe";
    QString deviceType = "PQ2 failsafe";
    QString configurationName = "failsafe";
    u32 resultCode = 0;

    // False for an argument that isn't known or isn't valid, and for anything behind a request.
    bool read(const QStringList& arguments);

    static void showUsage();

private:
    bool readArgument(const QString& argument);
};
