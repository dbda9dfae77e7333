#include "CParamTreeNodeImpl.h"

std::unique_ptr<CParamTreeNodeImpl> CParamTreeNodeImpl::createRoot(u8 subDevId)
{
    return std::make_unique<CParamTreeNodeImpl>(
        CParamNodeData { QStringLiteral("rootGroup"), NParamDef::cNoId, subDevId, {} });
}

ICParamTreeNode* CParamTreeNodeImpl::childPtr(const QString& name) const
{
    for (int i = 0; i < childCount(); ++i)
        if (child(i)->dataRef().mName == name)
            return childNode(i);
    return nullptr;
}

CParamTreeNodeImpl* CParamTreeNodeImpl::appendNew(const QString& name, u32 id)
{
    return append(std::make_unique<CParamTreeNodeImpl>(CParamNodeData { name, id, subDevId(), {} }));
}

std::unique_ptr<CParamTreeNodeImpl> CParamTreeNodeImpl::cloneMe() const
{
    auto copy = std::make_unique<CParamTreeNodeImpl>(dataRef());
    for (int i = 0; i < childCount(); ++i)
        copy->append(childNode(i)->cloneMe());
    return copy;
}
