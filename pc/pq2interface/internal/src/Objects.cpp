// The host's access to objects of the controller: any by its index, and the parameter blocks of the meander.
#include "DriveSteps.h"
#include "Fill.h"
#include "NUnits.h"

using namespace NLxc40;
using namespace NMeander;

namespace {

// Objects of a drive
constexpr u32 cLowerLimit = 0x0D10, cUpperLimit = 0x0D11;
constexpr u32 cUnitFactors = 0x1100;
constexpr u16 cPositionFactor = NUnits::UNIT_70 * sizeof(double); // the increments in a unit of the mailbox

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

struct STravel {
    double low = -10, high = 200; // mm; what is shown of a drive without limits
};

int readTravel(u8 drive, STravel& travel)
{
    double low = 0;
    double high = 0;
    if (const int failure = readLength(drive, cLowerLimit, low))
        return failure;
    if (const int failure = readLength(drive, cUpperLimit, high))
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

// Drives hold 32.32 numbers of increments. Without the factor, an increment is a unit.
int readLength(u16 drive, u32 index, double& length)
{
    double factor = 1;
    PQ2_readObject(drive, cUnitFactors, cPositionFactor, sizeof factor, &factor);
    i64 increments = 0;
    const int failure = PQ2_readObject(drive, index, 0, sizeof increments, &increments);
    length = double(increments >> 32) / factor;
    return failure;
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
