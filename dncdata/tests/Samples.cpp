#include "Samples.h"

#include "CUdpAcknMsg.h"
#include "CVx2DncCmdHdr.h"
#include "CVx2SrvMsg.h"
#include "CZor7DncMsg.h"
#include "CZor7SrvMsg.h"

namespace {
QByteArray zeros(const char* hex, int count)
{
    return bytes(hex) + QByteArray(count, '\0');
}

std::shared_ptr<CUdpDatagram> addressed(std::shared_ptr<CUdpDatagram> message)
{
    message->setReturnPort(0x3603);
    message->setOkCnt(10);
    message->setCheckSum(message->calcCheckSum());
    return message;
}

template<class Message, class Fill>
std::shared_ptr<CUdpDatagram> message(Fill fill)
{
    auto made = std::make_shared<Message>();
    fill(*made);
    return addressed(made);
}

template<class Message>
std::shared_ptr<CUdpDatagram> message()
{
    return addressed(std::make_shared<Message>());
}

void address(CZor7DncCmdHdr& command)
{
    command.setSubId(2);
    command.setSerialNo(1001);
}

void drive(CVx2DncCmdHdr& message)
{
    message.setModuleAddr(5);
    message.setToggle(true);
}
} // namespace

std::vector<Sample> samples()
{
    // return port, message type, short cycle, checksum, 0, okCnt, body
    return {
        // Acknowledgements
        { bytes("0336 06 00 49 00 0a000000"), addressed(std::make_shared<CUdpAcknMsg>(CUdpDatagram::E_MSG_CMD_ACKN)) },
        // Zor7 server messages
        { bytes("0336 09 00 00 00 0a000000 01 00 0201"),
          message<CZor7SrvCmdPing>([](auto& m) { m.setDeviceOffset(0x0102); }) },
        { bytes("0336 09 00 00 00 0a000000 81 00 0300 01 02 e9030000 08 02 ea030000 01 01 0200 4b00 e400"),
          message<CZor7SrvRespPing>([](auto& m) {
              m.setNextDevOffset(3);
              m.setServerType(NZor7Comm::E_TYPE_OBJECT_SERVER);
              m.addDevInfo({ 1001, 8, 2 });
              m.addDevInfo({ 1002, 1, 1 });
              m.setIdString("K\u00e4");
          }) },
        { bytes("0336 09 00 52 00 0a000000 03 00 0201"),
          message<CZor7SrvCmdSetUserLevel>([](auto& m) { m.setUserLevel(0x0102); }) },
        { bytes("0336 09 00 d8 00 0a000000 83 09"),
          message<CZor7SrvRespSetUserLevel>([](auto& m) { m.setStatus(NZor7Comm::E_SERVER_ACCESS_DENIED); }) },
        { bytes("0336 09 00 50 00 0a000000 04 00"), message<CZor7SrvCmdGetUserLevel>() },
        { bytes("0336 09 00 d5 00 0a000000 84 00 0500"),
          message<CZor7SrvRespGetUserLevel>([](auto& m) { m.setUserLevel(5); }) },
        { bytes("0336 09 00 53 00 0a000000 ff 08"),
          message<CZor7SrvRespError>([](auto& m) { m.setStatus(NZor7Comm::E_SERVER_NOT_IMPL); }) },
        // Zor7 DNC commands: type, sub-id, serial number, body
        { bytes("0336 0a 00 3d 00 0a000000 01 02 e9030000 0400 06000000 0600 5370656564 00"),
          message<CZor7DncCmdReadObjValByName>([](auto& m) {
              address(m);
              m.setSizeWanted(4);
              m.setSubIndex(6);
              m.setName("Speed");
          }) },
        { bytes("0336 0a 00 63 00 0a000000 02 02 e9030000 06000000 0600 5370656564 00 0300 616263"),
          message<CZor7DncCmdWriteObjValByName>([](auto& m) {
              address(m);
              m.setSubIndex(6);
              m.setName("Speed");
              m.setData("abc");
          }) },
        { bytes("0336 0a 00 05 00 0a000000 03 02 e9030000 a000 06000000 01200000"),
          message<CZor7DncCmdReadObjValByIndex>([](auto& m) {
              address(m);
              m.setSizeWanted(160);
              m.setSubIndex(6);
              m.setIndex(0x2001);
          }) },
        { bytes("0336 0a 00 8f 00 0a000000 04 02 e9030000 01200000 06000000 0300 616263"),
          message<CZor7DncCmdWriteObjValByIndex>([](auto& m) {
              address(m);
              m.setIndex(0x2001);
              m.setSubIndex(6);
              m.setData("abc");
          }) },
        { bytes("0336 0a 00 5b 00 0a000000 07 02 e9030000 01200000 06000000 0300 a000 07000000 02200000 616263"),
          message<CZor7DncCmdWriteReadObjValByIndex>([](auto& m) {
              address(m);
              m.setWIndex(0x2001);
              m.setWSubIndex(6);
              m.setWData("abc");
              m.setRSizeWanted(160);
              m.setRSubIndex(7);
              m.setRIndex(0x2002);
          }) },
        // Zor7 DNC responses: type, status, body
        { bytes("0336 0a 00 1e 00 0a000000 81 00 0300 01200000 06000000 616263"),
          message<CZor7DncRespReadObjValByName>([](auto& m) {
              m.setIndex(0x2001);
              m.setNextSubindex(6);
              m.setData("abc");
          }) },
        { bytes("0336 0a 00 f6 00 0a000000 82 00 01200000 06000000"),
          message<CZor7DncRespWriteObjValByName>([](auto& m) {
              m.setIndex(0x2001);
              m.setNextSubindex(6);
          }) },
        { bytes("0336 0a 00 ff 00 0a000000 83 00 0300 06000000 616263"),
          message<CZor7DncRespReadObjValByIndex>([](auto& m) {
              m.setNextSubindex(6);
              m.setData("abc");
          }) },
        { bytes("0336 0a 00 e5 00 0a000000 84 0e 06000000"), message<CZor7DncRespWriteObjValByIndex>([](auto& m) {
              m.setStatus(NZor7Comm::E_SERVER_OBJ_SUBID);
              m.setNextSubindex(6);
          }) },
        { bytes("0336 0a 00 19 00 0a000000 87 00 09 06 06000000 0300 07000000 616263"),
          message<CZor7DncRespWriteReadObjValByIndex>([](auto& m) {
              m.setWStatus(NZor7Comm::E_SERVER_ACCESS_DENIED);
              m.setRStatus(NZor7Comm::E_SERVER_BUSY);
              m.setNextWSubindex(6);
              m.setNextRSubindex(7);
              m.setRData("abc");
          }) },
        { bytes("0336 0a 00 59 00 0a000000 ff 0d"),
          message<CZor7DncRespError>([](auto& m) { m.setStatus(NZor7Comm::E_SERVER_SERIAL_ERROR); }) },
        // VX2 server messages
        { zeros("0336 02 00 45 00 0a000000 00000000 12", 127),
          message<CVx2SrvError>([](auto& m) { m.setStatus(NDncComm::E_COMM_UNKNOWN_CMD); }) },
        { zeros("0336 02 00 45 00 0a000000 7f000000 4757", 126),
          message<CVx2SrvPing>([](auto& m) { m.setDesignation("GW"); }) },
        // VX2 DNC commands: module, type (with toggle), 0, body
        { bytes("0336 00 00 43 00 0a000000 05000000 43 00 05 0201"), message<CVx2DncCmdReadDataMem>([](auto& m) {
              drive(m);
              m.setCount(5);
              m.setAddr(0x0102);
          }) },
        { bytes("0336 00 00 43 00 0a000000 05000000 44 00 02 0201 61626364"),
          message<CVx2DncCmdWriteDataMem>([](auto& m) {
              drive(m);
              m.setAddr(0x0102);
              m.setData("abcd");
          }) },
        { bytes("0336 00 00 43 00 0a000000 05000000 49 00 03 07 08 616263"), message<CVx2DncCmdExecOpCmd>([](auto& m) {
              drive(m);
              m.setCmd(7);
              m.setOpt(8);
              m.setData("abc");
          }) },
        { bytes("0336 00 00 43 00 0a000000 05000000 4a 00"), message<CVx2DncCmdCheckOpCmd>([](auto& m) { drive(m); }) },
        { bytes("0336 00 00 43 00 0a000000 05000000 4b 00 0201 03"), message<CVx2DncCmdReadParameter>([](auto& m) {
              drive(m);
              m.setIndex(0x0102);
              m.setSubIndex(3);
          }) },
        { bytes("0336 00 00 43 00 0a000000 05000000 4c 00 0201 03 08 6162000000000000"),
          message<CVx2DncCmdWriteParameter>([](auto& m) {
              drive(m);
              m.setIndex(0x0102);
              m.setSubIndex(3);
              m.setData("ab");
          }) },
        { bytes("0336 00 00 43 00 0a000000 05000000 4d 00 0201 03000000"),
          message<CVx2DncCmdReadWideObject>([](auto& m) {
              drive(m);
              m.setIndex(0x0102);
              m.setSubIndex(3);
          }) },
        { bytes("0336 00 00 43 00 0a000000 05000000 4e 00 0201 03000000 03 616263"),
          message<CVx2DncCmdWriteWideObject>([](auto& m) {
              drive(m);
              m.setIndex(0x0102);
              m.setSubIndex(3);
              m.setData("abc");
          }) },
        // VX2 DNC responses: module, type, 0, data length, status, body
        { bytes("0336 00 00 43 00 0a000000 05000000 c3 00 04 00 61626364"),
          message<CVx2DncRespReadDataMem>([](auto& m) {
              drive(m);
              m.setData("abcd");
          }) },
        { bytes("0336 00 00 43 00 0a000000 05000000 c4 00 00 02"), message<CVx2DncRespWriteDataMem>([](auto& m) {
              drive(m);
              m.setDncStatus(NDncComm::E_COMM_WRITE_MEM);
          }) },
        { bytes("0336 00 00 43 00 0a000000 05000000 c9 00 00 00"),
          message<CVx2DncRespExecOpCmd>([](auto& m) { drive(m); }) },
        { bytes("0336 00 00 43 00 0a000000 05000000 ca 00 04 00 01 02 03 04"),
          message<CVx2DncRespCheckOpCmd>([](auto& m) {
              drive(m);
              m.setCmd(1);
              m.setOpt(2);
              m.setStatus(3);
              m.setExStatus(4);
          }) },
        { bytes("0336 00 00 43 00 0a000000 05000000 cb 00 03 00 08 6162"),
          message<CVx2DncRespReadParameter>([](auto& m) {
              drive(m);
              m.setData("ab");
          }) },
        { bytes("0336 00 00 43 00 0a000000 05000000 cc 00 01 00 07"), message<CVx2DncRespWriteParameter>([](auto& m) {
              drive(m);
              m.setError(7);
          }) },
        { bytes("0336 00 00 43 00 0a000000 05000000 cd 00 05 00 03 07 616263"),
          message<CVx2DncRespReadWideObject>([](auto& m) {
              drive(m);
              m.setError(7);
              m.setData("abc");
          }) },
        { bytes("0336 00 00 43 00 0a000000 05000000 ce 00 01 00 07"), message<CVx2DncRespWriteWideObject>([](auto& m) {
              drive(m);
              m.setError(7);
          }) },
    };
}
