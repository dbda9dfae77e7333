// The whole controller with the scanner stage on the driven clock, and a host at its mailbox.
#pragma once

#include "SimulatedMachine.h"
#include "StageHost.h"
#include "errorcodes.h"
#include "lxc40.h"
#include "realtime.h"

#include <gtest/gtest.h>

// Every exchange takes one cycle.
class DirectHost : public StageHost
{
protected:
    void transfer() override
    {
        NLxc40::psQN_Lxc40->PDO_SPT = out;
        Machine::runCycles(1);
        in = NLxc40::psQN_Lxc40->PDO_ACT;
    }
    double now() const override { return static_cast<double>(RealTime::RT_getTimeNS()) / 1e9; }
};

struct SimulatedStage : testing::Test {
    static constexpr int cDrives = 4;

    // Before the start, into the stage's own file: setStageParameter("DRIVE0/CONFIG", "FAULT_REACTION_MODE", u8 { 2 })
    template<typename T>
    static void setStageParameter(const QString& group, const QString& key, T value)
    {
        Machine::setParameter(group, key, value, "user.xml");
    }

    // Afterwards all drives wait for commands, switched off and not homed.
    static void startMachine(std::vector<std::string> options = {})
    {
        options.emplace_back("-lxc40");
        Machine::start(options, cDrives);
        ASSERT_TRUE(Machine::runUntil([] { return block().LOCALS[cDrives - 1].State == NLxc40::eS40_WaitCmd; }));
    }
    void start(std::vector<std::string> options = {})
    {
        startMachine(std::move(options));
        host.out = block().PDO_SPT;
        host.exchange();
    }

    // They end at their park position 0.
    void home(std::initializer_list<int> drives)
    {
        for (const int drive : drives)
            host.start(drive, NLxc40::eCMD_doHoming);
        for (const int drive : drives)
            ASSERT_EQ(host.result(drive), 0u) << "homing of drive " << drive;
    }

    void TearDown() override { EXPECT_EQ(Machine::jumps(), 0u); }

    static NLxc40::tsLxc40& block() { return *NLxc40::psQN_Lxc40; }

    DirectHost host;
};
