// A parameter file object in a group: it also finds what the other members hold.
#pragma once

#include "CParameterFileBaseImpl.h"

class CParameterFileImpl : public CParameterFileBaseImpl
{
public:
    CParameterFileImpl(Nz7eGlobal::EParamFileType type, ICLogfile* log); // in the group of the process
    CParameterFileImpl(CParameterFileImpl* parent, Nz7eGlobal::EParamFileType type,
                       ICLogfile* log); // null: a new group
    ~CParameterFileImpl() override;

    using CParameterFileBaseImpl::isReferenced;
    using CParameterFileBaseImpl::paramDef;
    using CParameterFileBaseImpl::paramValue;
    using CParameterFileBaseImpl::referencedBy;

    QString nameById(u32 id) const override;
    CParamDefItem paramDef(const QString& name) const override;
    CParamVal paramValue(const QString& name, u8 subDevId) const override;
    bool isReferenced(u32 id) const override;
    QList<u32> referencedBy(u32 id) const override;

private:
    using TGroup = std::vector<const CParameterFileImpl*>; // the oldest first

    CParameterFileImpl(std::shared_ptr<TGroup> group, Nz7eGlobal::EParamFileType type, ICLogfile* log);

    // Made when the library is loaded, so that it outlives the globals of a host.
    static const std::shared_ptr<TGroup> mcGroupOfProcess;
    std::shared_ptr<TGroup> mGroup;
};
