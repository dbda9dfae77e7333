// The lines that the plot draws, as functions of their numbers. Lengths are in mm. The numbers come from files and
// from the network: where they describe nothing that can be drawn, the result is empty.
#pragma once

#include <QPolygonF>
#include <QRectF>

constexpr int cMaxDrawnStripes = 5000; // more than a screen can tell apart

struct SMeander {
    QPointF start, end; // of the first stripe
    double stripeStep;  // its sign is the side to which the stripes follow
    int stripeCount;
    double groupStep; // takes the place of the step after each group
    int groupSize;
    bool alongY; // the steps go along x, not at right angles to the stripes
};

QPolygonF outlineOf(const QRectF& area);

QPolygonF meanderPath(const SMeander& meander);    // up the first stripe, across, down the second, ...
QPolygonF meanderOutline(const SMeander& meander); // also around the stripes that aren't drawn

// Along the borders of the stripes that cover the area, and once around them all.
QPolygonF stripePath(const QRectF& area, double stripeWidth);
