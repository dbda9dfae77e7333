// Running programs and waiting for what they do.
#pragma once

#include "Eventually.h"
#include "TestFiles.h"

#include <chrono>
#include <cstdio>
#include <string>
#include <sys/wait.h>
#include <thread>

struct Outcome {
    int exitCode;
    std::string output; // standard output and standard error
};

inline Outcome run(const std::string& command)
{
    std::FILE* const pipe = ::popen(("exec 2>&1; " + command).c_str(), "r");
    Outcome result { -1, {} };
    char part[4096];
    while (const size_t length = std::fread(part, 1, sizeof part, pipe))
        result.output.append(part, length);
    result.exitCode = WEXITSTATUS(::pclose(pipe));
    return result;
}

inline bool eventuallyContains(const char* path, const std::string& text)
{
    return eventually([&] { return contentOf(path).find(text) != std::string::npos; });
}
