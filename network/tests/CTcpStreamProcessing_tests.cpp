// Blocks over a real connection, with the test deciding when the receiver looks.
#include "NetworkTest.h"
#include "internal/src/CTcpStreamProcessing.h"

#include <QTcpServer>
#include <QTcpSocket>
#include <QThread>

using testing::HasSubstr;

namespace {

class CCollector : public CTcpStreamProcessing
{
public:
    explicit CCollector(ICLogfile* log) : CTcpStreamProcessing(log, 0x7A37646C, "Test") { }

    QByteArrayList telegrams;

private:
    bool dataReceived(u32 type, int length, QDataStream& stream) override
    {
        EXPECT_EQ(stream.device()->bytesAvailable(), length);
        telegrams << QByteArray::number(type) + ':' + stream.device()->readAll();
        return true;
    }
};

class TcpStream : public NetworkTest
{
protected:
    void SetUp() override
    {
        ASSERT_TRUE(listener.listen(QHostAddress::LocalHost, mcPort));
        socket.connectToHost(QHostAddress::LocalHost, mcPort);
        ASSERT_TRUE(socket.waitForConnected() && listener.waitForNewConnection(mcPatienceMs));
        socket.setSocketOption(QAbstractSocket::LowDelayOption, 1);
        sender.setSocket(&socket);
        accepted = listener.nextPendingConnection();
        receiver.setSocket(accepted);
    }

    // How many telegrams the receiver finds once the bytes have arrived.
    int feed(const QByteArray& bytes)
    {
        const qint64 expected = accepted->bytesAvailable() + bytes.size();
        EXPECT_TRUE(sender.sendBlock(bytes.data(), bytes.size(), mcPatienceMs));
        while (accepted->bytesAvailable() < expected && accepted->waitForReadyRead()) { }
        return receiver.doProcessing(0);
    }

    QTcpServer listener;
    QTcpSocket socket;
    QTcpSocket* accepted = nullptr;
    CCollector sender { log.get() };
    CCollector receiver { log.get() };
};

} // namespace

TEST_F(TcpStream, FindsTelegramsInSingleBytesAndManyInOneWrite)
{
    const QByteArray bytes = "noise" + block(7, "abc");
    for (int i = 0; i < bytes.size(); ++i)
        EXPECT_EQ(feed(bytes.mid(i, 1)), i == bytes.size() - 1 ? 1 : 0) << i;
    EXPECT_EQ(feed(block(8) + "z7d!" + block(0xFFFFFFFF, "z7dl") + block(9).left(10)), 2);
    EXPECT_EQ(receiver.telegrams, QByteArrayList({ "7:abc", "8:", "4294967295:z7dl" }));
}

TEST_F(TcpStream, AbandonsABlockThatTakesMoreThanTwoSeconds)
{
    log->setNewMode(0xC0000088);
    EXPECT_EQ(feed(block(1, QByteArray(100, 'x')).left(20)), 0);
    QThread::msleep(2100);
    EXPECT_EQ(feed(block(2)), 1);
    EXPECT_EQ(receiver.telegrams, QByteArrayList({ "2:" }));
    for (const char* line : { "Test::sendBlock() : Data block of 20 bytes sent to host 127.0.0.1:0x3610.",
                              "Test waitForDataAvailable() : 104 bytes are needed but only 12 are available.",
                              "Test doProcessing() : Block timeout -> Back to wait for magic number.",
                              "byte 1 of magic number. 0x7a expected, but 0x78 received." })
        EXPECT_THAT(log.text(), HasSubstr(line));
}

TEST_F(TcpStream, WaitsIfAskedToAndSaysWhenThePeerTakesNothing)
{
    sender.prepareOutputStream(5) << quint8('a');
    EXPECT_TRUE(sender.sendStream(mcPatienceMs));
    while (receiver.doProcessing(20) == 0 && accepted->state() == QAbstractSocket::ConnectedState) { }
    EXPECT_EQ(receiver.telegrams, QByteArrayList({ "5:a" }));

    const QByteArray tooMuch(64 << 20, 'x');
    EXPECT_FALSE(sender.sendBlock(tooMuch.data(), tooMuch.size(), 20));
    EXPECT_THAT(log.text(),
                HasSubstr("Test::sendBlock() ERROR : Timeout while sending 67108864 bytes of data to host."));
}
