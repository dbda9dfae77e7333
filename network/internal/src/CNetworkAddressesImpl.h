// The addresses of this host, as the system reports them.
#pragma once

#include "ICNetworkAddresses.h"

#include <QCoreApplication>
#include <QHostInfo>

class CNetworkAddressesImpl : public ICNetworkAddresses
{
    Q_DECLARE_TR_FUNCTIONS(CNetworkAdressesImpl)

public:
    explicit CNetworkAddressesImpl(ICLogfile* log);

    bool isLocalHost(const QHostAddress& address) override;
    bool isInMySubnet(const QHostAddress& address) override;
    bool getHostAddressFromString(QString text, QHostAddress& address) override;
    void update() final;
    QList<SNetworkAddress> networtAddresses() override { return mAddresses; }

protected:
    virtual QHostInfo lookUp(const QString& name) { return QHostInfo::fromName(name); }

    QList<SNetworkAddress> mAddresses;

private:
    void add(const QNetworkInterface& interface);
    bool choose(const QList<QHostAddress>& candidates, QHostAddress& address);

    ICLogfile* mLog;
};
