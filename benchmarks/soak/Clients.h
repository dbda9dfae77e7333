// The PC tools beside the host. Each checks every answer against what the simulated hardware shows.
#pragma once

#include "Repeater.h"
#include "UdpHost.h"
#include "UdpPeer.h"

#include <optional>

class Clients
{
public:
    Clients(); // waits until the EtherCAT bus operates

    void start();
    void stopAndReport();

private:
    void record();
    void exchangeWithSlave(int number);
    void exchangeWithDrive(int number);
    QByteArray askGateway(int drive, const QByteArray& command);

    UdpHost mScopeTool { false };
    double mLargestGain = 0; // of a set point, in increments a cycle²

    UdpHost mBusTool { false };

    UdpPeer mDriveTool;
    u32 mOkCnt = 0;

    std::optional<Repeater> mRecordings, mSlaveExchanges, mDriveExchanges;
};
