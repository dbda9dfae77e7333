// A tree of values: each node holds one value, or none yet, and owns its children. For a pointer type the node owns the
// pointer, not what it points to. One thread at a time builds and reads a tree.
#pragma once

#include <QList>
#include <QtGlobal>

#include <memory>

template<typename T>
class CTreeNode
{
public:
    CTreeNode() = default;

    // Doesn't take the node out of its parent's list: children are deleted through their parent only.
    virtual ~CTreeNode()
    {
        mData.reset();
        qDeleteAll(mChildren);
    }

    Q_DISABLE_COPY(CTreeNode)

    // A deep copy without a parent; it always holds a value, T() where this node has none.
    virtual CTreeNode<T>* clone() const
    {
        auto copy = std::make_unique<CTreeNode<T>>();
        copy->setData(dataRef());
        for (const CTreeNode<T>* child : children())
            copy->addChild(child->clone());
        return copy.release();
    }

    virtual T data() const { return dataRef(); }
    virtual T* dataPtr() const { return mData.get(); } // null without a value
    virtual const T& dataRef() const { return mData ? *mData : empty(); }

    virtual CTreeNode<T>* parent() const { return mParent; }
    virtual QList<CTreeNode<T>*> children() const { return mChildren; }
    virtual CTreeNode<T>* child(int row) const { return mChildren.value(row, nullptr); }
    virtual int childCount() const { return mChildren.size(); }

    // Position among the parent's children; 0 for a root, -1 when the parent has children but not this one.
    virtual int row() const
    {
        if (!mParent)
            return 0;
        const QList<CTreeNode<T>*> siblings = mParent->children();
        return siblings.isEmpty() ? 0 : siblings.indexOf(const_cast<CTreeNode<T>*>(this));
    }

    virtual bool isValid() const { return mData != nullptr; } // also true for a value that equals T()

    virtual void setData(const T& value)
    {
        if (mData)
            *mData = value;
        else
            mData = std::make_unique<T>(value);
    }

    virtual void setParent(CTreeNode<T>* parent) { mParent = parent; } // touches no list of children

    // Takes ownership. A child of another node has to be taken out there first.
    virtual void addChild(CTreeNode<T>* child)
    {
        child->setParent(this);
        mChildren.append(child);
    }

    virtual bool insertChild(CTreeNode<T>* child, int row)
    {
        if (!child || row < 0 || row > childCount())
            return false;
        child->setParent(this);
        mChildren.insert(row, child);
        return true;
    }

    // Hands the child to the caller; null when it isn't one.
    virtual CTreeNode<T>* takeChild(CTreeNode<T>* child)
    {
        if (!mChildren.removeOne(child))
            return nullptr;
        child->setParent(nullptr);
        return child;
    }

    virtual bool removeChild(CTreeNode<T>* child)
    {
        if (!mChildren.removeOne(child))
            return false;
        delete child;
        return true;
    }

    virtual bool removeChild(int row)
    {
        if (row < 0 || row >= childCount())
            return false;
        delete mChildren.takeAt(row);
        return true;
    }

    virtual bool removeChildren(int row, int count)
    {
        if (row < 0 || count > childCount() - row)
            return false;
        for (int i = 0; i < count; ++i)
            delete mChildren.takeAt(row);
        return true;
    }

    virtual bool removeAllChildren()
    {
        qDeleteAll(mChildren);
        mChildren.clear();
        return true;
    }

    // What a node without a value shows.
    const T& empty() const
    {
        static const T cValue {};
        return cValue;
    }

private:
    std::unique_ptr<T> mData;
    CTreeNode<T>* mParent = nullptr;
    QList<CTreeNode<T>*> mChildren; // owned
};
