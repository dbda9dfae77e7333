// Compares what the laser has fired with the holes that were wanted.
#pragma once

#include <QPointF>

#include <vector>

// A hole that is wanted, or a shot.
struct SSpot {
    QPointF place;    // mm
    double pulseTime; // µs
};
using Spots = std::vector<SSpot>;

struct SInspection {
    int goodHoles = 0;           // hit exactly once, with their own pulse time
    double largestDeviation = 0; // mm, of a shot from the nearest hole
};

constexpr double cHoleTolerance = 0.005; // mm

SInspection inspect(const Spots& holes, const Spots& shots);
