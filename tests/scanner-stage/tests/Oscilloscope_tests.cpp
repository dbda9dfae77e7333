// A tool on the network watches a move with the oscilloscope, through the real programs and on the real clock.
#include "DncClientSettings.h"
#include "RunningMachine.h"
#include "TestApplication.h"
#include "UdpHost.h"
#include "scoperecord.h"

#include <algorithm>
#include <array>
#include <numeric>

using namespace NLxc40;
using namespace SCOPE;

namespace {

constexpr u32 cCommand = 0x2100, cResult = 0x2101, cCurves = 0x2102, cState = 0x2103;
constexpr u32 cSetPoint = 0xD98, cVelocity = 0xD99; // sg_s_out, sg_v_out
constexpr u32 cProfileJerk = 0xD7B;                 // pg_j_spt of the first drive
constexpr double cIncrement = 0x1p32;

struct Sample {
    i64 position, velocity;
};
using Ring = std::array<Sample, cRingSize / sizeof(Sample)>;

bool reaches(UdpHost& host, ETriggerState wanted)
{
    u32 state = eTS_Idle;
    return host.waitUntil([&] { return host.read(cState, state), state == wanted; });
}

std::vector<double> differences(std::vector<double> values)
{
    std::adjacent_difference(values.begin(), values.end(), values.begin());
    return { values.begin() + 1, values.end() };
}

// A sign for each stretch in which the values are clearly above 0, below it, or neither.
std::string phasesOf(const std::vector<double>& values, double noise)
{
    std::string phases;
    for (const double value : values)
        phases += value > noise ? '+' : value < -noise ? '-' : '0';
    return { phases.begin(), std::unique(phases.begin(), phases.end()) };
}

} // namespace

TEST(Oscilloscope, ShowsAToolOnTheNetworkTheSCurveOfAPositioning)
{
    TestApplication application;
    const RunningMachine machine({ "-lxc40" });
    setUpDncClient();
    UdpHost host;
    ASSERT_TRUE(host.waitFor(0, eFLG_Init));
    ASSERT_EQ(host.run(0, eCMD_doHoming), 0u);
    const i64 jerk = i64 { 1 } << 26; // 1/64 increment a sample³: its phases last many samples
    host.write(cProfileJerk, jerk);

    Ring ring;
    tsCmdHeader command;
    host.read(cCommand, command);
    command.NoOfPoints = ring.size();
    command.DelayCount = ring.size() - 100;
    command.CurveCount = 2;
    command.CURVES[0] = { cSetPoint, 0, 0, 0 };
    command.trigger = command.CURVES[1] = { cVelocity, 0, 0, 0 };
    command.TRIGGER_CONDITION = eTrigger_NotZero;
    host.write(cCommand, command);
    host.write(cState, eTS_Armed);
    ASSERT_TRUE(reaches(host, eTS_WaitingForTrigger));
    ASSERT_EQ(host.run(0, eCMD_goPosition, { 0, 20 * cMillimetre, 40 * cMillimetre }), 0u);
    ASSERT_TRUE(reaches(host, eTS_Finished));

    tsDataHeader result;
    host.read(cResult, result);
    host.read(cCurves, ring);
    std::rotate(ring.begin(), ring.begin() + result.StartOffset / sizeof(Sample), ring.end());
    const size_t trigger = result.TriggerPoint - static_cast<u32>(result.RecordStart);
    ASSERT_LT(trigger, +result.NoOfPoints);

    std::vector<double> way(3, 0.0); // in increments; the axis has stood at 0 before
    for (size_t i = trigger; i < result.NoOfPoints; ++i)
        way.push_back(static_cast<double>(ring[i].position) / cIncrement);
    const std::vector<double> velocity = differences(way);
    EXPECT_EQ(ring[trigger].position, ring[trigger].velocity); // the first step
    EXPECT_EQ(way.back(), 20 * cMillimetre);
    EXPECT_NEAR(*std::max_element(velocity.begin(), velocity.end()), 200, 0.001); // 40 mm/s
    EXPECT_EQ(phasesOf(differences(differences(velocity)), jerk / cIncrement / 2), "+0-0-0+0");
    EXPECT_EQ(RunningMachine::jumps(), 0u);
}
