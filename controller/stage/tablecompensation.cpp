// Reads the corrections of a pair of drives from their XML file or its cache, and installs them for the cycle.
#include "tablecompensation.h"

#include "CCompensationXML.h"
#include "CPath.h"
#include "NZor7XmlTags.h"
#include "SafeFile.h"
#include "commandline.h"
#include "errorcodes.h"
#include "hostunits.h"
#include "log.h"
#include "lxc40.h"
#include "mathematics.h"
#include "target.h"

#include <QFile>
#include <QFileInfo>

#include <cstdio>
#include <optional>
#include <sys/stat.h>

using namespace NZor7XmlTags;

namespace NLxc40 {

namespace {

using NCmdLine::cDebugErrors;
using Header = TG::tsScaleCompensation;
using Point = Header::Point;

constexpr QLatin1String cRootTag("C_TABLE_COMPENSATION_FORMAT"), cRowTag("ROW");
constexpr QLatin1String cAdjustTag0("ADJ_0"), cAdjustTag1("ADJ_1");

constexpr int cHeaderSize = sizeof(Header), cPointSize = sizeof(Point);
constexpr i64 cMaxBytes = 1'000'000;

// A header with all its points behind it, as the cache has them.
class Table
{
public:
    explicit Table(QByteArray bytes) : mBytes(std::move(bytes)) { }
    explicit Table(const Header& head) : mBytes(static_cast<int>(lengthOf(head.size_0, head.size_1)), 0)
    {
        header() = head;
    }

    // Sizes of up to 32 bits give no overflow here: what is too big comes out as too big.
    static i64 lengthOf(i64 rows, i64 points)
    {
        return cHeaderSize + cPointSize * std::clamp(rows * points, -cMaxBytes, cMaxBytes);
    }

    Header& header() { return *reinterpret_cast<Header*>(mBytes.data()); }
    Point& at(int row, int point) { return header().points()[row * header().size_1 + point]; }
    const QByteArray& bytes() const { return mBytes; }

private:
    QByteArray mBytes;
};

std::optional<Table> installedTable;

double incrementsInMm(i16 drive)
{
    return static_cast<double>(InitPar[drive].p_factor) * cHostUnitsInMillimetre;
}

// Writes the error line.
bool refuse(const char* reason)
{
    Log::trace(cDebugErrors, "\nE: LXC40. %s", reason);
    return false;
}

// The cycle relies on both checks: it indexes with the drives, divides by the widths and reads two rows and two points.
bool hasSoundShape(i32 drive0, i32 drive1, i32 rows, i32 points)
{
    const auto within = [](i32 value, i32 low, i32 high) { return value >= low && value <= high; };
    if (Table::lengthOf(rows, points) > cMaxBytes)
        return refuse("xml-compensation file too big ...");
    if (!within(rows, 2, NTypes::I16_MAX) || !within(points, 2, NTypes::I16_MAX))
        return refuse("compensation table: both sizes must be 2 to 32767");
    if (!within(drive0, 0, cMailboxDrives - 1) || !within(drive1, 0, cMailboxDrives - 1) || drive0 == drive1)
        return refuse("compensation table: the drives must be two different ones of 0 to 7");
    return true;
}

bool hasSoundWidths(const Header& header)
{
    return (header.s_delta_0 >= cIncrement && header.s_delta_1 >= cIncrement)
           || refuse("compensation table: both grid widths must be at least one increment");
}

// --- The cache ---

std::optional<Table> readCache(const QString& path)
{
    Log::trace(cDebugDetails, "\nI: LXC40. reading binary compensation file ...");
    QFile file(path);
    Table table(file.open(QIODevice::ReadOnly) ? file.read(cMaxBytes + 1) : QByteArray());
    const int length = table.bytes().size();
    if (length < cHeaderSize || length != Table::lengthOf(table.header().size_0, table.header().size_1)) {
        refuse("xml-compensation file size not correct");
        return {};
    }
    const Header& header = table.header();
    if (!hasSoundShape(header.drive_0, header.drive_1, header.size_0, header.size_1) || !hasSoundWidths(header))
        return {};
    return table;
}

// Without a cache the next start reads the XML file again.
void writeCache(const QString& path, const Table& table)
{
    QString error;
    if (saveFileSafely(path, table.bytes(), QFileDevice::ReadOwner | QFileDevice::WriteOwner, error))
        handOverToUsers(path);
}

// --- The XML file ---

// What is missing or no number is 0. Machines were calibrated with this way of rounding: it stays.
template<typename T>
T readLength(const QDomElement& parent, QLatin1String tag, double unitsInMm)
{
    return saturated<T>(parent.firstChildElement(tag).text().toDouble() * unitsInMm + 0.5);
}

std::optional<Header> readHeader(const QDomElement& element)
{
    const auto text = [&](const char* tag) { return element.firstChildElement(QLatin1String(tag)).text(); };
    const i32 drive0 = text("DRIVE_0").toInt(), drive1 = text("DRIVE_1").toInt();
    const i32 rows = text("SIZE_0").toInt(), points = text("SIZE_1").toInt();
    Log::trace(cDebugDetails, "\nI: LXC40. Size0: %d, Size1: %d", rows, points);
    if (!hasSoundShape(drive0, drive1, rows, points))
        return {};
    Log::trace(cDebugDetails, "\nI: LXC40. allocate memory. Size: %lld, Row-Size: %d, Header: %d",
               Table::lengthOf(rows, points), points * cPointSize, cHeaderSize);
    Log::trace(cDebugDetails, "\nI: LXC40. Drive0: %d, Drive1: %d", drive0, drive1);

    Header header {};
    header.drive_0 = static_cast<i16>(drive0);
    header.drive_1 = static_cast<i16>(drive1);
    header.size_0 = static_cast<i16>(rows);
    header.size_1 = static_cast<i16>(points);
    const double scale0 = incrementsInMm(header.drive_0) * cIncrement,
                 scale1 = incrementsInMm(header.drive_1) * cIncrement;
    header.s_start_0 = readLength<i64>(element, QLatin1String("START_0"), scale0);
    header.s_start_1 = readLength<i64>(element, QLatin1String("START_1"), scale1);
    header.s_delta_0 = readLength<i64>(element, QLatin1String("DELTA_0"), scale0);
    header.s_delta_1 = readLength<i64>(element, QLatin1String("DELTA_1"), scale1);

    const double factor = TG::psUnits[drive0].Factors[NUnits::UNIT_S_INC_32x32];
    Log::trace(cDebugDetails, "\nI: LXC40. Delta_0: %lf, Delta_1: %lf", text("DELTA_0").toDouble(),
               text("DELTA_1").toDouble());
    Log::trace(cDebugDetails, "\nI: LXC40. Scale_0: %lf, Scale_0: %lf, Faktor: %e, %e", scale0, scale1, factor,
               1 / factor);
    return hasSoundWidths(header) ? std::optional(header) : std::nullopt;
}

// The points that a short row lacks stay 0.
bool readPoints(const QDomElement& list, Table& table)
{
    const Header& header = table.header();
    const QDomNodeList rows = list.elementsByTagName(cRowTag);
    Log::trace(cDebugDetails, "\nI: LXC40. NoOfRows: %d, RowSize: %d", rows.size(), header.size_1 * cPointSize);
    if (rows.size() != header.size_0)
        return refuse("wrong number of rows in xml-compensation file");
    for (int row = 0; row < header.size_0; ++row) {
        QDomElement point = rows.at(row).firstChildElement(TAG_COMPENSATION_POINT);
        for (int column = 0; !point.isNull(); ++column, point = point.nextSiblingElement(TAG_COMPENSATION_POINT)) {
            if (column == header.size_1)
                return refuse("wrong number of colums in xml-compensation file");
            table.at(row, column) = { readLength<i32>(point, cAdjustTag0, incrementsInMm(header.drive_0)),
                                      readLength<i32>(point, cAdjustTag1, incrementsInMm(header.drive_1)) };
        }
    }
    return true;
}

std::optional<Table> readXml(const QString& path)
{
    Log::trace(cDebugDetails, "\nI: LXC40. reading xml-compensation file ...");
    CCompensationXML file;
    QString error;
    if (!file.open(path, cRootTag, CCompensationXML::mcVersion, error)) {
        Log::trace(cDebugErrors, "\nFehler: %s, %d", qPrintable(error), 0);
        return {};
    }
    const QDomElement root = file.domDocument().documentElement();
    const std::optional<Header> header = readHeader(root.firstChildElement(TAG_COMPENSATION_HEADER));
    if (!header)
        return {};
    Table table(*header);
    if (!readPoints(file.domElement(TAG_COMPENSATION_POINTLIST, root), table))
        return {};
    return table;
}

// --- The example ---

// All corrections are 0: the next start installs it, also when the name was only mistyped.
Table exampleTable()
{
    Table table(Header { 0, 1, 10, 10, 0, 10 * cIncrement, 0, 10 * cIncrement });
    Log::trace(cDebugDetails, "\nI: LXC40. Scale: %lf, Scale: %lf, Shift: %lf",
               TG::psUnits[0].Factors[NUnits::UNIT_S_INC_32x32], double { cIncrement }, cHostUnitsInMillimetre);
    Log::trace(cDebugDetails, "\nI: LXC40. Delta_0: 0x%llx, Delta_1: 0x%llx", table.header().s_delta_0,
               table.header().s_delta_1);
    return table;
}

bool writeExampleXml(const QString& path, Table& table)
{
    CCompensationXML file;
    file.createNewDocument(cRootTag, CCompensationXML::mcVersion);
    file.setMetaData(CXMLMetaData({}, {}, QStringLiteral("all length parameters in [mm]")));
    QDomDocument document = file.domDocument();
    const auto append = [&](QDomNode parent, const QString& tag) {
        return parent.appendChild(document.createElement(tag));
    };

    const Header& header = table.header();
    const struct {
        const char *comment, *tag;
        i64 value;
    } values[] = {
        { "first drive number [x/y] axis", "DRIVE_0", header.drive_0 },
        { "second drive number [x/y] axis", "DRIVE_1", header.drive_1 },
        { "table start position first drive [mm]", "START_0", header.s_start_0 / cIncrement },
        { "table start position second drive [mm]", "START_1", header.s_start_1 / cIncrement },
        { "table grid width first drive [mm]", "DELTA_0", header.s_delta_0 / cIncrement },
        { "table grid width second drive [mm]", "DELTA_1", header.s_delta_1 / cIncrement },
        { "table dimension first drive", "SIZE_0", header.size_0 },
        { "table dimension second drive", "SIZE_1", header.size_1 },
    };
    QDomNode head = append(document.documentElement(), TAG_COMPENSATION_HEADER);
    for (const auto& [comment, tag, value] : values) {
        head.appendChild(document.createComment(QLatin1String(comment)));
        file.setNodeValue(append(head, QLatin1String(tag)), value);
    }

    QDomNode list = append(document.documentElement(), TAG_COMPENSATION_POINTLIST);
    list.appendChild(document.createComment(
        QLatin1String("ROW counts first drive dimension, POINT counts second drive dimension, "
                      "ADJ_0 is first drive adjustment [mm], ADJ_1 is second drive adjustment [mm]")));
    for (int row = 0; row < header.size_0; ++row) {
        const QDomNode rowElement = append(list, cRowTag);
        for (int column = 0; column < header.size_1; ++column) {
            const QDomNode point = append(rowElement, TAG_COMPENSATION_POINT);
            file.setNodeValue(append(point, cAdjustTag0), table.at(row, column).adj_0 / cHostUnitsInMillimetre);
            file.setNodeValue(append(point, cAdjustTag1), table.at(row, column).adj_1 / cHostUnitsInMillimetre);
        }
    }
    QString error;
    const bool isSaved = file.save(path, QStringLiteral("UTF8"), error);
    if (isSaved)
        handOverToUsers(path);
    return isSaved;
}

// The XML file comes last: it isn't the older one then, and the next start converts it.
void createExample(const QString& xmlPath, const QString& cachePath)
{
    Table table = exampleTable();
    CPath::createDirectory(QFileInfo(cachePath).absolutePath());
    writeCache(cachePath, table);
    const bool isWritten = writeExampleXml(xmlPath, table);
    std::printf("\nW: LXC40. There was no '%s'. %s\n", qPrintable(xmlPath),
                isWritten ? "It is now an example, which corrects nothing yet." : "Nothing is corrected.");
}

// --- The drive records ---

void dropTable()
{
    for (u16 drive = 0; drive < TG::cMaxDrives; ++drive) {
        TG::tsDriveData& data = TG::psDrivesData[drive];
        __atomic_store_n(&data.scale_compensation_valid, 0, __ATOMIC_SEQ_CST);
        TG::getDrivePointers(drive).p_scale_compensation = nullptr;
        data.p_scale_compensation = 0;
        data.scale_compensation_row_size = 0;
        data.s_scale_compensation = data.s_scale_compensation_u = data.s_scale_compensation_o = 0;
    }
    installedTable.reset();
}

void install(u16 drive, Table table)
{
    const Header& header = installedTable.emplace(std::move(table)).header();
    TG::tsDriveData& data = TG::psDrivesData[drive];
    TG::getDrivePointers(drive).p_scale_compensation = &header;
    data.p_scale_compensation = 1;
    data.scale_compensation_row_size = header.size_1 * cPointSize;
    __atomic_store_n(&data.scale_compensation_valid, 1, __ATOMIC_SEQ_CST);
}

// Whole seconds; 0 for a file that isn't there.
i64 getFileModificationTime(const QString& path)
{
    struct stat status {
    };
    if (::stat(QFile::encodeName(path).constData(), &status) == 0)
        return status.st_mtime;
    Log::trace(cDebugErrors, "\ngetFileModificationTime(). File not found: '%s'", qPrintable(path));
    return 0;
}

} // namespace

u32 readTableCompensationFile(u16 drive)
{
    dropTable();
    const char* name = InitPar[drive].TableCompensationFileName;
    if (name[0] == 0)
        return 0;
    // The first dot of the whole path, also one in the project's name: that is where machines have their files.
    const QString base = compensationFilePath(name).section(QLatin1Char('.'), 0, 0);
    if (base.isEmpty())
        return eERR_CompensationFileNotFound;
    Log::trace(cDebugDetails, "\nI: LXC40. reading table compensation data from file: '%s' for drive: %x",
               qPrintable(base), drive);

    const QString xmlPath = base + QLatin1String(".xml"), cachePath = base + QLatin1String(".tbl");
    const bool hasXml = QFileInfo::exists(xmlPath), hasCache = QFileInfo::exists(cachePath);
    if (!hasXml && !hasCache) {
        Log::trace(cDebugDetails, "\nI: LXC40. creating table compensation files for drive: %x, '%s'", drive,
                   qPrintable(base));
        createExample(xmlPath, cachePath);
    }
    const bool useCache = hasCache && getFileModificationTime(xmlPath) < getFileModificationTime(cachePath);
    if (!useCache && !hasXml)
        return eERR_CompensationFileNotFound;

    std::optional<Table> table = useCache ? readCache(cachePath) : readXml(xmlPath);
    if (!table)
        return eERR_ParameterFileNotFound;
    if (!useCache)
        writeCache(cachePath, *table);
    install(drive, std::move(*table));
    showTableCompensationFile(drive);
    return 0;
}

void showTableCompensationFile(u16 drive)
{
    const Header* table = TG::getDrivePointers(drive).p_scale_compensation;
    if (table == nullptr)
        return;
    const double scale0 = incrementsInMm(table->drive_0), scale1 = incrementsInMm(table->drive_1);
    const auto showPosition = [](const char* name, i64 position, double scale) {
        Log::trace(cDebugDetails, "\nI: LXC40. %s      : %7.3f, 0x%llx", name,
                   static_cast<double>(position) / (scale * cIncrement), position);
    };
    Log::trace(cDebugDetails, "\nI: LXC40. drive_0        : %d\nI: LXC40. drive_1        : %d", table->drive_0,
               table->drive_1);
    Log::trace(cDebugDetails, "\nI: LXC40. size_0         : %d\nI: LXC40. size_1         : %d", table->size_0,
               table->size_1);
    showPosition("s_delta_0", table->s_delta_0, scale0);
    showPosition("s_delta_1", table->s_delta_1, scale1);
    showPosition("s_start_0", table->s_start_0, scale0);
    showPosition("s_start_1", table->s_start_1, scale1);
    Log::trace(cDebugDetails, "\nI: LXC40. RowSize        : %d, %d", table->size_1 * cPointSize, table->size_1);
    Log::trace(cDebugDetails, "\nScale_0: %lf\nScale_1: %lf", scale0, scale1);
    Log::trace(cDebugDetails, "\nScaleShift_0: %lf\nScaleShift_1: %lf", scale0 * cIncrement, scale1 * cIncrement);
    const Point* point = table->points();
    for (int row = 0; row < table->size_0; ++row)
        for (int column = 0; column < table->size_1; ++column, ++point)
            Log::trace(cDebugDetails, "%s[%2d,%2d]  %8.4lf  %8.4lf  ", column % 4 == 0 ? "\n" : "", row, column,
                       point->adj_0 / scale0, point->adj_1 / scale1);
    Log::trace(cDebugDetails, "\n");
}

} // namespace NLxc40
