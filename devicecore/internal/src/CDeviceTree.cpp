#include "CDeviceTree.h"

#include "CDeviceElement.h"
#include "Fill.h"

#include <QCoreApplication>
#include <QRegularExpression>

CDeviceTree::CDeviceTree() : mRoot(std::make_unique<CDeviceTreeNode>())
{
    mRoot->setData(new CBaseElement);
}

CDeviceTree::CDeviceTree(const CDeviceTree& other) : mRoot(other.mRoot->clone()) { }

CDeviceTree::~CDeviceTree() = default;

CDeviceTree& CDeviceTree::operator=(const CDeviceTree& other)
{
    mRoot.reset(other.mRoot->clone());
    return *this;
}

CDeviceTreeNode* CDeviceTree::createGroupNode(const CDeviceList& list)
{
    auto* element = new CBaseElement;
    element->setName(list.source());
    auto* node = new CDeviceTreeNode;
    node->setData(element);
    return node;
}

CDeviceTreeNode* CDeviceTree::createDeviceNode(const CDeviceItem& device, int listIndex)
{
    QString name = device.name();
    validateDeviceName(name);

    auto* element = new CDeviceElement;
    element->setName(name);
    element->setSerial(device.serial());
    element->setHardwareId(device.hardwareId());
    element->setConfigurationName(device.configurationName());
    element->setDeviceClass(device.deviceClass());
    element->setHostAddressType(device.hostAddressType());
    element->setHostAddress(device.hostAddress());
    element->setPort(device.port());
    element->setPreferredDeviceListNumber(listIndex);

    const QMap<u8, CSubDeviceItem> subDevices = device.subDevices();
    for (auto item = subDevices.cbegin(); item != subDevices.cend(); ++item) {
        const QString word = QCoreApplication::translate("CDeviceTree", "Sub-Device");
        const QString standardName = word + QLatin1Char(' ') + QString::number(item.key());
        CSubDeviceElement subDevice;
        if (device.deviceClass() == NDeviceConf::E_CLASS_PQ2)
            subDevice = CSubDeviceVX2Element();
        else
            subDevice = CSubDeviceVX3Element();
        subDevice.setName(item->name().isEmpty() ? standardName : item->name());
        element->insertSubDevice(subDevice, item.key());
    }

    auto* node = new CDeviceTreeNode;
    node->setData(element);
    return node;
}

void CDeviceTree::createTree(const QList<CDeviceList>& lists)
{
    clear();
    for (int i = 0; i < lists.count(); ++i) {
        CDeviceTreeNode* group = createGroupNode(lists.at(i));
        mRoot->addChild(group);
        for (const CDeviceItem& device : lists.at(i).devices())
            group->addChild(createDeviceNode(device, i));
    }
}

void CDeviceTree::clear()
{
    mRoot->removeAllChildren();
}

QList<CDeviceTreeNode*> CDeviceTree::deviceNodes(const CDeviceTreeNode* start) const
{
    QList<CDeviceTreeNode*> nodes;
    if (!start)
        return nodes;
    for (CDeviceTreeNode* child : start->children()) {
        if (child->type() == CDeviceTreeNode::eNodeDevice)
            nodes.append(child);
        else if (child->type() == CDeviceTreeNode::eNodeGroup)
            nodes += deviceNodes(child);
    }
    return nodes;
}

CDeviceTreeNode* CDeviceTree::deviceNode(u32 serial) const
{
    return deviceNode(serial, root());
}

CDeviceTreeNode* CDeviceTree::deviceNode(u32 serial, const CDeviceTreeNode* start) const
{
    for (CDeviceTreeNode* node : deviceNodes(start))
        if (node->data()->toBaseDevicePtr()->serial() == serial)
            return node;
    return nullptr;
}

void CDeviceTree::validateDeviceName(QString& name) const
{
    static const QRegularExpression cNumber(QStringLiteral(" \\([0-9]+\\)$"));
    QStringList names;
    int devicesOfThatName = 0; // those with a number included
    for (const CDeviceTreeNode* node : deviceNodes(root())) {
        names.append(node->data()->name());
        if (node->data()->name().remove(cNumber).compare(name, Qt::CaseInsensitive) == 0)
            ++devicesOfThatName;
    }

    // The number of devices may itself be in use, for example when one of them has gone since.
    const QString wanted = name;
    for (int i = qMax(1, devicesOfThatName); names.contains(name, Qt::CaseInsensitive); ++i)
        name = fill("%1 (%2)", wanted, i);
}
