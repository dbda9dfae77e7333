// Every message on the wire and back, and the datagrams that are refused.
#include "COrderId.h"
#include "CSubDeviceAddress.h"
#include "CUdpAcknMsg.h"
#include "CVx2DncCmdHdr.h"
#include "CVx2SrvMsg.h"
#include "CZor7DncMsg.h"
#include "CZor7SrvMsg.h"
#include "Samples.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {
std::string hex(const QByteArray& wire)
{
    return wire.toHex(' ').toStdString();
}

// Sets what may be sent for one test.
struct SendLimit {
    explicit SendLimit(int len) { CUdpDatagram::setMaxSendUdpBufferLen(len); }
    ~SendLimit() { CUdpDatagram::setMaxSendUdpBufferLen(1280); }
};
} // namespace

TEST(Datagram, StandsOnTheWireByteByByte)
{
    for (const Sample& sample : samples()) {
        SCOPED_TRACE(qPrintable(sample.message->msgStr()));
        EXPECT_EQ(hex(sample.message->toLittleEndianBuffer()), hex(sample.wire));
        EXPECT_EQ(sample.message->size(), sample.wire.size());
    }
}

TEST(Datagram, ComesBackFromTheWireAsItWas)
{
    for (const Sample& sample : samples()) {
        SCOPED_TRACE(qPrintable(sample.message->msgStr()));
        const Parsed parsed = parse(sample.wire);
        ASSERT_TRUE(parsed.message) << parsed.error;
        EXPECT_EQ(parsed.message->msgStr(), sample.message->msgStr());
        EXPECT_EQ(hex(parsed.message->toLittleEndianBuffer()), hex(sample.wire));
        EXPECT_EQ(parsed.error, "");
    }
}

TEST(Datagram, IsRefusedWhenBytesAreMissingOrLeftOver)
{
    for (const Sample& sample : samples()) {
        SCOPED_TRACE(qPrintable(sample.message->msgStr()));
        for (int len = 0; len < sample.wire.size(); ++len) {
            const Parsed parsed = parse(sample.wire.left(len), false);
            ASSERT_FALSE(parsed.message) << len;
            ASSERT_THAT(parsed.error, HasSubstr("Stream ERROR while reading value")) << len;
        }
        const Parsed longer = parse(sample.wire + 'x', false);
        EXPECT_FALSE(longer.message);
        EXPECT_THAT(longer.error, HasSubstr("is too long ! 1 Byte(s) are not parsed."));
    }
}

TEST(Datagram, SaysWhyItIsRefused)
{
    const struct {
        const char* wire;
        const char* error;
    } cases[] = {
        { "0336 06 00 00 00 010000",
          "value \"CUdpDatagramImpl::okCnt\" : The data stream has read past the end of the data." },
        { "0336 06 00 00 00 01000000 ff", "Buffer ( len = 11 ) is too long ! 1 Byte(s) are not parsed." },
        { "0336 06 00 41 00 01000000", "Checksum Error. Checksum is 65 but should be 64." },
        { "0336 09 00 01 00 01000000 01 00 0000", "Checksum Error. Checksum is 1 but should be 0." },
        { "0336 01 00 00 00 01000000", "Stream Error : Unknown UDP message type 0x01." },
        { "0336 ff 00 00 00 01000000", "Stream Error : Unknown UDP message type 0xff." },
        // commands that no family knows
        { "0336 09 00 00 00 01000000 82 00", "Unknown Zor7 Server-Cmd 0x82." },
        { "0336 0a 00 00 00 01000000 05", "Unknown Zor7 DNC-Cmd 0x05." },
        { "0336 02 00 00 00 01000000 80000000", "Unknown VX2 Server Cmd 0x00000080." },
        { "0336 00 00 00 00 01000000 05000000 45 00", "Unknown VX2 DNC-Cmd 0x05." },
        // names
        { "0336 0a 00 00 00 01000000 01 00 00000000 0000 00000000 0000",
          "value \"Zor7DncCmdReadObjValByName::NameLen\" : The name length is 0 but it should be between 1 and 512." },
        { "0336 0a 00 00 00 01000000 02 00 00000000 00000000 0102",
          "value \"CZor7DncCmdWriteObjValByName::NameLen\" : The name length is 513 but it should be between 1 and "
          "512." },
        { "0336 0a 00 00 00 01000000 01 00 00000000 0000 00000000 0200 41 42",
          "value \"Zor7DncCmdReadObjValByName::Name\" : The termination byte is not 0." },
        // lengths above the limit, told before anything behind them is read
        { "0336 0a 00 00 00 01000000 02 00 00000000 00000000 0200 41 00 ff04",
          "value \"CZor7DncCmdWriteObjValByName::DataLen\" : The data length 1279 exceeds the maximum length of "
          "1278." },
        { "0336 0a 00 00 00 01000000 07 00 00000000 00000000 00000000 0105",
          "value \"CZor7DncCmdWriteReadObjValByIndex::mWDataLenStr\" : The wdata length 1281 exceeds the maximum "
          "length "
          "of 1280." },
        { "0336 0a 00 00 00 01000000 83 00 ffff",
          "value \"CZor7DncRespReadObjValByIndex::DataLen\" : The data length 65535 exceeds the maximum length of "
          "1280." },
        { "0336 00 00 00 00 01000000 05000000 04 00 19",
          "value \"CVx2DncCmdReadDataMem::Count\" : The data count 25 exceeds the maximum length of 24." },
        { "0336 00 00 00 00 01000000 05000000 09 00 31",
          "value \"CVx2DncCmdExecOpCmd::Count\" : The data length 49 exceeds the maximum length of 48." },
        { "0336 00 00 00 00 01000000 05000000 8b 00 0a 00 00",
          "value \"Vx2DncHdr::DataLen\" : The data length 10 exceeds the maximum length of 9." },
        // counts that promise more than the datagram holds
        { "0336 0a 00 00 00 01000000 83 00 0300 00000000 6162",
          "value \"CZor7DncRespReadObjValByIndex::Data\": 2 Bytes are read from the stream, but 3 should be !" },
        { "0336 09 00 00 00 01000000 81 00 0000 01 ff 00000000 00 00 000000",
          "value \"CZor7SrvRespPing::DevInfo[1].SerialNo\" : The data stream has read past the end of the data." },
        { "0336 09 00 00 00 01000000 81 00 0000 01 00 ffff 4100 42",
          "value \"CZor7SrvRespPing::IdString[1]\" : The data stream has read past the end of the data." },
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.wire);
        const Parsed parsed = parse(bytes(row.wire));
        EXPECT_FALSE(parsed.message);
        EXPECT_THAT(parsed.error, HasSubstr(row.error));
    }
}

TEST(Datagram, KeepsAWrongChecksumWhenNobodyAsksForIt)
{
    const Parsed parsed = parse(bytes("0336 06 00 77 00 01000000"), false);
    ASSERT_TRUE(parsed.message);
    EXPECT_EQ(parsed.message->checkSum(), 0x77);
}

TEST(Datagram, TakesOnlySensibleSendLimits)
{
    const SendLimit restore(1280);
    for (const auto& [asked, taken] : { std::pair(32, 32), { 31, 32 }, { 1281, 32 }, { 1280, 1280 } }) {
        CUdpDatagram::setMaxSendUdpBufferLen(asked);
        EXPECT_EQ(CUdpDatagram::maxSendUdpBufferLen(), taken) << asked;
    }
}

TEST(PingResponse, MakesRoomForItsTextByDroppingDevices)
{
    const SendLimit limit(32);
    CZor7SrvRespPing ping;
    for (u32 serial = 1; serial <= 5; ++serial)
        EXPECT_TRUE(ping.addDevInfo({ serial, 0, 0 }));
    EXPECT_FALSE(ping.addDevInfo({ 6, 0, 0 }));

    ping.setIdString(QString(20, 'x'));
    EXPECT_EQ(ping.idString().size(), 13);
    ASSERT_EQ(ping.devCnt(), 1);
    EXPECT_EQ(ping.deviceInfo(0).mSerialNo, 1u);
    EXPECT_EQ(ping.deviceInfo(1).mSerialNo, 0u); // there is none
}

TEST(Zor7DncMessages, CutNamesAndDataToWhatMayBeSent)
{
    CZor7DncCmdReadObjValByName read;
    read.setName(QByteArray(600, 'n').constData());
    EXPECT_EQ(qstrlen(read.name()), 511u);

    CZor7DncCmdWriteObjValByName write;
    EXPECT_FALSE(write.setName(QByteArray(512, 'n').constData()));
    EXPECT_EQ(write.setData(QByteArray(1280, 'd')), 1280 - 512);
    EXPECT_TRUE(write.setName("n"));
    EXPECT_EQ(write.setData(QByteArray(1280, 'd')), 1278);
    EXPECT_FALSE(write.setName(QByteArray(600, 'n').constData()));
    EXPECT_EQ(write.data().size(), 1280 - 512); // a longer name takes its room from the data
    EXPECT_TRUE(parse(write.toLittleEndianBuffer(), false).message);

    const SendLimit limit(32);
    CZor7DncCmdWriteObjValByName small;
    EXPECT_EQ(small.setData(QByteArray(40, 'd')), 8);
    EXPECT_TRUE(small.setName("ab"));
    EXPECT_EQ(small.setData(QByteArray(40, 'd')), 29);

    CZor7DncCmdWriteReadObjValByIndex both;
    EXPECT_EQ(both.setWData(QByteArray(40, 'd')), 32);
}

TEST(Zor7DncMessages, AcceptLongResponsesFromAServerThatSendsMoreThanWeDo)
{
    const SendLimit limit(32);
    const QByteArray header = bytes("0336 0a 00 00 00 01000000 83 00 0005 00000000");
    EXPECT_TRUE(parse(header + QByteArray(1280, 'd'), false).message);
}

TEST(Vx2DncMessages, CodeTheSizeOfAParameter)
{
    const struct {
        int size;
        u8 code;
        int sizeOfCode;
    } cases[] = { { 1, 0x0C, 1 }, { 2, 0x08, 2 }, { 3, 0x04, 3 }, { 4, 0x00, 4 },
                  { 6, 0x00, 4 }, { 8, 0x10, 8 }, { 9, 0x00, 4 } };
    for (const auto& row : cases) {
        EXPECT_EQ(CVx2DncCmdHdr::SizeToSizeCode(row.size), row.code) << row.size;
        EXPECT_EQ(CVx2DncCmdHdr::SizeCodeToSize(row.code), row.sizeOfCode) << row.size;
    }

    CVx2DncCmdWriteParameter write;
    write.setData("ab");
    EXPECT_EQ(write.data(), "ab");
    write.setData("abcdefghij");
    EXPECT_EQ(write.data(), "abcd"); // ten bytes have no code of their own
}

TEST(Vx2DncMessages, CutDataToWhatFits)
{
    CVx2DncCmdReadDataMem readMem;
    readMem.setCount(30);
    EXPECT_EQ(readMem.count(), 24);

    CVx2DncCmdWriteDataMem writeMem;
    writeMem.setData("1234567");
    EXPECT_EQ(writeMem.data(), "123456"); // whole words

    CVx2DncRespReadParameter response;
    response.setData("123456");
    EXPECT_EQ(response.data(), "1234");
    EXPECT_EQ(response.dataLen(), 5);
    response.setData("123456789");
    EXPECT_EQ(response.data(), "12345678");
    response.setError(7);
    EXPECT_EQ(response.sizeErrorCode(), 7);
    EXPECT_EQ(response.dataLen(), 1);
    EXPECT_EQ(response.size(), 19);

    CVx2SrvPing ping;
    ping.setDesignation(QString(200, 'x'));
    const QByteArray wire = ping.toLittleEndianBuffer();
    EXPECT_EQ(wire.mid(14), QByteArray(127, 'x') + '\0');
}

TEST(OrderId, KnowsAnIpv4SenderInIpv6Clothes)
{
    CUdpAcknMsg datagram(CUdpDatagram::E_MSG_RESP_ACKN);
    datagram.setHost(QHostAddress("::ffff:10.0.0.2"));
    datagram.setPort(4711);
    datagram.setReturnPort(0x3603);
    datagram.setOkCnt(26);

    EXPECT_EQ(COrderId(datagram).toStr(), "10.0.0.2:0x3603 OkCnt=0x0000001a");
    EXPECT_TRUE(COrderId(datagram) == COrderId(QHostAddress("::ffff:10.0.0.2"), 0x3603, 26));
    EXPECT_EQ(COrderId(QHostAddress("fe80::1"), 1, 1).toStr(), "fe80::1:0x0001 OkCnt=0x00000001");
}

TEST(OrderId, SortsByCounterThenPortThenAddressText)
{
    const COrderId ascending[] = {
        { QHostAddress("9.0.0.1"), 9, 1 },
        { QHostAddress("9.0.0.1"), 8, 2 },
        { QHostAddress("10.0.0.2"), 9, 2 }, // as a text, 10 comes before 9
        { QHostAddress("9.0.0.1"), 9, 2 },
    };
    for (size_t i = 0; i < std::size(ascending); ++i) {
        for (size_t j = 0; j < std::size(ascending); ++j) {
            EXPECT_EQ(ascending[i] < ascending[j], i < j) << i << " " << j;
            EXPECT_EQ(ascending[i] == ascending[j], i == j) << i << " " << j;
        }
    }
}

TEST(SubDeviceAddress, SortsBySerialNumberFirst)
{
    EXPECT_TRUE(CSubDeviceAddress(1, 9) < CSubDeviceAddress(2, 0));
    EXPECT_TRUE(CSubDeviceAddress(2, 0) < CSubDeviceAddress(2, 1));
    EXPECT_FALSE(CSubDeviceAddress(2, 1) < CSubDeviceAddress(2, 1));
}

TEST(PingDevInfo, ChangesOnlyTheBitThatIsSet)
{
    CPingDevInfo info(1, 1, 3);
    info.setIsBigEndian(false);
    EXPECT_EQ(info.mInfoMask, 2);
    info.setIntegrityCheckRequired(false);
    EXPECT_EQ(info.mInfoMask, 0);
}
