// Plans a meander: its limits, its geometry, its profiles. Along a line:
//
//        PAS PS          0 (P0)                 ME_DS (P1)
//   y ----o--o-----------|----------------------|---------------->
//            | ramp |    |                      |    | turn
//                   |<-->| ME_SURFACE_OFFSET    |<-->|
//
// With the encoder emulation the start PS is moved back to PAS, onto the grid of pixels.
#include "meanderplan.h"

#include "commandline.h"
#include "errorcodes.h"
#include "log.h"
#include "meanderprofiles.h"
#include "saturated.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>

namespace NLxc40 {

using namespace NMeander;
using NCmdLine::cDebugInformation;

namespace {

constexpr double cUsableFrequency = 0.95;      // of ME_FREQ_MAX
constexpr double cLowestFrequencyLimit = 1000; // Hz; up to here ME_FREQ_MAX limits nothing

double sign(double value)
{
    return value < 0 ? -1 : 1;
}

bool areFinite(std::initializer_list<double> values)
{
    return std::all_of(values.begin(), values.end(), [](double value) { return std::isfinite(value); });
}

bool arePositive(std::initializer_list<double> values)
{
    return areFinite(values) && std::min(values) > 0;
}

// --- Limits ---

struct AxisLimits {
    double unitsPerMm;
    double velocity, acceleration, jerk;
};

AxisLimits completeLimits(char name, int drive, const MeanderAxis& axis, double v, double a, double j)
{
    const double unitsPerMm = static_cast<double>(axis.p_factor) * cOneMillimetre;
    const double toMmPerS = cPointsPerSecond / unitsPerMm;
    if (v <= 0)
        v = static_cast<double>(axis.velocity) * toMmPerS;
    if (a <= 0)
        a = std::ceil(static_cast<double>(axis.acceleration) * toMmPerS * cPointsPerSecond);
    if (j <= 0)
        j = std::ceil(static_cast<double>(axis.jerk) * toMmPerS * cPointsPerSecond * cPointsPerSecond);
    Log::trace(cDebugInformation, "\ngetPG_Params(%d). s_scale_%c: %lf, vel_%c: %lf, acc_%c: %lf, jerk_%c: %lf", drive,
               name, unitsPerMm, name, v, name, a, name, j);
    return { unitsPerMm, v, a, j };
}

// The scanner cards take only so many pixels a second.
void limitExposureVelocity(tsMeander& meander)
{
    const tsTrigger& trigger = meander.ME_TR;
    if (!hasOption(meander, eEnEncoderFct) || trigger.ME_PIXEL_SIZE <= 0
        || trigger.ME_FREQ_MAX <= cLowestFrequencyLimit)
        return;
    const double frequency = meander.ME_PG.ME_VEL_Y / trigger.ME_PIXEL_SIZE;
    Log::trace(cDebugInformation, "\ngetPG_Params(). pixel-frequency: %lf", frequency);
    if (frequency > cUsableFrequency * trigger.ME_FREQ_MAX) {
        meander.ME_PG.ME_VEL_Y = cUsableFrequency * trigger.ME_FREQ_MAX * trigger.ME_PIXEL_SIZE;
        Log::trace(cDebugInformation, "\ngetPG_Params(). v_exposure limited to: %lf", meander.ME_PG.ME_VEL_Y);
    }
}

void getPG_Params(tsMeander& meander, const MeanderAxis& axisX, const MeanderAxis& axisY)
{
    tsLimits& limits = meander.ME_PG;
    const AxisLimits x =
        completeLimits('x', meander.ME_PA.ME_ID_X, axisX, limits.ME_VEL_X, limits.ME_ACC_X, limits.ME_JERK_X);
    const AxisLimits y =
        completeLimits('y', meander.ME_PA.ME_ID_Y, axisY, limits.ME_VEL_Y, limits.ME_ACC_Y, limits.ME_JERK_Y);
    limits = { x.velocity, y.velocity, x.acceleration, y.acceleration, x.jerk, y.jerk, limits.ME_VEL_Y_MIN };

    meander.ME_TRANS.ME_TR_SG_X = meander.ME_OUT.ME_mm_to_sg_X = x.unitsPerMm;
    meander.ME_TRANS.ME_TR_SG_Y = meander.ME_OUT.ME_mm_to_sg_Y = y.unitsPerMm;
    meander.ME_TRANS.ME_TR_SG_INV_X = 1 / x.unitsPerMm;
    meander.ME_TRANS.ME_TR_SG_INV_Y = 1 / y.unitsPerMm;
    meander.ME_OUT.ME_mm_s_to_sg_X = x.unitsPerMm / cPointsPerSecond;
    meander.ME_OUT.ME_mm_s_to_sg_Y = y.unitsPerMm / cPointsPerSecond;
    limitExposureVelocity(meander);
}

// --- Geometry ---

void placeArea(tsMeander& meander)
{
    const tsExposure& area = meander.ME_EX;
    tsActual& actual = meander.ME_ACT;
    const double dx = actual.ME_DX = area.ME_P1_X - area.ME_P0_X;
    const double dy = actual.ME_DY = area.ME_P1_Y - area.ME_P0_Y;
    const double distance = std::sqrt(dx * dx + dy * dy);
    actual.ME_DS = hasOption(meander, eRotate) ? distance : std::fabs(dy);
    actual.ME_FRAME_LOW = -meander.ME_PA.ME_FRAME_WIDTH;
    actual.ME_FRAME_HIGH = actual.ME_DS + meander.ME_PA.ME_FRAME_WIDTH;
    actual.ME_WIDTH_X = area.ME_WIDTH_X1;
    actual.ME_WIDTH_Y = area.ME_WIDTH_X2;
    meander.ME_OUT.ME_DIR_X = sign(dy) * sign(area.ME_WIDTH_X1);
    meander.ME_OUT.ME_DIR_Y = 1;

    tsTransform& transform = meander.ME_TRANS;
    transform.ME_OffsetX = area.ME_P0_X;
    transform.ME_OffsetY = area.ME_P0_Y;
    transform.ME_SIN = -dx / distance;
    transform.ME_COS = dy / distance;
    transform.ME_ScaleX = dx / dy;
    transform.ME_ScaleY = sign(dy);
    Log::trace(cDebugInformation, "\nscale-y(init): %lf", transform.ME_ScaleY);
}

// A length that is meant to be whole pixels may be a last bit short of them.
u32 pixelsIn(double length, double pixel)
{
    return saturated<u32>(std::fabs(length / pixel) + 1e-6);
}

void countPixels(tsMeander& meander)
{
    tsActual& actual = meander.ME_ACT;
    actual.ME_N_PIXEL_EXPOSURE = meander.ME_TR.ME_PIXEL_COUNT;
    if (meander.ME_TR.ME_PIXEL_COUNT != 0)
        return;
    const double pixel = meander.ME_TR.ME_PIXEL_SIZE;
    const double roundedUp = actual.ME_DS + pixel / 2;
    actual.ME_DS = roundedUp - std::fmod(roundedUp, pixel);
    actual.ME_N_PIXEL_EXPOSURE = pixelsIn(actual.ME_DS, pixel);
}

void setMeanderParameter(tsMeander& meander, const MeanderAxis& x, const MeanderAxis& y)
{
    Log::trace(cDebugInformation, "\n--- setMeanderParameter -------------------------------------------------");
    meander.ME_ACT.ME_ACT_FLAGS = static_cast<u8>(meander.ME_PA.ME_CTRL_FLAGS);
    getPG_Params(meander, x, y);
    placeArea(meander);
    countPixels(meander);
    meander.ME_OUT.ME_DT = 0;
    Log::trace(cDebugInformation, "\nDS-new. %10.6lf", meander.ME_ACT.ME_DS);
}

void placeStart(tsMeander& meander)
{
    tsActual& actual = meander.ME_ACT;
    actual.ME_DS_ROOF = actual.ME_DS - 2 * actual.ME_S_RAMP_START_OFFSET;
    actual.ME_PAS_X = actual.ME_PS_X = 0;
    actual.ME_PAS_Y = actual.ME_PS_Y =
        actual.ME_S_RAMP_START_OFFSET - meander.ME_RAMP_Y.s_all - meander.ME_PA.ME_SURFACE_OFFSET;
    Log::trace(cDebugInformation, "\nPS: %10.6lf %10.6lf", actual.ME_PS_X, actual.ME_PS_Y);
    if (!hasOption(meander, eEnEncoderFct))
        return;

    const double pixel = meander.ME_TR.ME_PIXEL_SIZE;
    actual.ME_PAS_Y = (actual.ME_PS_Y - pixel) - std::fmod(actual.ME_PS_Y, pixel);
    actual.ME_S_EX_START_OFFSET = actual.ME_PS_Y - actual.ME_PAS_Y;
    actual.ME_T_EX_START_OFFSET = actual.ME_S_EX_START_OFFSET / meander.ME_PG.ME_VEL_Y;
    meander.ME_TR.ME_PIXEL_COUNT = pixelsIn(actual.ME_DS, pixel);
}

void planProfiles(tsMeander& meander)
{
    const tsActual& actual = meander.ME_ACT;
    Log::trace(cDebugInformation, "\nRef. dx: %lf, dy: %lf, ds: %lf, ds2: %lf", actual.ME_DX, actual.ME_DY,
               actual.ME_WIDTH_X, actual.ME_WIDTH_Y);
    compute_start_ramp(meander);
    compute_ramp_offset(meander, meander.ME_PG.ME_VEL_Y);
    placeStart(meander);
    compute_step(meander, meander.ME_STEP_X0, std::fabs(actual.ME_WIDTH_X)); // the direction is ME_DIR_X
    compute_step(meander, meander.ME_STEP_X1, std::fabs(actual.ME_WIDTH_Y));
    compute_step_y(meander);
    compute_move_y(meander, 2 * meander.ME_PA.ME_SURFACE_OFFSET + actual.ME_DS_ROOF);
    compute_step_mode(meander, meander.ME_STEP_X0, 0);
    compute_step_mode(meander, meander.ME_STEP_X1, 1);
}

// --- Checks; only of what this meander uses ---

bool hasSoundParameters(const tsMeander& meander)
{
    const tsExposure& area = meander.ME_EX;
    const tsLimits& limits = meander.ME_PG;
    const tsParameters& options = meander.ME_PA;
    const tsTransform& transform = meander.ME_TRANS;
    const bool usesPixels = meander.ME_TR.ME_PIXEL_COUNT == 0 || hasOption(meander, eEnEncoderFct);
    // A rotated line may run along X; a sheared one can't.
    const double slope = hasOption(meander, eRotate) ? transform.ME_SIN + transform.ME_COS : transform.ME_ScaleX;
    return areFinite({ area.ME_P0_X, area.ME_P0_Y, area.ME_P1_X, area.ME_P1_Y, area.ME_WIDTH_X1, area.ME_WIDTH_X2,
                       slope, options.ME_FRAME_WIDTH, options.ME_SURFACE_OFFSET })
           && arePositive({ limits.ME_VEL_X, limits.ME_VEL_Y, limits.ME_ACC_X, limits.ME_ACC_Y, limits.ME_JERK_X,
                            limits.ME_JERK_Y })
           && (!usesPixels || arePositive({ meander.ME_TR.ME_PIXEL_SIZE }))
           && (!hasOption(meander, eEnEncoderFct) || areFinite({ meander.ME_TR.ME_FREQ_MAX }))
           && (!hasOption(meander, eEnFocus) || areFinite({ options.ME_FOCUS_TIME }))
           && (!hasOption(meander, eME_BN_CTRL_UseParkPosition)
               || areFinite({ options.ME_S_PARK_X, options.ME_S_PARK_Y }));
}

// Sound numbers can still overflow together. And lines without a single point would never let the job wait.
bool hasSoundProfiles(const tsMeander& meander)
{
    const double line = meander.ME_MOVE_Y.t_all;
    const double turn = 2 * meander.ME_STEP_Y.t_all;
    return areFinite({ meander.ME_ACT.ME_PAS_Y, meander.ME_RAMP_Y.t_all, meander.ME_STEP_X0.t_all,
                       meander.ME_STEP_X1.t_all, line, turn })
           && line >= 0 && line + turn >= 1 / cPointsPerSecond;
}

} // namespace

u32 planMeander(tsMeander& meander, const MeanderAxis& x, const MeanderAxis& y)
{
    if (x.p_factor == 0 || y.p_factor == 0)
        return eERR_ParameterError;
    setMeanderParameter(meander, x, y);
    if (!hasSoundParameters(meander))
        return eERR_ParameterError;
    planProfiles(meander);
    return hasSoundProfiles(meander) ? eERR_None : eERR_ParameterError;
}

double trans_x(const tsMeander& meander, tsPoint point)
{
    const tsTransform& transform = meander.ME_TRANS;
    if (hasOption(meander, eRotate))
        return point.x * transform.ME_COS - point.y * transform.ME_SIN + transform.ME_OffsetX;
    // The shear goes with the machine's Y, or a line that runs downwards would lead away from P1.
    return point.x + point.y * transform.ME_ScaleY * transform.ME_ScaleX + transform.ME_OffsetX;
}

double trans_y(const tsMeander& meander, tsPoint point)
{
    const tsTransform& transform = meander.ME_TRANS;
    if (hasOption(meander, eRotate))
        return point.x * transform.ME_SIN + point.y * transform.ME_COS + transform.ME_OffsetY;
    return point.y * transform.ME_ScaleY + transform.ME_OffsetY;
}

tsPoint trans_xy(const tsMeander& meander, tsPoint point)
{
    return { trans_x(meander, point), trans_y(meander, point) };
}

double widthOf(const tsMeander& meander)
{
    const tsExposure& area = meander.ME_EX;
    const u32 steps = area.ME_NO_TOTAL > 0 ? area.ME_NO_TOTAL - 1 : 0;
    const u32 largeSteps = area.ME_NO_SEG != 0 ? steps / area.ME_NO_SEG : 0;
    const double width = (steps - largeSteps) * meander.ME_STEP_X0.s_all + largeSteps * meander.ME_STEP_X1.s_all;
    return width * meander.ME_OUT.ME_DIR_X;
}

std::array<tsPoint, 4> cornersOf(const tsMeander& meander)
{
    const double length = meander.ME_MOVE_Y.s_all + 2 * meander.ME_RAMP_Y.s_all; // no turn goes farther than a ramp
    const tsPoint start = startOf(meander);
    const tsPoint end { start.x + widthOf(meander), start.y + length };
    return { trans_xy(meander, start), trans_xy(meander, { start.x, end.y }), trans_xy(meander, { end.x, start.y }),
             trans_xy(meander, end) };
}

} // namespace NLxc40
