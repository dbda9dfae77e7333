// The geometry of a product: its holes, and the stripes in which they are drilled. Lengths are in mm.
#pragma once

#include <QRectF>
#include <QVector>

#include <vector>

struct SHole {
    double x, y;
    int tool;
};
using Holes = std::vector<SHole>;

struct SBounds {
    double xMin = 0, yMin = 0, xMax = 0, yMax = 0;

    QRectF area() const { return { xMin, yMin, xMax - xMin, yMax - yMin }; }
};

// Never changed once it is made: whoever holds one may use it while the next is loaded.
struct SLayout {
    SBounds bounds;
    std::vector<Holes> stripes;   // from the smallest x on, each sorted by y
    QVector<double> plotX, plotY; // of all holes, sorted by y
};

SBounds boundsOf(const Holes& holes);

// Appends `ny` copies along y, then `nx` copies of all along x.
void stepAndRepeat(Holes& holes, double stepX, double stepY, int nx, int ny);

// Turns clockwise about the origin, then shifts.
void transformProduct(Holes& holes, double offsetX, double offsetY, double degrees);

SLayout makeLayout(Holes holes, double stripeWidth);
