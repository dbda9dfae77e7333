// Keeps the bytes in rings.
#include "bytequeue.h"

#include "errorcodes.h"
#include "realtime.h"

#include <algorithm>
#include <atomic>
#include <cstring>

namespace RealTime {

namespace {

constexpr u32 cFifoSize = 65536;
constexpr u32 cFifoCapacity = cFifoSize - 1;
constexpr int cFifos = 4;

// A writer reserves its range in one step and copies without caring about others. The last one who is writing shows the
// reader everything up to the end of what was reserved, so a writer who is interrupted delays the reader, but never
// another writer. Positions count on for ever; the place in the ring is their remainder.
struct RtFifo {
    struct Writing {
        u32 reserved;
        u32 writers;
    };
    char data[cFifoSize];
    std::atomic<Writing> writing { Writing { 0, 0 } };
    std::atomic<u32> published { 0 };
    std::atomic<u32> read { 0 };
    std::atomic<bool> open { false };

    void clear()
    {
        writing = Writing { 0, 0 };
        published = read = 0;
    }

    void write(const char* bytes, u32 length)
    {
        Writing old = writing;
        u32 fitting;
        do {
            fitting = std::min(length, cFifoCapacity - (old.reserved - read));
        } while (!writing.compare_exchange_weak(old, { old.reserved + fitting, old.writers + 1 }));

        const u32 begin = old.reserved % cFifoSize;
        const u32 untilEnd = std::min(fitting, cFifoSize - begin);
        std::memcpy(data + begin, bytes, untilEnd);
        std::memcpy(data, bytes + untilEnd, fitting - untilEnd);

        old = writing;
        while (!writing.compare_exchange_weak(old, { old.reserved, old.writers - 1 })) { }
        if (old.writers == 1)
            publish(old.reserved);
    }

    void publish(u32 end)
    {
        u32 old = published;
        while (static_cast<i32>(end - old) > 0 && !published.compare_exchange_weak(old, end)) { }
    }

    u32 take(char* buffer, u32 max)
    {
        const u32 position = read;
        const u32 length = std::min(max, published - position);
        const u32 begin = position % cFifoSize;
        const u32 untilEnd = std::min(length, cFifoSize - begin);
        std::memcpy(buffer, data + begin, untilEnd);
        std::memcpy(buffer + untilEnd, data, length - untilEnd);
        read = position + length;
        return length;
    }
};
static_assert(std::atomic<RtFifo::Writing>::is_always_lock_free);
RtFifo Fifo[cFifos];

RtFifo* openFifo(int fifo)
{
    return fifo >= 0 && fifo < cFifos && Fifo[fifo].open ? &Fifo[fifo] : nullptr;
}

} // namespace

int RT_OpenRTF()
{
    for (int i = 0; i < cFifos; ++i) {
        if (Fifo[i].open)
            continue;
        Fifo[i].clear();
        Fifo[i].open = true;
        return i;
    }
    return eERR_RTimeFifo;
}

int RT_WriteRTF(int fifo, const char* data, int length)
{
    RtFifo* open = openFifo(fifo);
    if (open != nullptr && length > 0)
        open->write(data, static_cast<u32>(length));
    return 0;
}

int RT_ReadRTF(int fifo, char* buffer, int maxLength, int)
{
    RtFifo* open = openFifo(fifo);
    if (open == nullptr)
        return 0;
    if (open->published == open->read) {
        RT_sleepMS(1000);
        return 0;
    }
    const u32 length = open->take(buffer, static_cast<u32>(std::max(maxLength, 0)));
    buffer[length] = '\0';
    return static_cast<int>(length);
}

} // namespace RealTime
