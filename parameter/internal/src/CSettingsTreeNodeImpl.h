// The nodes of a settings tree.
#pragma once

#include "CNavigableNode.h"
#include "ICSettingsTreeNode.h"

struct CSettingsNodeData {
    QString name;
    ICSettingsTreeNode::ESettingsType type = ICSettingsTreeNode::eSettingsGroup;
    CParamVal value {};
    QString unit {};
    QString comment {};
    QVariantHash properties {};
};

class CSettingsTreeNodeImpl : public CNavigableNode<CSettingsTreeNodeImpl, CSettingsNodeData, ICSettingsTreeNode>
{
public:
    using CNavigableNode::CNavigableNode;

    bool isGroup() const override { return type() == eSettingsGroup; }
    bool isParam() const override { return type() != eSettingsGroup; }
    QString name() const override { return dataRef().name; }
    ESettingsType type() const override { return dataRef().type; }

    void setValue(const CParamVal& value) override { dataPtr()->value = isParam() ? value : CParamVal(); }
    CParamVal value() const override { return dataRef().value; }
    void setUnit(const QString& unit) override { dataPtr()->unit = isParam() ? unit : QString(); }
    QString unit() const override { return dataRef().unit; }
    void setComment(const QString& comment) override { dataPtr()->comment = comment; }
    const QString& comment() const override { return dataRef().comment; }

    void setProperty(const QString& name, const QVariant& value) override { dataPtr()->properties.insert(name, value); }
    QVariant property(const QString& name) const override { return dataRef().properties.value(name); }
    bool removeProperty(const QString& name) override { return dataPtr()->properties.remove(name) > 0; }
};
