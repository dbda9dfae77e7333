// Runs a jerk-limited positioning (jerkprofile.h), whose target and velocity may change on the way.
//
// A change waits for the plateau. One that comes after it, or asks for a target too near to stop at, lets the move come
// to rest in the wrong place, and a new one starts from there.
#include "sgstates.h"

#include "commandline.h"
#include "drivechecks.h"
#include "errorcodes.h"
#include "jerkprofile.h"
#include "jlunits.h"
#include "log.h"
#include "mathematics.h"

#include <algorithm>
#include <atomic>
#include <cmath>

namespace SG {

using namespace TG;
using namespace JLUnits;
using JerkProfile::cEnd;
using JerkProfile::cPlateau;
using JerkProfile::Limits;
using NCmdLine::cDebugErrors;
using NCmdLine::cDebugInformation;

namespace {

constexpr double cSampleWithMargin = 0.0006; // s; for the limits of what an output may change by
constexpr double cSampleCubed = 1.25e-10;

constexpr u8 cToggleNewVelocity = 1 << 5; // bits of SG_JL_toggle
constexpr u8 cToggleNewEnd = 1 << 6;
constexpr u8 cErrorVelocityStep = 2; // values of SG_JL_error; steps of the acceleration count it up
constexpr u8 cErrorPositionStep = 3;

std::atomic<u32> ccnt { 0 }; // samples of all drives since a target was last missed; only for the log

// --- Planning ---

Limits limitsOf(const tsDriveData& drive, double v_def)
{
    const double kept = drive.SG_JL_v_def > 0 ? drive.SG_JL_v_def : static_cast<double>(drive.pg_v_spt) * cVelocity;
    return { v_def > 0 ? v_def : kept, static_cast<double>(drive.pg_a_spt) * cAcceleration,
             static_cast<double>(drive.pg_j_spt) * cJerk };
}

u32 check(double s_dest, const Limits& limits)
{
    if (!fitsFixedPoint(s_dest / cPosition))
        return eERR_PositionOutOfLimits;
    if (!(limits.v > 0) || !fitsFixedPoint(limits.v / cVelocity))
        return eERR_VelocityOutOfLimits;
    if (limits.a <= 0)
        return eERR_AccelerationOutOfLimits;
    return limits.j <= 0 ? eERR_JerkOutOfLimits : eERR_None;
}

void setDestination(tsDriveData& drive, double s_dest)
{
    drive.SG_JL_s_dest = s_dest;
    drive.pg_s_dest = nearestPosition(s_dest / cPosition);
}

void setLimits(tsDriveData& drive, const Limits& limits)
{
    drive.SG_JL_v_def = limits.v;
    drive.SG_JL_a_def = limits.a;
    drive.SG_JL_j_def = limits.j;
    drive.SG_JL_delta_s_max = limits.v * cSampleWithMargin;
    drive.SG_JL_delta_v_max = limits.a * cSampleWithMargin;
    drive.SG_JL_delta_a_max = limits.j * cSampleWithMargin;
}

void setSections(tsDriveData& drive, const JerkProfile::Sections& sections)
{
    std::copy(sections.begin(), sections.end(), drive.SG_JL_S);
}

// From the set point as it is, as if the drive stood there.
u32 start(u16 number, tsDriveData& drive, double s_dest, double v_def)
{
    const Limits limits = limitsOf(drive, v_def);
    if (const u32 error = check(s_dest, limits))
        return error;
    Log::trace(cDebugInformation, "\ndoCmdPositioningJL(). s_dest: %lf, v_def: %lf", s_dest, v_def);
    drive.SG_JL_enabled = drive.SG_JL_sec_no = drive.SG_JL_error = 0;
    drive.SG_JL_changed = eCOF_None;
    drive.SG_JL_t_act = 0;
    setLimits(drive, limits);
    setDestination(drive, s_dest);

    drive.SG_JL_s_out = static_cast<double>(drive.sg_s_out) * cPosition;
    drive.SG_JL_s_start = drive.SG_JL_s_out / drive.SG_JL_s_scale;
    const double way = s_dest * drive.SG_JL_s_scale - drive.SG_JL_s_start;
    drive.SG_JL_direction = way < 0 ? -1 : 1;
    drive.SG_JL_s_end = std::fabs(way);

    const JerkProfile::Plan plan = JerkProfile::planFromRest(std::fabs(way), limits);
    setSections(drive, plan.sections);
    drive.SG_JL_t_a = limits.v / limits.a;
    drive.SG_JL_t_j = plan.start.t_j;
    drive.SG_JL_v_j = plan.start.v_j;
    drive.SG_JL_s_j = plan.start.s_j;

    installSGFunction(number, DoPosJL, SG_STATE_PosJL);
    std::atomic_thread_fence(std::memory_order_release); // in any other state the pass would disable it again
    drive.SG_JL_enabled = 1;
    Log::trace(cDebugErrors, "\ndoCmdPositioningJL() installSGFunction. ccnt: %d", ccnt.load());
    return 0;
}

// On the plateau, after the sample: the new sections begin at the point that has just been put out.
void PG_JL_ChangeOnTheFly(tsDriveData& drive)
{
    const bool isVelocityChanged = drive.SG_JL_changed == eCOF_VelocityChanged;
    drive.SG_JL_changed = eCOF_None;
    if (!isVelocityChanged) {
        drive.SG_JL_enabled = 0;
        return;
    }
    const JerkProfile::Point now { drive.SG_JL_t_act, drive.SG_JL_s_act, drive.SG_JL_v_act };
    const Limits limits { drive.v_new, drive.SG_JL_a_def, drive.SG_JL_j_def };
    if (const auto sections = JerkProfile::planNewVelocity(now, drive.SG_JL_s_end, limits)) {
        setSections(drive, *sections);
        drive.SG_JL_sec_no = 1;
        drive.SG_JL_toggle ^= cToggleNewVelocity;
    } else {
        JerkProfile::Sections old;
        std::copy_n(drive.SG_JL_S, old.size(), old.begin());
        setSections(drive, JerkProfile::planNewEnd(old, now, drive.SG_JL_s_end, limits));
        drive.SG_JL_toggle ^= cToggleNewEnd;
    }
    drive.SG_JL_t_act += cSample;
}

// --- One sample ---

// Finds the section of this moment, and the point in it.
int evaluate(tsDriveData& drive)
{
    int k = drive.SG_JL_sec_no;
    if (k == 0) {
        drive.SG_JL_s_act = drive.SG_JL_v_act = drive.SG_JL_a_act = 0;
        return 1;
    }
    for (; k < cEnd; ++k) {
        const tsJLSection& section = drive.SG_JL_S[k];
        drive.SG_JL_t_diff = drive.SG_JL_t_act - section.t_start;
        if (drive.SG_JL_t_diff < section.t) {
            const JerkProfile::Point point = JerkProfile::evaluate(drive.SG_JL_S[k - 1], section, drive.SG_JL_t_act);
            drive.SG_JL_s_act = point.s;
            drive.SG_JL_v_act = point.v;
            drive.SG_JL_a_act = point.a;
            drive.SG_JL_j_act = point.j;
            return k;
        }
    }
    drive.SG_JL_v_act = drive.SG_JL_a_act = drive.SG_JL_j_act = 0;
    return cEnd;
}

void putOutDerivatives(tsDriveData& drive)
{
    const double a = drive.SG_JL_a_act * drive.SG_JL_direction / drive.SG_JL_a_scale;
    if (std::fabs(a - drive.SG_JL_a_out) > drive.SG_JL_delta_a_max)
        ++drive.SG_JL_error;
    drive.SG_JL_a_out = a;
    drive.sg_a_out = saturated<i64>(a / cAcceleration);
    drive.sg_a = magnitude(drive.sg_a_out);

    const double v = drive.SG_JL_v_act * drive.SG_JL_direction / drive.SG_JL_v_scale;
    if (std::fabs(v - drive.SG_JL_v_out) > drive.SG_JL_delta_v_max)
        drive.SG_JL_error = cErrorVelocityStep;
    drive.SG_JL_v_out = v;
    drive.sg_v_out = saturated<i64>(v / cVelocity);
    drive.sg_v = magnitude(drive.sg_v_out);
}

// The set point, which may be no number at all when somebody has written to the profile.
double nextPosition(tsDriveData& drive)
{
    const double s = (drive.SG_JL_s_act * drive.SG_JL_direction + drive.SG_JL_s_start) / drive.SG_JL_s_scale;
    if (std::fabs(s - drive.SG_JL_s_out) > drive.SG_JL_delta_s_max)
        drive.SG_JL_error = cErrorPositionStep;
    drive.SG_JL_s_out = s;
    return s / cPosition;
}

void giveUp(tsDriveData& drive)
{
    drive.SG_JL_enabled = 0;
    standStill(drive);
    installHold(DrNo);
}

void arrive(tsDriveData& drive)
{
    Log::trace(cDebugInformation, "\nZiel erreicht. set: %lf, error: %lf", drive.SG_JL_s_end,
               drive.SG_JL_s_end - drive.SG_JL_s_act);
    drive.SG_JL_s_act = drive.SG_JL_s_end;
    nextPosition(drive);
    drive.sg_s_out = drive.pg_s_dest;
    setFlag(drive, cDFR_PositionReached);
    installHold(DrNo);
}

void startAgain(tsDriveData& drive)
{
    Log::trace(cDebugInformation, "\nZiel nicht erreicht. s_end: %lf, Fehler: %lf, s_act: %lf", drive.SG_JL_s_end,
               drive.SG_JL_s_end - drive.SG_JL_s_act, drive.SG_JL_s_act);
    Log::trace(cDebugErrors, "\ncall new profile");
    ccnt = 0;
    if (start(DrNo, drive, drive.SG_JL_s_dest, 0) != 0)
        giveUp(drive);
}

// The last sample lay less than a cycle before the end, where a jerk phase has less than j t³ / 6 to go.
void endProfile(tsDriveData& drive)
{
    drive.SG_JL_t_act = 0;
    drive.SG_JL_enabled = 0;
    if (std::fabs(drive.SG_JL_s_act - drive.SG_JL_s_end) < cSampleCubed * drive.SG_JL_j_def / 3)
        arrive(drive);
    else
        startAgain(drive);
}

u64 flagsOf(int section)
{
    if (section == cPlateau)
        return cDFR_VelocityReached;
    return section == cPlateau - 2 || section == cPlateau + 2 ? u64 { cDFR_AccelerationReached } : 0;
}

void doStatePositioningJL(tsDriveData& drive)
{
    ccnt.store(ccnt.load(std::memory_order_relaxed) + 1, std::memory_order_relaxed);
    if (drive.SG_JL_enabled == 0) {
        drive.SG_JL_sec_no = 0;
        return;
    }

    const int section = evaluate(drive);
    drive.SG_JL_sec_no = static_cast<u8>(section);
    writeFlags(drive, cDFR_PositionReached | cDFR_VelocityReached | cDFR_AccelerationReached, flagsOf(section));
    putOutDerivatives(drive);
    if (section == cEnd)
        return endProfile(drive);

    const double position = nextPosition(drive);
    if (!fitsFixedPoint(position))
        return giveUp(drive);
    drive.sg_s_out = saturated<i64>(position);
    drive.SG_JL_t_act += cSample;
    if (section == cPlateau && drive.SG_JL_changed != eCOF_None)
        PG_JL_ChangeOnTheFly(drive);
}

} // namespace

void DoPosJL()
{
    if (!isOperationEnabled())
        return;
    ++pmData->SG_JL_sec_no_v;
    doStatePositioningJL(*pmData);
}

// --- Commands ---

u32 doCmdPositioningJL(double s_dest, double v_def, u16 drive)
{
    tsDriveData* data = DV::findDrive(drive);
    if (data == nullptr)
        return eERR_IllegalDriveNo;
    Log::trace(cDebugErrors, "\ndoCmdPositioningJL ###############");
    if (data->sg_function != SG_STATE_PosJL) // then the pass keeps its hands off the profile
        return start(drive, *data, s_dest, v_def);

    Limits limits = limitsOf(*data, v_def);
    if (v_def != 0)
        limits.v = v_def;
    if (const u32 error = check(s_dest, limits))
        return error;
    requestChangeJL(drive, s_dest, v_def);
    return 0;
}

void changeJL(u16 drive, double s_dest, double v_def)
{
    tsDriveData* data = DV::findDrive(drive);
    if (data == nullptr)
        return;
    if (data->sg_function != SG_STATE_PosJL || data->SG_JL_enabled == 0) {
        // The move has ended since the change was asked for. If something has stopped it, it stays stopped.
        const bool hasArrived = data->sg_function == SG_STATE_Hold && data->sg_s_out == data->pg_s_dest;
        if (data->DriveError == 0 && (hasArrived || data->sg_function == SG_STATE_PosJL))
            start(drive, *data, s_dest, v_def);
        return;
    }
    Log::trace(cDebugErrors,
               "\ngoPosition_JL(). Change on the fly. s_end: %lf, s_dest_old: %lf, s_dest_new: %lf, s_act: %lf",
               data->SG_JL_s_end, data->SG_JL_s_dest, s_dest, static_cast<double>(data->s_act_0) * cPosition);
    data->SG_JL_s_end += (s_dest - data->SG_JL_s_dest) * data->SG_JL_direction;
    setDestination(*data, s_dest);
    if (v_def != 0) {
        data->SG_JL_v_def = data->v_new = v_def; // also for a new start, should the move miss its target
        data->SG_JL_changed = eCOF_VelocityChanged;
        return;
    }
    Log::trace(cDebugErrors, "\ngoPosition_JL(). Change on the fly. s_dest: %lf, v_def: %lf, s_end: %lf, v_new: %lf",
               s_dest, v_def, data->SG_JL_s_end, data->v_new);
    start(drive, *data, s_dest, v_def);
}

void shiftJL(tsDriveData& drive, i64 offset)
{
    const double millimetres = static_cast<double>(offset) * cPosition;
    drive.SG_JL_s_start -= millimetres;
    drive.SG_JL_s_dest -= millimetres;
    drive.SG_JL_s_out -= millimetres;
}

} // namespace SG
