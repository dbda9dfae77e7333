#include "CScannerLists.h"

#include "CPQ2_Data.h"
#include "saturated.h"
#include "z7tScannerCard.h"

#include <cmath>

namespace {

constexpr u32 cCard = 1;
constexpr double cListTimeUnit = 10; // µs

u32 openList = 2; // alternates from one production to the next, too

} // namespace

u32 listPulseTime(double microseconds)
{
    return saturated<u32>(microseconds / cListTimeUnit);
}

CScannerLists::CScannerLists(const SConfiguration& configuration)
    : mHasCard(configuration.CncType == eLaserSystem), mScale(configuration.HEAD[0].SCALE)
{
}

bool CScannerLists::isScannerIdle() const
{
    u32 status = 0;
    u32 position = 0;
    if (mHasCard)
        n_get_status(cCard, &status, &position);
    return status == 0;
}

double CScannerLists::reach() const
{
    return cScannerReach / std::abs(mScale);
}

void CScannerLists::open()
{
    if (!mHasCard)
        return;
    openList = openList == 1 ? 2 : 1;
    n_set_start_list_pos(cCard, openList, 0);
    n_activate_fly_2d(cCard, cEncoderScale, cEncoderScale);
}

void CScannerLists::addHole(const SHole& hole, u32 pulseTime)
{
    if (!mHasCard)
        return;
    n_jump_abs(cCard, saturated<i32>(mScale * hole.x), saturated<i32>(mScale * hole.y));
    n_laser_on_list(cCard, pulseTime);
    if (pulseTime == 0)
        ++mHolesWithoutPulse[hole.tool];
}

void CScannerLists::execute()
{
    if (!mHasCard)
        return;
    n_set_end_of_list(cCard);
    n_execute_list(cCard, openList);
    open();
}
