// Plays the controller behind the real object server: serves the mailbox, moves four fast axes, and remembers the
// commands that it got. It can be told to hang, to fail, to die and to start anew.
#pragma once

#include "Images.h"
#include "NMeander.h"
#include "NUnits.h"
#include "TestFiles.h"
#include "z7tShm.h"

#include <atomic>
#include <cstring>
#include <mutex>
#include <thread>

class StagePeer
{
public:
    static constexpr u16 mcDrives = 4;
    static constexpr i32 mcWindow = 20; // in which a drive is in position
    static constexpr char mcDictionary[] = "/tmp/dictionary.xml";

    struct SMemory {
        u32 valid, serial, drives;
        u16 name[32];
        NLxc40::tsPDO_SPT command;
        NLxc40::tsPDO_ACT status;
        i64 limits[mcDrives][2];
        i64 resolution;
        u16 focusFlags;
        NMeander::tsExposure exposure;
        NMeander::tsLimits profile;
        NMeander::tsTrigger trigger;
        NMeander::tsParameters parameters;
        struct {
            double factors[NUnits::UNIT_70 + 1];
            i64 window;
        } units[mcDrives];
    };

    // The drive, the code and the four parameters.
    using Command = std::array<i32, 6>;

    StagePeer()
    {
        shm_remove("GLOBAL");
        mpMemory = static_cast<SMemory*>(
            shmMu_allocBlock(shmMu_initialize("GLOBAL", 8192, SHM_ALLOC_PERSISTANT), 7, sizeof(SMemory)));
        mpMemory->valid = 1;
        mpMemory->drives = mcDrives;
        setPositionFactor(1);
        writeDictionary();
        mThread = std::thread([this] {
            for (; !mEnd; std::this_thread::sleep_for(std::chrono::microseconds(500)))
                doCycle();
        });
    }
    ~StagePeer()
    {
        mEnd = true;
        mThread.join();
    }

    SMemory& memory() { return *mpMemory; }

    i32 position(u16 drive)
    {
        const std::lock_guard lock(mMutex);
        return mpMemory->status.DRV[drive].s_actual;
    }

    template<typename Function>
    void changeCommands(Function change) // between two cycles
    {
        const std::lock_guard lock(mMutex);
        change(mpMemory->command);
    }

    std::vector<Command> takeCommands()
    {
        const std::lock_guard lock(mMutex);
        return std::exchange(mCommands, {});
    }

    void fail(u16 drive, u16 error)
    {
        const std::lock_guard lock(mMutex);
        mAxes[drive].fault = error;
    }

    void setPositionFactor(int increments) // in a unit
    {
        for (auto& units : mpMemory->units) {
            units.factors[NUnits::UNIT_70] = increments;
            units.window = i64 { mcWindow } * increments << 32;
        }
    }

    // What the drive shows of an earlier command, until the next one ends.
    void showRefusal(u16 drive, u16 error)
    {
        const std::lock_guard lock(mMutex);
        mAxes[drive].refusal = error;
    }

    // The drives get their parameters when `parametrised` is set again.
    void restart()
    {
        const std::lock_guard lock(mMutex);
        mpMemory->command = {};
        mpMemory->status = {};
        mAxes = {};
        mCommands.clear();
        parametrised = false;
        dead = false;
    }

    std::atomic<i32> step { 10000 };               // how far an axis gets in a cycle
    std::atomic<bool> hanging { false };           // nothing moves, and commands end only when they are cancelled
    std::atomic<i32> obstacle { NTypes::I32_MAX }; // drive 1 doesn't get beyond it, and shows no fault
    std::atomic<i32> ringing { 0 };                // an axis is so far off its target in three cycles of four
    std::atomic<bool> dead { false };
    std::atomic<bool> parametrised { true };
    std::atomic<u32> cycles { 0 };
    std::atomic<u32> cancels { 0 }; // it can't tell two from one that stays

private:
    struct SAxis {
        NLxc40::tsPDO_SPT_DRV seen; // in the cycle before
        bool running;
        i32 target;
        u16 partner; // that it leads in a vector, or itself
        u16 fault;
        u16 refusal;
        u16 flags;
    };

    void doCycle()
    {
        using namespace NLxc40;
        const std::lock_guard lock(mMutex);
        if (dead)
            return;
        mpMemory->status.HDR.state = mpMemory->command.HDR.Control & ePCTRL_HeartBeat;
        std::memcpy(mpMemory->status.HDR.Outputs, mpMemory->command.HDR.Outputs, sizeof mpMemory->status.HDR.Outputs);
        for (u16 drive = 0; parametrised && drive < mcDrives; ++drive)
            serve(drive);
        ++cycles;
    }

    void serve(u16 drive)
    {
        using namespace NLxc40;
        SAxis& axis = mAxes[drive];
        tsPDO_ACT_DRV& status = mpMemory->status.DRV[drive];
        const tsPDO_SPT_DRV record = mpMemory->command.DRV[drive];
        const bool isWhole = std::memcmp(&record, &axis.seen, sizeof record) == 0; // the server isn't writing it
        cancels += record.Command == eCMD_cancelCommand && axis.seen.Command != eCMD_cancelCommand;
        axis.seen = record;
        if (isWhole && !axis.running && isPending(record.Control, axis.flags))
            begin(drive, record);
        if (isWhole && axis.running && record.Command == eCMD_goPositionJL)
            axis.target = record.Parameter_1;
        if (axis.running && record.Command == eCMD_cancelCommand) {
            for (const u16 each : { drive, axis.partner })
                mAxes[each].target = mpMemory->status.DRV[each].s_actual;
        }
        i32 position = status.s_actual; // stored once: the server reads it at any moment
        if (!hanging && !axis.fault)
            position += std::clamp(axis.target - position, -step, +step);
        if (position == axis.target && cycles % 8 > 1)
            position += ringing;
        if (drive == 1 && status.s_actual <= obstacle)
            position = std::min(position, obstacle.load());
        status.s_actual = position;

        const bool done = !hanging && record.Command != eCMD_goPositionJL && isInPosition(drive)
                          && (record.Command != eCMD_doVector || isInPosition(record.Parameter_0));
        if (axis.running && (done || axis.fault || record.Command == eCMD_cancelCommand)) {
            axis.running = false;
            axis.refusal = 0;
            axis.flags ^= eFLG_CmdToggle;
        }
        status.Error = axis.fault ? axis.fault : axis.refusal;
        status.State = axis.flags | eFLG_Init | (isInPosition(drive) ? eFLG_S_Arc : 0) | (status.Error ? eFLG_Err : 0);
    }

    void begin(u16 drive, const NLxc40::tsPDO_SPT_DRV& record)
    {
        using namespace NLxc40;
        SAxis& axis = mAxes[drive];
        axis.running = true;
        axis.partner = record.Command == eCMD_doVector ? record.Parameter_0 : drive;
        if (record.Command != eCMD_doNothing) {
            mCommands.push_back({ drive, record.Command, record.Parameter_0, record.Parameter_1, record.Parameter_2,
                                  record.Parameter_3 });
        }
        if (record.Command == eCMD_goPosition || record.Command == eCMD_doVector)
            axis.target = record.Parameter_1;
        if (record.Command == eCMD_doVector)
            mAxes[record.Parameter_0].target = record.Parameter_2;
        if (record.Command == eCMD_FaultReset)
            axis.fault = 0;
        if (record.Command == eCMD_doPowerOff)
            axis.flags &= ~eFLG_On;
        axis.flags |= record.Command == eCMD_doPowerOn ? eFLG_On : record.Command == eCMD_doHoming ? eFLG_Cal : 0;
    }

    bool isInPosition(u16 drive) const
    {
        return std::abs(i64 { mpMemory->status.DRV[drive].s_actual } - mAxes[drive].target) <= mcWindow;
    }

    static void writeDictionary()
    {
        const auto object = [](u32 index, size_t offset, size_t size, const char* unit = "UNIT_U8") {
            return QString::asprintf(
                "<Object id='%u' r='1' w='1'><Name>[%04x]</Name><Link offset='%zu'/><Unit>%s</Unit>"
                "<ArrayLength>%zu</ArrayLength></Object>",
                index, index, offset, unit, size);
        };
#define FIELD(name) offsetof(SMemory, name), sizeof(SMemory::name)
        const QString objects =
            object(0, offsetof(SMemory, valid), 1, "UNIT_U32") + object(0x100, offsetof(SMemory, serial), 1, "UNIT_U32")
            + object(0x105, offsetof(SMemory, drives), 1, "UNIT_U32")
            + object(0x300, offsetof(SMemory, name), 1, "UNIT_STRING32") + object(0x3801, FIELD(command))
            + object(0x3802, FIELD(status)) + object(0x1300, FIELD(exposure)) + object(0x1301, FIELD(profile))
            + object(0x1302, FIELD(trigger)) + object(0x1303, FIELD(parameters)) + object(0x1305, FIELD(focusFlags))
            + object(0x1306, FIELD(resolution)) + "<Dimension count='4' elementsize='16'>"
            + object(0xD10, offsetof(SMemory, limits), 8) + object(0xD11, offsetof(SMemory, limits) + 8, 8)
            + "</Dimension><Dimension count='4' elementsize='" + QString::number(sizeof(SMemory::units[0])) + "'>"
            + object(0x1100, FIELD(units[0].factors)) + object(0xD55, FIELD(units[0].window)) + "</Dimension>";
#undef FIELD
        writeFile(mcDictionary,
                  "<Zor7ObjectServerConfig version='1.0'><Dictionary id='0'><SharedMemory id='GLOBAL'><Block id='7'>"
                      + objects.toUtf8() + "</Block></SharedMemory></Dictionary></Zor7ObjectServerConfig>");
    }

    SMemory* mpMemory;
    std::mutex mMutex;
    std::array<SAxis, mcDrives> mAxes = {};
    std::vector<Command> mCommands;
    std::atomic<bool> mEnd { false };
    std::thread mThread;
};
