// A node of the device tree. It owns its element and its children.
#pragma once

#include "CBaseElement.h"

#include <QList>

#include <memory>

class Z7_EXPORT CDeviceTreeNode
{
public:
    enum ENodeType : i32 {
        eNodeEmpty = 0, // without an element
        eNodeDevice = 1,
        eNodeSubDevice = 2,
        eNodeGroup = 3 // any other element
    };

    CDeviceTreeNode() = default;
    CDeviceTreeNode(const CDeviceTreeNode&) = delete;
    CDeviceTreeNode& operator=(const CDeviceTreeNode&) = delete;
    ~CDeviceTreeNode();

    // A copy of the node with all that is below it, for the caller to own.
    CDeviceTreeNode* clone() const;

    // The same element and the same children, not equal ones.
    bool operator==(const CDeviceTreeNode& other) const;
    bool operator!=(const CDeviceTreeNode& other) const { return !(*this == other); }

    ENodeType type() const;
    bool isNull() const { return !mElement; }
    bool isValid() const { return mElement && !mElement->isNull(); }
    void setData(CBaseElement* element); // the node deletes the element that it had
    CBaseElement* data() { return mElement.get(); }
    const CBaseElement* data() const { return mElement.get(); }

    CDeviceTreeNode* parent() const { return mParent; }
    void setParent(CDeviceTreeNode* parent) { mParent = parent; } // doesn't change the parents' children
    int position() const;                                         // among the parent's children, -1 without a parent

    // Whatever isn't there gives null, -1 or false, and changes nothing.
    QList<CDeviceTreeNode*> children() const { return mChildren; }
    CDeviceTreeNode* child(int index) const { return mChildren.value(index); }
    int childCount() const { return mChildren.count(); }
    int position(const CDeviceTreeNode* node) const;
    void addChild(CDeviceTreeNode* node);
    bool insertChild(int index, CDeviceTreeNode* node);
    CDeviceTreeNode* takeChild(CDeviceTreeNode* node); // the caller owns it from now on
    bool removeChild(CDeviceTreeNode* node);
    bool removeChild(int index);
    bool removeChildren(int first, int count);
    void removeAllChildren();

private:
    std::unique_ptr<CBaseElement> mElement;
    CDeviceTreeNode* mParent = nullptr;
    QList<CDeviceTreeNode*> mChildren;
};
