// The content of a value file in memory.
#pragma once

#include <QHash>
#include <QMap>

#include <map>

#include "CParamTreeNodeImpl.h"
#include "CParamVal.h"

using TValues = QHash<QString, CParamVal>; // by name

// The tree has the order and the groups, the table the values. Several nodes may have one name, and so one value.
struct SSubDeviceParameters {
    std::unique_ptr<CParamTreeNodeImpl> root; // never null
    TValues values;
};

using TParameterSet = std::map<u8, SSubDeviceParameters>; // of one hardware id, by sub-device id
using TParameterSets = std::map<QString, TParameterSet>;  // by hardware id

// One for all hardware ids.
struct SSubDeviceTable {
    QMap<u8, NParamDef::ESubDeviceTypes> types;
    QMap<u8, QString> names;
};

// Creates a missing one, with its root.
inline SSubDeviceParameters& subDeviceOf(TParameterSet& set, u8 id)
{
    SSubDeviceParameters& subDevice = set[id];
    if (!subDevice.root)
        subDevice.root = CParamTreeNodeImpl::createRoot(id);
    return subDevice;
}

inline QStringList hardwareIdsOf(const TParameterSets& sets)
{
    QStringList ids;
    for (const auto& entry : sets)
        ids.append(entry.first);
    return ids;
}
