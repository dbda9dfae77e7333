// One point of a compensation table: a position, and the adjustment that applies there.
#pragma once

#include "CParamVal.h"

class Z7_EXPORT CCompensationPoint
{
public:
    CCompensationPoint() = default;
    CCompensationPoint(const CCompensationPoint&) = default;
    CCompensationPoint& operator=(const CCompensationPoint&) = default;
    virtual ~CCompensationPoint();

    void clear() { *this = CCompensationPoint(); }

    CParamVal position() const { return mPosition; }
    void setPosition(const CParamVal& position) { mPosition = position; }
    CParamVal adjustment() const { return mAdjustment; }
    void setAdjustment(const CParamVal& adjustment) { mAdjustment = adjustment; }

private:
    CParamVal mPosition;
    CParamVal mAdjustment;
};
