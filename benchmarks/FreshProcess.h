// For comparing a small job with a large one. Within one process the small one finds its memory mapped and cached from
// the last time, while the large one's has gone back to the system or fallen out of the caches. In a process of its own
// each pays for all of its memory, as in a program that does the job once.
#pragma once

#include "Ratio.h"

#include <sys/wait.h>
#include <unistd.h>

// What `measure` returns there. The caller must have no threads, and should not have used much memory yet.
template<typename Measure>
double inFreshProcess(Measure measure)
{
    int ends[2];
    if (pipe(ends) != 0)
        giveUp("There is no pipe.");
    std::fflush(stdout);
    double result = 0;
    const pid_t child = fork();
    if (child == 0) {
        result = measure();
        _exit(write(ends[1], &result, sizeof result) < 0);
    }
    close(ends[1]);
    if (read(ends[0], &result, sizeof result) != sizeof result)
        giveUp("The measuring process has ended without a result.");
    close(ends[0]);
    waitpid(child, nullptr, 0);
    return result;
}
