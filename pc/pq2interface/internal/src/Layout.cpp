// From the holes of a drill file to the stripes of a product.
#include "Layout.h"

#include "Fill.h"
#include "Messages.h"

#include <QtMath>

#include <algorithm>

namespace {

void appendCopies(Holes& holes, int copies, double stepX, double stepY)
{
    const size_t count = holes.size();
    for (int copy = 1; count > 0 && copy <= copies; ++copy) {
        for (size_t i = 0; i < count; ++i)
            holes.push_back({ holes[i].x + copy * stepX, holes[i].y + copy * stepY, holes[i].tool });
    }
}

// Holes of equal y keep their order, so that a row is drilled tool by tool, as the file has it.
void sortPositions(Holes& holes)
{
    std::stable_sort(holes.begin(), holes.end(), [](const SHole& a, const SHole& b) { return a.y < b.y; });
}

// The holes keep their order in each stripe.
std::vector<Holes> makeStripes(const Holes& holes, const SBounds& bounds, double width)
{
    const auto stripeAt = [&](double x) { return size_t((x - bounds.xMin) / width); };
    std::vector<Holes> stripes(holes.empty() ? 0 : stripeAt(bounds.xMax) + 1);
    for (const SHole& hole : holes)
        stripes[stripeAt(hole.x)].push_back(hole);
    return stripes;
}

void showStripes(const std::vector<Holes>& stripes)
{
    for (size_t stripe = 0; stripe < stripes.size(); ++stripe)
        showMessage(eInformation, fill("stripe [%1] has %2 elements.", stripe, stripes[stripe].size()));
    for (size_t stripe = 0; stripe < stripes.size(); ++stripe)
        showMessage(eInformation, fill("sorting stripe [%1] by y ...", stripe));
    showMessage(eInformation, "sorting positions by y ...");
}

} // namespace

SBounds boundsOf(const Holes& holes)
{
    if (holes.empty())
        return {};
    SBounds bounds = { holes[0].x, holes[0].y, holes[0].x, holes[0].y };
    for (const SHole& hole : holes) {
        bounds = { std::min(bounds.xMin, hole.x), std::min(bounds.yMin, hole.y), std::max(bounds.xMax, hole.x),
                   std::max(bounds.yMax, hole.y) };
    }
    return bounds;
}

void stepAndRepeat(Holes& holes, double stepX, double stepY, int nx, int ny)
{
    appendCopies(holes, ny, 0, stepY);
    appendCopies(holes, nx, stepX, 0);
}

void transformProduct(Holes& holes, double offsetX, double offsetY, double degrees)
{
    const double cosine = std::cos(qDegreesToRadians(degrees));
    const double sine = std::sin(qDegreesToRadians(degrees));
    for (SHole& hole : holes)
        hole = { cosine * hole.x + sine * hole.y + offsetX, -sine * hole.x + cosine * hole.y + offsetY, hole.tool };
}

// One sorting serves the stripes and the plot.
SLayout makeLayout(Holes holes, double stripeWidth)
{
    sortPositions(holes);
    SLayout layout;
    layout.bounds = boundsOf(holes);
    layout.stripes = makeStripes(holes, layout.bounds, stripeWidth);
    showStripes(layout.stripes);
    layout.plotX.reserve(int(holes.size()));
    layout.plotY.reserve(int(holes.size()));
    for (const SHole& hole : holes) {
        layout.plotX.append(hole.x);
        layout.plotY.append(hole.y);
    }
    return layout;
}
