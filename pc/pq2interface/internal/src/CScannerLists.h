// The two lists of the first scanner card: one is written while the other runs. A standard machine has no card; then
// nothing is called and the card is always idle.
#pragma once

#include "Configuration.h"
#include "Layout.h"

#include <map>

class CScannerLists
{
public:
    explicit CScannerLists(const SConfiguration& configuration);

    bool isScannerIdle() const;
    double reach() const; // of the mirrors, in mm to either side of the stage

    void open(); // the list that wasn't open last
    void addHole(const SHole& hole, u32 pulseTime);
    void execute(); // closes and starts the open list, and opens the other; the card must be idle

    // How many holes had no pulse time, by tool: the laser stays off there.
    const std::map<int, int>& holesWithoutPulse() const { return mHolesWithoutPulse; }

private:
    const bool mHasCard;
    const double mScale; // bits a mm
    std::map<int, int> mHolesWithoutPulse;
};

// What a tool's pulse time in µs is in the lists' unit.
u32 listPulseTime(double microseconds);
