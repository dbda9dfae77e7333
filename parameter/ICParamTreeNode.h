// A group or a parameter in the tree of a sub-device. The nodes belong to their ICParameterFile, which adds and deletes
// them and knows the value and the definition of a parameter by its name.
#pragma once

#include <QString>
#include <QVariant>

#include "NTypes.h"
#include "z7Export.h"

class Z7_EXPORT ICParamTreeNode
{
public:
    virtual ~ICParamTreeNode();

    virtual bool isGroup() const = 0;
    virtual bool isParam() const = 0;
    virtual QString name() const = 0;
    virtual u32 id() const = 0; // NParamDef::cNoId for a group
    virtual u8 subDevId() const = 0;

    // Null where there is no such node.
    virtual ICParamTreeNode* rootPtr() = 0;
    virtual ICParamTreeNode* parentPtr() const = 0;
    virtual int siblingNo() const = 0;
    virtual int childCnt() const = 0;
    virtual ICParamTreeNode* childPtr(int index) const = 0;
    virtual ICParamTreeNode* childPtr(const QString& name) const = 0; // the first of its own children

    // Marks for whoever shows the tree; they are never saved.
    virtual void setProperty(QString name, QVariant value) = 0;
    virtual QVariant property(QString name) const = 0;
    virtual bool removeProperty(const QString& name) = 0;
    virtual void removeAllProperties() = 0;
};
