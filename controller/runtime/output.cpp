// Standard output that never holds the controller up.
//
//   printf -> buffer of stdout -> handOver(), up to a second -> thread -> pipe, terminal or file
//
// Only the thread waits for the reader, and it holds no lock meanwhile. O_NONBLOCK would hold for all who share a
// terminal. After that second, texts wait for the thread: it may only have been late itself, on a busy machine.
#include "output.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <condition_variable>
#include <csignal>
#include <cstdio>
#include <fcntl.h>
#include <mutex>
#include <pthread.h>
#include <string>
#include <unistd.h>

namespace Output {

namespace {

constexpr std::chrono::seconds cPatience { 1 };
constexpr size_t cRoom = 64 * 1024;      // for what waits
constexpr size_t cStackSize = 64 * 1024; // all of it is locked in memory

struct Handover {
    std::mutex mutex;
    std::condition_variable changed;
    std::string waiting;
    std::string inWork; // the thread's until it is empty

    bool isWritten() const { return waiting.empty() && inWork.empty(); }
};
Handover& handover = *new Handover; // the thread waits there until the process has ended

void writeAll(const std::string& text)
{
    for (size_t begin = 0; begin < text.size();) {
        const ssize_t written = write(STDOUT_FILENO, text.data() + begin, text.size() - begin);
        if (written < 0 && errno != EINTR)
            return;
        begin += static_cast<size_t>(std::max<ssize_t>(written, 0));
    }
}

void* OutputThread(void*)
{
    pthread_setname_np(pthread_self(), "OUT");
    std::unique_lock lock(handover.mutex);
    for (;;) {
        handover.changed.wait(lock, [] { return !handover.waiting.empty(); });
        handover.inWork.swap(handover.waiting);
        lock.unlock();
        writeAll(handover.inWork);
        lock.lock();
        handover.inWork.clear();
        handover.changed.notify_all();
    }
}

// A closed stream would become the first file that is opened, and what is printed would go there.
void openStandardStreams()
{
    int next;
    do
        next = open("/dev/null", O_RDWR); // takes the lowest free number
    while (next >= 0 && next <= STDERR_FILENO);
    close(next);
}

// Comes back when the text is written, so that the next one isn't dropped.
ssize_t handOver(void*, const char* text, size_t length)
{
    std::unique_lock lock(handover.mutex);
    const bool isInTime = handover.isWritten();
    if (handover.waiting.size() + length <= cRoom)
        handover.waiting.append(text, length);
    handover.changed.notify_all();
    if (isInTime)
        handover.changed.wait_for(lock, cPatience, [] { return handover.isWritten(); });
    return static_cast<ssize_t>(length);
}

} // namespace

void outliveItsReader()
{
    openStandardStreams();
    std::signal(SIGPIPE, [](int) {}); // scripts would inherit an ignored signal

    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    pthread_attr_setstacksize(&attributes, cStackSize);
    pthread_t thread;
    const bool isRunning = pthread_create(&thread, &attributes, OutputThread, nullptr) == 0;
    pthread_attr_destroy(&attributes);
    std::FILE* const output = isRunning ? fopencookie(nullptr, "w", { nullptr, handOver, nullptr, nullptr }) : nullptr;
    if (output == nullptr)
        return;
    std::setvbuf(output, nullptr, isatty(STDOUT_FILENO) != 0 ? _IOLBF : _IOFBF, BUFSIZ);
    stdout = output;
}

} // namespace Output
