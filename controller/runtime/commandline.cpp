// Reads the command line of motionctl into the record that all modules look at.
#include "commandline.h"

#include "copytext.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>

namespace NFPGA {

bool gSimulationMode = false;
bool gSimulatePower = true;
bool gZ7DriveAvail = false;

} // namespace NFPGA

namespace NCmdLine {

tsCmdLine sCmdLine;

namespace {

constexpr const char* cUsage[] = {
    "\n\nprogram usage: motionctl param-0 param-1 ... param-n\n",
    "\navailable parameters:\n",
    "\n-lxc40                   'lxc40 application'",
    "\n-k88                      'krt88 emulation mode'",
    "\n-ds402                    'ds402 operating mode'",
    "\n-score                    'scorer application'",
    "\n-demo                     'demo  operating mode'",
    "\n-nrun                     'nutrunner application'",
    "\n-profibus                 'profibus available'",
    "\n-fieldbus                 'fieldbus available'\n",
    "\n-oem                      'oem module available'\n",
    "\n-can                      'can available'\n",
    "\n-vx2                      'start zefbus2 server'",
    "\n-p #name#                 'define parameter file'",
    "\n-f #projectname#          'define project name'",
    "\n-l #name#                 'define logfle name'",
    "\n-m #number#               'demo mode selection'",
    "\n-d #number#               'debug message selection'\n",
    "\n-create                   'create object dictionary'",
    "\n-simu                     'simulation mode'",
    "\n-pq2                      'PQ2 HW present'",
    "\n-4kHz                     '4 kHz ZEFBUS-4'",
    "\n-pcie                     'pcie test mode'",
    "\n-forever                  'dont stop with input 0'",
    "\n-log                      'redirect log messages to file'",
    "\n-tplate                   'write typeplate'",
    "\n-id #number#              'serial number'",
    "\n-default                  'write default parameter'",
};

struct Flag {
    const char* name;
    void (*apply)(tsCmdLine& options);
};
constexpr Flag cFlags[] = {
    { "-create_dictionary", [](tsCmdLine& o) { o.bExport = true; } },
    { "-create",
      [](tsCmdLine& o) {
          o.bExport = true;
          o.mode = 1;
      } },
    { "-simulation", [](tsCmdLine&) { NFPGA::gSimulationMode = true; } },
    { "-z7drive", [](tsCmdLine&) { NFPGA::gZ7DriveAvail = true; } },
    { "-power", [](tsCmdLine&) { NFPGA::gSimulatePower = false; } },
    { "-sim",
      [](tsCmdLine& o) {
          NFPGA::gSimulationMode = true;
          o.mode = 3;
      } },
    { "-default", [](tsCmdLine& o) { o.mode = 2; } },
    { "-nrun", [](tsCmdLine& o) { o.bNutrunner = true; } },
    { "-demo", [](tsCmdLine& o) { o.bApplication = true; } },
    { "-vx2", [](tsCmdLine& o) { o.bVX2 = true; } },
    { "-k88", [](tsCmdLine& o) { o.bKrt88 = true; } },
    { "-fieldbus", [](tsCmdLine& o) { o.bFieldbus = true; } },
    { "-ds402", [](tsCmdLine& o) { o.bDS402 = true; } },
    { "-tplate", [](tsCmdLine& o) { o.bWriteTypeplate = true; } },
    { "-log", [](tsCmdLine& o) { o.bLogToFile = true; } },
    { "-profibus", [](tsCmdLine& o) { o.bProfibus = true; } },
    { "-forever", [](tsCmdLine& o) { o.bForever = true; } },
    { "-score", [](tsCmdLine& o) { o.bScore = true; } },
    { "-lxc40", [](tsCmdLine& o) { o.bLxc40 = true; } },
    { "-pcietest", [](tsCmdLine& o) { o.bNoInterruptWait = o.bPCIe = true; } },
    { "-pq2", [](tsCmdLine& o) { o.bPQ2 = true; } },
    { "-4kHz", [](tsCmdLine& o) { o.b4kHz = true; } },
    { "-oem", [](tsCmdLine& o) { o.bOEM = true; } },
    { "-can", [](tsCmdLine& o) { o.bCAN = true; } },
    { "-novx2", [](tsCmdLine& o) { o.bVX2 = false; } },
    { "-pcie", [](tsCmdLine& o) { o.bPCIe = true; } },
    { "-ec", [](tsCmdLine& o) { o.bEthercatMaster = true; } },
};

u64 debugLevel(const char* value)
{
    return value[0] == '-' ? static_cast<u64>(std::strtoll(value, nullptr, 0)) : std::strtoull(value, nullptr, 0);
}

struct ValueOption {
    const char* name;
    void (*store)(tsCmdLine& options, const char* value);
};
constexpr ValueOption cValueOptions[] = {
    { "-id",
      [](tsCmdLine& o, const char* value) {
          o.bSerialNumber = true;
          o.SerialNumber = static_cast<u32>(std::strtoll(value, nullptr, 10));
      } },
    { "-p", [](tsCmdLine& o, const char* value) { copyText(o.ParameterFile, value); } },
    { "-l", [](tsCmdLine& o, const char* value) { copyText(o.LogFile, value); } },
    { "-f", [](tsCmdLine& o, const char* value) { copyText(o.ProjectName, value); } },
    { "-m", [](tsCmdLine& o, const char* value) { o.ApplicationSelection = static_cast<u8>(std::atol(value)); } },
    { "-q", [](tsCmdLine& o, const char* value) { o.InterruptNumber = static_cast<i32>(std::atol(value)); } },
    { "-d", [](tsCmdLine& o, const char* value) { o.DebugLevel = debugLevel(value); } },
};

bool equal(const char* a, const char* b)
{
    return std::strcmp(a, b) == 0;
}

} // namespace

bool readOptions(int argc, char** argv)
{
    std::printf("\nCommand line: ");
    sCmdLine = {};
    for (int i = 0; i < argc; ++i) {
        std::printf("[%d] = %s, ", i, argv[i]);
        if (equal(argv[i], "?")) {
            for (const char* line : cUsage)
                std::fputs(line, stdout);
            return false;
        }
        for (const Flag& flag : cFlags)
            if (equal(argv[i], flag.name))
                flag.apply(sCmdLine);
        // A value that is itself the name of an option further down the table takes the next argument as its own value.
        for (const ValueOption& option : cValueOptions) {
            if (!equal(argv[i], option.name) || i + 1 == argc)
                continue;
            ++i;
            std::printf("[%d] = %s, ", i, argv[i]);
            option.store(sCmdLine, argv[i]);
        }
    }
    return true;
}

} // namespace NCmdLine
