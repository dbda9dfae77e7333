#include "CKrt88CmdExecuter.h"

#include "CPublicWait.h"
#include "Fill.h"
#include "ICLogfile.h"
#include "NKrt88Block.h"

#include <cstring>

using namespace NKrt88Dnc;

namespace {
constexpr int cPauseMs = 5;
} // namespace

CKrt88CmdExecuter::CKrt88CmdExecuter(ICLogfile* log) : mpLogfile(log), mObjects("CKrt88CmdExecuter", log)
{
    initObjectAddresses();
}

void CKrt88CmdExecuter::initObjectAddresses()
{
    if (!mObjects.findReadyWord())
        return;
    mIMerker = findMarkers(NKrt88::eOBJ_IMerker, sizeof(u32), "IMerker");
    if (mIMerker.address)
        mRMerker = findMarkers(NKrt88::eOBJ_RMerker, sizeof(double), "RMerker");
}

SFoundObject CKrt88CmdExecuter::findMarkers(u32 index, u32 size, const char* name)
{
    const SFoundObject markers = mObjects.findObject(index, size, name);
    if (markers.address) {
        logText(mpLogfile, eTraceStart,
                fill(tr("CKrt88CmdExecuter::initObjectAddresses() %1: Max%1=%2, Dim%1=%3, DimOffs=%4"), name,
                     markers.arrayLength, markers.dimCount, markers.dimSize));
    }
    return markers;
}

// Markers are copied, each with one access: the reals of every second drive are misaligned.
bool CKrt88CmdExecuter::getHandleValue(u8 id, u16 handle, u16 hsi, UHandleData& data)
{
    data = {};
    const u8* const marker = findMarker("getHandleValue", id, handleNumber(handle), hsi);
    if (marker && handleNumber(handle) == eRMerker) {
        std::memcpy(&data, marker, sizeof data.real);
        swapF64(data);
    } else if (marker) {
        std::memcpy(&data, marker, sizeof data.integer);
    }
    CPublicWait::msleep(cPauseMs);
    return marker != nullptr;
}

bool CKrt88CmdExecuter::setHandleValue(u8 id, u16 handle, u16 hsi, UHandleData data)
{
    u8* const marker = findMarker("setHandleValue", id, handleNumber(handle), hsi);
    if (marker && handleNumber(handle) == eRMerker) {
        swapF64(data);
        std::memcpy(marker, &data, sizeof data.real);
    } else if (marker) {
        std::memcpy(marker, &data, sizeof data.integer);
    }
    CPublicWait::msleep(cPauseMs);
    return marker != nullptr;
}

u8* CKrt88CmdExecuter::findMarker(const char* operation, u8 id, u16 handle, u16 hsi) const
{
    const auto refuse = [&](const char* markers, const QString& reason) {
        logText(mpLogfile, fill("CKrt88CmdExecuter::%1(%2) : %3", operation, markers, reason));
        return nullptr;
    };
    if (!mObjects.areValuesReady())
        return refuse("", tr("Object dictionary is not initialized yet !"));
    if (handle != eIMerker && handle != eRMerker)
        return refuse("", tr("Unknown Handle %1.").arg(handle));

    const SFoundObject& markers = handle == eIMerker ? mIMerker : mRMerker;
    const char* const name = handle == eIMerker ? "IMerker" : "RMerker";
    if (!markers.address)
        return nullptr; // the start has said why
    if (id >= markers.dimCount)
        return refuse(name, fill(tr("Krt88 id %1 exceeds dimension of %2."), id, markers.dimCount));
    if (hsi >= markers.arrayLength)
        return refuse(name, fill(tr("Subindex %1 exceeds limet of %2."), hsi, markers.arrayLength));
    return markers.element(id, hsi);
}
