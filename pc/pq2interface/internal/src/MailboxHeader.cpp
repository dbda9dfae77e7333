// The host's access to the header of the mailbox: digital inputs and outputs, and its own notes.
#include "DriveSteps.h"

using namespace NLxc40;

namespace {

constexpr int cSignals = 64; // inputs, and outputs
constexpr int cMaxBitsRead = 32;

// Null unless it runs.
std::shared_ptr<CPQ2_CyclicThread> runningThread()
{
    const auto thread = pq2Data().cyclicThread.get();
    return thread && thread->isRunning() ? thread : nullptr;
}

bool isRange(int first, int count)
{
    return first >= 0 && first < cSignals && count >= 1 && count <= cSignals;
}

u64 lowestBits(int count)
{
    return NTypes::U64_MAX >> (cSignals - count);
}

u64 join(u32 low, u32 high)
{
    return u64(high) << 32 | low;
}

u64 getBits(u32 (tsPDO_ACT_HDR::*field)[3], int first, int count)
{
    const auto thread = runningThread();
    if (!thread || !isRange(first, count))
        return 0;
    if (const int failure = thread->exchangeImages())
        return u64(failure);
    const tsPDO_ACT_HDR header = pq2Data().images.get().status.HDR;
    const u32* const words = header.*field;
    return join(words[0], words[1]) >> first & lowestBits(std::min(count, cMaxBitsRead));
}

} // namespace

uint64_t PQ2_getInputs(int first, int count)
{
    return getBits(&tsPDO_ACT_HDR::Inputs, first, count);
}

uint64_t PQ2_getOutputs(int first, int count)
{
    return getBits(&tsPDO_ACT_HDR::Outputs, first, count);
}

int PQ2_setOutputs(int first, int count, uint32_t low, uint32_t high)
{
    const auto thread = runningThread();
    if (!thread || !pq2Data().online)
        return PQ2_NO_CONNECTION;
    if (!isRange(first, count))
        return PQ2_WRONG_VALUE;
    thread->changeHeader([&](tsPDO_SPT_HDR& header) {
        const u64 chosen = lowestBits(count) << first;
        const u64 outputs =
            (join(header.Outputs[0], header.Outputs[1]) & ~chosen) | (join(low, high) << first & chosen);
        header.Outputs[0] = u32(outputs);
        header.Outputs[1] = u32(outputs >> 32);
    });
    return thread->exchangeImages();
}

int PQ2_configure_SPT_PDO(uint8_t first, uint8_t second)
{
    if (const auto thread = pq2Data().cyclicThread.get()) {
        thread->changeHeader([&](tsPDO_SPT_HDR& header) {
            header.PDO_SPT_DRV_DESEL_SET = first;
            header.PDO_SPT_HDR_DESEL_SET = second;
        });
    }
    return PQ2_OK;
}
