// The tree in which device lists are shown, and the names of its nodes.
#include "CDeviceElement.h"
#include "CDeviceTree.h"

#include <gtest/gtest.h>

namespace {

CDeviceItem device(u32 serial, const QString& name, NDeviceConf::EDeviceClass deviceClass = NDeviceConf::E_CLASS_VX3)
{
    CDeviceItem item;
    item.setSerial(serial);
    item.setName(name);
    item.setDeviceClass(deviceClass);
    item.setSubDevices({ { u8(3), CSubDeviceItem(3, "") }, { u8(1), CSubDeviceItem(1, "X") } });
    return item;
}

CDeviceList list(const QString& source, const QList<CDeviceItem>& items)
{
    QMap<u32, CDeviceItem> devices;
    for (const CDeviceItem& item : items)
        devices.insert(item.serial(), item);
    CDeviceList list;
    list.setSource(source);
    list.setDevices(devices);
    return list;
}

QStringList names(const CDeviceTree& tree)
{
    QStringList names;
    for (const CDeviceTreeNode* node : tree.deviceNodes(tree.root()))
        names << node->parent()->data()->name() + "/" + node->data()->name();
    return names;
}

} // namespace

TEST(DeviceTree, GroupsTheDevicesOfEachListUnderNamesOfTheirOwn)
{
    CDeviceTree tree;
    tree.createTree({ list("hall 1", { device(9, "Drive"), device(2, "Saw", NDeviceConf::E_CLASS_PQ2) }),
                      list("hall 2", { device(3, "drive"), device(4, "Drive") }) });
    EXPECT_EQ(names(tree), QStringList({ "hall 1/Saw", "hall 1/Drive", "hall 2/drive (1)", "hall 2/Drive (2)" }));

    const CDeviceElement saw = tree.deviceNode(2)->data()->toDevice();
    EXPECT_TRUE(saw.subDevice(1).isVX2());
    EXPECT_EQ(saw.subDevice(3).name(), "Sub-Device 3");
    EXPECT_EQ(tree.deviceNode(4)->data()->toDevice().preferredDeviceListNumber(), 1);
    EXPECT_EQ(tree.deviceNode(5), nullptr);

    CDeviceTree copy(tree);
    EXPECT_NE(copy, tree);
    tree.clear();
    EXPECT_EQ(names(copy).count(), 4);
    copy = *&copy;
    EXPECT_EQ(copy.deviceNode(2)->data()->toDevice(), saw);
}

TEST(DeviceTree, GivesNoNameTwice)
{
    const struct {
        QStringList inTree;
        const char* wanted;
        const char* given;
    } cases[] = {
        { { "Drive (1)" }, "Drive", "Drive" },
        { { "Drive", "Drive (1)" }, "drive", "drive (2)" },
        { { "Drive", "Drive (2)" }, "Drive", "Drive (3)" }, // the second of three has gone
        { { "Drive (1)" }, "Drive (1)", "Drive (1) (1)" },
    };
    for (const auto& row : cases) {
        QList<CDeviceItem> items;
        for (const QString& name : row.inTree)
            items << device(static_cast<u32>(items.count()), name);
        CDeviceTree tree;
        tree.createTree({ list("", items) });
        QString name = row.wanted;
        tree.validateDeviceName(name);
        EXPECT_EQ(name, row.given);
    }
}

TEST(DeviceTreeNode, ChangesOnlyWhatIsThere)
{
    CDeviceTreeNode parent;
    QList<CDeviceTreeNode*> nodes;
    for (int i = 0; i < 4; ++i) {
        nodes << new CDeviceTreeNode;
        parent.addChild(nodes.last());
    }
    EXPECT_FALSE(parent.removeChildren(3, 2));
    EXPECT_TRUE(parent.removeChildren(2, 0));
    EXPECT_EQ(parent.children(), nodes);
    EXPECT_TRUE(parent.removeChildren(1, 2));
    EXPECT_EQ(parent.children(), QList<CDeviceTreeNode*>({ nodes[0], nodes[3] }));

    const std::unique_ptr<CDeviceTreeNode> taken(parent.takeChild(nodes[0]));
    EXPECT_EQ(taken->parent(), nullptr);
    EXPECT_EQ(taken->position(), -1);
    EXPECT_EQ(parent.takeChild(nodes[0]), nullptr);
    EXPECT_FALSE(parent.insertChild(2, taken.get()));
    EXPECT_FALSE(parent.removeChild(1));
    EXPECT_EQ(nodes[3]->position(), 0);
}
