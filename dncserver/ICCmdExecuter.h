// What each server daemon adds to the framework: the execution of its commands.
#pragma once

#include "COrderId.h"
#include "NDncServer.h"

#include <QObject>

class ICLogfile;

// The UDP thread creates, uses and deletes the executer; only setDncTrace() comes from another thread.
//
// For every command that executeCmd() receives, the executer
// - tests first whether it is one: datagrams with response codes arrive here as well;
// - stores the ticks of the command's stopwatch in mTicksToExecute;
// - emits responseAvailable() with a new datagram of the same host, return port and okCnt, its short-cycle flag (which
//   decides whether the client has to acknowledge it), its checksum if the configuration asks for one, the command's
//   stopwatch and mTicksToExecute, and mTicksToResponse;
// - or, if that takes longer, first emits cmdIsPending(), so that the client waits;
// - or emits cmdIsIgnored() when nobody will answer it, so that it takes the place of no other command.
//
// The command belongs to its order. The executer may use it until it has emitted the response or was told to drop the
// command by removePendingCommand(); after a response in short cycle both datagrams are gone when `emit` returns, and
// so is an ignored command.
class Z7_EXPORT ICCmdExecuter : public QObject
{
    Q_OBJECT

public:
    virtual int initResult() = 0; // 0: ready
    virtual QString initError() = 0;

public slots:
    virtual void executeCmd(CUdpDatagram* apCmd) = 0;
    virtual void removePendingCommand(COrderId aId) = 0;
    virtual void setDncTrace(bool aEnabled) = 0;

signals:
    void responseAvailable(CUdpDatagram* apResp);
    void cmdIsPending(COrderId aId);
    void newClientCnt(int aClients);
    void cmdIsIgnored(COrderId aId);
};

class Z7_EXPORT ICCmdExecFactory
{
public:
    // Called once by each UDP thread, which owns the result.
    virtual ICCmdExecuter* create(ICLogfile* log, const NDncServer::SUdpConfig& config) = 0;

    virtual ~ICCmdExecFactory() = default;
};
