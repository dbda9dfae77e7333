#include "CUnitParser.h"

#include <algorithm>

namespace {

const NUnits::SUnitInfo* find(NUnits::EObjectUnit unit, bool* ok)
{
    const NUnits::SUnitInfo* info = NUnits::unitInfo(unit);
    if (ok)
        *ok = info != nullptr;
    return info;
}

} // namespace

NUnits::EObjectUnit CUnitParser::strToUnit(const QString& name, bool* ok)
{
    const auto row = std::find_if(std::begin(NUnits::UNIT_TABLE), std::end(NUnits::UNIT_TABLE),
                                  [&name](const NUnits::SUnitInfo& info) { return name == QLatin1String(info.name); });
    const bool found = row != std::end(NUnits::UNIT_TABLE);
    if (ok)
        *ok = found;
    return found ? static_cast<NUnits::EObjectUnit>(row - std::begin(NUnits::UNIT_TABLE)) : NUnits::UNIT_UNKNOWN;
}

QString CUnitParser::unitToStr(NUnits::EObjectUnit unit, bool* ok)
{
    const NUnits::SUnitInfo* info = find(unit, ok);
    return info ? QString(info->name) : QString();
}

u32 CUnitParser::size(NUnits::EObjectUnit unit, bool* ok)
{
    const NUnits::SUnitInfo* info = find(unit, ok);
    return info ? info->size : 0;
}
