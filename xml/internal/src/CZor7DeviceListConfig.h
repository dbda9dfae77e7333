// Reads a list of devices: the controllers that can be reached over the network, and the drives of each.
#pragma once

#include "CZor7AbstractConfig.h"

class CZor7DeviceListConfig : public CZor7AbstractConfig
{
    Q_OBJECT

public:
    explicit CZor7DeviceListConfig(ICLogfile* logfile) : CZor7AbstractConfig(logfile) { }

    QVariant confData() const override { return QVariant::fromValue(mDevices); }

protected:
    bool evaluateDomTree(const QDomDocument& document) override;
    QString rootTag() const override;
    virtual bool evaluateDevice(const QDomElement& element, NZor7Config::SDevice& device);
    virtual bool evaluateSubDevice(const QDomElement& element, NZor7Config::SSubDevice& subDevice);

private:
    bool readId(const QDomElement& element, const QString& attribute, const QString& missingText, u32& id) const;
    bool readText(const QDomElement& element, const QString& tag, QString& text) const;
    bool readPort(const QDomElement& element, u16& port) const;

    NZor7Config::TDeviceMap mDevices; // of the last successful load
};
