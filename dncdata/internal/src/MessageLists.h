// The messages of each family. The parser makes them and the trace printer finds their texts through these lists.
#pragma once

#include "CVx2DncCmdHdr.h"
#include "CVx2SrvMsg.h"
#include "CZor7DncMsg.h"
#include "CZor7SrvMsg.h"

template<class Family, class... Messages>
struct CMessageList {
    // A new message, or null when the family doesn't know the command type.
    static Family* create(int cmdType)
    {
        Family* message = nullptr;
        static_cast<void>(((cmdType == Messages::mcCmdType && (message = new Messages)) || ...));
        return message;
    }

    // Calls the function with the message as what it is.
    template<class Function>
    static void visit(const Family& message, Function function)
    {
        static_cast<void>(
            ((message.cmdType() == Messages::mcCmdType && (function(static_cast<const Messages&>(message)), true))
             || ...));
    }
};

using CZor7SrvMessages =
    CMessageList<CZor7SrvMsg, CZor7SrvCmdPing, CZor7SrvRespPing, CZor7SrvCmdSetUserLevel, CZor7SrvRespSetUserLevel,
                 CZor7SrvCmdGetUserLevel, CZor7SrvRespGetUserLevel, CZor7SrvRespError>;

using CZor7DncMessages =
    CMessageList<CZor7DncMsg, CZor7DncCmdReadObjValByName, CZor7DncRespReadObjValByName, CZor7DncCmdWriteObjValByName,
                 CZor7DncRespWriteObjValByName, CZor7DncCmdReadObjValByIndex, CZor7DncRespReadObjValByIndex,
                 CZor7DncCmdWriteObjValByIndex, CZor7DncRespWriteObjValByIndex, CZor7DncCmdWriteReadObjValByIndex,
                 CZor7DncRespWriteReadObjValByIndex, CZor7DncRespError>;

using CVx2SrvMessages = CMessageList<CVx2SrvMsg, CVx2SrvError, CVx2SrvPing>;

using CVx2DncMessages =
    CMessageList<CVx2DncCmdHdr, CVx2DncCmdReadDataMem, CVx2DncRespReadDataMem, CVx2DncCmdWriteDataMem,
                 CVx2DncRespWriteDataMem, CVx2DncCmdExecOpCmd, CVx2DncRespExecOpCmd, CVx2DncCmdCheckOpCmd,
                 CVx2DncRespCheckOpCmd, CVx2DncCmdReadParameter, CVx2DncRespReadParameter, CVx2DncCmdWriteParameter,
                 CVx2DncRespWriteParameter, CVx2DncCmdReadWideObject, CVx2DncRespReadWideObject,
                 CVx2DncCmdWriteWideObject, CVx2DncRespWriteWideObject>;
