// What the main() of all servers have in common: one instance with its log, in the background or on a console.
#pragma once

#include "CServerConsole.h"

#include <functional>

class CDaemonApplication;

namespace NDncServer {

using TStartServer = std::function<std::unique_ptr<CServerConsole>(ICLogfile*)>;

// The whole main() of a server that has no options of its own. `startServer` runs in the process that stays.
Z7_EXPORT int serverMain(int argc, char* argv[], const TStartServer& startServer);

// Its two halves, for a server with more to do in between. Both give the exit code of the program.
// Calls `run` with the log of the program, unless another instance is running.
Z7_EXPORT int runSingleInstance(CDaemonApplication& application, const char* translationContext,
                                const std::function<int(ICLogfile*)>& run);
// Starts the server, tells the user how that went, and passes keys and signals on until it quits.
Z7_EXPORT int serve(CDaemonApplication& application, ICLogfile* log, const TStartServer& startServer);

} // namespace NDncServer
