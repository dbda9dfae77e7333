// The service channel of one drive: takes a request across the bus, a piece of up to four bytes at a time.
#pragma once

#include "NVX2Block.h"
#include "drivebusrecords.h"

namespace NVX2 {

struct Request {
    u8 length = 0; // 1 to cDataSize. Afterwards, of a read: the bytes received, in whole words.
    u8 direction = eVX2_Read;
    u16 object = 0;
    u32 subIndex = 0;
    u8 data[cDataSize] {};
    u32 error = 0;
};

// Other processes can write to block "VX2", so the channel works on its own record and only shows it there.
class CServiceChannel
{
public:
    CServiceChannel() = default;
    CServiceChannel(int drive, tsVX2Block& block);

    bool isFree() const { return mRecord.VX2_INT_State == eZF4_WaitCmd; }
    // A read that must be `whole` fails unless all of its bytes arrive.
    void start(const Request& request, bool whole);
    // Once a cycle while it isn't free. True when the request has ended: `answer` has got what belongs into it.
    bool step(Request& answer);

private:
    enum EFunction : u8 { eFunction_Read, eFunction_Address, eFunction_Write };

    void sendAddress();
    void awaitAddress();
    void awaitData();
    void sendData();
    bool deliver(Request& answer);
    bool repeatOrGiveUp(Request& answer);

    void send(EFunction function, u32 value);
    enum EReply { eWaiting, eAcknowledged, eRefused, eTimedOut };
    EReply reply();
    bool isWrite() const { return mRecord.VX2_INT_RdWr != eVX2_Read; }
    void show() const;

    int mDrive = 0;
    tsVX2Block* mBlock = nullptr;
    const NZfbus4::tsDriveIn* mIn = nullptr;
    NZfbus4::tsDriveOut* mOut = nullptr;
    tsVX2Internal mRecord {};
    bool mWhole = false;
};

} // namespace NVX2
