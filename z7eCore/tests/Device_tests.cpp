// Hardware ids and device descriptors, as texts and in streams.
#include "CDeviceHardwareId.h"
#include "CDeviceList.h"

#include <QDataStream>

#include <gtest/gtest.h>

TEST(CDeviceHardwareId, ReadsEveryFormOfItsText)
{
    constexpr u16 cNone = 0xFFFF;
    const struct {
        const char* text;
        const char* prefix;
        u16 platform;
        u16 version;
        u16 revision;
        const char* name;
        const char* shortForm;
    } rows[] = {
        { "U016_001_002_A_B", "U", 16, 1, 2, "A_B", "U016_001_A_B" },
        { "U016_001_002", "U", 16, 1, 2, "", "U016_001" },
        { "U016_001_Drive", "U", 16, 1, cNone, "Drive", "U016_001_Drive" },
        { "U016_001", "U", 16, 1, cNone, "", "U016_001" },
        { "U016_Drive", "U", 16, cNone, cNone, "Drive", "" },
        { "U016", "U", 16, cNone, cNone, "", "" },
        { "U016_", "", cNone, cNone, cNone, "U016_", "" },
        { "U016_001_", "U", 16, cNone, cNone, "001_", "" },
        { "U16", "", cNone, cNone, cNone, "U16", "" },
        { "1016_001", "", cNone, cNone, cNone, "1016_001", "" },
        { "", "", cNone, cNone, cNone, "", "" },
    };
    for (const auto& row : rows) {
        CDeviceHardwareId id;
        id = QString("X999_999_999_old");
        id = QString(row.text);
        EXPECT_EQ(id.prefix(), row.prefix) << row.text;
        EXPECT_EQ(id.platform(), row.platform) << row.text;
        EXPECT_EQ(id.version(), row.version) << row.text;
        EXPECT_EQ(id.revision(), row.revision) << row.text;
        EXPECT_EQ(id.name(), row.name) << row.text;
        EXPECT_EQ(id.hardwareId(), row.text);
        EXPECT_EQ(id.shortHardwareId(), row.shortForm) << row.text;
    }
}

TEST(CDeviceHardwareId, TravelsThroughAStream)
{
    CDeviceHardwareId sent;
    sent = QString("U016_001_002_Drive");
    QByteArray bytes;
    QDataStream out(&bytes, QIODevice::WriteOnly);
    out << sent;
    CDeviceHardwareId received;
    QDataStream in(bytes);
    in >> received;
    EXPECT_TRUE(received == sent);
    received.setRevision(3);
    EXPECT_TRUE(received != sent);
}

// The bytes are those that other programs send, written here field by field.
TEST(CDeviceList, ReadsTheAgreedFormatAndPassesItOnUnchanged)
{
    QByteArray bytes;
    QDataStream peer(&bytes, QIODevice::WriteOnly);
    peer.setVersion(8);
    peer << QString("Hall 3") << qint32(5) << quint32(1); // source, type, number of devices
    peer << quint32(0x80000001) << qint32(-0x7FFFFFFF) << QString("Press") << qint32(2) << QHostAddress("10.0.0.7")
         << quint16(0x3603) << QString("U016_001") << QString("text") << QString("STD") << true << false << qint32(1)
         << qint32(77);
    peer << quint32(2) << qint8(-56) << qint8(-56) << QString("B") << qint8(3) << qint8(3) << QString("A");

    CDeviceList list;
    QDataStream in(bytes);
    in.setVersion(8);
    in >> list;
    ASSERT_EQ(in.status(), QDataStream::Ok);
    EXPECT_TRUE(in.atEnd());
    EXPECT_EQ(list.source(), "Hall 3");
    EXPECT_EQ(list.sourceType(), 5);

    const CDeviceItem device = list.devices().value(0x80000001);
    EXPECT_EQ(device.serial(), 0x80000001);
    EXPECT_EQ(device.name(), "Press");
    EXPECT_EQ(device.hostAddressType(), 2);
    EXPECT_EQ(device.hostAddress(), QHostAddress("10.0.0.7"));
    EXPECT_EQ(device.port(), 0x3603);
    EXPECT_EQ(device.hardwareId(), "U016_001");
    EXPECT_EQ(device.configurationName(), "STD");
    EXPECT_EQ(device.deviceClass(), NDeviceConf::E_CLASS_PQ2);
    EXPECT_EQ(device.subDevices().keys(), (QList<u8> { 3, 200 }));
    EXPECT_EQ(device.subDevices().value(200).name(), "B");

    QByteArray passedOn;
    QDataStream out(&passedOn, QIODevice::WriteOnly);
    out.setVersion(8);
    out << list;
    EXPECT_EQ(passedOn, bytes);
}
