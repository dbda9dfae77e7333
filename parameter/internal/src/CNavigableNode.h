// A tree node that host programs walk through an interface. All nodes of a tree are of the class Self.
#pragma once

#include "CTreeNode.h"

template<class Self, class Data, class Interface>
class CNavigableNode : public CTreeNode<Data>, public Interface
{
public:
    explicit CNavigableNode(const Data& data) { CTreeNode<Data>::setData(data); }

    Interface* rootPtr() override { return parentPtr() ? parentPtr()->rootPtr() : this; }
    Interface* parentPtr() const override { return static_cast<Self*>(this->parent()); }
    int siblingNo() const override { return this->row(); }
    int childCnt() const override { return this->childCount(); }
    using Interface::childPtr;
    Interface* childPtr(int index) const override { return childNode(index); }

    Self* childNode(int index) const { return static_cast<Self*>(this->child(index)); }

    Self* append(std::unique_ptr<Self> node)
    {
        this->addChild(node.get());
        return node.release();
    }
};
