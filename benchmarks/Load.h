// Processes that fill memory, one on every core but the first. They stand still until they are told to work. Make them
// before the program has threads.
#pragma once

#include "NTypes.h"

#include <algorithm>
#include <csignal>
#include <sched.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

class Load
{
public:
    Load()
    {
        cpu_set_t cores;
        sched_getaffinity(0, sizeof cores, &cores);
        bool isFirst = true;
        for (size_t core = 0; core < CPU_SETSIZE; ++core) {
            if (!CPU_ISSET(core, &cores))
                continue;
            if (!isFirst)
                add(core);
            isFirst = false;
        }
    }
    ~Load()
    {
        for (const pid_t process : mProcesses) {
            kill(process, SIGKILL);
            waitpid(process, nullptr, 0);
        }
    }
    Load(const Load&) = delete;
    Load& operator=(const Load&) = delete;

    void start(int niceness = 0) const
    {
        for (const pid_t process : mProcesses) {
            setpriority(PRIO_PROCESS, static_cast<id_t>(process), niceness);
            kill(process, SIGCONT);
        }
    }
    int cores() const { return static_cast<int>(mProcesses.size()); }

private:
    void add(size_t core)
    {
        const pid_t process = fork();
        if (process == 0)
            work(core);
        if (process > 0)
            mProcesses.push_back(process);
    }
    [[noreturn]] static void work(size_t core)
    {
        prctl(PR_SET_PDEATHSIG, SIGKILL);
        cpu_set_t own;
        CPU_ZERO(&own);
        CPU_SET(core, &own);
        sched_setaffinity(0, sizeof own, &own);
        raise(SIGSTOP);
        std::vector<u8> memory(32 << 20); // more than the caches hold
        for (u8 value = 0;; ++value)
            std::fill(memory.begin(), memory.end(), value);
    }

    std::vector<pid_t> mProcesses;
};
