// Anybody on the network can write to the records of the two jobs, before a command and while it runs.
#include "SimulatedStage.h"

#include "jobdefaults.h"

#include <cmath>
#include <cstring>
#include <random>
#include <set>

using namespace NLxc40;

namespace {

struct JobRubbish : SimulatedStage {
    void TearDown() override { } // no axis can follow some of these numbers, and its drive says so

    // Odd numbers in a few places are worse than noise everywhere: they get past the checks.
    void spoil(void* record, size_t size, int places)
    {
        static const double cNumbers[] = { NAN, INFINITY, 0, -1, 1e-300, 1e-9, 1e-3, 3, 1e5, 1e12, -1e300 };
        for (; places > 0; --places) {
            u8* place = static_cast<u8*>(record) + random() % (size / 8) * 8;
            if (random() % 2 == 0)
                std::memcpy(place, &cNumbers[random() % std::size(cNumbers)], 8);
            else
                place[random() % 8] = static_cast<u8>(random() % 2 == 0 ? random() % 5 : random());
        }
    }

    template<typename Record, typename Reset>
    void tryRubbish(u8 code, Record& record, size_t writtenByHost, Reset reset)
    {
        home({ 0, 1, 2, 3 });
        std::set<u32> results;
        for (int round = 0; round < 100; ++round) {
            reset(record);
            spoil(&record, writtenByHost, round % 10 == 0 ? 100 : 1 + round % 3);
            host.start(0, code);
            u32 result = host.result(0, static_cast<double>(random() % 40) / 10);
            spoil(&record, sizeof record, 200);
            if (result == StageHost::cNoAnswer) {
                host.wait(0.1);
                result = host.cancel(0);
            }
            ASSERT_NE(result, StageHost::cNoAnswer) << "round " << round;
            results.insert(result);
        }
        for (const u32 result : { eERR_ParameterError, eERR_CommandCanceled, eERR_None })
            EXPECT_EQ(results.count(result), 1u) << "never " << result;
    }

    std::mt19937 random { 1 };
};

} // namespace

TEST_F(JobRubbish, EveryMeanderEndsOrCanBeCancelled)
{
    start();
    tryRubbish(eCMD_doMeander, block().ME, offsetof(NMeander::tsMeander, ME_RAMP_Y), [&](NMeander::tsMeander& job) {
        initMeander(job);
        job.ME_EX = { 0, 5, 0, 10, 1, 2, 3, 2, {} };
        job.ME_PG.ME_VEL_Y = 50;
        job.ME_PA.ME_FOCUS_TIME = 0.01;
        job.ME_PA.ME_CTRL_FLAGS = static_cast<u8>(random()) | NMeander::eEnDrives;
    });
}

TEST_F(JobRubbish, EveryJumpCutEndsOrCanBeCancelled)
{
    start();
    tryRubbish(eCMD_doJumpCut, block().JC, offsetof(NJumpCut::tsJumpCut, JC_BUFFER) + 8, [&](NJumpCut::tsJumpCut& job) {
        initJumpCut(job);
        job.JC_PAR.JC_Ctrl = static_cast<u8>(random()) | NJumpCut::eJC_BN_CTRL_AutoEnable;
        job.JC_PAR.JC_ID_A = 2;
        job.JC_PAR.JC_ID_X = 3;
        job.JC_PAR.JC_NO_CUTS = 1;
        job.JC_PAR.JC_S_END_Y = 25 * cMillimetre;
    });
}
