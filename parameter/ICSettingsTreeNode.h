// A group or a value of a settings file. The nodes belong to their ICSettingsFile, until it loads or is cleared.
#pragma once

#include <QVariant>

#include "CParamVal.h"

class Z7_EXPORT ICSettingsTreeNode
{
public:
    enum ESettingsType : i32 {
        eSettingsGroup,
        eSettingsU8,
        eSettingsU16,
        eSettingsU32,
        eSettingsU64,
        eSettingsI8,
        eSettingsI16,
        eSettingsI32,
        eSettingsI64,
        eSettingsF64,
        eSettingsStr,
        eSettingsBool // "TRUE" or "FALSE"
    };

    virtual ~ICSettingsTreeNode();

    virtual bool isGroup() const = 0;
    virtual bool isParam() const = 0;
    virtual QString name() const = 0;
    virtual ESettingsType type() const = 0;

    // A group has neither value nor unit; its comment is saved, but not loaded. Values aren't checked against the type.
    virtual void setValue(const CParamVal& value) = 0;
    virtual CParamVal value() const = 0;
    virtual void setUnit(const QString& unit) = 0;
    virtual QString unit() const = 0;
    virtual void setComment(const QString& comment) = 0;
    virtual const QString& comment() const = 0;

    // Marks for whoever shows the tree; they are never saved.
    virtual void setProperty(const QString& name, const QVariant& value) = 0;
    virtual QVariant property(const QString& name) const = 0;
    virtual bool removeProperty(const QString& name) = 0;

    // Null where there is no such node.
    virtual ICSettingsTreeNode* rootPtr() = 0;
    virtual ICSettingsTreeNode* parentPtr() const = 0;
    virtual int siblingNo() const = 0;
    virtual int childCnt() const = 0;
    virtual ICSettingsTreeNode* childPtr(int index) const = 0;
};
