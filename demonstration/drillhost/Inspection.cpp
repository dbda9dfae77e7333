// A shot belongs to the hole that is nearest to it.
#include "Inspection.h"

#include <QLineF>

#include <algorithm>

SInspection inspect(const Spots& holes, const Spots& shots)
{
    SInspection result;
    std::vector<std::vector<double>> pulsesAt(holes.size());
    for (const SSpot& shot : shots) {
        const auto distance = [&](const SSpot& hole) { return QLineF(hole.place, shot.place).length(); };
        const auto hole = std::min_element(holes.begin(), holes.end(),
                                           [&](const SSpot& a, const SSpot& b) { return distance(a) < distance(b); });
        if (hole == holes.end())
            break;
        result.largestDeviation = std::max(result.largestDeviation, distance(*hole));
        if (distance(*hole) <= cHoleTolerance)
            pulsesAt[size_t(hole - holes.begin())].push_back(shot.pulseTime);
    }
    for (size_t i = 0; i < holes.size(); ++i)
        result.goodHoles += pulsesAt[i].size() == 1 && pulsesAt[i].front() == holes[i].pulseTime;
    return result;
}
