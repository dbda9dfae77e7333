// How a program reaches one device, and what it knows of the connection.
#pragma once

#include "CDeviceItem.h"
#include "CSharedValue.h"
#include "Nz7eGlobal.h"

#include <QUuid>

struct CDeviceCommSharedData : QSharedData {
    QUuid refId;
    QString name = QLatin1String("");
    QString comment = QLatin1String("");
    u32 serial = 0;
    CDeviceItem::EHostAddrType hostAddressType = CDeviceItem::E_HOST_ADDR_DEFAULT;
    QHostAddress hostAddress;
    u16 port = 0;
    QString accessDescription = QLatin1String("");
    Nz7eGlobal::EConnectionState connectionState = Nz7eGlobal::E_CONNECTION_UNKNOWN;
    i32 preferredDeviceListNumber = -1;
    QString configurationName = QLatin1String("");

    // The connection comes and goes: it doesn't make another device of it.
    static constexpr auto compared()
    {
        using D = CDeviceCommSharedData;
        return std::make_tuple(&D::refId, &D::name, &D::comment, &D::serial, &D::hostAddressType, &D::hostAddress,
                               &D::port, &D::accessDescription, &D::preferredDeviceListNumber, &D::configurationName);
    }
};

class Z7_EXPORT CDeviceCommData : public CSharedValue<CDeviceCommData, CDeviceCommSharedData>
{
public:
    virtual ~CDeviceCommData();

    QUuid refId() const { return d->refId; }
    void setRefId(const QUuid& id) { d->refId = id; }
    QString name() const { return d->name; }
    void setName(const QString& name) { d->name = name; }
    QString comment() const { return d->comment; }
    void setComment(const QString& comment) { d->comment = comment; }
    u32 serial() const { return d->serial; }
    void setSerial(u32 serial) { d->serial = serial; }

    CDeviceItem::EHostAddrType hostAddressType() const { return d->hostAddressType; }
    void setHostAddressType(CDeviceItem::EHostAddrType type) { d->hostAddressType = type; }
    QHostAddress hostAddress() const { return d->hostAddress; }
    void setHostAddress(const QHostAddress& address) { d->hostAddress = address; }
    u16 port() const { return d->port; }
    void setPort(u16 port) { d->port = port; }
    QString accessDescription() const { return d->accessDescription; }
    void setAccessDescription(const QString& description) { d->accessDescription = description; }

    Nz7eGlobal::EConnectionState connectionState() const; // unknown as long as there is no serial number
    void setConnectionState(Nz7eGlobal::EConnectionState state) { d->connectionState = state; }

    int preferredDeviceListNumber() const { return d->preferredDeviceListNumber; }
    void setPreferredDeviceListNumber(int number) { d->preferredDeviceListNumber = number; }

    virtual void setConfigurationName(const QString& name) { d->configurationName = name; }
    virtual QString configurationName() const { return d->configurationName; }
};
