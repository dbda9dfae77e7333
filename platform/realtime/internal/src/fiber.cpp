// The change of stacks, and what the C++ runtime and the sanitizers must know about it.
#include "fiber.h"

#include <cstring>
#include <cxxabi.h>
#include <sys/mman.h>

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/common_interface_defs.h>
#include <sanitizer/lsan_interface.h>
#endif

#ifdef __x86_64__
// swapcontext() would do, but it calls the kernel for the signal mask, which takes ten times as long as all the rest.
extern "C" void fiber_switchStacks(void** saved, void* next);
asm(R"(
    .pushsection .text
    .type fiber_switchStacks, @function
fiber_switchStacks:
    .irp register, rbp, rbx, r12, r13, r14, r15
    push %\register
    .endr
    mov %rsp, (%rdi)
    mov %rsi, %rsp
    .irp register, r15, r14, r13, r12, rbx, rbp
    pop %\register
    .endr
    ret
    .size fiber_switchStacks, . - fiber_switchStacks
    .popsection
)");
#endif

namespace {

constexpr size_t cGuardSize = 64 * 1024; // below the stack: an overflow crashes instead of spoiling a neighbour

// The two ends of the switch that is under way. All fibers of a process share one thread.
Fiber* leaving = nullptr;
Fiber* arriving = nullptr;

} // namespace

Fiber* Fiber::create(size_t stackSize, void (*entry)())
{
    void* memory = mmap(nullptr, cGuardSize + stackSize, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_STACK, -1, 0);
    if (memory == MAP_FAILED)
        return nullptr;
    char* stack = static_cast<char*>(memory) + cGuardSize;
    if (mprotect(stack, stackSize, PROT_READ | PROT_WRITE) != 0) {
        munmap(memory, cGuardSize + stackSize);
        return nullptr;
    }
#ifdef __SANITIZE_ADDRESS__
    __lsan_register_root_region(stack, stackSize); // what a waiting task owns is no leak
#endif

    Fiber* fiber = new Fiber;
    fiber->mStack = stack;
    fiber->mStackSize = stackSize;
    fiber->mEntry = entry;
#ifdef __x86_64__
    // As if it had been switched away from just before begin(), which nobody has called.
    struct alignas(16) FirstFrame {
        void* registers[6];
        void (*continuation)();
        void* caller;
    };
    FirstFrame* frame = reinterpret_cast<FirstFrame*>(stack) + stackSize / sizeof(FirstFrame) - 1;
    *frame = { {}, begin, nullptr };
    fiber->mContext = frame;
#else
    getcontext(&fiber->mContext);
    fiber->mContext.uc_stack.ss_sp = stack;
    fiber->mContext.uc_stack.ss_size = stackSize;
    makecontext(&fiber->mContext, begin, 0);
#endif
    return fiber;
}

void Fiber::switchTo(Fiber& next)
{
    static void* const exceptionsOfThread = abi::__cxa_get_globals();
    std::memcpy(static_cast<void*>(&mExceptions), exceptionsOfThread, sizeof mExceptions);
    std::memcpy(exceptionsOfThread, &next.mExceptions, sizeof mExceptions);
    leaving = this;
    arriving = &next;
#ifdef __SANITIZE_ADDRESS__
    __sanitizer_start_switch_fiber(&mSanitizerStack, next.mStack, next.mStackSize);
#endif
#ifdef __x86_64__
    fiber_switchStacks(&mContext, next.mContext);
#else
    swapcontext(&mContext, &next.mContext);
#endif
    arrive();
}

void Fiber::begin()
{
    arriving->arrive();
    arriving->mEntry();
}

void Fiber::arrive()
{
#ifdef __SANITIZE_ADDRESS__
    // This is also how the thread's own fiber learns where its stack lies.
    __sanitizer_finish_switch_fiber(mSanitizerStack, &leaving->mStack, &leaving->mStackSize);
#endif
}
