// Starts the controller's modules in order and closes them in the reverse order.
#include "startstop.h"

#include "commandline.h"
#include "log.h"

#include <cstdio>

namespace StartStop {

namespace {

template<class Function>
struct Queue {
    struct Entry {
        Function function;
        char name[32];
        void* argument;
    };
    static constexpr int cSize = 50;
    Entry entries[cSize];
    int count = 0;

    void add(Function function, const char* name, void* argument)
    {
        if (count == cSize) {
            std::printf("\nstartstop. Too many functions, refused: %s\n", name);
            std::fflush(stdout);
            return;
        }
        Entry& entry = entries[count++];
        entry.function = function;
        entry.argument = argument;
        std::snprintf(entry.name, sizeof entry.name, "%s", name);
    }
};

Queue<u32 (*)(void*)> StartUpList;
Queue<void (*)()> ShutDownList; // filled by the start functions, so it holds only what has been started

} // namespace

void QueueStartUpFunction(u32 (*function)(void*), const char* name, void* argument)
{
    StartUpList.add(function, name, argument);
}

void QueueShutDownFunction(void (*function)(), const char* name)
{
    ShutDownList.add(function, name, nullptr);
}

u32 DoStartUp()
{
    for (int i = 0; i < StartUpList.count; ++i) {
        std::fflush(stdout);
        const auto& entry = StartUpList.entries[i];
        if (const u32 error = entry.function(entry.argument)) {
            std::printf("fault in: %s\n", entry.name);
            std::fflush(stdout);
            return error;
        }
    }
    return 0;
}

void DoShutDown()
{
    while (ShutDownList.count > 0) {
        const auto entry = ShutDownList.entries[--ShutDownList.count]; // a copy: closing may queue another function
        Log::trace(NCmdLine::cDebugInformation, "\nI: STARTSTOP, ShutDown: %s", entry.name);
        entry.function();
    }
}

} // namespace StartStop
