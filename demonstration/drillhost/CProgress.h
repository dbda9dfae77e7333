// Shows how far the drilling has come: on a terminal as a picture of the product that fills up, else as a line for each
// quarter.
#pragma once

#include "Inspection.h"
#include "Layout.h"

#include <cstdio>

class CProgress
{
public:
    CProgress(FILE* screen, Spots holes, const SBounds& bounds);

    void show(const Spots& shots, QPointF stage);

private:
    void drawPicture(const Spots& shots, QPointF stage) const;

    FILE* const mpScreen;
    const Spots mHoles;
    const QRectF mArea;
    bool mIsDrawn = false;
    size_t mQuartersShown = 0;
};
