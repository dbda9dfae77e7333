// The oscilloscope.
//
// The state word passes the block from hand to hand:
//
//   tool     non-cyclic task            cyclic task                non-cyclic task
//   Armed -> WaitingForTrigger -> Triggered -> Stopped          -> Finished
//            (or Fault)           the ring fills all the while
//
// Anybody can write anything into the block, so what says where to read and to write is kept here.
#include "scope.h"

#include "commandline.h"
#include "cyclic.h"
#include "driveunits.h"
#include "errorcodes.h"
#include "log.h"
#include "noncyclic.h"
#include "objectwriter.h"
#include "scoperecord.h"
#include "startstop.h"
#include "z7tOdict.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <utility>

namespace SCOPE {

namespace {

constexpr u32 cVersion = 0x101;

struct Source {
    const void* address = nullptr;
    u32 size = 0; // 1, 2, 4 or 8
};

struct Recording {
    Source curves[cMaxCurves];
    int curveCount = 0;
    Source trigger;
    bool isTriggerReal = false;
    i64 lastTrigger = 0; // of the sample before; a double keeps the bytes that it had at arming

    u16 points = 0;
    u32 sampleSize = 0; // bytes
    u32 ringSize = 0;   // a whole number of samples
    u32 cyclesPerSample = 1;

    u32 cyclesToSample = 1;
    u32 samplesToStop = 0; // after the trigger
    u32 samples = 0;       // taken since arming
    u32 writeOffset = 0;
};

tsScopeBlock* block = nullptr;
Recording recording;
std::atomic<bool> isArmed { false }; // the recording is sound, and the cyclic task may use it

u32 state()
{
    const u32 word = block->STATE;
    std::atomic_thread_fence(std::memory_order_acquire);
    return word;
}

void handOver(ETriggerState next)
{
    std::atomic_thread_fence(std::memory_order_release);
    block->STATE = next;
}

// --- Trigger ---

i64 rawTrigger()
{
    i64 bytes = 0;
    std::memcpy(&bytes, recording.trigger.address, recording.trigger.size);
    return bytes;
}

// The low bytes, as a signed number of the trigger's size.
i64 inTriggerWidth(u64 bytes)
{
    const u32 unused = 64 - 8 * recording.trigger.size;
    return static_cast<i64>(bytes << unused) >> unused;
}

i64 maskedTrigger()
{
    return inTriggerWidth((static_cast<u64>(rawTrigger()) ^ block->command.TRIGGER_XOR_MASK)
                          & block->command.TRIGGER_AND_MASK);
}

double asReal(i64 bytes)
{
    double value = 0;
    std::memcpy(&value, &bytes, sizeof value);
    return value;
}

template<typename Value>
bool holds(u32 condition, Value value, Value last, Value level)
{
    switch (condition) {
    case eTrigger_AtOnce:
        return true;
    case eTrigger_NotZero:
        return value != 0;
    case eTrigger_Zero:
        return value == 0;
    case eTrigger_Rises:
        return value > last;
    case eTrigger_Falls:
        return value < last;
    case eTrigger_AboveLevel:
        return value > level;
    case eTrigger_OnLevel:
        return value == level;
    case eTrigger_BelowLevel:
        return value < level;
    default:
        return false;
    }
}

// Condition, level and masks may be changed while it waits.
bool fires(u32 condition)
{
    const i64 level = block->command.TRIGGER_LEVEL;
    if (recording.isTriggerReal)
        return holds(condition, asReal(rawTrigger()), asReal(recording.lastTrigger), asReal(level));
    const i64 value = maskedTrigger();
    return holds(condition, value, std::exchange(recording.lastTrigger, value),
                 inTriggerWidth(static_cast<u64>(level)));
}

void waitTrigger()
{
    const u32 condition = block->command.TRIGGER_CONDITION;
    if (condition > eTrigger_BelowLevel) {
        block->result.ErrorCode = eERR_UndefinedState;
        handOver(eTS_Fault);
    } else if (fires(condition)) {
        block->result.TriggerPoint = recording.samples;
        handOver(eTS_Triggered);
    }
}

// --- Arming and finishing. Of several errors the last is reported. ---

void resolve(tsObject object, Source& source, u32& error)
{
    NTargetOdict::SObjectAddress found {};
    if (shm_getObjectAddr(0, object.OBJECT_ID, object.OBJECT_INDEX, object.OBJECT_SUB_ID, &found) != 0)
        error = eERR_ObjectNotFound;
    else if (found.size != 1 && found.size != 2 && found.size != 4 && found.size != 8)
        error = eERR_WrongObjectSize;
    else
        source = { found.address, found.size };
}

void resolveCurves(const tsCmdHeader& command, u32& error)
{
    recording.curveCount = command.CurveCount;
    if (recording.curveCount < 1 || recording.curveCount > cMaxCurves) {
        error = eERR_WrongParameterValue;
        recording.curveCount = block->command.CurveCount = 1;
    }
    for (int i = 0; i < recording.curveCount; ++i) {
        resolve(command.CURVES[i], recording.curves[i], error);
        recording.sampleSize += recording.curves[i].size;
    }
}

void resolveTrigger(tsObject object, u32& error)
{
    resolve(object, recording.trigger, error);
    if (recording.trigger.size == 0)
        return;
    const NObjectData::SObjectData* description = nullptr;
    recording.isTriggerReal =
        shmOdict_getObject(0, object.OBJECT_ID, &description) == 0 && description->unit == NUnits::UNIT_F64;
    recording.lastTrigger = recording.isTriggerReal ? rawTrigger() : maskedTrigger();
}

void arm()
{
    isArmed = false;
    const tsCmdHeader command = block->command;
    recording = {};
    u32 error = 0;
    resolveCurves(command, error);
    resolveTrigger(command.trigger, error);

    // Nothing changes within a cycle, so there are no shorter periods.
    recording.cyclesToSample = recording.cyclesPerSample = std::max(command.SampleTime / cCycleTime, 1U);
    block->command.SampleTime = recording.cyclesPerSample * cCycleTime;
    recording.samplesToStop = static_cast<u32>(std::max(static_cast<i32>(command.DelayCount), 1));
    recording.points = command.NoOfPoints;
    recording.ringSize = std::max<u32>(recording.points, 1) * recording.sampleSize;
    if (recording.ringSize > cRingSize)
        error = eERR_WrongParameterValue;

    block->result.ErrorCode = error;
    isArmed = error == 0;
    handOver(error == 0 ? eTS_WaitingForTrigger : eTS_Fault);
}

void finish()
{
    const bool isFull = recording.samples >= recording.points;
    const u16 kept = isFull ? recording.points : static_cast<u16>(recording.samples);
    block->result.NoOfPoints = kept;
    block->result.StartOffset = isFull ? static_cast<u16>(recording.writeOffset) : 0;
    block->result.RecordStart = static_cast<i32>(recording.samples - kept);
    handOver(eTS_Finished);
}

void takeSample()
{
    u8* place = block->CURVES + recording.writeOffset;
    for (int i = 0; i < recording.curveCount; ++i) {
        const Source& curve = recording.curves[i];
        std::memcpy(place, curve.address, curve.size);
        place += curve.size;
    }
    recording.writeOffset = (recording.writeOffset + recording.sampleSize) % recording.ringSize;
    ++recording.samples;
}

void initScopeStructure()
{
    constexpr u32 cFirstObject = 0x301;
    constexpr u16 cCurves = 4;
    tsCmdHeader& command = block->command;
    command.SampleTime = cCycleTime;
    command.NoOfPoints = 500;
    command.CurveCount = cCurves;
    command.DelayCount = 250;
    command.trigger = { cFirstObject + cCurves - 1, 0, 0, command.trigger.OBJECT_UNIT };
    command.TRIGGER_LEVEL = 0x10000;
    command.TRIGGER_AND_MASK = ~0ULL;
    command.TRIGGER_XOR_MASK = 0;
    command.TRIGGER_CONDITION = eTrigger_AtOnce;
    for (u32 i = 0; i < cCurves; ++i)
        command.CURVES[i] = { cFirstObject + i, 0, 0, command.CURVES[i].OBJECT_UNIT };
    std::memset(block->CURVES, 0, sizeof block->CURVES);
    block->result.version = cVersion;
    block->STATE = eTS_Idle;
}

} // namespace

void doNonRealTime()
{
    const u32 now = state();
    if (now == eTS_Armed)
        arm();
    else if (now == eTS_Stopped)
        finish();
}

void doRealTime()
{
    const u32 now = state();
    if ((now != eTS_WaitingForTrigger && now != eTS_Triggered) || !isArmed || --recording.cyclesToSample != 0)
        return;
    recording.cyclesToSample = recording.cyclesPerSample;
    if (now == eTS_WaitingForTrigger)
        waitTrigger();
    takeSample();
    if (now == eTS_Triggered && recording.samplesToStop-- == 0) {
        block->result.ErrorCode = 0;
        handOver(eTS_Stopped);
    }
}

// --- Module ---

u32 initModule(void*)
{
    block = NShMem::findBlock<tsScopeBlock>(NShMem::eBlock_Scope);
    if (block == nullptr)
        return eERR_ShmNotFound;
    initScopeStructure();
    Cyclic::installRTFunction(doRealTime, Cyclic::eCycle_Scope);
    NCyclic::installNRTFunction(doNonRealTime, NCyclic::eNCycle_Scope);
    StartStop::QueueShutDownFunction(closeModule, "Scope");
    return 0;
}

void closeModule() { }

int writeObjectDictionary(int level, CCreateObjectDictionary*, u32)
{
    Log::trace(NCmdLine::cDebugInformation, "\nI: Scope. writeing object dictionary\n");
    if (level == 2)
        NShMem::writeBlock(NShMem::eBlock_Scope, cScopeObjects);
    return 0;
}

} // namespace SCOPE
