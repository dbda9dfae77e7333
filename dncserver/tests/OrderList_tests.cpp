// What the order list does with datagrams that a faulty caller or executer hands it.
#include "CUdpAcknMsg.h"
#include "ICOrderList.h"
#include "TestApplication.h"

#include <gtest/gtest.h>

#include <memory>

namespace {

int alive = 0;

class Datagram : public CUdpAcknMsg
{
public:
    explicit Datagram(u32 okCnt) : CUdpAcknMsg(E_MSG_RESP_ACKN)
    {
        alive++;
        setOkCnt(okCnt);
    }
    ~Datagram() override { alive--; }
};

class OrderList : public testing::Test
{
protected:
    TestApplication application; // orders have timers
    std::unique_ptr<ICOrderList> orders { ICOrderList::createOrderList(2, 1000, nullptr) };
    const COrderId first { QHostAddress(), 0, 1 };
};

} // namespace

TEST_F(OrderList, RefusesACommandThatItHasAlready)
{
    orders->newCommand(new Datagram(1), 1000);
    orders->newCommand(new Datagram(1), 1000);
    EXPECT_EQ(alive, 1);
    EXPECT_EQ(orders->orderCnt(), 1);
    orders->newCommand(new Datagram(2), 1000); // no order of the pool was lost
    EXPECT_EQ(orders->orderCnt(), 2);
    EXPECT_TRUE(orders->isFull());
    orders->newCommand(new Datagram(3), 1000);
    EXPECT_EQ(alive, 2);
}

TEST_F(OrderList, DeletesAResponseThatNoOrderTakes)
{
    int sent = 0;
    QObject::connect(orders.get(), &ICOrderList::sendResponse, [&] { sent++; });
    orders->newResponse(new Datagram(1));
    EXPECT_EQ(alive, 0);

    orders->newCommand(new Datagram(1), 1000);
    orders->newResponse(new Datagram(1)); // taken, and waits for its acknowledgement
    orders->newResponse(new Datagram(1)); // one too many
    EXPECT_EQ(alive, 2);
    EXPECT_EQ(sent, 1);
    EXPECT_EQ(orders->order(first)->respCnt(), 1);
    EXPECT_TRUE(orders->delOrder(first));
    EXPECT_FALSE(orders->delOrder(first));
    EXPECT_EQ(alive, 0);
}
