// A stack of its own on a thread that it shares with others. Changing from one fiber to another costs about as much as a
// function call; between threads it takes the kernel a hundred to a thousand times as long.
#pragma once

#include <cstddef>

#ifndef __x86_64__
#include <ucontext.h>
#endif

class Fiber
{
public:
    // Stands for the stack that the calling thread was born with.
    Fiber() = default;
    Fiber(const Fiber&) = delete;
    Fiber& operator=(const Fiber&) = delete;

    // A fiber that begins with `entry`, which must never return; null without memory. It lasts as long as the process.
    static Fiber* create(size_t stackSize, void (*entry)());

    size_t stackSize() const { return mStackSize; }

    // Called by the fiber that runs. Returns when another one switches back to it.
    void switchTo(Fiber& next);

private:
    // What the C++ runtime keeps for each thread: a task may wait while an exception unwinds its stack.
    struct Exceptions {
        void* caught = nullptr;
        unsigned uncaught = 0;
    };

    static void begin();
    void arrive();

    const void* mStack = nullptr; // its lowest address
    size_t mStackSize = 0;
    void (*mEntry)() = nullptr;
    Exceptions mExceptions;
    void* mSanitizerStack = nullptr;
#ifdef __x86_64__
    void* mContext = nullptr; // the stack pointer; the other registers lie on the stack
#else
    ucontext_t mContext;
#endif
};
