// Which peers are admitted: those whose address matches one of a list of rules. No rule for IPv4 matches an IPv6
// address, not even one that is mapped from IPv4.
#pragma once

#include "z7Export.h"

#include <QHostAddress>

class Z7_EXPORT ICFilterRule
{
public:
    enum EType { eInvalid, eSingleAddress, eAddressRange, eSubnet };

    virtual ~ICFilterRule() = default;

    virtual int type() const = 0;
    virtual bool match(const QHostAddress& address) const = 0; // never for an invalid rule
};

class Z7_EXPORT CInvalidRule : public ICFilterRule
{
public:
    int type() const override { return eInvalid; }
    bool match(const QHostAddress&) const override { return false; }
};

class Z7_EXPORT CSingleAddressRule : public ICFilterRule
{
public:
    explicit CSingleAddressRule(const QHostAddress& address) : mAddress(address) { }

    int type() const override { return eSingleAddress; }
    bool match(const QHostAddress& address) const override { return address == mAddress; }

private:
    QHostAddress mAddress;
};

class Z7_EXPORT CAddressRangeRule : public ICFilterRule
{
public:
    // Both belong to the range, in either order. Invalid unless both are IPv4 or both IPv6.
    CAddressRangeRule(const QHostAddress& first, const QHostAddress& second);

    int type() const override;
    bool match(const QHostAddress& address) const override;

    bool lessEqual(const QIPv6Address& a, const QIPv6Address& b, bool orEqual) const;

private:
    QAbstractSocket::NetworkLayerProtocol mProtocol = QAbstractSocket::UnknownNetworkLayerProtocol;
    QIPv6Address mLower; // IPv4 bounds in their mapped form, which has the same order
    QIPv6Address mUpper;
};

class Z7_EXPORT CSubnetRule : public ICFilterRule
{
public:
    // Invalid if the address hasn't that many bits.
    CSubnetRule(const QHostAddress& subnet, int prefixLength) : mSubnet(subnet), mPrefixLength(prefixLength) { }

    int type() const override;
    bool match(const QHostAddress& address) const override;

private:
    QHostAddress mSubnet;
    int mPrefixLength;
};

class Z7_EXPORT ICAddressFilter
{
public:
    // Without rules it admits nobody. The caller deletes it.
    static ICAddressFilter* createAddressFilter();

    virtual ~ICAddressFilter() = default;

    virtual void addRule(ICFilterRule* rule) = 0; // the filter deletes it
    virtual int ruleCnt() = 0;
    virtual ICFilterRule* rule(int index) = 0; // an invalid one for an index outside the list
    virtual bool match(const QHostAddress& address) = 0;
};
