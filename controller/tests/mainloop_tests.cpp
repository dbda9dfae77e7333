// The whole controller on the simulated board: started, told something, and watched until it ends.
#include "Arguments.h"
#include "SimulatedMachine.h"
#include "TestFiles.h"
#include "commandline.h"
#include "mainloop.h"
#include "programrecords.h"
#include "shmem.h"
#include "startstop.h"
#include "target.h"
#include "typeplate.h"
#include "z7tBoard.h"
#include "z7tRealtime.h"
#include "z7tShm.h"

#include <gmock/gmock.h>

#include <QDateTime>
#include <QDir>
#include <QFile>

#include <climits>
#include <regex>
#include <string>
#include <unistd.h>
#include <vector>

namespace {

using Machine::makeMemory;
using testing::HasSubstr;
using testing::Not;

constexpr u64 cSecond = 1'000'000'000;
constexpr u32 cNoCommand = 0;

// What another process does, mostly once the controller has been running for a while.
struct Order {
    u32 command;
    u32 then; // five seconds later, when the controller is still running
    u64 after = 10 * cSecond;
};

void giveOrder(void* itsOrder)
{
    const Order& order = *static_cast<const Order*>(itsOrder);
    auto* program = NShMem::findBlock<TG::tsProgramData>(NShMem::eBlock_ProgramActual);
    rt_task_sleep(order.after);
    program->eO0A01_State = order.command;
    rt_task_sleep(5 * cSecond);
    if (order.then != cNoCommand)
        program->eO0A01_State = order.then;
}

struct Controller : testing::Test {
    std::string printed;

    void SetUp() override
    {
        rt_sim_drive_clock();
        Machine::makeFolders();
    }
    static void completeParameters()
    {
        TG::initModule(nullptr);
        StartStop::DoShutDown();
    }
    int run(std::vector<std::string> options, Order order = { cNoCommand, cNoCommand })
    {
        RtTask host;
        if (order.command != cNoCommand) {
            rt_task_create(&host, "host", 0, 1, 0);
            rt_task_start(&host, giveOrder, &order);
        }
        Arguments arguments(std::move(options));
        testing::internal::CaptureStdout();
        const int status = runController(arguments.argc(), arguments.argv());
        rt_task_sleep(2 * cSecond); // the last messages are printed
        printed = testing::internal::GetCapturedStdout();
        return status;
    }
};

struct Stop {
    const char* name;
    std::vector<std::string> options;
    Order order;
    void (*prepare)();
    int status;
    const char* message;
};
void PrintTo(const Stop& stop, std::ostream* out)
{
    *out << stop.name;
}

void nothing() { }
void switchBusInputsOff()
{
    board_panel().inputs[0] = 0;
}
void switchLocalInputsOff()
{
    board_panel().localInputs = 0;
}
void pullInterrupt()
{
    board_panel().interruptIsPulled = 1;
}

constexpr const char* cNoInterruptPrinted = "\nmain.wait interrupt: 9\n  ... Inputs (0-7): 7"
                                            "\n  ... Program Version: V1.2\n!!!! ERR, No Interrupt\n";

struct ControllerStops : Controller, testing::WithParamInterface<Stop> {
};

} // namespace

TEST_P(ControllerStops, AsToldByCommandsInputsAndInterrupts)
{
    const Stop& stop = GetParam();
    makeMemory();
    completeParameters();
    stop.prepare();
    EXPECT_EQ(run(stop.options, stop.order), stop.status);
    EXPECT_THAT(printed, HasSubstr(stop.message));
    EXPECT_THAT(printed, HasSubstr("\nreturn ..... " + std::to_string(stop.status)));
}

INSTANTIATE_TEST_SUITE_P(
    , ControllerStops,
    testing::Values(
        Stop { "Terminate", {}, { 1, 0 }, nothing, 0, "\nProgramm terminated by WB3\n" },
        Stop { "TerminateDuringTheStart", {}, { 1, 4, cSecond }, nothing, 0, "\nProgramm terminated by WB3\n" },
        Stop { "RestartBit", {}, { 5, 0 }, nothing, 77, "\nProgramm terminated by WB3\n" },
        Stop { "TypePlate", {}, { 128, 0 }, nothing, 77, "\nWriting Typeplate by WB3\n" },
        Stop { "TimesAndGoOn", {}, { 2, 1 }, nothing, 0, "\nProcess[ T_CYC]: " },
        Stop { "InputsOff", {}, {}, switchBusInputsOff, 0, "\nProgramm terminated by Input-0\n" },
        Stop { "InputsOffForever", { "-forever" }, { 1, 0 }, switchBusInputsOff, 0, "\nProgramm terminated by WB3\n" },
        Stop { "NoInterrupt", {}, {}, pullInterrupt, 0, cNoInterruptPrinted },
        Stop { "PQ2Terminate", { "-pq2" }, { 1, 0 }, nothing, 0, "\nWB3_command. terminate ...\n" },
        Stop { "PQ2Restart", { "-pq2" }, { 4, 0 }, nothing, 77, "\nWB3_command. restart ...\n" },
        Stop { "PQ2ShowAndGoOn", { "-pq2" }, { 18, 4 }, nothing, 77, "\n-- FPGA_REG -----\n" },
        Stop { "PQ2InputOff", { "-pq2" }, {}, switchLocalInputsOff, 0, "\nWB3_command. exit by input ...\n" },
        Stop { "PQ2NoInterrupt", { "-pq2" }, {}, pullInterrupt, 0, "\n!!!! ERR, No Interrupts. stopping firmware!\n" }),
    [](const auto& test) { return test.param.name; });

TEST_F(Controller, ClosesItsModulesInReverseOrder)
{
    makeMemory();
    completeParameters();
    run({ "-d", "3" }, { 1, 0 });
    std::string closed;
    const std::regex line("ShutDown: (\\S+)");
    for (std::sregex_iterator match(printed.begin(), printed.end(), line), end; match != end; ++match)
        closed += (*match)[1].str() + " ";
    EXPECT_EQ(closed, "VX2 Drive SG DSM Scope NCyclic Cyclic FPGA Target zfbus-4 TypePlate 047100001 Log RealTime ");
}

TEST_F(Controller, ShowsHowLateItsInterruptsWereWithoutTheFirst)
{
    makeMemory();
    completeParameters();
    const auto readLatest = [](void* latest) {
        rt_task_sleep(8 * cSecond);
        const auto& machine = *NShMem::findBlock<TG::tsMachineData>(NShMem::eBlock_MachineActual);
        *static_cast<int*>(latest) = machine.ISR_CycleTime_Deviation_Max;
    };
    rt_task_sleep(u32(cSecond - rt_timer_read())); // in 32 bits, a second after the last call, which never was
    int latest = INT_MAX;
    RtTask reader;
    rt_task_create(&reader, "reader", 0, 1, 0);
    rt_task_start(&reader, readLatest, &latest);
    run({ "-pq2" }, { 1, 0 });
    EXPECT_LT(latest, 500) << "µs: a whole cycle";
}

TEST_F(Controller, SaysWhichModuleCannotStart)
{
    EXPECT_EQ(run({}), 0x08);
    EXPECT_THAT(printed, HasSubstr("fault in: Errors\n\n!!!! startup failed. Code: 0x108\n"));
}

TEST_F(Controller, NeedsAllImagesOfTheDriveBus)
{
    makeMemory(3);
    EXPECT_EQ(run({}), 0x08);
    EXPECT_THAT(printed, HasSubstr("fault in: zfbus-4\n"));
}

TEST_F(Controller, NeverReportsAFailedStartAsSuccess)
{
    makeMemory();
    EXPECT_EQ(run({ "-l", "no/such/folder.log" }), 1) << "the low byte of the code is 0";
    EXPECT_THAT(printed, HasSubstr("fault in: Log\n\n!!!! startup failed. Code: 0x100\n"));
}

// The files hold limits, stopping inputs and fault reactions of the machine, and how deep the applications drill.
TEST_F(Controller, StartsNoModuleOnAFileThatItCannotRead)
{
    makeMemory();
    completeParameters();
    const QByteArray cut = "<C_SETTINGS_FORMAT>\n<DRIVE0><LIMITS>\n<S_LIMIT_P>120";
    const struct {
        QByteArray content;
        const char* reason;
    } files[] = {
        { cut, "Parse error at line 3," },
        { cut + "<S_LIMIT_P></LIMITS></DRIVE0></C_SETTINGS_FORMAT>", "Parse error at line 3," },
        { "", "Parse error at line 1," },
        { "<SETTINGS/>", "This is not a" },
    };
    const auto expectRefusal = [this](const std::string& file, const QByteArray& content, const char* reason,
                                      std::initializer_list<const char*> modules) {
        const QString path = "/QUILLON/param/" + QString::fromStdString(file);
        writeFile(path, content);
        for (const char* module : modules) {
            SCOPED_TRACE(file + " " + module);
            EXPECT_EXIT(_exit(run({ module, "-p", "machine.xml" }, { 1, 0 })), testing::ExitedWithCode(0x0A),
                        file + "\": " + reason);
            EXPECT_EQ(readFile(path), content);
        }
        QFile::remove(path);
    };
    for (const auto& [content, reason] : files) {
        expectRefusal("machine.xml", content, reason,
                      { "-lxc40", "-lxc40", "-k88", "-demo", "-score", "-can", "-oem" });
        expectRefusal("application.xml", content, reason, { "-demo", "-demo" });
    }
}

TEST_F(Controller, EndsAFailedExportWithAnError)
{
    QDir("/opt/QUILLON/etc/conf").removeRecursively();
    EXPECT_NE(run({ "-create" }), 0);
    EXPECT_THAT(printed, Not(HasSubstr("main.startup")));
}

TEST_F(Controller, GivesTheOptionBoardItsTypePlateAndItsAddress)
{
    makeMemory();
    completeParameters();
    EXPECT_EQ(run({ "-pq2", "-tplate", "-id", "658188" }, { 5, 0 }), 77);
    EXPECT_THAT(printed, HasSubstr("(/bin/progEtherCatEeprom.sh -m 02:00:00:0a:0b:0c)"));
    const auto* plate = NShMem::findBlock<NTypePlate::tsTypePlate>(NShMem::eBlock_TypePlate);
    EXPECT_EQ(plate->SerialNumber, 658188u);
    EXPECT_EQ(plate->NoOfDrives, 8u);
    EXPECT_EQ(u64 { plate->HWIdNo }, board_panel().serialNumber);
}

TEST_F(Controller, RemovesTheDictionaryWhereItIsBeforeARescan)
{
    makeMemory();
    completeParameters();
    const QString dictionary = "/opt/QUILLON/etc/conf/BrennaDictionary_V1.xml";
    QFile file(dictionary);
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    EXPECT_EQ(run({ "-pq2" }, { 17, 0 }), 77);
    EXPECT_FALSE(QFile::exists(dictionary));
}

TEST_F(Controller, PublishesWhatRuns)
{
    makeMemory();
    completeParameters();
    QFile file("/QUILLON/param/user.xml");
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    ASSERT_TRUE(file.setFileTime(QDateTime({ 2014, 3, 5 }, { 14, 7, 9 }), QFile::FileModificationTime));
    run({ "-forever", "-p", "user.xml", "-d", "1" }, { 1, 0 });
    const auto& config = *NShMem::findBlock<TG::tsProgramConfig>(NShMem::eBlock_ProgramConfig);
    EXPECT_STREQ(config.PROGRAM.FileName, "motionctl");
    EXPECT_STREQ(config.PROGRAM.Options, "-forever -d 1 ");
    EXPECT_EQ(config.PROGRAM.Version, 0x30003u);
    EXPECT_NE(u64 { config.PROGRAM.DateTime }, 0u);
    EXPECT_STREQ(config.PARAMFILES[0].FileName, "parameter.xml");
    EXPECT_STREQ(config.PARAMFILES[1].FileName, "user.xml");
    EXPECT_EQ(config.PARAMFILES[1].Version, 0x102u);
    EXPECT_EQ(u64 { config.PARAMFILES[1].DateTime }, 0x07DE02050E070900) << "2014, third month, 5th, 14:07:09";
}
