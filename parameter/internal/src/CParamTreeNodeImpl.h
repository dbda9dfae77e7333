// The nodes of parameter trees.
#pragma once

#include "CNavigableNode.h"
#include "ICParamTreeNode.h"
#include "NParamDef.h"

struct CParamNodeData {
    static constexpr QLatin1String mStandardConstructedStr { "[standard constructed]" };

    bool isValid() const { return mName != mStandardConstructedStr; }
    bool isGroup() const { return isValid() && mId == NParamDef::cNoId; }
    bool isParam() const { return isValid() && mId != NParamDef::cNoId; }

    QString mName = mStandardConstructedStr;
    u32 mId = NParamDef::cNoId;
    u8 mSubDevId = NTypes::U8_MAX;
    QVariantHash mProperties;
};

class CParamTreeNodeImpl : public CNavigableNode<CParamTreeNodeImpl, CParamNodeData, ICParamTreeNode>
{
public:
    using CNavigableNode::CNavigableNode;
    static std::unique_ptr<CParamTreeNodeImpl> createRoot(u8 subDevId);

    bool isGroup() const override { return dataRef().isGroup(); }
    bool isParam() const override { return dataRef().isParam(); }
    QString name() const override { return dataRef().mName; }
    u32 id() const override { return dataRef().mId; }
    u8 subDevId() const override { return dataRef().mSubDevId; }

    using CNavigableNode::childPtr;
    ICParamTreeNode* childPtr(const QString& name) const override;

    void setProperty(QString name, QVariant value) override { dataPtr()->mProperties.insert(name, value); }
    QVariant property(QString name) const override { return dataRef().mProperties.value(name); }
    bool removeProperty(const QString& name) override { return dataPtr()->mProperties.remove(name) > 0; }
    void removeAllProperties() override { dataPtr()->mProperties.clear(); }

    CParamTreeNodeImpl* appendNew(const QString& name, u32 id); // of the same sub-device
    bool deleteChild(ICParamTreeNode* child) { return removeChild(static_cast<CParamTreeNodeImpl*>(child)); }
    std::unique_ptr<CParamTreeNodeImpl> cloneMe() const; // with all below it; clone() would make plain tree nodes
};
