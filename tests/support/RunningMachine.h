// The real programs on an empty machine, on the real clock: motionctl on the simulated board, and the object server. The
// test plays the machine through board_panel() and board_drive(), and links z7tBoard and z7eXml. Its program depends on
// motionctl, shmsetup and vx3Dnc.
//
//     RunningMachine::setParameter("MACHINE_CONFIG", "VX2_Drives", u16 { 4 });
//     const RunningMachine machine({ "-lxc40" });
#pragma once

#include "ICXmlSettings.h"
#include "RunProgram.h"
#include "RunningProgram.h"
#include "z7tBoard.h"
#include "z7tDrives.h"
#include "z7tShm.h"

#include <memory>
#include <stdexcept>

class RunningMachine
{
public:
    // Before the start. The value has the type that the file has for it: double for all that are scaled.
    template<typename T>
    static void setParameter(const QString& group, const QString& key, T value, const QString& file = "parameter.xml")
    {
        makeFolders();
        const std::unique_ptr<ICXmlSettings> settings(
            ICXmlSettings::createXmlSettings("/QUILLON/param/" + file, "1.0"));
        if constexpr (std::is_unsigned_v<T> && !std::is_same_v<T, bool>)
            settings->setValue(group, key, value, true, false);
        else
            settings->setValue(group, key, value, true);
    }

    // With the options of motionctl. Start and end take about 12 s together, most of it pauses of the controller.
    explicit RunningMachine(const QStringList& options = {})
    {
        makeMemory(options);
        startController(options);
        mObjectServer = startObjectServer();
    }

    // Both also for a test that plays the controller itself.
    static void makeMemory(const QStringList& options = {})
    {
        makeFolders();
        EXPECT_EQ(runProgram(PROGRAM_DIR "/motionctl", options + QStringList("-create")).status, 0);
        EXPECT_EQ(runProgram(PROGRAM_DIR "/shmsetup", {}).status, 0);
    }
    static std::unique_ptr<RunningServer> startObjectServer() // which loads the dictionary
    {
        return std::make_unique<RunningServer>("vx3Dnc",
                                               QStringList("-f=/opt/QUILLON/etc/conf/BrennaDictionary_V1.xml"));
    }

    // A module that misses parameters adds them to its file and ends the start: so it goes on until all have theirs.
    void startController(const QStringList& options)
    {
        for (int attempt = 0; attempt < 8; ++attempt) {
            mController = std::make_unique<Controller>(options);
            if (mController->hasStarted())
                return;
        }
        throw std::runtime_error("the controller doesn't start: "
                                 + RunningProgram::outputOf("motionctl").toStdString());
    }

    const RunningProgram& controller() const { return *mController; }
    std::unique_ptr<RunningServer>& objectServer() { return mObjectServer; }

    void endController() { mController.reset(); }
    void killController()
    {
        mController->kill();
        mController.reset();
    }

    // While no controller runs. The object server has to start anew for it.
    void makeMemoryAnew(const QStringList& options = {})
    {
        mObjectServer.reset();
        EXPECT_EQ(runProgram(PROGRAM_DIR "/shmsetup", { "--remove" }).status, 0);
        makeMemory(options);
        mObjectServer = startObjectServer();
    }

    template<typename Record>
    static Record* block(u32 id) // of the area "GLOBAL"
    {
        return static_cast<Record*>(shmMu_findBlock(shm_getHandleByName("GLOBAL"), id, sizeof(Record)));
    }

    static u32 jumps() // what the drives have seen of set points that jump
    {
        u32 sum = 0;
        for (int slot = 0; slot < cBusSlots; ++slot)
            sum += board_drive(slot).jumps;
        return sum;
    }

private:
    class Controller : public RunningProgram
    {
    public:
        explicit Controller(const QStringList& options) : RunningProgram("motionctl", options) { }
        ~Controller()
        {
            if (!mHasStarted)
                return;
            constexpr u32 cProgramActual = 10, cCommandWord = 1, cEnd = 1;
            block<std::atomic<u32>>(cProgramActual)[cCommandWord] = cEnd;
            expectRegularEnd();
        }
        bool hasStarted() const { return mHasStarted; }
        void kill()
        {
            RunningProgram::kill();
            mHasStarted = false;
        }

    private:
        bool mHasStarted = printed("Program Version");
    };

    static void makeFolders()
    {
        for (const char* folder : { "/opt/QUILLON/etc/conf", "/QUILLON/param" })
            QDir().mkpath(folder);
    }

    std::unique_ptr<Controller> mController;
    std::unique_ptr<RunningServer> mObjectServer;
};
