// While it lives, no file can grow beyond some bytes: what a full disk looks like to a program.
#pragma once

#include <csignal>

#include <sys/resource.h>

class FullDisk
{
public:
    explicit FullDisk(rlim_t room = 10)
    {
        std::signal(SIGXFSZ, SIG_IGN); // let the write fail instead
        getrlimit(RLIMIT_FSIZE, &mBefore);
        const rlimit limit = { room, mBefore.rlim_max };
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~FullDisk() { setrlimit(RLIMIT_FSIZE, &mBefore); }

private:
    rlimit mBefore = {};
};
