// The address filter and its rules.
#include "ICAddressFilter.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <vector>

namespace {

// 0 for what is neither IPv4 nor IPv6.
int addressBits(QAbstractSocket::NetworkLayerProtocol protocol)
{
    return protocol == QAbstractSocket::IPv4Protocol ? 32 : protocol == QAbstractSocket::IPv6Protocol ? 128 : 0;
}

class CAddressFilterImpl final : public ICAddressFilter
{
public:
    void addRule(ICFilterRule* rule) override { mRules.emplace_back(rule); }
    int ruleCnt() override { return static_cast<int>(mRules.size()); }
    ICFilterRule* rule(int index) override
    {
        return index >= 0 && index < ruleCnt() ? mRules[index].get() : &mInvalidRule;
    }

    bool match(const QHostAddress& address) override
    {
        return std::any_of(mRules.begin(), mRules.end(), [&](const auto& each) { return each->match(address); });
    }

private:
    static inline CInvalidRule mInvalidRule;
    std::vector<std::unique_ptr<ICFilterRule>> mRules;
};

} // namespace

ICAddressFilter* ICAddressFilter::createAddressFilter()
{
    return new CAddressFilterImpl;
}

CAddressRangeRule::CAddressRangeRule(const QHostAddress& first, const QHostAddress& second)
    : mLower(first.toIPv6Address()), mUpper(second.toIPv6Address())
{
    if (first.protocol() == second.protocol())
        mProtocol = first.protocol();
    if (lessEqual(mUpper, mLower, false))
        std::swap(mLower, mUpper);
}

int CAddressRangeRule::type() const
{
    return addressBits(mProtocol) != 0 ? eAddressRange : eInvalid;
}

bool CAddressRangeRule::match(const QHostAddress& address) const
{
    return type() != eInvalid && address.protocol() == mProtocol && lessEqual(mLower, address.toIPv6Address(), true)
           && lessEqual(address.toIPv6Address(), mUpper, true);
}

bool CAddressRangeRule::lessEqual(const QIPv6Address& a, const QIPv6Address& b, bool orEqual) const
{
    const int order = std::memcmp(a.c, b.c, sizeof(a.c));
    return order == 0 ? orEqual : order < 0;
}

int CSubnetRule::type() const
{
    const int bits = addressBits(mSubnet.protocol());
    return bits != 0 && mPrefixLength >= 0 && mPrefixLength <= bits ? eSubnet : eInvalid;
}

bool CSubnetRule::match(const QHostAddress& address) const
{
    return type() != eInvalid && address.isInSubnet(mSubnet, mPrefixLength);
}
