// Waits for what other threads or programs do.
#pragma once

#include <chrono>
#include <thread>

// Waits until the condition holds; false when it still doesn't after a time that is long on any machine.
template<class Condition>
bool eventually(Condition condition)
{
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    while (!condition()) {
        if (std::chrono::steady_clock::now() > end)
            return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    return true;
}
