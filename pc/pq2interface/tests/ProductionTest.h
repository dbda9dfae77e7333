// A host that lets products be drilled, on whatever stage the base of its fixture brings.
#pragma once

#include "Fill.h"
#include "LibraryTest.h"
#include "z7tScannerCard.h"

using Shots = std::vector<std::tuple<i32, i32, u32>>; // x and y in bits, and the pulse time

// What the host's callbacks hear and answer.
struct SHost {
    Guarded<std::vector<u32>> ends;
    std::atomic<int> refusal { 0 };
    std::atomic<int> decision { 0 };
    std::atomic<int> pauseAtStripe { -1 };
    std::atomic<double> shift { 0 };     // of X, in mm
    std::atomic<double> pulseTime { 0 }; // 0: 10 µs for tool 11, 20 µs for tool 12, ...
    std::atomic<bool> movedInToolChange { false };
};
inline SHost* host = nullptr;

inline const tPQ2_Callbacks cCallbacks = {
    [](u16, u32) { return host->refusal.load(); },
    [](u32 result) {
        host->ends.change([&](std::vector<u32>& ends) { ends.push_back(result); });
        return 0;
    },
    nullptr,
    nullptr,
    [](u16, u16 number, tPQ2_Tool* tool) {
        tool->pulseTime = host->pulseTime ? host->pulseTime.load() : (number - 10) * 10;
        if (PQ2_isCommandBusy(3))
            host->movedInToolChange = true;
        return 0;
    },
    [] { return pq2Data().heads[0].stripeIndex == host->pauseAtStripe ? PQ2_doProgramCommand(PQ2_PAUSE) : 0; },
};

template<typename Stage>
class WithProduction : public Stage
{
protected:
    WithProduction()
    {
        host = &mHost;
        PQ2_installOemCallBackFunctions(&cCallbacks);
        pq2Data().singleStep = false;
        takeShots();
    }
    ~WithProduction() override
    {
        PQ2_releaseLibrary();
        EXPECT_THAT(scannercard_takeErrors(), testing::IsEmpty());
        EXPECT_FALSE(mHost.movedInToolChange);
    }

    // Answers the shots that the holes need.
    Shots loadHoles(const Holes& holes)
    {
        QString text = "%FSLAX33Y33*%";
        Shots shots;
        for (const SHole& hole : holes) {
            text += fill("G54D%1*X%2Y%3D03*\n", hole.tool, qRound(hole.x * 1000), qRound(hole.y * 1000));
            shots.emplace_back(hole.x * 10485.76, hole.y * 10485.76,
                               mHost.pulseTime != 0 ? mHost.pulseTime / 10 : hole.tool - 10);
        }
        EXPECT_EQ(this->load(*pq2Data().engine.get(), text.toLatin1() + "M02*"), 0);
        return shots;
    }

    static Shots takeShots()
    {
        Shots shots;
        for (const SScannerShot& shot : scannercard_takeShots(1))
            shots.emplace_back(shot.x, shot.y, shot.period);
        return shots;
    }

    static bool reaches(int state)
    {
        return eventually([&] { return PQ2_getProgramState() == state; });
    }

    // What the end callback heard.
    std::vector<u32> waitForEnd()
    {
        EXPECT_TRUE(reaches(PQ2_IDLE));
        return mHost.ends.set({});
    }

    std::vector<u32> produce()
    {
        EXPECT_EQ(PQ2_doProgramCommand(PQ2_START), PQ2_OK);
        return waitForEnd();
    }

    SHost mHost;
};
