// The panels of the simulated machine as lists of named fields. What each field means stands in the panel's header.
#pragma once

#include "NTypes.h"

#include <QString>

#include <atomic>
#include <variant>
#include <vector>

struct SField {
    QString name; // of an array's element: "inputs.0"
    std::variant<std::atomic<u32>*, std::atomic<i32>*, std::atomic<u64>*> value;
};
using Fields = std::vector<SField>;

Fields boardFields(int);
Fields driveFields(int slot);
Fields etherCatFields(int);
Fields slaveFields(int position);
