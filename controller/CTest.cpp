// Entry of the controller program.
#include "mainloop.h"
#include "output.h"
#include "realtime.h"

#include <QCoreApplication>

#include <cfenv>
#include <csignal>
#include <cstdio>
#include <unistd.h>

namespace {

void sigfpe_handler(int signal)
{
    std::fprintf(stderr, "\n(" CONTROLLER_EDITION ") trap-handler: %s, No: %d\n", __func__, signal);
    _exit(1);
}

} // namespace

int main(int argc, char** argv)
{
    Output::outliveItsReader();
    const QCoreApplication application(argc, argv);
    std::signal(SIGFPE, sigfpe_handler);
    std::feclearexcept(FE_ALL_EXCEPT);
    const int status = runController(argc, argv);
    if (RealTime::isTaskLeftBehind()) {
        std::fflush(nullptr);
        _exit(status); // without destroying the objects that it still works on
    }
    return status;
}
