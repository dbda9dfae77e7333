// The shared memory and the parameter file that the process image needs to start.
#pragma once

#include "CParamFile.h"
#include "ProcessImageBlocks.h"
#include "realtime.h"
#include "target.h"

#include <gtest/gtest.h>

#include <QDir>

struct ProcessImage : testing::Test {
    void SetUp() override
    {
        rt_sim_drive_clock();
        QDir().mkpath("/QUILLON/param");
        ASSERT_EQ(RealTime::initModule(nullptr), 0u);
    }
    template<typename T = u16>
    static void setParameter(const char* group, const char* key, std::common_type_t<T> value)
    {
        CParamFile file;
        file.openParamFile(true, "parameter.xml", true);
        file.setValue(group, key, value, false, 1.0);
    }
    static u32 restart()
    {
        TG::closeModule();
        return TG::initModule(nullptr);
    }
};
