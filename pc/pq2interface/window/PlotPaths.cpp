// A meander is laid out in its own coordinates, across and along the stripes, and then put in its place.
#include "PlotPaths.h"

#include <cmath>

namespace {

// Of stripe number `stripe`, counted from 0, from the first one. Groups of one begin after the second stripe.
double distanceOf(int stripe, const SMeander& meander)
{
    const int groups = meander.groupSize > 0 ? stripe / meander.groupSize : 0;
    const int groupSteps = meander.groupSize == 1 ? std::max(groups - 1, 0) : groups;
    return (stripe - groupSteps) * std::abs(meander.stripeStep) + groupSteps * std::abs(meander.groupStep);
}

// From (distance from the first stripe, share of its length) to the machine's coordinates.
QPolygonF place(QPolygonF points, const SMeander& meander)
{
    const QPointF along = meander.end - meander.start;
    const double length = meander.alongY ? std::abs(along.y()) : std::hypot(along.x(), along.y());
    const double side = (meander.stripeStep >= 0) == (along.y() >= 0) ? 1 : -1;
    const QPointF across = side * (meander.alongY ? QPointF(1, 0) : QPointF(along.y(), -along.x()) / length);
    for (QPointF& point : points) {
        point = meander.start + point.x() * across + point.y() * along;
        if (length == 0 || !std::isfinite(point.x() + point.y()))
            return {};
    }
    return points;
}

} // namespace

QPolygonF outlineOf(const QRectF& area)
{
    return QVector { area.topLeft(), area.bottomLeft(), area.bottomRight(), area.topRight(), area.topLeft() };
}

QPolygonF meanderPath(const SMeander& meander)
{
    QPolygonF points;
    for (int stripe = 0; stripe < std::min(meander.stripeCount, cMaxDrawnStripes); ++stripe) {
        const double distance = distanceOf(stripe, meander);
        points << QPointF(distance, stripe % 2) << QPointF(distance, 1 - stripe % 2);
    }
    return place(points, meander);
}

QPolygonF meanderOutline(const SMeander& meander)
{
    if (meander.stripeCount < 1)
        return {};
    return place(outlineOf({ 0, 0, distanceOf(meander.stripeCount - 1, meander), 1 }), meander);
}

QPolygonF stripePath(const QRectF& area, double stripeWidth)
{
    const double stripes = std::trunc(area.width() / stripeWidth) + 1;
    if (!(stripes >= 1 && stripes <= cMaxDrawnStripes))
        return {};
    double x = area.left();
    double y = area.top();
    double otherY = area.bottom();
    QPolygonF points = QVector { QPointF(x, y) };
    for (int stripe = 0; stripe < stripes; ++stripe, x += stripeWidth) {
        std::swap(y, otherY);
        points << QPointF(x, y) << QPointF(x + stripeWidth, y);
    }
    return points << QPointF(x, otherY) << QPointF(area.left(), otherY) << QPointF(area.left(), y) << QPointF(x, y);
}
