// The drive commands that move two drives along a line or an arc.
//
// Both run the same positioning along the path, planned by the first drive. The `ipm_*` fields of each say how it turns
// the way along the path into its own set point (sgpositioning.cpp).
#include "drive.h"

#include "commandline.h"
#include "drivechecks.h"
#include "log.h"
#include "mathematics.h"
#include "sg.h"

#include <cmath>

namespace DV {

using namespace TG;
using NCmdLine::cDebugErrors;

namespace {

// Nothing may be written for a path before both drives are sure to run it: it would bend the move that they are on.
u32 checkPair(int drive1, int drive2)
{
    if (drive1 == drive2)
        return eERR_IllegalDriveNo;
    for (const int drive : { drive1, drive2 })
        if (const u32 error = checkStart(drive))
            return error;
    for (const int drive : { drive1, drive2 }) {
        const u32 error = withDrive(drive, [&](const tsDriveData& data) -> u32 {
            if (data.sg_function != SG_STATE_Hold)
                return refuseAsBusy(drive);
            return data.sg_cmd != SG::eCmd_None ? eERR_SG_CmdBusy : eERR_None;
        });
        if (error != 0)
            return error;
    }
    return 0;
}

u32 launchPath(tsDriveData& first, tsDriveData& second, i64 length, i64 velocity)
{
    // Here a velocity of 0 is what the limits have left, and doesn't stand for the profile's.
    const u32 error =
        velocity != 0 ? launchPositioning(first, first.sg_s_out + length, velocity) : u32 { eERR_VelocityOutOfLimits };
    for (tsDriveData* data : { &first, &second })
        if (data->sg_function != SG_STATE_Pos) // it hasn't started, so it won't clear this when it ends
            data->ipm_Mode = eIPM_NoInterpolation;
    return error;
}

// --- Line ---

// One drive's share of a line. Both factors have 16 fraction bits.
struct Share {
    tsDriveData& data;
    i64 target;
    i64 ofPath; // its way for a way along the path
    i64 toPath; // and the other way round

    Share(tsDriveData& record, i64 end, i64 increments, i64 length)
        : data(record),
          target(end),
          ofPath(divide(increments * 0x10000, length)),
          toPath(divide(length * 0x10000, increments))
    {
    }

    // A velocity or an acceleration of this drive, as one along the path.
    i64 alongPath(i64 value) const { return magnitude(limited(i128 { toPath } * (value >> 16))); }

    bool isTooFast(i64 velocity) const
    {
        return magnitude(limited(i128 { velocity >> 16 } * ofPath)) > data.VelocityMax;
    }

    void prepare(int partner, i64 length) const
    {
        data.ipm_s_Start = data.sg_s_out;
        data.ipm_s_End = data.ipm_s_Dest = target;
        data.ipm_Scale = ofPath;
        data.ipm_s_Error = target - (data.sg_s_out + ofPath * length * 0x10000);
        data.ipm_ErrScale = data.ipm_s_Error / length;
        data.ipm_SlaveAxis = static_cast<u16>(partner);
        data.ipm_Dir = 1;
        data.ipm_Mode = eIPM_VECTOR;
    }
};

i64 velocityOnLine(const Share& x, const Share& y, i64 velocity)
{
    if (velocity == 0)
        velocity = smaller(x.alongPath(x.data.pg_v_spt), y.alongPath(y.data.pg_v_spt));
    if (x.isTooFast(velocity)) {
        velocity = x.alongPath(x.data.VelocityMax);
        Log::trace(NCmdLine::cDebugInformation, "\nI Bahngeschwindigkeit zu hoch fuer Master-Achse\n");
    }
    if (y.isTooFast(velocity)) {
        velocity = y.alongPath(y.data.VelocityMax);
        Log::trace(NCmdLine::cDebugInformation, "\nI Bahngeschwindigkeit zu hoch fuer Slave-Achse\n");
    }
    return magnitude(velocity);
}

// For a line on which the other drive has no way to go.
using Positioning = u32 (*)(int drive, i64 target, i64 velocity);

u32 goAlongAxis(Positioning go, int drive, const tsDriveData& data, i64 target, i64 velocity)
{
    return go(drive, target, smaller(velocity != 0 ? velocity : data.pg_v_spt, data.VelocityMax));
}

// --- Arc ---

// As seen by one drive: the radius times a function of the angle, which runs from `from` to `to`.
struct Circle {
    double radius, from, to; // mm, radians
    double factor;           // mm for one step of a position

    i64 nearest(double millimetres) const { return nearestPosition(millimetres / factor); }

    void prepare(tsDriveData& data, EInterpolationMode mode, int partner, bool direction) const
    {
        const auto function = [&](double angle) {
            return mode == eIPM_ARC_Sinus ? std::sin(angle) : std::cos(angle) - 1;
        };
        data.ipm_Dir = direction;
        data.ipm_SlaveAxis = static_cast<u16>(partner);
        data.ipm_s_Radius = nearest(radius);
        data.ipm_s_Offset = nearest(radius * from);
        data.ipm_s_Start = nearest(function(from) * radius);
        data.ipm_s_End = nearest(function(to) * radius);
        data.ipm_Mode = mode;
    }
};

// At most so fast that the acceleration toward the centre, v² / r, is one that both drives may have.
i64 velocityOnArc(const tsDriveData& x, const tsDriveData& y, i64 radius, i64 velocity)
{
    const i64 wanted =
        velocity == 0 ? smaller(x.pg_v_spt, y.pg_v_spt) : smaller(smaller(x.VelocityMax, y.VelocityMax), velocity);
    const i64 acceleration = larger(smaller(x.pg_a_spt, y.pg_a_spt), 0);
    const i64 square = limited(i128 { wholeIncrements(radius) } * (acceleration >> 16));
    return smaller(wanted, static_cast<i64>(root_2_64_3(static_cast<u64>(square)) << 24));
}

u32 runVector(int drive1, int drive2, i64 target1, i64 target2, i64 velocity, Positioning go)
{
    tsDriveData* first = findDrive(drive1);
    tsDriveData* second = findDrive(drive2);
    if (first == nullptr || second == nullptr) {
        Log::trace(cDebugErrors, "\nE Drive.Vector, illegal drive no");
        return eERR_IllegalDriveNo;
    }
    if (DCMD_isValidPosition(drive1, target1) != 0 || DCMD_isValidPosition(drive2, target2) != 0)
        return eERR_PositionOutOfLimits;

    const i64 dx = wholeIncrements(target1 - first->sg_s_out);
    const i64 dy = wholeIncrements(target2 - second->sg_s_out);
    if (dx == 0)
        return goAlongAxis(go, drive2, *second, target2, velocity);
    if (dy == 0)
        return goAlongAxis(go, drive1, *first, target1, velocity);
    const i64 length = static_cast<i64>(root_2_64_3(static_cast<u64>(dx * dx + dy * dy)));
    if (length > NTypes::I32_MAX)
        return eERR_PositionOutOfLimits;
    if (const u32 error = checkPair(drive1, drive2))
        return error;

    const Share x(*first, target1, dx, length);
    const Share y(*second, target2, dy, length);
    first->pg_v_spt = velocityOnLine(x, y, velocity);
    first->pg_a_spt = smaller(x.alongPath(first->pg_a_spt), y.alongPath(second->pg_a_spt));
    x.prepare(drive2, length);
    y.prepare(drive2, length);
    return launchPath(*first, *second, length * cIncrement, first->pg_v_spt);
}

} // namespace

u32 DCMD_doVector(int drive1, int drive2, i64 target1, i64 target2, i64 velocity)
{
    return runVector(drive1, drive2, target1, target2, velocity, DCMD_goPosition);
}

u32 startVector(int drive1, int drive2, i64 target1, i64 target2, i64 velocity)
{
    return withDrive(drive1, [&](tsDriveData& data) {
        const i64 ownVelocity = data.pg_v_spt;
        const i64 ownAcceleration = data.pg_a_spt;
        const u32 error = runVector(drive1, drive2, target1, target2, velocity, DCMD_startPositioning);
        data.pg_v_spt = ownVelocity;
        data.pg_a_spt = ownAcceleration;
        return error;
    });
}

// With `direction` the path is run backwards, which turns the arc round its start by half a circle.
u32 startArc(int drive1, int drive2, double radius, double angle1, double angle2, bool direction, i64 velocity)
{
    tsDriveData* first = findDrive(drive1);
    tsDriveData* second = findDrive(drive2);
    if (first == nullptr || second == nullptr) {
        Log::trace(cDebugErrors, "\nARC, illegal drive no");
        return eERR_IllegalDriveNo;
    }
    const double sweep = std::fabs(angle1 - angle2);
    const double from = direction ? -angle1 : angle1;
    const Circle circle { radius, from, from + sweep, psUnits[drive1].Factors[NUnits::UNIT_S_INC_32x32] };
    const double reach = radius * (std::fabs(from) + sweep + 2) / circle.factor; // bounds every number of the arc
    if (radius < 0 || circle.factor <= 0 || !fitsFixedPoint(reach))
        return eERR_DriveParameterFault;
    if (const u32 error = checkPair(drive1, drive2))
        return error;

    circle.prepare(*first, eIPM_ARC_CoSinus, drive2, direction);
    circle.prepare(*second, eIPM_ARC_Sinus, drive2, direction);
    const i64 length = circle.nearest(direction ? -sweep * radius : sweep * radius);
    return launchPath(*first, *second, length, velocityOnArc(*first, *second, circle.nearest(radius), velocity));
}

u32 DCMD_doArc(int drive1, int drive2, double radius, double angle1, double angle2, bool direction, i64 velocity)
{
    const u32 error = startArc(drive1, drive2, radius, angle1, angle2, direction, velocity);
    return error != 0 ? error : DCMD_waitInPosition(drive1);
}

} // namespace DV
