// A host that does what it likes to a production on the whole machine. The scanner sits on the true axes, so a shot
// hits its hole only while the stage really is within the mirrors' reach of it.
//
// FIRST_SEED and SEEDS in the environment choose other productions than the usual ones.
#include "ProductionTest.h"
#include "RunningMachine.h"

#include <random>

namespace {

constexpr int cUsualSeeds = 18;

constexpr u16 cX = 0, cY = 1, cStage = 3;
constexpr i32 cMm = 10000;           // on a panel
constexpr i32 cZeroPulse = 40 * cMm; // where an axis is at position 0
constexpr double cVelocity = 400;    // mm/s

// Holes lie on a grid of 0.01 mm, and a shot counts for the nearest place of it.
using Places = std::vector<std::pair<int, int>>;

struct SPass {
    u32 result;
    Places shots; // sorted
};
std::atomic<size_t> passesBegun { 0 };
std::atomic<bool> isDrilling { false }; // until then the card may still fire a list that has outlasted a stage fault
Guarded<std::vector<SPass>> passes;

// Is there a reason for a stage fault? A rough host is one. So is a PC under such load that an exchange comes too late.
std::atomic<bool> mayFail { false };

Places takePlaces()
{
    Places places;
    for (const SScannerShot& shot : scannercard_takeShots(1))
        places.emplace_back(qRound(shot.x / cDefaultScale * 100), qRound(shot.y / cDefaultScale * 100));
    std::sort(places.begin(), places.end());
    return places;
}

const tPQ2_Callbacks cRecorder = {
    [](u16, u32) {
        ++passesBegun;
        isDrilling = false;
        return 0;
    },
    [](u32 result) {
        if (!pq2Data().online)
            mayFail = true;
        passes.change([&](std::vector<SPass>& all) {
            all.push_back({ result, isDrilling ? takePlaces() : Places() });
        });
        return 0;
    },
    nullptr,
    nullptr,
    [](u16, u16, tPQ2_Tool* tool) {
        tool->pulseTime = 3000; // µs: the stage goes far during a list
        return 0;
    },
    [] {
        if (!isDrilling.exchange(true))
            takePlaces();
        return 0;
    },
};

bool isListRunning()
{
    u32 status = 0;
    u32 position = 0;
    n_get_status(1, &status, &position);
    return status != 0;
}

SDrivePanel& axis(u16 drive)
{
    return board_drive(2 * drive);
}

i32 trueBits(u16 drive)
{
    return qRound((axis(drive).position - cZeroPulse) * cDefaultScale / cMm);
}

class FastMachine : public Installation
{
protected:
    FastMachine()
    {
        RunningMachine::setParameter("", "VERSION", u8 { 2 }, "user.xml");
        // In m and s.
        const std::tuple<const char*, const char*, double> parameters[] = {
            { "/LIMITS", "V_MAX", cVelocity / 1000 },
            { "/DEFAULTS", "V_SPT", cVelocity / 1000 },
            { "/DEFAULTS", "A_SPT", 3 },
            { "/HOMING", "CAL_VELOCITY", 0.2 },
            { "/HOMING", "CAL_ACCELERATION", 3 },
        };
        for (const QString drive : { "DRIVE0", "DRIVE1" }) {
            for (const auto& [group, key, value] : parameters)
                RunningMachine::setParameter(drive + group, key, value, "user.xml");
        }
        machine.emplace(QStringList("-lxc40"));
        initialize();
        connect();
    }

    std::optional<RunningMachine> machine;
};

class RandomProduction : public WithProduction<FastMachine>
{
protected:
    RandomProduction()
    {
        PQ2_installOemCallBackFunctions(&cRecorder);
        PQ2_setFlyVelocity(cVelocity / 2);
        scannercard_mount(1, [] { return SScannerPlace { trueBits(cX), trueBits(cY) }; });
        for (const u16 drive : { cX, cY })
            axis(drive).negativeSwitch = cZeroPulse - 30 * cMm; // a homing from below the pulse turns here
    }

    int draw(int least, int most) { return least + int(mRandom() % u32(most - least + 1)); }
    void linger(int mostMs) { QThread::msleep(u32(draw(0, mostMs))); }

    void drawProduct()
    {
        const int width = draw(1, 11000), length = draw(3000, 11000);
        const bool hasTwoTools = draw(0, 1);
        Holes holes;
        mHoles.clear();
        for (int i = draw(20, 150); i > 0; --i) {
            const auto [x, y] = mHoles.emplace_back(draw(0, width), draw(1000, 1000 + length));
            holes.push_back({ x / 100.0, y / 100.0, hasTwoTools && draw(0, 40) == 0 ? 12 : 11 });
        }
        std::sort(mHoles.begin(), mHoles.end());
        loadHoles(holes);
        pq2Data().configuration.change([&](SConfiguration& values) { values.PROGRAMM.FILLMAX = draw(0, 1) ? 3 : 100; });
        PQ2_setCycleTime(draw(0, 1) ? 2 : 100);
    }

    static int tryToMakeStageReady()
    {
        if (const int failure = PQ2_cancelCommand(cStage))
            return failure;
        if (const int failure = PQ2_resetFault(cStage))
            return failure;
        return PQ2_isCalibrated(cStage) == PQ2_OK ? PQ2_enableVoltage(cStage, 1) : PQ2_doHoming(cStage);
    }

    static void makeStageReady()
    {
        int result = PQ2_OK;
        eventually([&] { return (result = tryToMakeStageReady()) != PQ2_NO_CONNECTION; });
        ASSERT_EQ(result, PQ2_OK) << PQ2_getLastMessageU8();
        mayFail = false;
    }

    static void expectDone(int result)
    {
        if (result == PQ2_NO_CONNECTION)
            mayFail = true;
        EXPECT_TRUE(result == PQ2_OK || mayFail) << result << ": " << PQ2_getLastMessageU8();
    }

    // In a pause or before the start, each of these leaves a stage that a production has to cope with.
    int useStage()
    {
        const u16 drive = u16(draw(cX, cY));
        const double x = draw(0, 190), y = draw(0, 190);
        const int use = draw(0, 5);
        if (use == 0) // the positioning of Y is left running
            return PQ2_startPositioningJL(cY, y, cVelocity);
        if (use == 1)
            return PQ2_goPosition(cX, x);
        if (const int failure = PQ2_cancelCommand(setOf(cY)))
            return failure;
        if (use == 2)
            return PQ2_doHoming(setOf(drive));
        if (use != 3)
            return PQ2_goVector(cX, cY, x, y);
        const int failure = PQ2_enableVoltage(setOf(drive), 0);
        return failure ? failure : PQ2_enableVoltage(setOf(drive), 1);
    }

    // At any moment, and whatever comes of it.
    void abuseStage()
    {
        const u16 drive = u16(draw(cX, cY));
        switch (draw(0, 5)) {
        case 0:
            PQ2_enableVoltage(setOf(drive), 0);
            break;
        case 1:
            PQ2_startPositioning(drive, draw(0, 190), 0);
            break;
        case 2:
        case 3: // out of reach and back, as if nothing had happened
            for (const double x : { pq2Data().actualPosition(cX) + 60, pq2Data().actualPosition(cX) })
                PQ2_goPosition(cX, x);
            break;
        default:
            useStage();
            linger(200);
            PQ2_cancelCommand(setOf(cY)); // a Y that is steered to a stand would be waited for, 35 s
        }
    }

    void disturb(bool isRough)
    {
        if (isRough && draw(0, 1) == 0) {
            ASSERT_TRUE(eventually([] { return isListRunning() || PQ2_getProgramState() != PQ2_RUNNING; }));
            return abuseStage();
        }
        linger(500);
        const u16 commands[] = { PQ2_RESUME, PQ2_RESUME, PQ2_RESUME, PQ2_START, PQ2_REWIND, PQ2_ABORT };
        const u16 command = commands[draw(0, int(std::size(commands)) - 1)];
        if (draw(0, 2) != 0 && PQ2_doProgramCommand(PQ2_PAUSE) == PQ2_OK) {
            if (isRough && draw(0, 2) == 0)
                abuseStage(); // while the lists run out
            ASSERT_TRUE(eventually([] { return PQ2_doProgramCommand(PQ2_PAUSE) == PQ2_WRONG_STATE; }));
            if (PQ2_getProgramState() == PQ2_PAUSED)
                expectDone(useStage());
        }
        const int moment = isRough ? draw(0, 2) : 0;
        if (moment == 1)
            abuseStage();
        PQ2_doProgramCommand(command);
        if (moment == 2)
            abuseStage();
        ASSERT_TRUE(eventually([] { return PQ2_getProgramState() != PQ2_PAUSED; }));
    }

    // Answers the result of the last pass. A rewind is idle for a moment, and then begins the next.
    u32 judgePasses(bool isRough)
    {
        EXPECT_TRUE(eventually([] {
            PQ2_doProgramCommand(PQ2_RESUME);
            return PQ2_getProgramState() == PQ2_IDLE && PQ2_doProgramCommand(PQ2_CLEAR) == PQ2_OK
                   && PQ2_getProgramState() == PQ2_IDLE;
        }));
        const std::vector<SPass> all = passes.set({});
        EXPECT_EQ(all.size(), passesBegun.exchange(0)) << "each must tell how it has ended";
        for (const auto& [result, shots] : all) {
            if (result == 0) {
                EXPECT_EQ(shots, mHoles);
                continue;
            }
            EXPECT_TRUE(mayFail || result == PQ2_ABORT || result == PQ2_REWIND) << result;
            EXPECT_TRUE(isRough || std::includes(mHoles.begin(), mHoles.end(), shots.begin(), shots.end()));
        }
        return all.empty() ? 0 : all.back().result;
    }

    // A host that isn't rough touches the stage only in pauses and before the start.
    void play(int seed)
    {
        mRandom.seed(u32(seed));
        const bool isRough = seed % 2 != 0;
        drawProduct();
        ASSERT_NO_FATAL_FAILURE(makeStageReady());
        mayFail = isRough;
        if (isRough && draw(0, 3) == 0)
            abuseStage();
        else
            expectDone(useStage());

        ASSERT_EQ(PQ2_doProgramCommand(PQ2_START), PQ2_OK);
        for (int i = draw(1, 4); i > 0 && PQ2_getProgramState() != PQ2_IDLE; --i)
            disturb(isRough);

        if (judgePasses(isRough) != 0) {
            EXPECT_TRUE(eventually([&] { return nextOneWorks() || HasFailure(); }));
        }
    }

    // Only a connection that is lost again excuses it.
    bool nextOneWorks()
    {
        makeStageReady();
        EXPECT_EQ(PQ2_doProgramCommand(PQ2_START), PQ2_OK);
        const u32 result = judgePasses(false);
        EXPECT_TRUE(result == 0 || mayFail) << result;
        return result == 0;
    }

private:
    std::mt19937 mRandom;
    Places mHoles; // sorted
};

} // namespace

TEST_F(RandomProduction, EndsWithEveryHoleHitOnceOrWithAReasonAndTheNextOneWorks)
{
    const int first = qEnvironmentVariableIntValue("FIRST_SEED");
    const int count = qEnvironmentVariableIsSet("SEEDS") ? qEnvironmentVariableIntValue("SEEDS") : cUsualSeeds;
    for (int seed = first; seed < first + count && !HasFailure(); ++seed) {
        SCOPED_TRACE(seed);
        play(seed);
    }
    EXPECT_EQ(RunningMachine::jumps(), 0u);
}
