// One plug-in of a device.
#pragma once

#include "CSharedValue.h"
#include "NTypes.h"
#include "z7Export.h"

#include <QString>

struct CPluginElementData : QSharedData {
    QString name = QLatin1String("");
    i32 priority = NTypes::I32_MIN;
    QString version = QLatin1String("");

    static constexpr auto fields()
    {
        using D = CPluginElementData;
        return std::make_tuple(&D::name, &D::priority, &D::version);
    }
};

class Z7_EXPORT CPluginElement : public CSharedValue<CPluginElement, CPluginElementData>
{
public:
    virtual ~CPluginElement();

    virtual QString name() const { return d->name; }
    virtual void setName(const QString& name) { d->name = name; }
    virtual int priority() const { return d->priority; }
    virtual void setPriority(int priority) { d->priority = priority; }
    virtual QString version() const { return d->version; }
    virtual void setVersion(const QString& version) { d->version = version; }

    virtual QString fileName() const; // of its shared library: "pi_demo.so.1"
};
