// The list of orders.
#include "CTrace.h"
#include "ICClientOrder.h"
#include "ICClientOrderList.h"

#include <map>
#include <memory>

namespace {

class CClientOrderListImpl : public ICClientOrderList
{
public:
    explicit CClientOrderListImpl(ICLogfile* log) : mTrace(log, "CClientOrderListImpl", "CClientOrderListImpl::") { }

    ~CClientOrderListImpl() override
    {
        mTrace(eTraceDebug, "Destructor() There are %1 orders in the list.", mOrders.size());
    }

    void addOrder(ICClientOrder* apOrder) override
    {
        if (!apOrder)
            return mTrace.always("addOrder() ERROR : The parameter apOrder is NULL !");
        if (!apOrder->udpCmd())
            return mTrace.always("addOrder() ERROR : The order does not contain a UDP datagram !");
        const u32 okCnt = apOrder->udpCmd()->okCnt();
        mOrders[okCnt].reset(apOrder);
        mTrace(cTraceDebugRequests, "addOrder() The order with the OkCnt %1 is added.", okCnt);
    }

    void delOrder(unsigned int okCnt) override
    {
        if (mOrders.erase(okCnt) != 0)
            return mTrace(cTraceDebugRequests, "delOrder() The order with the OkCnt %1 is deleted.", okCnt);
        mTrace.always("delOrder()The order with the OkCnt %1 schould be deleted, but it is not in the order buffer.",
                      okCnt);
    }

    ICClientOrder* order(unsigned int okCnt) override
    {
        const auto found = mOrders.find(okCnt);
        if (found != mOrders.end())
            return found->second.get();
        mTrace(eTraceDebug, "order() WARNING : There is no order with the OkCnt %1 !", okCnt);
        return nullptr;
    }

private:
    const CTrace mTrace;
    std::map<u32, std::unique_ptr<ICClientOrder>> mOrders;
};

} // namespace

ICClientOrderList* ICClientOrderList::createOrderList(ICLogfile* logfile)
{
    return new CClientOrderListImpl(logfile);
}
