// Reads the holes of a drill file, a subset of Gerber RS-274X: every flash (D03) is a hole, its aperture the tool.
// It reports on its way to the message log. What it can't read right, it refuses.
#pragma once

#include "Layout.h"

#include <QString>

#include <map>
#include <string_view>

// Never applied to the holes.
struct SDrillFileAttributes {
    double rotation = 0;
    double scaleX = 0, scaleY = 0;
    double offsetX = 0, offsetY = 0;
    bool negative = false;
    bool mirrorX = false, mirrorY = false;
};

class CGerberReader
{
public:
    // The data must outlive the reader.
    CGerberReader(const QByteArray& data, bool swapXY);

    // 0, or eERR_ParameterError: what was read until then is worthless.
    int parseGerber();

    Holes holes;
    std::map<int, double> diameters; // by tool
    SDrillFileAttributes attributes;
    int holesOutside = 0, lines = 0; // dropped
    bool hasEnd = false;             // without one the file may have been cut

private:
    // Those that return bool have reported an error when it is false.
    bool readBlock();
    bool readGCode();
    bool readMCode();
    bool readCoordinates();
    bool readNumber(int& value);
    bool readExtendedBlock();
    void skipEmptyBlock();
    bool addHole();

    bool interpretFirst(const QString& command);
    bool interpretUnit(const QString& command);
    bool interpretFormat(const QString& command);
    bool interpretRepeat(const QString& command);
    bool interpretAttribute(const QString& command);
    void defineAperture(const QString& command);

    char next() const { return mAt < mData.size() ? mData[mAt] : '\0'; }
    char take();
    bool takeIf(char byte);
    void skipTo(std::string_view stops);
    std::string_view rest() const; // without the white space at the end of the data
    bool refuseNextByte() const;
    bool refuseOpenBlock() const;
    double unit() const; // in mm
    void showSummary() const;

    const std::string_view mData;
    const bool mSwapXY;
    size_t mAt = 0;
    int mLine = 1;
    int mFlashes = 0; // with those that were dropped

    bool mInch = false;
    double mDivisor = 1;

    // Each is kept from block to block.
    int mX = 0, mY = 0;
    int mDCode = 0;
    int mGCode = 0;
    int mTool = 0;
};
