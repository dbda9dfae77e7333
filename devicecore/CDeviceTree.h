// The devices that the device lists report, as a tree: a root, below it a group for each list, below it the devices.
// The drives are in the elements of their devices. Derived trees can put elements of their own into it.
#pragma once

#include "CDeviceList.h"
#include "CDeviceTreeNode.h"

class Z7_EXPORT CDeviceTree
{
public:
    CDeviceTree();
    CDeviceTree(const CDeviceTree& other);
    CDeviceTree& operator=(const CDeviceTree& other);
    virtual ~CDeviceTree();

    bool operator==(const CDeviceTree& other) const { return *mRoot == *other.mRoot; } // as nodes: the same ones
    bool operator!=(const CDeviceTree& other) const { return !(*this == other); }

    // The caller owns the new nodes. The list index becomes the device's preferred list.
    virtual CDeviceTreeNode* createGroupNode(const CDeviceList& list);
    virtual CDeviceTreeNode* createDeviceNode(const CDeviceItem& device, int listIndex);
    virtual void createTree(const QList<CDeviceList>& lists); // in place of the old one

    CDeviceTreeNode* root() const { return mRoot.get(); }
    void clear(); // all but the root

    // All devices below a node, and the first one with that serial number.
    QList<CDeviceTreeNode*> deviceNodes(const CDeviceTreeNode* start) const;
    CDeviceTreeNode* deviceNode(u32 serial) const;
    CDeviceTreeNode* deviceNode(u32 serial, const CDeviceTreeNode* start) const;

    // Adds a number to a name that a device of the tree already has, in any case: "Drive" becomes "Drive (1)".
    void validateDeviceName(QString& name) const;

private:
    std::unique_ptr<CDeviceTreeNode> mRoot;
};
