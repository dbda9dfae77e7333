// The planner of jerk-limited positionings; the header has the curve.
#include "jerkprofile.h"

#include <cmath>

namespace JerkProfile {

namespace {

Change changeOf(double j, double t_j, double t_const)
{
    const double v_j = j * t_j * t_j / 2;
    return { j, t_j, v_j, t_j * v_j / 3, t_const };
}

Change changeBy(double v_delta, const Limits& limits)
{
    Change full = changeOf(limits.j, limits.a / limits.j, 0);
    if (2 * full.v_j > v_delta)
        return changeOf(limits.j, std::sqrt(v_delta / limits.j), 0);
    full.t_const = (v_delta - 2 * full.v_j) / limits.a;
    return full;
}

double distanceOf(const Change& change, double from, double to)
{
    return (2 * change.t_j + change.t_const) * (from + to) / 2;
}

Section makeSection(double t, double s, double v, double a, double j)
{
    return { t, 0, s, 0, v, a, j };
}

// Fills three sections.
void setChange(Section* sections, const Change& change, double from, double to)
{
    const double sign = to > from ? 1 : -1;
    const double j = sign * change.j;
    const double a = j * change.t_j;
    const double v1 = from + sign * change.v_j;
    const double v2 = v1 + a * change.t_const;
    sections[0] = makeSection(change.t_j, from * change.t_j + sign * change.s_j, v1, a, j);
    sections[1] = makeSection(change.t_const, (v1 + v2) * change.t_const / 2, v2, a, 0);
    sections[2] = makeSection(change.t_j, to * change.t_j - sign * change.s_j, to, 0, -j);
}

void setPlateauAndStop(Sections& sections, double v, double plateau, const Change& stop)
{
    sections[cPlateau] = plateau > 0 ? makeSection(plateau / v, plateau, v, 0, 0) : makeSection(0, 0, v, 0, 0);
    setChange(&sections[cPlateau + 1], stop, v, 0);
    sections[cEnd] = {};
}

// Each section from `first` on begins where the one before it ends.
void lineUp(Sections& sections, size_t first, const Point& start)
{
    double t = start.t;
    double s = start.s;
    for (size_t k = first; k < sections.size(); ++k) {
        sections[k].t_start = t;
        sections[k].s_start = s;
        t += sections[k].t;
        s += sections[k].s;
    }
}

Sections assemble(const Point& now, const Change& change, double v, double plateau, const Change& stop)
{
    Sections sections {};
    sections[0].v = now.v;
    setChange(&sections[1], change, now.v, v);
    setPlateauAndStop(sections, v, plateau, stop);
    lineUp(sections, 1, now);
    return sections;
}

// The change that covers half of a distance that is too short for the full velocity.
Change changeWithin(double distance, const Limits& limits)
{
    Change full = changeOf(limits.j, limits.a / limits.j, 0);
    if (distance < 4 * full.v_j * full.t_j)
        return changeOf(limits.j, std::cbrt(distance / (2 * limits.j)), 0);
    full.t_const = (std::sqrt(4 * limits.a * distance + 4 * full.v_j * full.v_j) - 6 * full.v_j) / (2 * limits.a);
    return full;
}

} // namespace

Plan planFromRest(double distance, const Limits& limits)
{
    constexpr Point cRest { 0, 0, 0 };
    const Change full = changeBy(limits.v, limits);
    const double plateau = distance - 2 * distanceOf(full, 0, limits.v);
    if (plateau >= 0)
        return { assemble(cRest, full, limits.v, plateau, full), full };
    const Change part = changeWithin(distance, limits);
    const double peak = 2 * part.v_j + limits.a * part.t_const;
    return { assemble(cRest, part, peak, 0, part), part };
}

std::optional<Sections> planNewVelocity(const Point& now, double end, const Limits& limits)
{
    const Change change = changeBy(std::fabs(limits.v - now.v), limits);
    const Change stop = changeBy(limits.v, limits);
    const double plateau = end - now.s - distanceOf(change, now.v, limits.v) - distanceOf(stop, limits.v, 0);
    if (!(plateau > 0))
        return {};
    return assemble(now, change, limits.v, plateau, stop);
}

Sections planNewEnd(Sections sections, const Point& now, double end, const Limits& limits)
{
    const Change stop = changeBy(now.v, limits);
    sections[cPlateau - 1] = makeSection(0, 0, now.v, 0, sections[cPlateau - 1].j);
    setPlateauAndStop(sections, now.v, end - now.s - distanceOf(stop, now.v, 0), stop);
    lineUp(sections, cPlateau - 1, now);
    return sections;
}

Point evaluate(const Section& previous, const Section& section, double t)
{
    const double tau = t - section.t_start;
    const double j = section.j;
    const double s = section.s_start + tau * (previous.v + tau * (previous.a / 2 + tau * j / 6));
    return { t, s, previous.v + tau * (previous.a + tau * j / 2), previous.a + tau * j, j };
}

} // namespace JerkProfile
