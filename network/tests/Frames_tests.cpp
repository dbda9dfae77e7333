// Raw frames: tcpdump must understand those that are built here.
#include "CArpFrame.h"
#include "CEthernetFrame.h"
#include "CIpFrame.h"
#include "RunProgram.h"
#include "Streamed.h"
#include "TestFiles.h"

#include <gmock/gmock.h>

#include <cstring>

using testing::HasSubstr;

namespace {

constexpr u8 cEverybody[] = { 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF };
constexpr u8 cAsker[] = { 0x00, 0x1A, 0x2B, 0x3C, 0x4D, 0x5E };
constexpr u8 cOwner[] = { 0x02, 0x00, 0x00, 0x00, 0x00, 0x07 };

std::string decoded(const CEthernetFrame& frame)
{
    constexpr int cEthernet = 1;
    const QByteArray fileHeader = streamed(0xA1B2C3D4, quint16(2), quint16(4), 0, 0, 65535, cEthernet);
    const QByteArray bytes(reinterpret_cast<const char*>(frame.data()), frame.frameLen());
    writeFile("/tmp/frame.pcap", fileHeader + streamed(0, 0, bytes.size(), bytes.size()) + bytes);
    const SProgramResult result = runProgram("tcpdump", { "-t", "-e", "-n", "-vv", "-r", "/tmp/frame.pcap" });
    EXPECT_EQ(result.status, 0) << result.errors;
    return result.output.simplified().toStdString();
}

void storeChecksum(u8* data, int length, int offset)
{
    const u16 sum = NMacIp::chkSumRFC1071(data, length);
    std::memcpy(data + offset, &sum, sizeof(sum));
}

} // namespace

TEST(Frames, MakeAnArpRequestAndItsAnswer)
{
    CEthernetFrame frame;
    frame.setHeader(cEverybody, cAsker, CEthernetFrame::eArp);
    frame.setPlLen(CArpFrame::mcSize);
    CArpFrame arp(frame.payLoad(), frame.plLen());
    arp.init();
    arp.setMacSrc(cAsker);
    arp.setIpSrc(0x0201A8C0);
    arp.setMacDest(cOwner);
    arp.setIpDest(0xFE01A8C0);
    EXPECT_EQ(decoded(frame),
              "00:1a:2b:3c:4d:5e > ff:ff:ff:ff:ff:ff, ethertype ARP (0x0806), length 42: Ethernet (len 6), "
              "IPv4 (len 4), Request who-has 192.168.1.254 (02:00:00:00:00:07) tell 192.168.1.2, length 28");
    EXPECT_EQ(QStringList({ frame.macSrcStr(), frame.macDestStr(), frame.ethTypeStr(), arp.operationStr(),
                            arp.ipDestStr(), arp.macDestStr(), arp.ipSrcStr() })
                  .join(' '),
              "00:1a:2b:3c:4d:5e ff:ff:ff:ff:ff:ff ARP Request 192.168.1.254 02:00:00:00:00:07 192.168.1.2");

    u8 mac[6];
    u32 ip = 0;
    arp.macDest(mac);
    arp.ipDest(ip);
    arp.setMacSrc(mac);
    arp.setIpSrc(ip);
    arp.setOperation(CArpFrame::eAnswer);
    EXPECT_THAT(decoded(frame), HasSubstr("Reply 192.168.1.254 is-at 02:00:00:00:00:07"));
    EXPECT_EQ(arp.operationStr(), "Answer");
}

TEST(Frames, MakeAPingOfOddLengthWithRightChecksums)
{
    const QByteArray packet =
        QByteArray::fromHex("00000000 00004000 40010000 c0a80001 c0a800c7 0800 0000 0007 0001 fffefd");
    CEthernetFrame frame;
    frame.setHeader(cOwner, cAsker, CEthernetFrame::eIpV4);
    std::memcpy(frame.payLoad(), packet.data(), packet.size());
    CIpFrame ip(frame.payLoad(), 60);
    ip.setHeadeLength(20);
    ip.setVersion(4);
    EXPECT_EQ(std::tuple(ip.version(), ip.headerLength(), ip.totalLen(), ip.plLen()), std::tuple(4, 20, 60, 40));
    ip.setPlLen(11);
    frame.setPlLen(ip.totalLen());
    storeChecksum(ip.header(), ip.headerLength(), 10);
    storeChecksum(ip.payLoad(), ip.plLen(), 2);

    // A wrong checksum would be named in this line.
    EXPECT_THAT(
        decoded(frame),
        testing::EndsWith(
            "ethertype IPv4 (0x0800), length 45: (tos 0x0, ttl 64, id 0, offset 0, flags [DF], "
            "proto ICMP (1), length 31) 192.168.0.1 > 192.168.0.199: ICMP echo request, id 7, seq 1, length 11"));
    EXPECT_EQ(ip.protoStr() + ' ' + ip.ipSrcStr() + ' ' + ip.ipDestStr(), "ICMP 192.168.0.1 192.168.0.199");
    EXPECT_EQ(NMacIp::chkSumRFC1071(ip.header(), ip.headerLength()), 0);
}

TEST(Frames, LeaveTheirLastFourBytesOutOfTheCheckSequence)
{
    CEthernetFrame frame;
    frame.setHeader(cEverybody, cAsker, CEthernetFrame::EtherType(NMacIp::swap16(0x8100)));
    frame.setFrameLen(14);
    frame.setFsc();
    EXPECT_EQ(*frame.fscAddr(), 0x99F134F7);
    EXPECT_EQ(frame.ethTypeStr(), "0x0081");
}

TEST(Frames, StayInsideTheirBuffers)
{
    testing::internal::CaptureStdout();
    CEthernetFrame own;
    EXPECT_FALSE(own.setPlLen(1501) || own.setPlLen(-1) || own.setFrameLen(13));
    EXPECT_EQ(own.frameLen(), 1514);

    u8 buffer[60] = { 9, 9, 9, 9 };
    CEthernetFrame view(buffer, sizeof(buffer));
    EXPECT_FALSE(view.setPlLen(10) || view.setFrameLen(20));
    EXPECT_EQ(view.plLen(), 46);
    EXPECT_EQ(CIpFrame(buffer, 3).totalLen(), 0x0909);

    const std::string output = testing::internal::GetCapturedStdout();
    for (const char* line :
         { "[ERROR] CEthernetFrame::setPlLen(1501) ERROR: Len must be between 0 and 1500. \n",
           "[ERROR] CEthernetFrame::setPlLen() ERROR: Cannot change payload len with external buffer!\n",
           "ERROR: Len 3 is less than minimum size of ip header of 20. \n" })
        EXPECT_THAT(output, HasSubstr(line));
}
