// The searches of homing, here for a positive velocity:
//
//   zero pulse        switch |<------------------------- start       method 4 turns at a zero pulse, if one comes first
//                            |-------->|  reference
//                                    pulse
//
//   cam               switch |<------------------------- start
//                            |------[=====]--->                      both edges roughly,
//                                 ->[     ]<-                        then each at a creep: the reference is the middle
#include "homingaxis.h"

#include "drivechecks.h"
#include "errorcodes.h"
#include "mathematics.h"
#include "steps.h"

namespace DV {

using namespace TG;

namespace {

constexpr i64 cCreepVelocity = 8 * cIncrement;
constexpr i64 cRunUp = 128; // a creep begins as far before an edge as the search goes in so many cycles

double inUserUnits(u16 drive, i64 position)
{
    return static_cast<double>(position) * psUnits[drive].Factors[NUnits::UNIT_S_INC_32x32];
}

void tracePhase(const HomingAxis& axis, int phase)
{
    Log::trace(cDebugInformation,
               "\nI: DRIVE.Homing, Drive: %d ********** Phase-%d *********************************************, ",
               axis.master, phase);
}

// Afterwards the master's positions are those that its encoder counts.
u32 beginSearch(const HomingAxis& axis, bool zeroPulse)
{
    Log::trace(cDebugInformation, "\nI: DRIVE.Homing, Drive: %d, ZP: %d", axis.master, zeroPulse);
    if (const u32 error = axis.masterData().DriveError)
        return error;
    SG::shiftPositions(axis.master, axis.slave, axis.masterData().cal_ReferenceOffset);
    tracePhase(axis, 0);
    return 0;
}

// --- Zero pulse ---

// How far the slave's pulse lies from where it should, seen from the master's.
void measureSlave(const HomingAxis& axis, i64 pulse, i64 slavePulse)
{
    tsDriveData& slave = axis.slaveData();
    slave.s_adjust = (axis.masterData().cal_ReferenceOffset + pulse) - (slavePulse + slave.cal_ReferenceOffset)
                     - HomingAxis::configuredReference(axis.slave);
}

// --- Cam ---

// As DCMD_goPosition of one of the axis's drives, but a cancel of the homing stops it.
u32 goTo(const HomingAxis& axis, u16 drive, i64 target, i64 speed)
{
    if (const u32 canceled = axis.isCancelled())
        return canceled;
    if (const u32 error = DCMD_startPositioning(drive, target, speed))
        return error;
    for (; axis.isCancelled() == 0; RT_waitNextNRTCycle())
        if (const std::optional<u32> outcome = outcomeOfPositioning(*getDriveDataPointer(drive)))
            return *outcome;
    DCMD_doStop(drive, eStop_Standard);
    RT_waitNextNRTCycle();
    DCMD_waitStopped(drive);
    return eERR_CommandCanceled;
}

// Always taken on the way onto the cam: from `position + away` to `position - away`.
struct Edge {
    int number;
    i64 position; // as the search has latched it
    i64 away;
};

// Gives the position of the edge in `latch`. Unless the homing was cancelled, a missing edge is the error of the steps.
i64 measureEdge(Steps& steps, const HomingAxis& axis, tsDriveData& latch, const Edge& edge)
{
    const u16 drive = axis.master;
    const i64 from = edge.position + edge.away, to = edge.position - edge.away;
    Log::trace(cDebugInformation, "\nDCMD_doNokHoming. Goto Start_%d: %8.3f", edge.number, inUserUnits(drive, from));
    steps.then(goTo, axis, drive, from, magnitude(edge.away / cRunUp));
    axis.masterData().test_3 = 2 + 2 * edge.number;
    RT_waitNextNRTCycle();
    clearFlag(latch, cDFR_Latched_P);

    Log::trace(cDebugInformation, "\nDCMD_doNokHoming. Goto End_%d: %8.3f", edge.number, inUserUnits(drive, to));
    steps.then(goTo, axis, drive, to, cCreepVelocity);
    axis.masterData().test_3 = 3 + 2 * edge.number;
    const i64 position = latch.s_latched_P;
    Log::trace(cDebugInformation, "\nDCMD_doNokHoming. Pos_%d: %8.3f", edge.number, inUserUnits(drive, position));
    if (!hasFlag(latch, cDFR_Latched_P) && steps.result() != eERR_CommandCanceled) {
        Log::trace(cDebugErrors, "\nDCMD_doNokHoming. No Edge_%d detected", edge.number);
        steps = Steps(eERR_CamNoEdge);
    }
    return position;
}

// Moves the axis to find the middle of the cam that the search has latched in one of its drives.
u32 DCMD_doNokHoming(const HomingAxis& axis, tsDriveData& latch, i64 velocity, i64& cam)
{
    const u16 drive = axis.master;
    tsDriveData& data = axis.masterData();
    const i64 speed = magnitude(velocity);
    Log::trace(cDebugInformation, "\nDCMD_doNokHoming. Velocity: %lld", velocity);
    Log::trace(cDebugInformation, "\nDCMD_doNokHoming. Delta: %8.3f", inUserUnits(drive, speed * cRunUp));
    data.test_3 = 1;

    const Edge farEdge { 0, latch.s_latched_N, velocity * cRunUp };
    const Edge nearEdge { 1, latch.s_latched_P, -velocity * cRunUp };
    Steps steps;
    const i64 edges[] = { measureEdge(steps, axis, latch, farEdge), measureEdge(steps, axis, latch, nearEdge) };

    cam = static_cast<i64>((i128 { edges[0] } + edges[1]) / 2);
    Log::trace(cDebugInformation, "\nDCMD_doNokHoming. Nokkenposition: %8.3f", inUserUnits(drive, cam));
    Log::trace(cDebugInformation, "\nDCMD_doNokHoming. Nokkenweite: %8.3f",
               inUserUnits(drive, magnitude(edges[1] - edges[0])));
    RT_waitNextNRTCycle();
    data.test_3 = 0;
    return steps.result();
}

u32 crossCam(const HomingAxis& axis, i64 velocity)
{
    u32 error = DCMD_homingSection_VX2(axis, -velocity, Goal::LimitSwitch).error;
    Log::trace(cDebugInformation, "\nI: DRIVE.MoveToLimitSwitch, section-0. Result: 0x%x", error);
    tracePhase(axis, 1);
    axis.setFlag(cDFR_Latched_N | cDFR_Latched_P, false);
    if (error == 0)
        error = DCMD_homingSection_VX2(axis, velocity, Goal::Cam).error;

    Log::trace(cDebugInformation, "\nI: DRIVE.MoveToLimitSwitch, section-1. Result: %x", error);
    Log::trace(cDebugInformation, "\nI: DRIVE.MoveToLimitSwitch, velocity: %d",
               static_cast<i32>(wholeIncrements(velocity)));
    int number = 0;
    for (const u16 drive : { axis.master, axis.slave }) {
        const tsDriveData& data = *getDriveDataPointer(drive);
        Log::trace(cDebugInformation, "\nI: DRIVE.MoveToLimitSwitch, s_rise_%d: %8.3f", number,
                   inUserUnits(drive, data.s_latched_P));
        Log::trace(cDebugInformation, "\nI: DRIVE.MoveToLimitSwitch, s_fall_%d: %8.3f", number++,
                   inUserUnits(drive, data.s_latched_N));
        // The other limit switch came first. What is latched is left from some other time, and no place to go to.
        if (error == 0 && !DCMD_isFlagSet(drive, cDFR_Latched_N | cDFR_Latched_P))
            error = eERR_CamNoEdge;
    }
    return error;
}

// How far the slave has to move for the gantry to stand square. A slave without a reference of its own is only measured:
// it goes back to where it was.
u32 findAdjustment(const HomingAxis& axis, i64 camDistance, i64& adjustment)
{
    const i64 reference = HomingAxis::configuredReference(axis.slave);
    const i64 largest = getDriveInitDataPointer(axis.slave)->cal_MaximumAdjust;
    const i64 skew = reference + camDistance;
    const auto shown = [&](i64 position) { return inUserUnits(axis.master, position); };
    Log::trace(cDebugInformation, "\nDRIVE.MoveToLimitSwitch. InitiatorDifferrence: %8.3f mm, Max: %8.3f",
               shown(camDistance), shown(largest));
    Log::trace(cDebugErrors, "\nDRIVE.MoveToLimitSwitch. SlaveCalOffset: %8.3f", shown(reference));
    axis.masterData().s_adjust = skew;
    if (reference == 0) {
        adjustment = axis.adjustment();
        axis.masterData().s_adjust = skew - adjustment;
        Log::trace(cDebugErrors, "\nDRIVE.MoveToLimitSwitch. No Adjustment. InitiatorDifferrence: %8.3f", shown(skew));
        return 0;
    }
    adjustment = skew;
    if (largest == 0 || magnitude(skew) <= largest)
        return 0;
    Log::trace(cDebugErrors, "\nDRIVE.MoveToLimitSwitch. InitiatorDifferrence too big: %8.3f, Max: %8.3f", shown(skew),
               shown(largest));
    return eERR_CamOffsetTooBig;
}

// Lets the pair go, gives each drive its reference, moves the slave to its master and couples them again. `test_3` shows
// how far this has come.
u32 squareGantry(const HomingAxis& axis, i64 velocity, i64 cam, u32 error)
{
    const auto reach = [&](int marker) {
        RT_waitNextNRTCycle();
        axis.masterData().test_3 = marker;
    };
    i64 slaveCam = 0;
    i64 adjustment = 0;
    if (error == 0)
        error = DCMD_doNokHoming(axis, axis.slaveData(), velocity, slaveCam);
    Log::trace(cDebugInformation, "\nDRIVE.MoveToLimitSwitch, Find Slave Nok. Result: 0x%x", error);
    if (error == 0)
        error = findAdjustment(axis, slaveCam - cam, adjustment);

    Log::trace(cDebugInformation, "\nDRIVE.MoveToLimitSwitch, Gantry off");
    axis.masterData().test_3 = 10;
    if (error == 0)
        error = DCMD_setGantryMode(eGantry_Release, axis.master, axis.slave);
    reach(11);
    reach(12);
    Log::trace(cDebugInformation, "\nDRIVE.MoveToLimitSwitch. Adjust Positions");
    Log::trace(cDebugInformation, "\nDRIVE.MoveToLimitSwitch. CalOffM: %lld, CalOffS: %lld, Diff: %lf",
               HomingAxis::configuredReference(axis.master), HomingAxis::configuredReference(axis.slave),
               inUserUnits(axis.master, adjustment));
    if (error == 0) {
        axis.setReference(cam);
        SG::shiftPositions(axis.slave, adjustment);
    }
    reach(13);
    reach(14);
    if (error == 0)
        error = goTo(axis, axis.slave, axis.masterData().sg_s_out, magnitude(velocity));
    Log::trace(cDebugInformation, "\nDRIVE.MoveToLimitSwitch. Go Slave Position. Result: 0x%x", error);

    Log::trace(cDebugInformation, "\nDRIVE.MoveToLimitSwitch. Gantry on");
    reach(15);
    if (error == 0)
        error = DCMD_setGantryMode(eGantry_Couple, axis.master, axis.slave);
    Log::trace(cDebugInformation, "\nDRIVE.MoveToLimitSwitch. Set Gantry On. Result: 0x%x", error);
    reach(16);
    return error;
}

} // namespace

u32 levelGantry(const HomingAxis& axis)
{
    const i64 adjustment = axis.adjustment();
    if (adjustment == 0)
        return 0;
    if (const u32 error = DCMD_setGantryMode(eGantry_Release, axis.master, axis.slave))
        return error;
    SG::shiftPositions(axis.slave, adjustment);
    setFlag(axis.slaveData(), cDFR_IsCalibrated); // the positioning asks for it
    const u32 error = goTo(axis, axis.slave, axis.masterData().sg_s_out, axis.slaveData().pg_v_spt);
    const u32 fault = DCMD_isGantryOk(axis.master, axis.slave); // says more
    if (fault != 0 || error != 0)
        return fault != 0 ? fault : error;
    return DCMD_setGantryMode(eGantry_Couple, axis.master, axis.slave);
}

u32 DCMD_movetoLimitSwitch_VX2(const HomingAxis& axis, i64 velocity, bool zeroPulseFirst)
{
    if (const u32 error = beginSearch(axis, zeroPulseFirst))
        return error;
    SectionResult found = DCMD_homingSection_VX2(axis, -velocity, zeroPulseFirst ? Goal::ZeroPulse : Goal::LimitSwitch);
    Log::trace(cDebugInformation, "\nI: DRIVE.MoveToLimitSwitch, section-0. Result: %x", found.error);
    tracePhase(axis, 1);
    if (found.error == 0)
        found = DCMD_homingSection_VX2(axis, velocity, Goal::ZeroPulse);

    u32 error = found.error;
    if (error == 0 && (!found.pulse || (axis.isGantry() && !found.slavePulse)))
        error = eERR_LimitSwitchN; // the other switch came first
    Log::trace(cDebugInformation, "\nI: DRIVE.MoveToLimitSwitch, section-1. Result: %x", error);
    tracePhase(axis, 2);
    Log::trace(cDebugInformation, "\nI: DRIVE.MoveToLimitSwitch, section-2. Result: %x", error);
    if (error == 0)
        error = DCMD_doHold(axis.master);
    Log::trace(cDebugInformation, "\nI: DRIVE.MoveToLimitSwitch, Hold. Result: 0x%x", error);
    RT_waitNextNRTCycle();

    const i64 pulse = found.pulse.value_or(0) * cIncrement;
    const i64 slavePulse = found.slavePulse.value_or(0) * cIncrement;
    axis.slaveData().s_adjust = slavePulse;
    axis.masterData().s_adjust = pulse;
    if (error == 0)
        axis.setReference(pulse);
    if (error == 0)
        error = levelGantry(axis);
    if (error == 0 && axis.isGantry())
        measureSlave(axis, pulse, slavePulse);
    Log::trace(cDebugInformation, "\nI: DRIVE.MoveToLimitSwitch, Set Reference. Result: 0x%x", error);
    RT_waitNextNRTCycle();
    return error;
}

u32 DCMD_movetoLimitSwitchNok_VX2(const HomingAxis& axis, i64 velocity)
{
    if (const u32 error = beginSearch(axis, false))
        return error;
    u32 error = crossCam(axis, velocity);
    if (error == 0)
        error = DCMD_doHold(axis.master);
    axis.setFlag(cDFR_IsCalibrated, error == 0); // the positionings of the measurement ask for it
    Log::trace(cDebugInformation, "\nDRIVE.MoveToLimitSwitch, Hold. Result: 0x%x", error);
    RT_waitNextNRTCycle();

    i64 cam = 0;
    if (error == 0)
        error = DCMD_doNokHoming(axis, axis.masterData(), velocity, cam);
    Log::trace(cDebugInformation, "\nDRIVE.MoveToLimitSwitch, Find Master Nok. Result: 0x%x", error);
    if (axis.isGantry())
        error = squareGantry(axis, velocity, cam, error);
    else if (error == 0)
        axis.setReference(cam);
    RT_waitNextNRTCycle();
    return error;
}

} // namespace DV
