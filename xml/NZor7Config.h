// What the configuration readers deliver: plain records, and one map type for each kind of file.
#pragma once

#include <QDate>
#include <QList>
#include <QMap>
#include <QMetaType>
#include <QString>

#include "CTreeNode.h"
#include "NObjectData.h"
#include "NTypes.h"
#include "NUnits.h"
#include "z7Export.h"

namespace NZor7Config {

// The head of any configuration file.
struct SMetaData {
    QDate date;
    QString author;
    QString comment;
};

// ---- Shared-memory layout: areas by name, their blocks by number ----

struct SBlock {
    u32 id = 0;
    QString name;
    u32 size = 0; // bytes
};

struct SSharedMemory {
    QString id; // name of the area
    QString mode;
    QMap<u32, SBlock> blocks;
};

using TSharedMemoryMap = QMap<QString, SSharedMemory>;

// ---- Object server: where the objects of each dictionary lie in shared memory ----

struct SObjectMapping {
    QString name;
    QString sharedMemory;                 // name of the area that holds the object
    NObjectData::SObjectData object = {}; // ready for the dictionary, but for shmId, which the reader leaves 0
};

struct SDictionary {
    u32 id = 0;
    QString name;
    QMultiMap<u32, SObjectMapping> objects; // by object id; an id repeats when several Dictionary elements define it
};

using TMappingDictionaryMap = QMap<u32, SDictionary>;

// ---- Application objects: the same dictionaries as trees of groups and objects, as a person reads them ----

enum ENodeType : i32 { eNodeRoot = 0, eNodeGroup = 1, eNodeObject = 2 };

struct Z7_EXPORT SNode {
    explicit SNode(ENodeType type = eNodeRoot) : nodeType(type) { }
    virtual ~SNode();
    Q_DISABLE_COPY(SNode)

    ENodeType nodeType;
};

struct Z7_EXPORT SGroup : SNode {
    SGroup() : SNode(eNodeGroup) { }
    ~SGroup() override;

    QString name;
};

struct SBit {
    QString name;
    bool invert = false;
};

struct Z7_EXPORT SObject : SNode {
    SObject() : SNode(eNodeObject) { }
    ~SObject() override; // deletes the maps and lists below

    u32 id = 0xFFFFFFFF;
    QString name;
    NUnits::EObjectUnit unit = {};
    u32 dimension = 1;
    u32 arrayLength = 1;
    QMap<u32, SBit>* bitSet = nullptr;       // by bit position; null without bits
    QMap<i64, QString>* enumItems = nullptr; // by value; null without items
    QString minValue;                        // as written in the file
    QString maxValue;
    QString defaultValue;
    QList<u32>* minObjects = nullptr; // ids of objects that hold a lower limit; null without any
    QList<u32>* maxObjects = nullptr;
    u16 readLevel = 1;
    u16 writeLevel = 1;
    u16 visibleLevel = 1;
};

struct SAppDictionary {
    u32 id = 0;
    QString name;

    // Copies of the record share the tree, and the reader never deletes it: whoever takes it from confData() does,
    // node values included.
    CTreeNode<SNode*>* root = nullptr;
};

using TAppDictionaryMap = QMap<u32, SAppDictionary>;

// ---- Device list: controllers by serial number, their drives by id ----

struct SSubDevice {
    u8 id = 0;
    QString name;
    u16 port = 0;
};

struct SDevice {
    u32 serialNumber = 0;
    QString name;
    QString host;
    u16 port = 0;
    QMap<u8, SSubDevice> subDevices;
};

using TDeviceMap = QMap<u32, SDevice>;

} // namespace NZor7Config

Q_DECLARE_METATYPE(NZor7Config::TSharedMemoryMap)
Q_DECLARE_METATYPE(NZor7Config::TMappingDictionaryMap)
Q_DECLARE_METATYPE(NZor7Config::TAppDictionaryMap)
Q_DECLARE_METATYPE(NZor7Config::TDeviceMap)
