// Tree nodes and who owns their children.
#include <gtest/gtest.h>
#include <limits>

#include "CTreeNode.h"

namespace {

using TNode = CTreeNode<int>;

// A root without a value and children with the values 0, 1, 2, 3.
class TreeNode : public testing::Test
{
protected:
    TreeNode()
    {
        for (int value = 0; value < 4; ++value) {
            auto* child = new TNode;
            child->setData(value);
            mRoot.addChild(child);
        }
    }

    static QList<int> values(const TNode& node)
    {
        QList<int> values;
        for (const TNode* child : node.children())
            values.append(child->data());
        return values;
    }

    TNode mRoot;
};

} // namespace

TEST_F(TreeNode, RemovesChildrenOnlyInsideItsRange)
{
    constexpr int cMost = std::numeric_limits<int>::max();
    EXPECT_FALSE(mRoot.removeChildren(3, 2));
    EXPECT_FALSE(mRoot.removeChildren(1, cMost));
    EXPECT_FALSE(mRoot.removeChildren(-1, 1));
    EXPECT_TRUE(mRoot.removeChildren(2, 0));
    EXPECT_EQ(mRoot.childCount(), 4);

    EXPECT_TRUE(mRoot.removeChildren(1, 2));
    EXPECT_EQ(values(mRoot), QList<int>({ 0, 3 }));
    EXPECT_FALSE(mRoot.removeChild(2));
    EXPECT_TRUE(mRoot.removeChild(0));
    EXPECT_EQ(values(mRoot), QList<int>({ 3 }));
}

TEST_F(TreeNode, HandsAChildOverAndTakesItBackElsewhere)
{
    TNode* child = mRoot.takeChild(mRoot.child(1));
    EXPECT_EQ(child->parent(), nullptr);
    EXPECT_EQ(mRoot.takeChild(child), nullptr);
    EXPECT_FALSE(mRoot.removeChild(child));
    EXPECT_EQ(mRoot.child(1)->row(), 1);

    EXPECT_FALSE(mRoot.insertChild(child, 4));
    EXPECT_FALSE(mRoot.insertChild(nullptr, 0));
    EXPECT_TRUE(mRoot.insertChild(child, 3));
    EXPECT_EQ(child->row(), 3);
    EXPECT_EQ(values(mRoot), QList<int>({ 0, 2, 3, 1 }));
}

TEST_F(TreeNode, KnowsItsRowAlsoWhenItsParentDoesNotListIt)
{
    TNode stranger;
    EXPECT_EQ(stranger.row(), 0);
    stranger.setParent(&mRoot);
    EXPECT_EQ(stranger.row(), -1);
    mRoot.removeAllChildren();
    EXPECT_EQ(stranger.row(), 0);
}

TEST_F(TreeNode, ClonesTheWholeTreeAndGivesEveryNodeAValue)
{
    mRoot.child(2)->addChild(new TNode);
    EXPECT_FALSE(mRoot.isValid());
    EXPECT_EQ(mRoot.dataPtr(), nullptr);

    const std::unique_ptr<TNode> copy(mRoot.clone());
    mRoot.removeAllChildren();
    EXPECT_TRUE(copy->isValid());
    EXPECT_EQ(copy->data(), 0);
    EXPECT_EQ(values(*copy), QList<int>({ 0, 1, 2, 3 }));
    EXPECT_EQ(values(*copy->child(2)), QList<int>({ 0 }));
}
