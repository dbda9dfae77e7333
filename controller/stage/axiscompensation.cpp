// Makes the table of one axis from its file, and sends it to the drive. The file:
//
//   <C_COMPENSATION_FORMAT>                                                                     all lengths in mm
//      <HEADER> <MIN>0.0</MIN> <MAX>1000.0</MAX> </HEADER>
//      <POINTLIST> <POINT> <POSITION>0.0</POSITION> <ADJUST>0.0</ADJUST> </POINT> ... </POINTLIST>
//   </C_COMPENSATION_FORMAT>
#include "axiscompensation.h"

#include "CCompensationXML.h"
#include "NZor7XmlTags.h"
#include "commandline.h"
#include "driveunits.h"
#include "errorcodes.h"
#include "hostunits.h"
#include "log.h"
#include "lxc40.h"
#include "saturated.h"
#include "target.h"
#include "vx2.h"

#include <QFileInfo>

#include <algorithm>
#include <cmath>
#include <vector>

using namespace NZor7XmlTags;

namespace NLxc40 {

namespace {

constexpr u32 cIntervalOfEmptyTable = 4096;
constexpr int cIntervalsInRange = cCompensationValues - 2; // the grid begins below MIN and ends above MAX

constexpr u32 cTableInObject = 4; // bytes before it in the drive's object

// From here on all lengths are in increments.
struct Point {
    double position, correction;
};

struct Grid {
    i32 start;
    u32 interval;
    double end; // points behind it don't count

    double position(int index) const { return start + static_cast<double>(interval) * index; }
};

Grid readGrid(u16 drive, const QDomElement& header)
{
    bool ok = true;
    const double min = getValue(drive, header.firstChildElement(TAG_COMPENSATION_MIN).text(), ok);
    const double max = std::max(min, getValue(drive, header.firstChildElement(TAG_COMPENSATION_MAX).text(), ok));
    const double delta = (max - min) / cIntervalsInRange;
    Log::trace(cDebugDetails, "\nI: LXC40, Min:   %10.0f x 100 nm", min);
    Log::trace(cDebugDetails, "\nI: LXC40, Max:   %10.0f x 100 nm", max);
    Log::trace(cDebugDetails, "\nI: LXC40, Delta: %10.0f x 100 nm [(max-min)/510]", delta);

    const double exponent = std::trunc(std::log2(delta)) + 1;
    const u32 interval = exponent >= 0 && exponent < 32 ? 1u << static_cast<int>(exponent) : 0;
    Log::trace(cDebugDetails, "\nI: LXC40, Log2:  %10.0f [log2((max-min)/510)]", exponent);
    Log::trace(cDebugDetails, "\nI: LXC40, Intervall: %d x 100 nm [2**grid]", interval);

    const u32 mask = -interval;
    const auto onGrid = [mask](double position) { return static_cast<u32>(saturated<i32>(position)) & mask; };
    const Grid grid { static_cast<i32>(onGrid(min)), interval, static_cast<double>(onGrid(max)) + interval };
    Log::trace(cDebugDetails, "\nI: LXC40, Min: %10.0f, Max: %10.0f, Grid: %d, Mask: 0x%x", grid.position(0), grid.end,
               interval, mask);
    return grid;
}

// Older files call the correction "ERROR".
double readCorrection(u16 drive, const QDomNode& point)
{
    for (const QLatin1String tag : { TAG_COMPENSATION_ERROR, TAG_COMPENSATION_ADJUST }) {
        bool ok = true;
        const double correction = getValue(drive, point.firstChildElement(tag).text(), ok);
        if (ok)
            return correction;
    }
    return 0;
}

std::vector<Point> readPoints(u16 drive, const QDomElement& list, const Grid& grid)
{
    const QDomNodeList elements = list.elementsByTagName(TAG_COMPENSATION_POINT);
    const int count = elements.size();
    Log::trace(cDebugDetails, "\nI: LXC40, NoOfPoints: %d", count);
    std::vector<Point> points;
    for (int i = 0; i < count; ++i) {
        const QDomNode element = elements.at(i);
        bool hasPosition = true;
        const Point point { getValue(drive, element.firstChildElement(TAG_COMPENSATION_POSITION).text(), hasPosition),
                            readCorrection(drive, element) };
        Log::trace(cDebugDetails, "\nI: LXC40, #%3d, sPosition: %10.0f x 100 nm, Error: %10.0f x 100 nm", i,
                   point.position, point.correction);
        if (hasPosition && point.position >= grid.start && point.position <= grid.end)
            points.push_back(point);
    }
    Log::trace(cDebugDetails, "\nI: LXC40, NoOfValidPoints: %zu", points.size());
    return points;
}

// The points are taken in the order of the file. Machines were calibrated with this way of rounding: it stays.
i16 correctionAt(double position, const std::vector<Point>& points)
{
    if (points.empty())
        return 0;
    if (position >= points.back().position)
        return saturated<i16>(points.back().correction);
    if (position <= points.front().position)
        return saturated<i16>(points.front().correction + 0.5);
    const auto above =
        std::find_if(points.begin(), points.end(), [=](const Point& p) { return p.position >= position; });
    const Point& below = above[-1];
    const double rise = (position - below.position) * (above->correction - below.correction);
    return saturated<i16>(below.correction + rise / (above->position - below.position) + 0.5);
}

void showTable(const tsInitPar& par, const Grid& grid)
{
    const tsCompensationTable& table = par.CompensationTable;
    const double incrementsInMm = static_cast<double>(par.p_factor) * cHostUnitsInMillimetre;
    Log::trace(cDebugDetails,
               "\nI: LXC40, ------- Header -----------------------------------------------------------------------");
    Log::trace(cDebugDetails, "\nI: LXC40, Intervall: %d [swap]", table.Interval);
    Log::trace(cDebugDetails, "\nI: LXC40, Start:     %d [swap]", table.Start);
    Log::trace(cDebugDetails, "\nI: LXC40, Points:    %d", table.Points);
    Log::trace(cDebugDetails,
               "\nI: LXC40, ------- Table ------------------------------------------------------------------------");
    for (int i = 0; i < cCompensationValues; ++i) {
        if (i % 10 == 0)
            Log::trace(cDebugDetails, "\nI: LXC40, [%3d][%10.4f mm] ", i, grid.position(i) / incrementsInMm);
        Log::trace(cDebugDetails, "%7.4f, ", table.Values[i] / incrementsInMm);
    }
}

void createFile(u16 drive, const QString& path)
{
    Log::trace(cDebugDetails, "\nI: LXC40, create compensation table for drive: %x, '%s'", drive, qPrintable(path));
    CCompensationXML file;
    file.createNewDocument(TAG_ROOT_C_COMPENSATION, CCompensationXML::mcVersion);
    file.setMetaData(CXMLMetaData());
    const QDomElement root = file.domDocument().documentElement();
    const QDomElement header = file.domElement(TAG_COMPENSATION_HEADER, root);
    file.setNodeValue(file.domElement(TAG_COMPENSATION_MIN, header), QStringLiteral("0.0"));
    file.setNodeValue(file.domElement(TAG_COMPENSATION_MAX, header), QStringLiteral("1000.0"));
    const QDomElement point =
        file.domElement(TAG_COMPENSATION_POINT, file.domElement(TAG_COMPENSATION_POINTLIST, root));
    file.setNodeValue(file.domElement(TAG_COMPENSATION_POSITION, point), QStringLiteral("0.0"));
    file.setNodeValue(file.domElement(TAG_COMPENSATION_ADJUST, point), QStringLiteral("0.0"));
    QString error;
    if (file.save(path, error))
        handOverToUsers(path);
}

bool openFile(u16 drive, CCompensationXML& file)
{
    const QString path = compensationFilePath(InitPar[drive].CompensationFileName);
    if (path.isEmpty())
        return false;
    Log::trace(cDebugDetails, "\nI: LXC40, reading compensation table file for drive: %x, '%s'", drive,
               qPrintable(path));
    QString error;
    if (file.open(path, TAG_ROOT_C_COMPENSATION, CCompensationXML::mcVersion, error))
        return true;
    Log::trace(NCmdLine::cDebugErrors, "\nI: LXC40, could not open compensation file: %s. Error: '%s'",
               qPrintable(path), qPrintable(error));
    if (!QFileInfo::exists(path))
        createFile(drive, path);
    return false;
}

u32 switchCompensation(u16 drive, u16 on)
{
    return NVX2::setVX2ObjectBySize(drive, eVX2_CompensationOn, sizeof on, &on);
}

u32 sendTable(u16 drive, u32 offset, int length)
{
    const auto* bytes = reinterpret_cast<const u8*>(&InitPar[drive].CompensationTable);
    return NVX2::setVX2ArrayObject(drive, eVX2_CompensationTable, cTableInObject + offset, length, bytes[offset]);
}

} // namespace

u32 readCompensationFile(u16 drive)
{
    tsInitPar& par = InitPar[drive];
    tsCompensationTable& table = par.CompensationTable;
    table = {};
    table.Points = cCompensationValues;
    table.Interval = cIntervalOfEmptyTable;
    par.CompensationStart = 0;
    if (par.CompensationFileName[0] == 0)
        return 0;

    CCompensationXML file;
    if (!openFile(drive, file)) {
        table.Points = 0;
        return eERR_CompensationFileNotFound;
    }
    const QDomElement root = file.domDocument().documentElement();
    const Grid grid = readGrid(drive, file.domElement(TAG_COMPENSATION_HEADER, root));
    const std::vector<Point> points = readPoints(drive, file.domElement(TAG_COMPENSATION_POINTLIST, root), grid);
    for (int i = 0; i < cCompensationValues; ++i)
        table.Values[i] = correctionAt(grid.position(i), points);
    table.Interval = swap(grid.interval);
    table.Start = swap(static_cast<u32>(grid.start));
    par.CompensationStart = grid.start;
    showTable(par, grid);
    return 0;
}

u32 loadCompensationTable(u16 drive)
{
    if (InitPar[drive].CompensationFileName[0] == 0)
        return 0;
    if (const u32 error = enableCompensationTable(drive, false))
        return error;
    const u32 result = sendTable(drive, 0, sizeof(tsCompensationTable));
    Log::trace(cDebugDetails, "\nI: LXC40, calibration, load compensation, drive: %x, result: %x", drive, result);
    return result;
}

u32 enableCompensationTable(u16 drive, bool on)
{
    tsInitPar& par = InitPar[drive];
    if (par.CompensationFileName[0] == 0)
        return 0;
    if (!on) {
        const u32 result = switchCompensation(drive, 0);
        Log::trace(cDebugDetails, "\nI: LXC40, disable compensation, drive: %x, result: %x", drive, result);
        return result;
    }
    // The drive knows only the count of its encoder, which wraps.
    const auto start =
        static_cast<u32>(par.CompensationStart - wholeIncrements(TG::psDrivesData[drive].cal_ReferenceOffset));
    par.CompensationTable.Start = swap(start);
    u32 result = sendTable(drive, offsetof(tsCompensationTable, Start), sizeof start);
    if (result == 0)
        result = switchCompensation(drive, 1);
    Log::trace(cDebugDetails, "\nI: LXC40, enable compensation, drive: %x, result: %x, StartPos: %x", drive, result,
               start);
    return result;
}

} // namespace NLxc40
