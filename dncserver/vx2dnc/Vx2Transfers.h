// What each command asks of a drive, and what the result of that transfer becomes in its response.
#pragma once

#include "CVx2DncCmdHdr.h"
#include "NVX2Block.h"

#include <memory>

class ICLogfile;

namespace NVx2Transfers {

// Everything but the state. False, and the record untouched, when the message is no command.
bool fillRequest(const CVx2DncCmdHdr& cmd, NVX2::tsVX2Interface& record);

// Status and body of the response to a command that fillRequest() has taken.
std::unique_ptr<CVx2DncRespHdr> response(const CVx2DncCmdHdr& cmd, const NVX2::tsVX2Interface& record, ICLogfile* log);

// Says that the drive can't be reached. Null for the commands of the data memory, which are left without an answer.
std::unique_ptr<CVx2DncRespHdr> refusal(const CVx2DncCmdHdr& cmd);

// Anybody can write to the record: this is never more than it holds.
u8 dataLength(const NVX2::tsVX2Interface& record);

} // namespace NVx2Transfers
