// Runs code in single steps of the processor, and something else between all of them: whatever may come at any moment.
//
//     SingleSteps::run([] { command(); }, [] { cycle(); });
//
#pragma once

#if defined(__x86_64__)

#include <csignal>
#include <functional>
#include <ucontext.h>
#include <utility>

class SingleSteps
{
public:
    // The steps end with the code, or where it first comes to the function `end`.
    template<typename Code>
    static auto run(Code code, std::function<void()> between, void (*end)() = nullptr)
    {
        mBetween = std::move(between);
        mEnd = end;
        struct sigaction action {
        };
        action.sa_sigaction = afterInstruction;
        action.sa_flags = SA_SIGINFO;
        sigaction(SIGTRAP, &action, nullptr);

        mIsStepping = 1;
        std::raise(SIGTRAP);
        const auto result = code();
        mIsStepping = 0;
        return result;
    }

private:
    static void afterInstruction(int, siginfo_t*, void* context)
    {
        constexpr greg_t cTrapFlag = 1 << 8;
        greg_t* registers = static_cast<ucontext_t*>(context)->uc_mcontext.gregs;
        registers[REG_EFL] &= ~cTrapFlag;
        if (mIsStepping == 0 || registers[REG_RIP] == reinterpret_cast<greg_t>(mEnd))
            return;
        registers[REG_EFL] |= cTrapFlag;
        mBetween();
    }

    static inline std::function<void()> mBetween;
    static inline void (*mEnd)() = nullptr;
    static inline volatile std::sig_atomic_t mIsStepping = 0;
};

#endif
