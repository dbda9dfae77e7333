// Executes the object-access commands; where the objects lie is the business of the classes built on it.
//
// Every command is answered before executeCmd() returns, and always in short cycle: the response is sent once and the
// client doesn't acknowledge it.
#pragma once

#include "CPingDevInfo.h"
#include "CZor7DncMsg.h"
#include "CZor7SrvMsg.h"
#include "CTracingCmdExecuter.h"

class CZor7CmdExecuter : public CTracingCmdExecuter
{
    Q_OBJECT

public:
    void executeCmd(CUdpDatagram* apCmd) override;
    void removePendingCommand(COrderId) override { } // no command is ever pending

protected:
    CZor7CmdExecuter(ICLogfile* log, bool integrityCheckRequired);

    // ---- The device ----

    virtual void prepareForCommand() { }
    // Why no object can be accessed now. Logs the reason behind the name of the operation.
    virtual NZor7Comm::EZor7Error checkObjects(const char* operation, const COrderId& id);
    virtual u32 serialNumber() const = 0;
    virtual QString identification() const = 0; // for the answer to a Ping
    virtual CPingDevInfo deviceInfo() const = 0;
    virtual bool executeOwnSrvCmd(const CZor7SrvMsg& cmd); // false: there is no such command

    // ---- Its objects. The dimension is the sub-id of the command; the offset counts bytes in that dimension.
    //      `next` is the offset behind the transferred part, or 0 at the end of the dimension. ----

    virtual NZor7Comm::EZor7Error indexByName(const QString& name, u32& index) const = 0;
    virtual NZor7Comm::EZor7Error readObjData(u8 dimension, u32 index, u32 offset, u16 sizeWanted, u32& next,
                                              QByteArray& data) = 0;
    virtual NZor7Comm::EZor7Error writeObjData(u8 dimension, u32 index, u32 offset, QByteArray data, u32& next) = 0;

    // ---- For both sides ----

    static int readLimit(u16 sizeWanted); // 0 asks for as much as a datagram holds
    static NZor7Comm::EZor7Error ShmErrorToEZor7Error(int code);

private:
    void executeZ7SrvCmd(const CZor7SrvMsg& cmd);
    void executeZor7SrvCmdPing(const CZor7SrvCmdPing& cmd);
    void executeZ7DncCmd(const CZor7DncCmdHdr& cmd);
    NZor7Comm::EZor7Error checkDevice(const CZor7DncCmdHdr& cmd);
    void refuse(const CZor7DncCmdHdr& cmd, NZor7Comm::EZor7Error status);

    void executeZor7DncReadObjByName(const CZor7DncCmdReadObjValByName& cmd);
    void executeZor7DncReadObjByIndex(const CZor7DncCmdReadObjValByIndex& cmd);
    void executeZor7DncWriteObjByName(const CZor7DncCmdWriteObjValByName& cmd);
    void executeZor7DncWriteObjByIndex(const CZor7DncCmdWriteObjValByIndex& cmd);
    void executeZor7DncWriteReadObjByIndex(const CZor7DncCmdWriteReadObjValByIndex& cmd);

    void traceEntry(const char* operation) const;

    int mClientCnt = 0; // Pings answered
};
