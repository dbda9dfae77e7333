// The host's access to objects of the controller, and to its digital inputs and outputs.
#include "Commands.h"
#include "Fill.h"

using namespace NLxc40;
using namespace NMeander;

namespace {

constexpr int cSignals = 64; // inputs, and outputs
constexpr int cMaxBitsRead = 32;

constexpr u32 cLowerLimit = 0x0D10, cUpperLimit = 0x0D11; // objects of a drive: 32.32 numbers
constexpr u16 cWholePart = 4;                             // their upper half

template<typename Block>
int getBlock(u16 set, u32 index, void* buffer)
{
    return set == 0 ? PQ2_readObject(0, index, 0, sizeof(Block), buffer) : PQ2_OUT_OF_LIMITS;
}

template<typename Block>
int setBlock(u16 set, u32 index, const void* buffer)
{
    return set == 0 ? PQ2_writeObject(0, index, 0, sizeof(Block), buffer) : PQ2_OUT_OF_LIMITS;
}

int reportFocusFlags(int result, const char* failure)
{
    if (result != PQ2_OK) {
        appendLastMessage(fill(failure, result));
        showMessage(eError, lastMessage());
    }
    return result;
}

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

struct STravel {
    double low = -10, high = 200; // mm; what is shown of a drive without limits
};

int readTravel(u8 drive, STravel& travel)
{
    i32 low = 0;
    i32 high = 0;
    if (const int failure = PQ2_readObject(drive, cLowerLimit, cWholePart, sizeof low, &low))
        return failure;
    if (const int failure = PQ2_readObject(drive, cUpperLimit, cWholePart, sizeof high, &high))
        return failure;
    if (low != high)
        travel = { low / cUnitsPerMm, high / cUnitsPerMm };
    return PQ2_OK;
}

} // namespace

int PQ2_readObject(uint16_t subId, uint32_t index, uint16_t subIndex, uint16_t length, void* buffer)
{
    if (!buffer)
        return PQ2_WRONG_VALUE;
    return onConnection(&CPQ2_CyclicThread::readObject, u8(subId), index, subIndex, length, buffer);
}

int PQ2_writeObject(uint16_t subId, uint32_t index, uint16_t subIndex, uint16_t length, const void* buffer)
{
    if (!buffer)
        return PQ2_WRONG_VALUE;
    return onConnection(&CPQ2_CyclicThread::writeObject, u8(subId), index, subIndex, length, buffer);
}

// --- Parameter blocks ---

int PQ2_getExposureParameter(uint16_t set, void* buffer)
{
    return getBlock<tsExposure>(set, eOBJ_ME_EX, buffer);
}

int PQ2_setExposureParameter(uint16_t set, const void* buffer)
{
    return setBlock<tsExposure>(set, eOBJ_ME_EX, buffer);
}

int PQ2_getProfileParameter(uint16_t set, void* buffer)
{
    return getBlock<tsLimits>(set, eOBJ_ME_PG, buffer);
}

int PQ2_setProfileParameter(uint16_t set, const void* buffer)
{
    return setBlock<tsLimits>(set, eOBJ_ME_PG, buffer);
}

int PQ2_getTriggerParameter(uint16_t set, void* buffer)
{
    return getBlock<tsTrigger>(set, eOBJ_ME_TR, buffer);
}

int PQ2_setTriggerParameter(uint16_t set, const void* buffer)
{
    return setBlock<tsTrigger>(set, eOBJ_ME_TR, buffer);
}

int PQ2_getMeanderParameter(uint16_t set, void* buffer)
{
    return getBlock<tsParameters>(set, eOBJ_ME_PA, buffer);
}

int PQ2_setMeanderParameter(uint16_t set, const void* buffer)
{
    return setBlock<tsParameters>(set, eOBJ_ME_PA, buffer);
}

int PQ2_getFocusControlFlags(uint16_t* flags)
{
    if (const int refused = checkOnline())
        return refused;
    return reportFocusFlags(getBlock<u16>(0, eOBJ_FOCUS_DEBUG, flags), "PQ2_getFocusControlFlags(%1). result: ");
}

int PQ2_setFocusControlFlags(uint16_t flags)
{
    if (const int refused = checkOnline())
        return refused;
    return reportFocusFlags(setBlock<u16>(0, eOBJ_FOCUS_DEBUG, &flags), "PQ2_setFocusControlFlags(%1). result: ");
}

int PQ2_adaptGui(uint16_t mode)
{
    CPQ2_Data& data = pq2Data();
    if (!data.guiActive)
        return PQ2_OK;
    if (mode != 0)
        return PQ2_OUT_OF_LIMITS;

    tsParameters parameters = {};
    tsExposure exposure = {};
    STravel x;
    STravel y;
    if (PQ2_getMeanderParameter(0, &parameters) || PQ2_getExposureParameter(0, &exposure)
        || readTravel(parameters.ME_ID_X, x) || readTravel(parameters.ME_ID_Y, y))
        return PQ2_NO_CONNECTION;
    data.setAxisSubDevices(parameters.ME_ID_X, parameters.ME_ID_Y);
    const QRectF area(x.low, y.low, x.high - x.low, y.high - y.low);
    data.replotRequest.set(SMachineView { area, exposure, !(parameters.ME_CTRL_FLAGS & eRotate) });
    return PQ2_OK;
}

// --- The header of the mailbox ---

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
