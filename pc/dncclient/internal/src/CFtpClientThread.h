// The thread of the FTP handler, and the wait of its blocking callers.
#pragma once

#include "CAwaitedOutcome.h"
#include "CFtpClientHandler.h"
#include "CHandlerThread.h"

class CFtpClientThread : public CHandlerThread<QThread, CFtpClientHandler>
{
public:
    explicit CFtpClientThread(ICLogfile* log);
    ~CFtpClientThread() override { stopHandler(); }

    QHostAddress actConnectedHost();
    QString statusText();

    void execute(SFtpCommand command);
    // None when no result came in time.
    std::optional<SFtpResult> executeBlocking(SFtpCommand command);

private:
    CFtpClientHandler* createHandler() override { return new CFtpClientHandler(mTrace.log(), mStatus); }

    const CTrace mSyncTrace;
    SFtpStatus mStatus;
    CAwaitedOutcome<SFtpResult> mResult;
};
