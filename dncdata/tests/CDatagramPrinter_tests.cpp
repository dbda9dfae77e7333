// How datagrams read in a log.
#include "CDatagramPrinter.h"
#include "ICLogfile.h"
#include "Samples.h"
#include "TestFiles.h"

#include <QTemporaryDir>

#include <gmock/gmock.h>

using namespace testing;

namespace {
// What toLog writes, without the lines that the log adds by itself.
std::vector<std::string> logged(const char* wire)
{
    const QTemporaryDir dir;
    const QString fileName = dir.filePath("trace.log");
    std::unique_ptr<ICLogfile> log(ICLogfile::createLogfile(ICLogfile::E_FileLog, fileName, 0));
    CDatagramPrinter::toLog(parse(bytes(wire), false).message.get(), log.get(), "<Cmd  1> ");
    log.reset();

    std::vector<std::string> lines;
    for (const QByteArray& line : readFile(fileName).split('\n'))
        if (!line.isEmpty() && !line.startsWith("Tracelog"))
            lines.push_back(line.toStdString());
    return lines;
}
} // namespace

TEST(DatagramPrinter, PutsADatagramIntoOneLine)
{
    const char* const header = "ReturnPort = 0x3603, OkCnt = 0x0000000a, ShortCycle = ";
    const struct {
        const char* wire; // behind the return port
        const char* name;
        const char* text; // behind the order counter
    } cases[] = {
        { "06 00 69 00 0a000000", "CMD-ACKN", "false, ChkSum = 105, size() = 10." },
        // Zor7 server
        { "09 01 00 00 0a000000 01 00 0201", "Z7SrvCmd_Ping", "true, ChkSum = 0, size() = 14; DeviceOffset = 258." },
        { "09 00 00 00 0a000000 81 00 0300 01 00 0200 2500 3100", "Z7SrvResp_Ping",
          "false, ChkSum = 0, size() = 22; status = E_NONE, NextDeviceOffset = 3, ServerType = 1, DevCnt = 0, "
          "IdString = \"%1\"." },
        { "09 00 00 00 0a000000 83 00", "Z7SrvResp_SetUserLevel",
          "false, ChkSum = 0, size() = 12Illegal Zor7 Server Cmd Type 131" },
        { "09 00 00 00 0a000000 ff 11", "Z7SrvResp_Error", "false, ChkSum = 0, size() = 12; status = 0x11." },
        // Zor7 DNC
        { "0a 00 c8 00 0a000000 03 00 e9030000 0400 00000000 01200000", "Z7DncCmd_ReadObjValByIndex",
          "false, ChkSum = 200, size() = 26; Sub-ID = 0x00 , SerialNo = 1001; SizeWanted = 4, SubIndex = 0, "
          "Index = 8193." },
        { "0a 00 00 00 0a000000 02 0a ffffffff 06000000 0500 25332531 00 0300 616263", "Z7DncCmd_WriteObjValByName",
          "false, ChkSum = 0, size() = 32; Sub-ID = 0x0a , SerialNo = 4294967295; SubIndex = 6, Name = \"%3%1\", "
          "DataSize = 3." },
        { "0a 00 00 00 0a000000 87 00 09 48 06000000 0000 07000000", "Z7DncResp_WriteReadObjValByIndex",
          "false, ChkSum = 0, size() = 24; status = E_NONE; WStatus = E_SERVER_ACCESS_DENIED, "
          "RStatus = E_CLIENT_NOT_CONNECTED, WNextSubIndex = 6, RNextSubIndex = 7, RDateLen = 0" },
        { "0a 00 00 00 0a000000 ff 10", "Z7DncResp_Error",
          "false, ChkSum = 0, size() = 12; status = E_SERVER_OBJ_DIMENSION" },
        // VX2
        { "00 00 00 00 0a000000 05000000 03 00 05 0201", "CVx2DncCmdReadDataMem",
          "false, ChkSum = 0, size() = 19Illegal Vx2 Server DNC Type 3" },
        { "00 00 00 00 0a000000 05000000 4a 00", "CVx2DncCmdCheckOpCmd",
          "false, ChkSum = 0, size() = 16; moduleAddr = 0x00000005 , toggle = 1" },
        { "00 00 00 00 0a000000 05000000 8b 00 05 00 00 61626364", "CVx2DncRespReadParameter",
          "false, ChkSum = 0, size() = 23; moduleAddr = 0x00000005 , toggle = 0 dataLen = 5 , dncStatus = 0 "
          "sizeErrorCode = 0x00 , dataLen = 4" },
        { "00 00 00 00 0a000000 05000000 8e 00 01 02 0a", "CVx2DncRespWriteWideObject",
          "false, ChkSum = 0, size() = 19; moduleAddr = 0x00000005 , toggle = 0 dataLen = 1 , dncStatus = 2 "
          "odictError = 0a" },
    };
    for (const auto& row : cases) {
        const Parsed parsed = parse(bytes("0336") + bytes(row.wire), false);
        ASSERT_TRUE(parsed.message) << row.name << parsed.error;
        EXPECT_EQ(CDatagramPrinter::asString(parsed.message.get()).toStdString(),
                  std::string(row.name) + " : " + header + row.text);
    }
}

TEST(DatagramPrinter, GivesThePartsOfALineOneByOne)
{
    const Parsed parsed = parse(bytes("0336 00 00 00 00 0a000000 05000000 8e 00 01 02 0a"), false);
    const auto* response = dynamic_cast<const CVx2DncRespWriteWideObject*>(parsed.message.get());
    ASSERT_TRUE(response);
    const QString command = "; moduleAddr = 0x00000005 , toggle = 0";
    const QString header = command + " dataLen = 1 , dncStatus = 2";
    EXPECT_EQ(CDatagramPrinter::Vx2DncCmdHdrAsStr(response), command);
    EXPECT_EQ(CDatagramPrinter::Vx2DncRespHdrAsStr(response), header);
    EXPECT_EQ(CDatagramPrinter::Vx2DncRespWriteParameter(response), header + " odictError = 0a");
    EXPECT_EQ(CDatagramPrinter::Vx2DncAsString(response), header + " odictError = 0a");
}

TEST(DatagramPrinter, DumpsTheDataThatAWriteCarries)
{
    // the name is "%s%n", which must stay what it is
    EXPECT_THAT(logged("0336 0a 00 00 00 0a000000 02 00 00000000 00000000 0500 2573256e 00 0300 616200"),
                ElementsAre(AllOf(StartsWith("<Cmd  1> Z7DncCmd_WriteObjValByName : "), HasSubstr("Name = \"%s%n\"")),
                            AllOf(StartsWith("<Cmd  1> HEX : 61 62 00  "), HasSubstr("ASCII : 'ab.'"))));
    EXPECT_THAT(logged("0336 0a 00 00 00 0a000000 04 00 00000000 00000000 00000000 0000"), SizeIs(1));
}

TEST(DatagramPrinter, ListsTheDevicesOfAPingResponse)
{
    EXPECT_THAT(logged("0336 09 00 00 00 0a000000 81 00 0000 01 02 e9030000 08 02 ea030000 01 01 0000"),
                ElementsAre(StartsWith("<Cmd  1> Z7SrvResp_Ping : "),
                            " - DevInfo 0 : Serial = 1001, SubIdCnt = 8, InfoMask =  0x02 -> IsBigEndian = false, "
                            "integrityCheckRequired = true",
                            " - DevInfo 1 : Serial = 1002, SubIdCnt = 1, InfoMask =  0x01 -> IsBigEndian = true, "
                            "integrityCheckRequired = false"));
}
