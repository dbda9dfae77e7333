// Reads the command line of motionctl into the record that all modules look at.
#include "commandline.h"

#include "CDeviceSettingsFile.h"
#include "CParamFile.h"
#include "CPath.h"
#include "Nz7FileNames.h"
#include "fpga.h"
#include "shmem.h"
#include "target.h"

#include <QDateTime>
#include <QFileInfo>
#include <QNetworkInterface>

#include <cstdio>
#include <cstdlib>
#include <cstring>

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

bool isExportWanted;

struct Flag {
    const char* name;
    void (*apply)(tsCmdLine& options);
};
constexpr Flag cFlags[] = {
    { "-create_dictionary", [](tsCmdLine&) { isExportWanted = true; } },
    { "-create",
      [](tsCmdLine& o) {
          isExportWanted = true;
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

template<size_t size>
void copyText(char (&field)[size], const char* text)
{
    std::snprintf(field, size, "%s", text);
}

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

// False when only the usage was asked for.
bool readOptions(int argc, char** argv)
{
    std::printf("\nCommand line: ");
    sCmdLine = {};
    isExportWanted = false;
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

// From the device settings. A machine without them gets a name after its network address, and settings with it.
QString findMachineName()
{
    const QString path = CPath::configPath(true) + Nz7FileNames::DEVICE_SETTINGS_FILENAME;
    CDeviceSettingsFile file(nullptr);
    if (file.open(path, "1.0") == 0)
        return file.deviceSettings().deviceName("MOTIONCTL_L");

    // All names of the sub-devices stand in there, too: somebody may want to repair it.
    QFile::rename(path, path + ".bak");
    const QList<QNetworkAddressEntry> addresses = QNetworkInterface::interfaceFromName("eth0").addressEntries();
    const QString name = "PQ2_" + (addresses.isEmpty() ? QString() : addresses.first().ip().toString());
    CDeviceSettings settings;
    settings.setDeviceName(name);
    file.setDeviceSettings(settings);
    file.save(path, "1.0");
    return name;
}

// What the program was started with, without the project and the parameter file: they have fields of their own.
QByteArray optionsAsText(int argc, char** argv)
{
    QByteArray text;
    for (int i = 1; i < argc; ++i) {
        if (equal(argv[i], "-p") || equal(argv[i], "-f"))
            ++i;
        else
            text.append(argv[i]).append(' ');
    }
    return text;
}

void describeParameterFile(TG::tsParamFileInfo& info, const char* name, u32 version)
{
    copyText(info.FileName, name);
    info.Version = version;
    info.DateTime = getFileDate(QFile::encodeName(CParamFile::path(true, name)).constData());
}

} // namespace

} // namespace NCmdLine

using namespace NCmdLine;

bool executeCommandLine(int argc, char** argv, u32& exportResult)
{
    if (!readOptions(argc, argv))
        return false;
    sCmdLine.MachineName = findMachineName();

    std::printf("\nMachine: %s", sCmdLine.MachineName.toLocal8Bit().constData());
    if (sCmdLine.bPQ2)
        std::printf("\nPQ2-Hardware detected");
    std::printf("\nProjektname: %s", sCmdLine.ProjectName);
    std::printf("\nDebug-Level: %llx", sCmdLine.DebugLevel);

    if (isExportWanted)
        exportResult = static_cast<u32>(NShMem::writeObjDictionary());
    return isExportWanted;
}

void insertProgramInformations(int argc, char** argv)
{
    constexpr u32 cProgramVersion = 0x030003;
    TG::tsProgramConfig& config = *TG::psProgramConfig;
    copyText(config.ConfiguationName, sCmdLine.ProjectName);
    copyText(config.PROGRAM.FileName, argv[0]);
    copyText(config.PROGRAM.Options, optionsAsText(argc, argv).constData());
    config.PROGRAM.Version = cProgramVersion;
    config.PROGRAM.DateTime = getFileDate("/proc/self/exe"); // argv[0] may be relative to another folder

    describeParameterFile(config.PARAMFILES[0], Nz7FileNames::PQ2_COMMON_PARAMETER_FILENAME.latin1(), 0x103);
    if (sCmdLine.ParameterFile[0] != '\0')
        describeParameterFile(config.PARAMFILES[1], sCmdLine.ParameterFile, 0x102);
}

u64 getFileDate(const char* path)
{
    const QDateTime changed = QFileInfo(QFile::decodeName(path)).lastModified();
    if (!changed.isValid())
        return 0;
    const QDate date = changed.date();
    const QTime time = changed.time();
    const int fields[] = { time.second(), time.minute(), time.hour(), date.day(), date.month() - 1, date.year() };
    u64 packed = 0;
    int shift = 8;
    for (const int field : fields) {
        packed |= static_cast<u64>(field) << shift;
        shift += 8;
    }
    return packed;
}
