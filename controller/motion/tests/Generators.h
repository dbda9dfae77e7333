// The generators on the driven clock, with ideal drives that are on, homed, and always where their last set point was.
#pragma once

#include "drive.h"
#include "driveflagevaluation.h"
#include "errorcodes.h"
#include "fpga.h"
#include "jlunits.h"
#include "mathematics.h"
#include "pg.h"
#include "realtime.h"
#include "sg.h"
#include "target.h"

#include <gtest/gtest.h>

#include <functional>
#include <vector>

// Increments (per sample, and so on) as fixed-point values, and back.
inline i64 inc(double increments)
{
    return saturated<i64>(increments * cIncrement);
}

inline double increments(i64 value)
{
    return static_cast<double>(value) / cIncrement;
}

struct Generators : testing::Test {
    static constexpr int cDrives = 3;
    static constexpr long cPatience = 200'000; // cycles; a test that takes more hangs in a wait

    static inline TG::tsMachineData machine;
    static inline TG::tsDriveData drives[TG::cMaxDrives];
    static inline TG::tsDriveInitData init[TG::cMaxDrives];
    static inline TG::tsUnitTable units[TG::cMaxDrives];
    static inline NFPGA::tsFPGA fpga;
    static inline NFPGA::tsDriveFPGA images[TG::cMaxDrives];

    long cycles = 0;
    std::function<void()> afterCycle = [] {};
    int task = 0;

    void SetUp() override
    {
        rt_sim_drive_clock();
        ASSERT_EQ(RealTime::initModule(nullptr), 0u);
        TG::psMachineData = &machine;
        TG::psDrivesData = drives;
        TG::psDrivesInitData = init;
        TG::psUnits = units;
        NFPGA::psFPGA = &fpga;
        for (int n = 0; n < TG::cMaxDrives; ++n)
            NFPGA::psDriveFPGA[n] = &images[n];
        machine.ActiveDrives = cDrives;
        machine.MachineState = 1;
        SG::Init_SG(nullptr);
        task = RealTime::RT_createThread("T_CYC", 40, true, true, runCycles, this, false, true);
        reset();
    }

    void TearDown() override { RealTime::RT_deleteThread(task); }

    // All drives hold at 0, with the profile that a new parameter file has.
    void reset()
    {
        using namespace TG;
        cycles = 0;
        for (u16 n = 0; n < cDrives; ++n) {
            tsDriveData& drive = drives[n] = {};
            drive.CONF_DriveType = eDT_VX2;
            drive.DriveState = eOperationEnabled;
            setFlag(drive, cDFR_Mode_0 | cDFR_Mode_2 | cDFR_Voltage_Enabled | cDFR_QuickStop | cDFR_Remote | cDFR_OM_0
                               | cDFR_IsCalibrated);
            drive.pg_v_spt = inc(1024);
            drive.pg_a_spt = drive.pg_d_spt = inc(13);
            drive.pg_j_spt = inc(1);
            drive.VelocityMax = inc(2048);
            drive.PositionErrorWindowSize = inc(65536);
            drive.SG_JL_s_scale = drive.SG_JL_v_scale = drive.SG_JL_a_scale = 1;
            init[n].StdStop.stop_a_spt = inc(2);
            init[n].StdStop.stop_j_spt = inc(0.25);
            init[n].QuickStop = init[n].StdStop;
            units[n].Factors[NUnits::UNIT_S_INC_32x32] = JLUnits::cPosition;
            SG::stopActualPosition(n, false);
        }
    }

    static void run(long count)
    {
        while (count-- > 0)
            RealTime::RT_waitNextNRTCycle();
    }

    // How far the set point goes in each cycle until the drive holds, in increments.
    static std::vector<double> stepsUntilHold(int drive)
    {
        std::vector<double> steps;
        do {
            const i64 before = drives[drive].sg_s_out;
            run(1);
            steps.push_back(increments(drives[drive].sg_s_out - before));
        } while (drives[drive].sg_function != TG::SG_STATE_Hold);
        return steps;
    }

    void cycle()
    {
        DV::DoRT_e_error();
        for (TG::tsDriveData& drive : drives) {
            drive.v_act_0 = static_cast<i64>(static_cast<u64>(drive.sg_s_out) - static_cast<u64>(drive.s_act_0));
            drive.s_act_0 = drive.sg_s_out;
        }
        if (machine.MachineState != 0)
            SG::DoRT();
        PG::doNonRealTime();
        afterCycle();
    }

private:
    static void runCycles(void* self)
    {
        for (Generators& test = *static_cast<Generators*>(self);;) {
            RealTime::RT_sleepNS(cCycleTime);
            test.cycle();
            if (++test.cycles > cPatience) {
                ADD_FAILURE() << "a wait doesn't return";
                std::abort();
            }
            RealTime::RT_wakeUp(RealTime::cNonCyclicSemaphor);
        }
    }
};
