// A machine on which the scanner stage can start, with its files: no board, and no cycle.
#pragma once

#include "ProcessImageBlocks.h"
#include "SimulatedMachine.h"
#include "TestFiles.h"
#include "commandline.h"
#include "driveunits.h"
#include "errorcodes.h"
#include "lxc40.h"
#include "realtime.h"
#include "target.h"

struct StageFiles : testing::Test {
    void SetUp() override
    {
        rt_sim_drive_clock();
        Machine::makeFolders();
        ASSERT_EQ(RealTime::initModule(nullptr), 0u);
        createBlocks();
        TG::initModule(nullptr); // tells that it has written its defaults
    }

    template<typename T>
    static void setParameter(const char* group, const char* key, T value)
    {
        Machine::setParameter(group, key, value, "user.xml");
    }
};

// gtest takes references, and the fields of packed records aren't aligned.
#define EXPECT_FIELD(field, expected) EXPECT_EQ(+(field), expected)
