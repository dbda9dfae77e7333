// The range of positions that a compensation table covers.
#pragma once

#include "CParamVal.h"

class Z7_EXPORT CCompensationHeader
{
public:
    CCompensationHeader() = default;
    CCompensationHeader(const CCompensationHeader&) = default;
    CCompensationHeader& operator=(const CCompensationHeader&) = default;
    virtual ~CCompensationHeader();

    void clear() { *this = CCompensationHeader(); }

    CParamVal minimum() const { return mMinimum; }
    void setMinimum(const CParamVal& position) { mMinimum = position; }
    CParamVal maximum() const { return mMaximum; }
    void setMaximum(const CParamVal& position) { mMaximum = position; }

private:
    CParamVal mMinimum = 0.0;
    CParamVal mMaximum = 0.0;
};
