// The parameter file object: the trees and values of the selected hardware id.

#include "CParameterFileBaseImpl.h"

#include <algorithm>
#include <utility>

#include "Fill.h"

using namespace NParamDef;

namespace {

// "A/B" gives "A" and leaves "B". A separator at the very front separates nothing: "/B" is one name.
QString takeFirstName(QString& path)
{
    const auto isSeparator = [](QChar c) { return c == QLatin1Char('/') || c == QLatin1Char('\\'); };
    const auto length = static_cast<int>(std::find_if(path.cbegin(), path.cend(), isSeparator) - path.cbegin());
    if (length == 0)
        return std::exchange(path, {});
    const QString name = path.left(length);
    path.remove(0, length + 1);
    return name;
}

CParamTreeNodeImpl& implementation(ICParamTreeNode* node)
{
    return *static_cast<CParamTreeNodeImpl*>(node);
}

} // namespace

// Groups

ICParamTreeNode* CParameterFileBaseImpl::rootGroup(u8 subDevId)
{
    return subDevice(subDevId).root.get();
}

ICParamTreeNode* CParameterFileBaseImpl::subGroup(QString path, u8 subDevId)
{
    return findSubGroup(rootGroup(subDevId), path, true);
}

ICParamTreeNode* CParameterFileBaseImpl::existingSubGroup(QString path, u8 subDevId)
{
    return findSubGroup(rootGroup(subDevId), path, false);
}

ICParamTreeNode* CParameterFileBaseImpl::findSubGroup(ICParamTreeNode* node, QString path, bool create)
{
    while (!path.isEmpty()) {
        const QString name = takeFirstName(path);
        ICParamTreeNode* child = node->childPtr(name);
        if (!child && create)
            child = addGroup(node, name);
        if (!child || !child->isGroup())
            return nullptr;
        node = child;
    }
    return node;
}

ICParamTreeNode* CParameterFileBaseImpl::addGroup(ICParamTreeNode* parent, const QString& name)
{
    if (!parent)
        return refuseNode(fill(tr("addGroup(\"%1\") failed because the given parent is NULL!"), name));
    ICParamTreeNode* child = parent->childPtr(name);
    if (!child) {
        setHwIdChanged(mHardwareId);
        return implementation(parent).appendNew(name, cNoId);
    }
    if (child->isGroup())
        return child;
    return refuseNode(fill(tr("SubDevice %1 : Adding group \"%2\" to parent \"%3\" failed because there is alrady a "
                              "parameter with the same name!"),
                           parent->subDevId(), name, parent->name()));
}

// Parameters

ICParamTreeNode* CParameterFileBaseImpl::addParameter(ICParamTreeNode* parent, const QString& name)
{
    return addParameter(parent, name, CParamVal());
}

ICParamTreeNode* CParameterFileBaseImpl::addParameter(ICParamTreeNode* parent, const QString& name, CParamVal value)
{
    if (!parent)
        return refuseNode(fill(tr("addParameter(\"%1\") failed because the given parent is NULL!"), name));
    const u8 subDevId = parent->subDevId();
    const u32 id = idByName(name);
    if (id == cNoId)
        return refuseNode(fill(tr("SubDevice %1 : Adding parameter \"%2\" failed because the parameter definition is "
                                  "missing!"),
                               subDevId, name));
    if (!paramValue(name, subDevId).isNull())
        return refuseNode(fill(tr("SubDevice %1 : Adding parameter \"%2\" failed because there is alrady a parameter "
                                  "with the same name!"),
                               subDevId, name));
    subDevice(subDevId).values.insert(name, value);
    setHwIdChanged(mHardwareId);
    return implementation(parent).appendNew(name, id);
}

ICParamTreeNode* CParameterFileBaseImpl::refuseNode(const QString& message) const
{
    fail(message, {}, cAlways);
    return nullptr;
}

ICParamTreeNode* CParameterFileBaseImpl::findParameter(ICParamTreeNode* node, const QString& name)
{
    for (int i = 0; node && i < node->childCnt(); ++i) {
        ICParamTreeNode* child = node->childPtr(i);
        if (child->isParam() && child->name() == name)
            return child;
        if (ICParamTreeNode* found = findParameter(child, name))
            return found;
    }
    return nullptr;
}

bool CParameterFileBaseImpl::deleteNode(ICParamTreeNode* node)
{
    if (!node)
        return false;
    ICParamTreeNode* parent = node->parentPtr();
    if (!parent)
        return fail(fill(tr("SubDevice %1 : Node \"%2\" is the root node and cannot be deleted!"), node->subDevId(),
                         node->name()));
    while (node->childCnt() > 0)
        deleteNode(node->childPtr(0));
    setHwIdChanged(mHardwareId);
    if (node->isParam() && doesSubDeviceExist(node->subDevId()))
        subDevice(node->subDevId()).values.remove(node->name());
    return implementation(parent).deleteChild(node);
}

// Values

QStringList CParameterFileBaseImpl::paramNames(u8 subDevId) const
{
    const SSubDeviceParameters* parameters = findSubDevice(subDevId);
    return parameters ? QStringList(parameters->values.keys()) : QStringList();
}

CParamVal CParameterFileBaseImpl::paramValue(const QString& name, u8 subDevId) const
{
    const SSubDeviceParameters* parameters = findSubDevice(subDevId);
    return parameters ? parameters->values.value(name) : CParamVal();
}

CParamVal CParameterFileBaseImpl::paramValue(u32 id, u8 subDevId) const
{
    const QString name = nameById(id);
    return name.isEmpty() ? CParamVal() : paramValue(name, subDevId);
}

bool CParameterFileBaseImpl::setParamValue(const QString& name, CParamVal value, u8 subDevId)
{
    if (!doesSubDeviceExist(subDevId))
        return fail(fill(tr("setParamValue() failed because there is no parameter list for hardware id \"%1\" and sub "
                            "device %2"),
                         mHardwareId, subDevId),
                    {}, cAlways);
    TValues& values = subDevice(subDevId).values;
    if (!values.contains(name))
        return fail(fill(tr("setParamValue() failed because there is no parameter value for sub device %1 and name "
                            "\"%2\""),
                         subDevId, name),
                    {}, cAlways);
    values.insert(name, value);
    setHwIdChanged(mHardwareId);
    return true;
}

bool CParameterFileBaseImpl::setParamValue(u32 id, CParamVal value, u8 subDevId)
{
    const QString name = nameById(id);
    return !name.isEmpty() && setParamValue(name, value, subDevId);
}

// Whole trees

bool CParameterFileBaseImpl::loadDefaultValues(ICParamTreeNode* node)
{
    if (!node)
        return false;
    for (int i = 0; i < node->childCnt(); ++i) {
        ICParamTreeNode* child = node->childPtr(i);
        const bool loaded = child->childCnt() > 0
                                ? loadDefaultValues(child)
                                : setParamValue(child->name(), paramDef(child->name()).defVal(), child->subDevId());
        if (!loaded)
            return false;
    }
    return true;
}

bool CParameterFileBaseImpl::loadDefaultValues()
{
    const QList<u8> ids = subDeviceIds();
    return std::all_of(ids.begin(), ids.end(), [this](u8 id) { return loadDefaultValues(rootGroup(id)); });
}

void CParameterFileBaseImpl::removeAllProperties(ICParamTreeNode* node)
{
    for (int i = 0; node && i < node->childCnt(); ++i) {
        ICParamTreeNode* child = node->childPtr(i);
        if (child->childCnt() > 0)
            removeAllProperties(child);
        else
            child->removeAllProperties();
    }
}

void CParameterFileBaseImpl::removeAllProperties()
{
    for (const u8 id : subDeviceIds())
        removeAllProperties(rootGroup(id));
}
