// The task that keeps the service channels of all drives going, and the two ways to ask it:
//
//   other processes      --> interface slot in block "VX2" --+
//   threads of this one  --> local request ------------------+--> channel of the drive --> bus
#include "vx2.h"

#include "CServiceChannel.h"
#include "errorcodes.h"
#include "realtime.h"
#include "startstop.h"
#include "target.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <numeric>
#include <unistd.h>
#include <utility>

namespace NVX2 {

namespace {

constexpr u16 cObjects = 576;

struct Drive {
    CServiceChannel channel;
    bool servesInterface = false; // else the local request
    Request ofInterface;

    std::atomic<bool> isTaken { false }; // by a caller, from filling in its request to reading the answer
    std::atomic<u8> localState { eVX2_Idle };
    Request local;
};

tsVX2Block* block = nullptr;
Drive drives[cInternalCount];
std::atomic<int> driveCount { 0 }; // that are served: 0 while the module doesn't run
int threadId = 0;

// --- The task ---

void setState(tsVX2Interface& slot, EState state)
{
    __atomic_store_n(&slot.VX2_State, state, __ATOMIC_RELEASE);
}

void startInterfaceRequest(Drive& drive, tsVX2Interface& slot)
{
    setState(slot, eVX2_Busy);
    Request& request = drive.ofInterface;
    request = { slot.VX2_Length, slot.VX2_RdWr, slot.VX2_ObjID, slot.VX2_ObjSubIndex };
    if (request.length < 1 || request.length > cDataSize) {
        slot.VX2_Error = cTransferFailed;
        return setState(slot, eVX2_Done);
    }
    std::memcpy(request.data, slot.VX2_ObjData, cDataSize);
    drive.servesInterface = true;
    drive.channel.start(request, false);
}

void answerInterfaceRequest(const Request& answer, tsVX2Interface& slot)
{
    // A client that has given up and posted its next request mustn't take this answer for that one.
    if (__atomic_load_n(&slot.VX2_State, __ATOMIC_ACQUIRE) == eVX2_Ready)
        return;
    slot.VX2_Error = answer.error;
    if (answer.error == 0 && answer.direction == eVX2_Read) {
        slot.VX2_Length = answer.length;
        std::memcpy(slot.VX2_ObjData, answer.data, answer.length);
    }
    setState(slot, eVX2_Done);
}

void show(const Request& local, EState state, tsVX2Internal& record)
{
    record.VX2_LOC_State = state;
    record.VX2_LOC_Length = static_cast<i8>(local.length);
    record.VX2_LOC_RdWr = local.direction;
    record.VX2_LOC_ObjID = local.object;
    record.VX2_LOC_ObjSubIndex = local.subIndex;
    record.VX2_LOC_Error = local.error;
    std::memcpy(record.VX2_LOC_ObjData, local.data, cDataSize);
}

// The interface comes first, but not twice in a row while a local request waits: no client can starve the controller.
void takeRequest(int number)
{
    Drive& drive = drives[number];
    tsVX2Interface& slot = block->interfaces[number];
    const bool localWaits = drive.localState == eVX2_Ready;
    const bool hadItsTurn = std::exchange(drive.servesInterface, false) && localWaits;
    if (!hadItsTurn && __atomic_load_n(&slot.VX2_State, __ATOMIC_ACQUIRE) == eVX2_Ready)
        startInterfaceRequest(drive, slot);
    if (localWaits && drive.channel.isFree()) {
        show(drive.local, eVX2_Ready, block->internals[number]);
        drive.channel.start(drive.local, true);
    }
}

void serve(int number)
{
    Drive& drive = drives[number];
    if (drive.channel.isFree())
        takeRequest(number);
    if (drive.channel.isFree() || !drive.channel.step(drive.servesInterface ? drive.ofInterface : drive.local))
        return;
    if (drive.servesInterface)
        return answerInterfaceRequest(drive.ofInterface, block->interfaces[number]);
    show(drive.local, eVX2_Idle, block->internals[number]);
    drive.localState = eVX2_Done;
}

void VX2Thread(void*)
{
    while (TG::psMachineData->MachineState == 0)
        RealTime::RT_sleepMS(1);
    RealTime::setPID(static_cast<u16>(threadId), getpid());
    for (;;) {
        RealTime::RT_waitNextNRTCycle();
        for (int number = 0; number < driveCount; ++number)
            serve(number);
    }
}

// --- Local requests ---

u32 transfer(int number, Request& request)
{
    const auto isServed = [number] { return number >= 0 && number < driveCount; };
    if (!isServed() || request.object >= cObjects || request.length == 0)
        return eERR_WrongParameterValue;
    Drive& drive = drives[number];
    while (drive.isTaken.exchange(true)) {
        RealTime::RT_waitNextNRTCycle();
        if (!isServed())
            return eERR_WrongParameterValue;
    }
    drive.local = request;
    drive.localState = eVX2_Ready;
    while (drive.localState != eVX2_Done) {
        RealTime::RT_waitNextNRTCycle();
        if (!isServed())
            return eERR_WrongParameterValue;
    }
    request = drive.local;
    drive.localState = eVX2_Idle;
    drive.isTaken = false;
    return request.error;
}

u32 read(int drive, u16 object, u8 length, void* value)
{
    Request request { length, eVX2_Read, object };
    const u32 error = transfer(drive, request);
    if (error == 0)
        std::memcpy(value, request.data, length);
    return error;
}

u32 write(int drive, u16 object, u32 subIndex, u8 length, const void* bytes)
{
    Request request { length, eVX2_Write, object, subIndex };
    std::memcpy(request.data, bytes, length);
    return transfer(drive, request);
}

// --- The objects that the controller knows ---

struct ObjectType {
    u16 first;
    u16 last;
    u8 length; // on the bus
    u32 mask;  // of the value in there
};
constexpr u32 cU8 = 0xFF;
constexpr u32 cU16 = 0xFFFF;
constexpr u32 c32 = 0xFFFFFFFF;
constexpr ObjectType cObjectTypes[] = {
    { 69, 71, 2, cU8 },    { 87, 87, 4, c32 },    { 143, 143, 4, c32 },  { 181, 181, 2, cU16 }, { 209, 209, 2, cU16 },
    { 255, 255, 4, c32 },  { 256, 256, 2, cU16 }, { 260, 260, 2, cU16 }, { 261, 261, 4, c32 },  { 287, 287, 2, cU16 },
    { 401, 403, 2, cU16 }, { 411, 412, 2, cU16 }, { 413, 415, 4, c32 },  { 416, 420, 2, cU16 }, { 421, 421, 2, cU8 },
    { 422, 422, 2, cU16 }, { 423, 424, 4, c32 },  { 441, 441, 4, c32 },  { 506, 509, 2, cU16 }, { 545, 546, 2, cU16 },
};

ObjectType typeOf(u16 object) // with length 0 for any other
{
    for (const ObjectType& type : cObjectTypes)
        if (object >= type.first && object <= type.last)
            return type;
    return {};
}

bool fits(const ObjectValue& each)
{
    switch (each.object) {
    case eVX2_PulseDelay: // the only short ones with a sign
    case eVX2_PulseDelay_N:
    case eVX2_PulseOffset_P:
    case eVX2_PulseOffset_N:
        return each.value == static_cast<i16>(each.value);
    default:
        const u32 mask = typeOf(each.object).mask;
        return each.value == (mask == c32 ? static_cast<i32>(each.value) : each.value & mask);
    }
}

template<typename Value>
u32 readKnown(int drive, u16 object, Value& value)
{
    const ObjectType type = typeOf(object);
    u32 word = 0;
    const u32 error = read(drive, object, type.length, &word);
    if (error == 0)
        value = static_cast<Value>(word & type.mask);
    return error;
}

u8 plainSize(u16 size) // 0 for any other
{
    return size == 1 || size == 2 || size == 4 ? static_cast<u8>(size) : 0;
}

} // namespace

u32 getVX2Object(int drive, u16 object, i32& value)
{
    return readKnown(drive, object, value);
}

u32 getVX2Object(int drive, u16 object, u32& value)
{
    return readKnown(drive, object, value);
}

u32 getVX2Object(int drive, u16 object, i16& value)
{
    return readKnown(drive, object, value);
}

u32 getVX2Object(int drive, u16 object, u16& value)
{
    return readKnown(drive, object, value);
}

u32 setVX2Object(int drive, u16 object, u32 value)
{
    return write(drive, object, 0, typeOf(object).length, &value);
}

u32 setVX2Object(int drive, u16 object, i32 value)
{
    return setVX2Object(drive, object, static_cast<u32>(value));
}

u32 setVX2Object(int drive, u16 object, i16 value)
{
    return setVX2Object(drive, object, i32 { value });
}

u32 setVX2Object(int drive, u16 object, u16 value)
{
    return setVX2Object(drive, object, u32 { value });
}

bool allFit(std::initializer_list<ObjectValue> values)
{
    return std::all_of(values.begin(), values.end(), fits);
}

u32 getVX2ObjectBySize(int drive, u16 object, u16 size, void* value)
{
    return read(drive, object, plainSize(size), value);
}

u32 setVX2ObjectBySize(int drive, u16 object, u16 size, const void* value)
{
    return write(drive, object, 0, plainSize(size), value);
}

u32 setVX2ArrayObject(int drive, u16 object, u32 start, int length, const u8& data)
{
    if (length <= 0)
        return eERR_WrongParameterValue;
    for (int done = 0; done < length; done += cDataSize) {
        const i16 subIndex = static_cast<i16>(start + static_cast<u32>(done)); // the drives count in 16 bits
        const u8 piece = static_cast<u8>(std::min(length - done, cDataSize));
        if (const u32 error = write(drive, object, static_cast<u32>(subIndex), piece, &data + done))
            return error;
    }
    return 0;
}

// --- Module ---

u32 initModule(void*)
{
    block = NShMem::findBlock<tsVX2Block>(NShMem::eBlock_VX2);
    if (block == nullptr)
        return eERR_ShmNotFound;
    std::fill(std::begin(block->internals), std::end(block->internals), tsVX2Internal {});
    StartStop::QueueShutDownFunction(closeModule, "VX2");

    const int count = TG::vx2DriveCount();
    for (int number = 0; number < cInterfaceCount; ++number) {
        tsVX2Interface& slot = block->interfaces[number];
        if (number < count) {
            slot = { eVX2_Idle, 0, 4, eVX2_Read, eVX2_Position, 0, {} };
            drives[number].channel = CServiceChannel(number, *block);
            drives[number].localState = eVX2_Idle;
            drives[number].isTaken = false;
        } else {
            setState(slot, eVX2_NotAvailable);
        }
        std::iota(std::begin(slot.VX2_ObjData), std::end(slot.VX2_ObjData), u8 { 0 });
    }
    threadId = RealTime::RT_createThread("T_VX2", 10, false, false, VX2Thread, nullptr, false, true);
    if (threadId == 0)
        return eERR_TaskCreate;
    driveCount = count;
    return 0;
}

void closeModule()
{
    driveCount = 0;
    RealTime::RT_deleteThread(threadId);
}

} // namespace NVX2
