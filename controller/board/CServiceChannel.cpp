// A transfer is one piece with the address and one for every four bytes. The drive acknowledges each by mirroring a
// toggle bit, and may refuse it with a code.
//
//   WaitCmd -> StartCmd -> WriteArrayIndex -> Data -> Ready -> WaitCmd
//                 ^               |             |       |
//                 +--- twice --- Error <--------+-------+      a code of the drive is final
#include "CServiceChannel.h"

#include "commandline.h"
#include "log.h"
#include "target.h"

#include <algorithm>
#include <atomic>
#include <cstring>

namespace NVX2 {

namespace {

using NCmdLine::cDebugErrors;

constexpr u8 cToggle = 1 << 0; // of sv_ctrl and sv_state: a piece is on its way while they differ
constexpr u8 cServiceFault = 1 << 1;
constexpr int cWord = 4;
constexpr i16 cPatience = 40; // cycles for one piece
constexpr u32 cRepetitions = 2;
constexpr u32 cNoMoreData = 0x87; // the drive's way to end a read

} // namespace

CServiceChannel::CServiceChannel(int drive, tsVX2Block& block) : mDrive(drive), mBlock(&block)
{
    const TG::tsDrivePointers& pointers = TG::getDrivePointers(static_cast<u16>(drive));
    mIn = pointers.pDriveInImage;
    mOut = pointers.pDriveOutImage;
    mRecord.VX2_INT_State = eZF4_WaitCmd;
    show();
}

void CServiceChannel::start(const Request& request, bool whole)
{
    mWhole = whole;
    mRecord.VX2_INT_Length = static_cast<i8>(request.length);
    mRecord.VX2_INT_RdWr = request.direction;
    mRecord.VX2_INT_ObjID = request.object;
    mRecord.VX2_INT_ObjSubIndex = request.subIndex;
    mRecord.repetitions = cRepetitions;
    if (isWrite())
        std::memcpy(mRecord.VX2_INT_ObjData, request.data, request.length);
    mRecord.VX2_INT_State = eZF4_StartCmd;
}

bool CServiceChannel::step(Request& answer)
{
    bool hasEnded = false;
    switch (mRecord.VX2_INT_State) {
    case eZF4_StartCmd:
        sendAddress();
        break;
    case eZF4_WriteArrayIndex:
        awaitAddress();
        break;
    case eZF4_Data:
        awaitData();
        break;
    case eZF4_Ready:
        hasEnded = deliver(answer);
        break;
    default:
        hasEnded = repeatOrGiveUp(answer);
        break;
    }
    if (hasEnded)
        mRecord.VX2_INT_State = eZF4_WaitCmd;
    show();
    return hasEnded;
}

// --- States ---

void CServiceChannel::sendAddress()
{
    mRecord.VX2_INT_Count = mRecord.VX2_INT_Length;
    mRecord.VX2_INT_Index = 0;
    mRecord.VX2_INT_RdIndex = mRecord.VX2_INT_ObjSubIndex;
    mRecord.VX2_INT_Error = 0;
    mRecord.received = 0;
    mOut->sv_i = mRecord.VX2_INT_ObjID;
    send(eFunction_Address, mRecord.VX2_INT_ObjSubIndex);
    mRecord.VX2_INT_State = eZF4_WriteArrayIndex;
}

void CServiceChannel::awaitAddress()
{
    const EReply answer = reply();
    if (answer == eAcknowledged) {
        sendData();
        mRecord.VX2_INT_State = eZF4_Data;
    } else if (answer != eWaiting) {
        Log::trace(cDebugErrors, "\nTimeOut. Drive: %d", mDrive);
        mRecord.VX2_INT_State = eZF4_Error;
    }
}

void CServiceChannel::awaitData()
{
    const EReply answer = reply();
    if (answer == eWaiting)
        return;
    if (answer != eAcknowledged) {
        if (!isWrite() && mRecord.VX2_INT_Error == cNoMoreData)
            mRecord.VX2_INT_Error = 0;
        // Some drives fall silent behind their last byte. So they do in every attempt, unlike the bus that loses a piece.
        const bool isLost = answer == eTimedOut && mRecord.repetitions > 0;
        const bool isShortRead = !isWrite() && mRecord.VX2_INT_Error == 0 && !isLost;
        if (!isShortRead)
            Log::trace(cDebugErrors, "\nTimeOut-%c. Drive: %d", isWrite() ? 'w' : 'r', mDrive);
        mRecord.VX2_INT_State = isShortRead ? eZF4_Ready : eZF4_Error;
        return;
    }
    if (!isWrite()) {
        const i32 word = mIn->sv_v;
        std::memcpy(mRecord.VX2_INT_ObjData + cWord * mRecord.VX2_INT_Index++, &word, cWord);
        mRecord.received += cWord;
    }
    if (mRecord.VX2_INT_Count == 0)
        mRecord.VX2_INT_State = eZF4_Ready;
    else
        sendData();
}

void CServiceChannel::sendData()
{
    if (isWrite()) {
        u32 word = 0;
        std::memcpy(&word, mRecord.VX2_INT_ObjData + cWord * mRecord.VX2_INT_Index++, cWord);
        send(eFunction_Write, word);
    } else {
        send(eFunction_Read, mRecord.VX2_INT_RdIndex);
        mRecord.VX2_INT_RdIndex += cWord;
    }
    mRecord.VX2_INT_Count = static_cast<i8>(std::max(mRecord.VX2_INT_Count - cWord, 0));
}

bool CServiceChannel::deliver(Request& answer)
{
    if (!isWrite()) {
        if (mRecord.received < (mWhole ? static_cast<u32>(mRecord.VX2_INT_Length) : 1)) {
            Log::trace(cDebugErrors, "\nresponse length is zero. Drive: %d, ReqCount: %d. Repeat.", mDrive,
                       mRecord.VX2_INT_Length);
            mRecord.VX2_INT_State = eZF4_Error;
            return false;
        }
        answer.length = static_cast<u8>(mRecord.received);
        std::memcpy(answer.data, mRecord.VX2_INT_ObjData, mRecord.received);
    }
    answer.error = 0;
    return true;
}

bool CServiceChannel::repeatOrGiveUp(Request& answer)
{
    u32& failures = mBlock->internals[0].VX2_ErrorCounter; // of all drives
    Log::trace(cDebugErrors, "\neZF4_Error. Drive: %d, reapeat: %d, ErrorCounter: %d", mDrive, mRecord.repetitions,
               failures);
    ++failures;
    const u32 error = mRecord.VX2_INT_Error;
    if (error == 0 && mRecord.repetitions > 0) {
        --mRecord.repetitions;
        mRecord.VX2_INT_State = eZF4_StartCmd;
        return false;
    }
    Log::trace(cDebugErrors, "\neZF4_Error. Too much Errors. Drive: %d, IntError: %d 0x%x", mDrive, error, error);
    Log::trace(cDebugErrors, "\neId: %d 0x%x, SubIndex: %d, Index: %d, RW: %d", mRecord.VX2_INT_ObjID,
               mRecord.VX2_INT_ObjID, mRecord.VX2_INT_ObjSubIndex, mRecord.VX2_INT_Index, mRecord.VX2_INT_RdWr);
    mRecord.received = 0;
    answer.error = error != 0 ? error : cTransferFailed;
    return true;
}

// --- The bus ---

void CServiceChannel::send(EFunction function, u32 value)
{
    const int length = std::min<int>(mRecord.VX2_INT_Count, cWord);
    mOut->sv_v = static_cast<i32>(value);
    std::atomic_thread_fence(std::memory_order_release);
    mOut->sv_ctrl = static_cast<u8>((~mIn->sv_state & cToggle) | function << 1 | (length - 1) << 3);
    mRecord.VX2_INT_Time = cPatience;
}

CServiceChannel::EReply CServiceChannel::reply()
{
    const u8 state = mIn->sv_state;
    std::atomic_thread_fence(std::memory_order_acquire);
    if (((state ^ mOut->sv_ctrl) & cToggle) != 0) {
        if (--mRecord.VX2_INT_Time >= 0)
            return eWaiting;
        mOut->sv_ctrl ^= cToggle; // taken back, or a drive that wakes up would carry out what has been given up
        return eTimedOut;
    }
    if ((state & cServiceFault) == 0)
        return eAcknowledged;
    mRecord.VX2_INT_Error = static_cast<u32>(mIn->sv_v);
    return eRefused;
}

void CServiceChannel::show() const
{
    std::memcpy(&mBlock->internals[mDrive], &mRecord, offsetof(tsVX2Internal, VX2_LOC_State));
}

} // namespace NVX2
