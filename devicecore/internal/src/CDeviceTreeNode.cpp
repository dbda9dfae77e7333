#include "CDeviceTreeNode.h"

#include "CDeviceElement.h"

#include <algorithm>

using namespace Nz7eDeviceCore;

CDeviceTreeNode::~CDeviceTreeNode()
{
    removeAllChildren();
}

CDeviceTreeNode* CDeviceTreeNode::clone() const
{
    auto* copy = new CDeviceTreeNode;
    switch (mElement ? mElement->type() : eElementUnknown) {
    case eElementDevice:
        copy->setData(new CDeviceElement(mElement->toDevice()));
        break;
    case eElementVX2SubDevice:
        copy->setData(new CSubDeviceVX2Element(mElement->toVX2SubDevice()));
        break;
    case eElementVX3SubDevice:
        copy->setData(new CSubDeviceVX3Element(mElement->toVX3SubDevice()));
        break;
    default:
        copy->setData(mElement ? new CBaseElement(*mElement) : nullptr);
        break;
    }
    for (const CDeviceTreeNode* child : mChildren)
        copy->addChild(child->clone());
    return copy;
}

bool CDeviceTreeNode::operator==(const CDeviceTreeNode& other) const
{
    return mElement == other.mElement && mChildren == other.mChildren;
}

CDeviceTreeNode::ENodeType CDeviceTreeNode::type() const
{
    if (!mElement)
        return eNodeEmpty;
    switch (mElement->type()) {
    case eElementDevice:
        return eNodeDevice;
    case eElementVX2SubDevice:
    case eElementVX3SubDevice:
        return eNodeSubDevice;
    default:
        return eNodeGroup;
    }
}

void CDeviceTreeNode::setData(CBaseElement* element)
{
    if (element != mElement.get())
        mElement.reset(element);
}

int CDeviceTreeNode::position() const
{
    return mParent ? mParent->position(this) : -1;
}

int CDeviceTreeNode::position(const CDeviceTreeNode* node) const
{
    const auto found = std::find(mChildren.cbegin(), mChildren.cend(), node);
    return found == mChildren.cend() ? -1 : static_cast<int>(found - mChildren.cbegin());
}

void CDeviceTreeNode::addChild(CDeviceTreeNode* node)
{
    insertChild(childCount(), node);
}

bool CDeviceTreeNode::insertChild(int index, CDeviceTreeNode* node)
{
    if (!node || index < 0 || index > childCount())
        return false;
    node->setParent(this);
    mChildren.insert(index, node);
    return true;
}

CDeviceTreeNode* CDeviceTreeNode::takeChild(CDeviceTreeNode* node)
{
    if (!mChildren.removeOne(node))
        return nullptr;
    node->setParent(nullptr);
    return node;
}

bool CDeviceTreeNode::removeChild(CDeviceTreeNode* node)
{
    const std::unique_ptr<CDeviceTreeNode> taken(takeChild(node));
    return taken != nullptr;
}

bool CDeviceTreeNode::removeChild(int index)
{
    return removeChild(child(index));
}

bool CDeviceTreeNode::removeChildren(int first, int count)
{
    if (first < 0 || count > childCount() - first)
        return false;
    for (; count > 0; --count)
        removeChild(first);
    return true;
}

void CDeviceTreeNode::removeAllChildren()
{
    removeChildren(0, childCount());
}
