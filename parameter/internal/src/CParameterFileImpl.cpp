#include "CParameterFileImpl.h"

#include <algorithm>

using Nz7eGlobal::EParamFileType;

const std::shared_ptr<CParameterFileImpl::TGroup> CParameterFileImpl::mcGroupOfProcess = std::make_shared<TGroup>();

CParameterFileImpl::CParameterFileImpl(EParamFileType type, ICLogfile* log)
    : CParameterFileImpl(mcGroupOfProcess, type, log)
{
}

CParameterFileImpl::CParameterFileImpl(CParameterFileImpl* parent, EParamFileType type, ICLogfile* log)
    : CParameterFileImpl(parent ? parent->mGroup : std::make_shared<TGroup>(), type, log)
{
}

CParameterFileImpl::CParameterFileImpl(std::shared_ptr<TGroup> group, EParamFileType type, ICLogfile* log)
    : CParameterFileBaseImpl(type, log), mGroup(std::move(group))
{
    mGroup->push_back(this);
}

CParameterFileImpl::~CParameterFileImpl()
{
    mGroup->erase(std::find(mGroup->begin(), mGroup->end(), this));
}

QString CParameterFileImpl::nameById(u32 id) const
{
    for (const CParameterFileImpl* member : *mGroup)
        if (const QString name = member->ownNameById(id); !name.isEmpty())
            return name;
    reportUnknownId(id, "CParameterFileImpl");
    return {};
}

CParamDefItem CParameterFileImpl::paramDef(const QString& name) const
{
    for (const CParameterFileImpl* member : *mGroup)
        if (const CParamDefItem definition = member->CParameterFileBaseImpl::paramDef(name); definition.valid())
            return definition;
    return {};
}

CParamVal CParameterFileImpl::paramValue(const QString& name, u8 subDevId) const
{
    for (const CParameterFileImpl* member : *mGroup)
        if (const CParamVal value = member->CParameterFileBaseImpl::paramValue(name, subDevId); !value.isNull())
            return value;
    return {};
}

bool CParameterFileImpl::isReferenced(u32 id) const
{
    return !referencedBy(id).isEmpty();
}

QList<u32> CParameterFileImpl::referencedBy(u32 id) const
{
    QList<u32> ids;
    for (const CParameterFileImpl* member : *mGroup)
        ids += member->CParameterFileBaseImpl::referencedBy(id);
    return ids;
}
