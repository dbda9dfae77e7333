// Names and sizes of the units, as texts for Qt (the table itself is in NUnits.h). `ok` may be null everywhere.
#pragma once

#include "NUnits.h"
#include "z7Export.h"

#include <QString>

class Z7_EXPORT CUnitParser
{
public:
    static NUnits::EObjectUnit strToUnit(const QString& name, bool* ok = nullptr); // UNIT_UNKNOWN if there is none
    static QString unitToStr(NUnits::EObjectUnit unit, bool* ok = nullptr);
    static u32 size(NUnits::EObjectUnit unit, bool* ok = nullptr); // bytes of one value
};
