// The objects that a simulated drive has, and its answers on the service channel.
#include "CDriveService.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr u8 cToggle = 1 << 0; // in both directions: a piece waits while the two differ
constexpr u8 cRefused = 1 << 1;

enum EFunction { eRead, eAddress, eWrite };

constexpr struct {
    u16 first;
    u16 last;
    u32 bytes;
} cNumbers[] = {
    { 16, 17, 4 },   { 24, 25, 4 },   { 69, 71, 2 },   { 87, 87, 4 },   { 135, 135, 4 }, { 143, 143, 4 },
    { 181, 181, 2 }, { 209, 209, 2 }, { 255, 255, 4 }, { 256, 256, 2 }, { 260, 260, 2 }, { 261, 261, 4 },
    { 287, 287, 2 }, { 401, 403, 2 }, { 412, 412, 2 }, { 413, 415, 4 }, { 416, 422, 2 }, { 423, 424, 4 },
    { 441, 441, 4 }, { 506, 509, 2 }, { 545, 546, 2 },
};

// A number, or a row of bytes.
struct SObject {
    std::atomic<u32>* number = nullptr;
    u8* row = nullptr;
    u32 bytes = 0; // 0: there is no such object
};

SObject findObject(SDrivePanel& panel, u16 id)
{
    switch (id) {
    case 112:
        return { nullptr, panel.dataMemory, sizeof panel.dataMemory };
    case 212:
        return { nullptr, panel.designation, sizeof panel.designation };
    case 411:
        return { nullptr, panel.compensationTable, sizeof panel.compensationTable };
    default:
        for (const auto& range : cNumbers)
            if (id >= range.first && id <= range.last)
                return { &panel.objects[id], nullptr, range.bytes };
        return {};
    }
}

// Both take an offset inside the object, and stop at its end.
u32 read(const SObject& object, u32 offset)
{
    const u32 number = object.number != nullptr ? object.number->load() : 0;
    const u8* bytes = object.number != nullptr ? reinterpret_cast<const u8*>(&number) : object.row;
    u32 value = 0;
    std::memcpy(&value, bytes + offset, std::min<u32>(sizeof value, object.bytes - offset));
    return value;
}

void write(const SObject& object, u32 offset, u32 value, u32 length)
{
    u32 number = object.number != nullptr ? object.number->load() : 0;
    u8* bytes = object.number != nullptr ? reinterpret_cast<u8*>(&number) : object.row;
    std::memcpy(bytes + offset, &value, std::min(length, object.bytes - offset));
    if (object.number != nullptr)
        *object.number = number;
}

} // namespace

void CDriveService::exchange(SDrivePanel& panel, const SToDrive& from, SFromDrive& to)
{
    if (mLostControl != from.serviceControl)
        mLostControl.reset();
    if (((from.serviceControl ^ mStatus) & cToggle) != 0 && !isLost(panel, from)) {
        const u32 error = serve(panel, from);
        if (error != 0)
            mValue = error;
        mStatus = (from.serviceControl & cToggle) | (error != 0 ? cRefused : 0);
    }
    to.serviceValue = mValue;
    std::atomic_thread_fence(std::memory_order_release);
    to.serviceStatus = mStatus;
}

bool CDriveService::isLost(SDrivePanel& panel, const SToDrive& piece)
{
    if (!mLostControl && panel.losePiece != 0 && --panel.losePiece == 0)
        mLostControl = piece.serviceControl;
    return mLostControl.has_value();
}

u32 CDriveService::serve(SDrivePanel& panel, const SToDrive& piece)
{
    const int function = piece.serviceControl >> 1 & 3;
    const u32 length = (piece.serviceControl >> 3 & 3) + 1;
    if (function == eAddress) {
        mObject = piece.serviceObject;
        mWriteOffset = piece.serviceValue;
    }
    const SObject object = findObject(panel, mObject);
    if (object.bytes == 0)
        return cDriveHasNoSuchObject;
    if (function == eAddress)
        return 0;

    const u32 offset = function == eWrite ? mWriteOffset : piece.serviceValue;
    if (offset >= object.bytes)
        return cDriveHasNoMoreData;
    if (function == eWrite) {
        write(object, offset, piece.serviceValue, length);
        mWriteOffset += length;
    } else {
        mValue = read(object, offset);
    }
    return 0;
}
