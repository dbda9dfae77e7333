#include "CNetworkAddressesImpl.h"

#include "Fill.h"
#include "ICLogfile.h"

#include <algorithm>
#include <atomic>

namespace {

bool isIpV4(const QHostAddress& address)
{
    return address.protocol() == QAbstractSocket::IPv4Protocol;
}

} // namespace

ICNetworkAddresses* ICNetworkAddresses::createNetworkAddresses(ICLogfile* logfile)
{
    return new CNetworkAddressesImpl(logfile);
}

CNetworkAddressesImpl::CNetworkAddressesImpl(ICLogfile* log) : mLog(log)
{
    update();
}

void CNetworkAddressesImpl::update()
{
    mAddresses.clear();
    const QList<QNetworkInterface> interfaces = QNetworkInterface::allInterfaces();
    logText(mLog, eTraceSteps, fill(tr("There are %1 network interfaces on this host."), interfaces.size()));
    for (const QNetworkInterface& interface : interfaces)
        add(interface);

    static std::atomic<int> lastAddrCnt = -1; // that the log was told, by whichever object
    if (traces(mLog, eTraceStart) && lastAddrCnt.exchange(mAddresses.size()) != mAddresses.size())
        logText(mLog, fill(tr("There are %1 network addresses  for this host."), mAddresses.size()));
}

void CNetworkAddressesImpl::add(const QNetworkInterface& interface)
{
    const QString name = interface.humanReadableName();
    const QList<QNetworkAddressEntry> entries = interface.addressEntries();
    logText(mLog, eTraceSteps, fill(tr(" -> Network interfaces \"%1\" has %2 adress(es)."), name, entries.size()));
    for (const QNetworkAddressEntry& entry : entries) {
        mAddresses.append({ entry, name });
        mAddresses.last().flags = static_cast<int>(interface.flags());
        logText(mLog, eTraceSteps,
                fill(tr("   -> ip address  = %1 , subnet mask = %2, broadcast = %3."), entry.ip().toString(),
                     entry.netmask().toString(), entry.broadcast().toString()));
    }
}

bool CNetworkAddressesImpl::isLocalHost(const QHostAddress& address)
{
    return std::any_of(mAddresses.cbegin(), mAddresses.cend(),
                       [&](const SNetworkAddress& own) { return own.entry.ip() == address; });
}

bool CNetworkAddressesImpl::isInMySubnet(const QHostAddress& address)
{
    if (!isIpV4(address))
        return false;
    const auto sharesSubnet = [&](const SNetworkAddress& own) {
        const QHostAddress ip = own.entry.ip();
        return isIpV4(ip) && ip != QHostAddress::LocalHost
               && ((ip.toIPv4Address() ^ address.toIPv4Address()) & own.entry.netmask().toIPv4Address()) == 0;
    };
    return address == QHostAddress::LocalHost || std::any_of(mAddresses.cbegin(), mAddresses.cend(), sharesSubnet);
}

bool CNetworkAddressesImpl::getHostAddressFromString(QString text, QHostAddress& address)
{
    if (address.setAddress(text))
        return true;
    const QHostInfo answer = lookUp(text);
    if (answer.error() != QHostInfo::NoError) {
        logText(mLog, fill(tr("CNetworkAdressesImpl::getHostAddressFromString() : ERROR - The Hostname \"%1\" cannot "
                              "be resolved. -> %2"),
                           text, answer.errorString()));
        return false;
    }
    if (answer.addresses().isEmpty()) {
        logText(mLog, fill(tr("CNetworkAdressesImpl::getHostAddressFromString() : ERROR - No IP address found for the "
                              "Hostname \"%1\"."),
                           text));
        return false;
    }
    return choose(answer.addresses(), address);
}

bool CNetworkAddressesImpl::choose(const QList<QHostAddress>& candidates, QHostAddress& address)
{
    if (candidates.size() == 1) {
        address = candidates.first();
        return true;
    }
    for (const QHostAddress& candidate : candidates) {
        if (isInMySubnet(candidate)) {
            address = candidate;
            logText(mLog, eTraceSteps, fill(tr("The address : %1 belongs to my subnet."), address.toString()));
            return true;
        }
    }
    return false;
}
