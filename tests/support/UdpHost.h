// The host of the scanner stage as a PC is: it reaches the mailbox of a `RunningMachine` through the object server. Its
// program links z7eDncClient, and has a QCoreApplication.
#pragma once

#include "ICDncClient.h"
#include "ICLogfile.h"
#include "Ports.h"
#include "StageHost.h"

#include <chrono>
#include <memory>
#include <stdexcept>

class UdpHost : public StageHost
{
public:
    // A server without settings demands checksums; one with its check off sends none.
    explicit UdpHost(bool checksums = true) : mChecksums(checksums) { read(NLxc40::eOBJ_PDO_SPT, out); }

    template<typename T>
    void read(u32 object, T& value)
    {
        int copied = 0;
        check(mClient->getArrayValueByIndexRaw({}, mController, cObjectServerPort, object, 0, sizeof value, &value,
                                               sizeof value, mChecksums, mcPatienceMs, copied));
    }
    template<typename T>
    void write(u32 object, const T& value)
    {
        check(mClient->setArrayValueByIndexRaw({}, mController, cObjectServerPort, object, 0,
                                               reinterpret_cast<const char*>(&value), sizeof value, mChecksums,
                                               mcPatienceMs));
    }

private:
    static constexpr int mcPatienceMs = 30'000;

    static void check(NZor7Comm::EZor7Error status)
    {
        if (status != NZor7Comm::E_NONE)
            throw std::runtime_error("the object server answers " + std::to_string(status));
    }

    void transfer() override
    {
        NZor7Comm::EZor7Error written = NZor7Comm::E_NONE, wasRead = NZor7Comm::E_NONE;
        int copied = 0;
        check(mClient->setAndGetArrayValuesByIndexRaw({}, mController, cObjectServerPort, NLxc40::eOBJ_PDO_SPT, 0,
                                                      reinterpret_cast<const char*>(&out), sizeof out,
                                                      NLxc40::eOBJ_PDO_ACT, 0, sizeof in, &in, sizeof in, mChecksums,
                                                      mcPatienceMs, written, wasRead, copied));
    }
    double now() const override
    {
        return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
    }

    const bool mChecksums;
    const QHostAddress mController { QHostAddress::LocalHost };
    const std::unique_ptr<ICLogfile> mLog { ICLogfile::createLogfile(ICLogfile::E_NullLog, {}, 0) };
    const std::unique_ptr<ICDncClient> mClient { ICDncClient::createClient(mLog.get()) };
};
