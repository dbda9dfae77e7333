// Plays the host of the scanner stage: it keeps its own images of both halves of the mailbox, and exchanges them whole.
// Lengths are in 100 nm. `SimulatedStage.h` and `UdpHost.h` each have a way for the exchange.
//
//     ASSERT_EQ(host.run(0, eCMD_doHoming), 0u);
//     host.start(0, eCMD_goPosition, { 0, 100 * cMillimetre });
//     host.waitUntil([&] { return host.position(0) > 10 * cMillimetre; });
//     EXPECT_EQ(host.cancel(0), 0u);
#pragma once

#include "NLxc40Mailbox.h"

constexpr i32 cMillimetre = 10'000;

struct SStageParameters {
    u8 P0 = 0;
    i32 P1 = 0, P2 = 0, P3 = 0;
};

class StageHost
{
public:
    using Parameters = SStageParameters;
    static constexpr u32 cNoAnswer = NTypes::U32_MAX;

    virtual ~StageHost() = default;

    NLxc40::tsPDO_SPT out {}; // goes out with the next exchange
    NLxc40::tsPDO_ACT in {};  // came with the last
    bool isHeartBeating = true;

    void exchange()
    {
        if (isHeartBeating)
            out.HDR.Control ^= NLxc40::ePCTRL_HeartBeat;
        transfer();
    }

    // False when it hasn't happened in that much of the machine's time.
    template<typename Condition>
    bool waitUntil(Condition hasHappened, double seconds = 60)
    {
        for (const double end = now() + seconds; !hasHappened(); exchange())
            if (now() > end)
                return false;
        return true;
    }
    void wait(double seconds)
    {
        waitUntil([] { return false; }, seconds);
    }

    // Goes out with the next exchange, together with those of other drives.
    void write(int drive, u8 code, Parameters parameters = {})
    {
        NLxc40::tsPDO_SPT_DRV& record = out.DRV[drive];
        record.Command = code;
        record.Parameter_0 = parameters.P0;
        record.Parameter_1 = parameters.P1;
        record.Parameter_2 = parameters.P2;
        record.Parameter_3 = parameters.P3;
        record.Control ^= NLxc40::eCTRL_CmdToggle;
    }
    void start(int drive, u8 code, Parameters parameters = {})
    {
        write(drive, code, parameters);
        exchange();
    }

    // Waits for the acknowledgement, and gives the error that comes with it.
    u32 result(int drive, double seconds = 60)
    {
        return waitUntil([&] { return !isPending(drive); }, seconds) ? error(drive) : cNoAnswer;
    }
    u32 run(int drive, u8 code, Parameters parameters = {})
    {
        start(drive, code, parameters);
        return result(drive);
    }
    u32 cancel(int drive, u8 code = NLxc40::eCMD_cancelCommand)
    {
        out.DRV[drive].Command = code;
        return result(drive);
    }

    bool isPending(int drive) const { return NLxc40::isPending(out.DRV[drive].Control, in.DRV[drive].State); }
    bool has(int drive, u16 flags) const { return (in.DRV[drive].State & flags) == flags; }
    bool waitFor(int drive, u16 flags, double seconds = 60)
    {
        return waitUntil([&] { return has(drive, flags); }, seconds);
    }
    u32 error(int drive) const { return has(drive, NLxc40::eFLG_Err) ? in.DRV[drive].Error : 0; }
    i32 position(int drive) const { return in.DRV[drive].s_actual; }

protected:
    virtual void transfer() = 0;
    virtual double now() const = 0; // s
};
