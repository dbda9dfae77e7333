// Starting, controlling and stopping the program.
#include "RunProgram.h"
#include "SmallMachine.h"

namespace {

SProgramResult vx3Dnc(const QStringList& arguments)
{
    return runProgram(PROGRAM_DIR "/vx3Dnc", arguments);
}

// Waits for a server that is about to end.
bool nobodyIsRunning()
{
    return eventually([] { return !QFile::exists("/var/run/vx3Dnc.pid"); });
}

using CommandLine = SmallMachine;

} // namespace

TEST_F(CommandLine, ActsOnlyOnALineWithoutMistakes)
{
    const Vx3Dnc server({ "-dmc" });
    for (const QStringList& line :
         { QStringList { "-k", "-d" }, { "-k", "-x" }, { "-x" }, { "-u=70000" }, { "-e=x" } }) {
        const SProgramResult result = vx3Dnc(line);
        EXPECT_EQ(result.status, 1) << line.join(' ').toStdString();
        EXPECT_TRUE(result.output.startsWith("usage : vx3Dnc [-k|-t|-s]|[-d][-f=<odict>]\n"));
    }
    EXPECT_EQ(vx3Dnc({}).errors, "Another instance is running, use -k to kill the instance.\n");
    EXPECT_EQ(UdpPeer(cObjectServerPort).ask("09 00 00 00 01000000 04 00"),
              "09 01 00 00 01 00 00 00 ff 08"); // still there
}

TEST_F(CommandLine, StartsAndStopsADaemonAndKeepsItsSettings)
{
    QFile::remove(cSettingsFile);
    EXPECT_EQ(vx3Dnc({ "-k" }).errors, "No process running or could not kill process\n");
    EXPECT_EQ(vx3Dnc({ "-d", "-u=0x10", QStringLiteral("-f=") + mcDictionary }).status, 0);
    const QByteArray settings = readFile(cSettingsFile);
    for (const char* value : { "<Port Type=\"UINT16\">0x00003603<", "<MaxSendBufferLen Type=\"INT32\">1280<",
                               "<AcknTimeoutMs Type=\"INT32\">100<", "<ExecTimeoutMs Type=\"INT32\">1000<",
                               "<MaxRespRepeat Type=\"INT32\">2<", "<IntegrityCheckRequired Type=\"BOOLEAN\">TRUE<",
                               "<CommadBufferSize Type=\"INT32\">5<", "<FileName Type=\"STRING\">/tmp/dictionary.xml<",
                               "<Id Type=\"UINT32\">0x00000000<" })
        EXPECT_TRUE(settings.contains(value)) << value << settings.toStdString();
    EXPECT_FALSE(settings.contains("UserLevel")) << "a level of the command line isn't kept";
    EXPECT_EQ(vx3Dnc({ "-k" }).output, "Successfully killed running process\n");
    EXPECT_TRUE(nobodyIsRunning());
}

TEST_F(CommandLine, ReportsAStartThatFailed)
{
    const UdpPeer onOurPort(0);
    u16 port = 0;
    std::memcpy(&port, onOurPort.port().constData(), sizeof port);
    writeFile(cSettingsFile, "<C_SETTINGS_FORMAT Version='1.0'><UDP><Port Type='UINT16'>" + QByteArray::number(port)
                                 + "</Port></UDP></C_SETTINGS_FORMAT>");
    const QByteArray portText = "UDP port 0x" + QByteArray::number(port, 16).rightJustified(4, '0');

    EXPECT_NE(vx3Dnc({ "-d", QStringLiteral("-f=") + mcDictionary }).status, 0);
    EXPECT_TRUE(readFile(cLogFile).contains(portText)) << readFile(cLogFile).toStdString();
    EXPECT_TRUE(nobodyIsRunning());
}
