// A snapshot of this host's network addresses, and the questions that it answers.
#pragma once

#include "z7Export.h"

#include <QNetworkInterface>

class ICLogfile;

class Z7_EXPORT ICNetworkAddresses
{
public:
    // One address of one interface.
    struct SNetworkAddress {
        SNetworkAddress() = default;
        SNetworkAddress(const QNetworkAddressEntry& addressEntry, const QString& interfaceName)
            : name(interfaceName), entry(addressEntry)
        {
        }

        bool operator==(const SNetworkAddress& other) const
        {
            return name == other.name && flags == other.flags && entry == other.entry;
        }

        QString name;
        int flags = 0; // QNetworkInterface::InterfaceFlags
        QNetworkAddressEntry entry;
    };

    // With a first snapshot. The caller deletes it.
    static ICNetworkAddresses* createNetworkAddresses(ICLogfile* logfile);

    virtual ~ICNetworkAddresses() = default;

    virtual bool isLocalHost(const QHostAddress& address) = 0;
    virtual bool isInMySubnet(const QHostAddress& address) = 0; // IPv4 only

    // The text is an address or a host name; looking a name up blocks. Of several addresses of a name, only one in a
    // subnet of this host is taken.
    virtual bool getHostAddressFromString(QString text, QHostAddress& address) = 0;

    virtual void update() = 0;
    virtual QList<SNetworkAddress> networtAddresses() = 0;
};
