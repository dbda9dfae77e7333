//   %FSLAX24Y24*MOMM*%    extended commands: four decimals, in mm
//   %ADD10C,0.3*%         tool 10 is a circle of 0.3
//   G54D10*               take it
//   X100000Y50000D03*     a hole at (10, 5)
//   Y60000*               another at (10, 6)
#include "CGerberReader.h"

#include "CPQ2_Data.h"
#include "Fill.h"
#include "errorcodes.h"

#include <QRegularExpression>

#include <cmath>

namespace {

constexpr double cMmPerInch = 25.4;
constexpr double cMaxCoordinate = 200; // mm; holes outside 0 to this are dropped

constexpr int cDraw = 1, cFlash = 3;     // D codes
constexpr int cFirstTool = 10;           // the D codes from here on
constexpr int cStop = 0, cEndOfFile = 2; // M codes; both end a file
constexpr char cWhite[] = " \t\r\n";
constexpr char cDosEndMark = 0x1A;
enum EGCode { eComment = 4, eSelectTool = 54, eInch = 70, eMm = 71 };
constexpr int cGCodesWithoutEffect[] = { 1, 2, 3, 36, 37, 74, 75, 90 };

// Extended commands that are only reported, by their first two letters.
constexpr struct {
    const char* start;
    const char* message;
    bool withCommand;
} cRemarks[] = {
    { "AM", "-Attribute 'AM' #################", false },
    { "IC", "-Attribute 'IC'. #################", false },
    { "LP", "-Attribute 'LP'. level polarity", false },
    { "IN", "-Attribute 'IN'. Image Name. ", true },
    { "LN", "-Attribute 'LN'. . ", true },
};

void inform(const QString& text)
{
    showMessage(eInformation, text);
}

bool fail(const QString& text)
{
    showMessage(eError, text);
    return false;
}

bool isDigit(char byte)
{
    return byte >= '0' && byte <= '9';
}

size_t lastNonWhite(std::string_view data)
{
    return data.find_last_not_of(cWhite);
}

// Old programs fill the end of a file with such marks.
std::string_view withoutEndMarks(std::string_view data)
{
    for (size_t last = lastNonWhite(data); last != data.npos && data[last] == cDosEndMark; last = lastNonWhite(data))
        data = data.substr(0, last);
    return data;
}

// The numbers in the text, whatever stands between them: "A1.5B2". Values for which there is none stay.
void scanNumbers(const QString& text, std::initializer_list<double*> values)
{
    static const QRegularExpression cNumber(R"([-+]?(\d+\.?\d*|\.\d+))");
    QRegularExpressionMatchIterator matches = cNumber.globalMatch(text);
    for (double* value : values) {
        if (matches.hasNext())
            *value = matches.next().captured().toDouble();
    }
}

} // namespace

// A zero byte ends the data.
CGerberReader::CGerberReader(const QByteArray& data, bool swapXY)
    : mData(withoutEndMarks(data.constData())), mSwapXY(swapXY)
{
}

int CGerberReader::parseGerber()
{
    inform("parsing gerber file ...");
    while (next()) {
        if (!readBlock())
            return eERR_ParameterError;
    }
    showSummary();
    return 0;
}

void CGerberReader::showSummary() const
{
    const SBounds bounds = boundsOf(holes);
    inform(fill("number of holes: %1, number of lines: %2", mFlashes, mLine));
    inform(fill("position scaling factor: %1", unit() / mDivisor));
    inform(fill("product dimensions. x_min: %1, x_max: %2, y_min: %3, y_max: %4", std::floor(bounds.xMin),
                std::ceil(bounds.xMax), std::floor(bounds.yMin), std::ceil(bounds.yMax)));
}

// --- Bytes ---

char CGerberReader::take()
{
    const char byte = next();
    mAt += byte != '\0';
    mLine += byte == '\n';
    return byte;
}

bool CGerberReader::takeIf(char byte)
{
    return next() == byte && take();
}

void CGerberReader::skipTo(std::string_view stops)
{
    while (next() && stops.find(next()) == stops.npos)
        take();
}

std::string_view CGerberReader::rest() const
{
    const std::string_view all = mData.substr(mAt);
    return all.substr(0, lastNonWhite(all) + 1);
}

bool CGerberReader::refuseNextByte() const
{
    return fail(fill("unknown char: %1", hex(u8(next()), 1)));
}

// The file was cut, maybe inside a number, or it is of a format without blocks.
bool CGerberReader::refuseOpenBlock() const
{
    return fail(fill("line %1: the file ends inside a block", mLine));
}

// Without a digit the value stays, but for its sign.
bool CGerberReader::readNumber(int& value)
{
    const bool negative = takeIf('-');
    if (!negative)
        takeIf('+');
    i64 number = isDigit(next()) ? 0 : value;
    for (; isDigit(next()); take()) {
        number = number * 10 + (next() - '0');
        if (number > NTypes::I32_MAX)
            return refuseNextByte();
    }
    value = int(negative ? -number : number);
    return true;
}

// --- Blocks ---

bool CGerberReader::readBlock()
{
    switch (next()) {
    case '\n':
    case '\r':
        take();
        return true;
    case '*':
        skipEmptyBlock();
        return true;
    case '%':
        return readExtendedBlock();
    case 'G':
        return readGCode();
    case 'M':
        return readMCode();
    case 'X':
    case 'Y':
        return readCoordinates();
    default:
        return refuseNextByte();
    }
}

// The rest of its line is a remark, unless there are holes in it.
void CGerberReader::skipEmptyBlock()
{
    take();
    const size_t rest = mAt;
    for (; next() && next() != '\r' && next() != '\n'; take()) {
        if (mData.substr(mAt, 4) == "D03*" || mData.substr(mAt, 3) == "D3*") {
            mAt = rest;
            return;
        }
    }
}

// The code that closes the file may lack its "*", and white space may follow it.
bool CGerberReader::readMCode()
{
    const bool closesFile = rest() == "M00" || rest() == "M02" || rest() == "M00*" || rest() == "M02*";
    take();
    int code = 0;
    if (!readNumber(code))
        return false;
    if (code != cEndOfFile)
        inform(fill("M-Code: %1", code));
    hasEnd = hasEnd || code == cStop || code == cEndOfFile;
    skipTo(closesFile ? "" : "*");
    return closesFile || takeIf('*') || refuseOpenBlock();
}

bool CGerberReader::readGCode()
{
    take();
    if (!readNumber(mGCode))
        return false;

    if (mGCode == eSelectTool) {
        if (takeIf('D') && !readNumber(mTool))
            return false;
        inform(fill("Tool select: %1", mTool));
    } else if (mGCode == eInch || mGCode == eMm) {
        mInch = mGCode == eInch;
    } else if (mGCode != eComment
               && !std::count(std::begin(cGCodesWithoutEffect), std::end(cGCodesWithoutEffect), mGCode)) {
        return fail(fill("unknown G-Code: %1", mGCode));
    }

    if (mGCode != eComment) {
        while (takeIf(' ')) { }
        if (next() == 'G')
            return true;
        if (next() == 'X' || next() == 'Y' || next() == 'D')
            return readCoordinates();
    }
    skipTo("*\n");
    return takeIf('*') || mGCode == eComment || !rest().empty() || refuseOpenBlock();
}

// Each word may come once, in any order. I and J, the centre of an arc, don't matter, but the D code behind them does.
bool CGerberReader::readCoordinates()
{
    constexpr std::string_view cWords = "XYDIJ";
    int centre = 0;
    int* const values[] = { &mX, &mY, &mDCode, &centre, &centre };
    bool seen[cWords.size()] = {};
    while (next() != 'M' && !takeIf('*')) {
        if (!next())
            return refuseOpenBlock();
        if (takeIf(' ') || takeIf('\r') || takeIf('\n'))
            continue;
        const size_t word = cWords.find(next());
        if (word == cWords.npos || std::exchange(seen[word], true))
            return refuseNextByte();
        take();
        if (!readNumber(*values[word]))
            return false;
    }
    if (mDCode >= cFirstTool)
        return fail(fill("line %1: tool %2 can only be selected with G54D%2", mLine, mDCode));
    const bool hasTarget = seen[0] || seen[1]; // X or Y; without them the code is only kept
    lines += mDCode == cDraw && hasTarget;
    return mDCode != cFlash || addHole();
}

bool CGerberReader::addHole()
{
    ++mFlashes;
    hasEnd = false;
    SHole hole = { mX * unit() / mDivisor, mY * unit() / mDivisor, mTool }; // 200 mm must come out as 200
    if (mSwapXY)
        std::swap(hole.x, hole.y);
    if (std::min(hole.x, hole.y) < 0 || std::max(hole.x, hole.y) > cMaxCoordinate) {
        ++holesOutside;
        return true;
    }
    if (mTool < 0 || mTool >= cMaxTools)
        return fail(fill("line %1: a hole needs tool %2, but there are only 0 to %3", mLine, mTool, cMaxTools - 1));
    holes.push_back(hole);
    return true;
}

double CGerberReader::unit() const
{
    return mInch ? cMmPerInch : 1.0;
}

// --- Extended commands ---

// The first command of a block must be a known one. Of the others those count that give coordinates their meaning.
bool CGerberReader::readExtendedBlock()
{
    take();
    const size_t start = mAt;
    skipTo("%");
    QString block = QString::fromLatin1(mData.data() + start, int(mAt - start));
    if (!takeIf('%'))
        return refuseOpenBlock();

    const QStringList commands = block.remove('\r').remove('\n').split('*');
    if (!interpretFirst(commands.first()))
        return false;
    for (const QString& command : commands.mid(1)) {
        if (command.startsWith("AD"))
            defineAperture(command);
        else if ((command.startsWith("FS") && !interpretFormat(command))
                 || (command.startsWith("SR") && !interpretRepeat(command)))
            return false;
        else if (!interpretUnit(command))
            interpretAttribute(command);
    }
    return true;
}

bool CGerberReader::interpretFirst(const QString& command)
{
    if (command.startsWith("FS"))
        return interpretFormat(command);
    if (command.startsWith("SR"))
        return interpretRepeat(command);
    if (command.startsWith("AD"))
        defineAperture(command);
    else if (!interpretUnit(command) && !interpretAttribute(command))
        return fail(fill("unknown attribute [%1]: '%2' '%3'", mLine, command.left(2), command));
    return true;
}

// False when it is none.
bool CGerberReader::interpretUnit(const QString& command)
{
    if (command != "MOMM" && command != "MOIN")
        return false;
    mInch = command == "MOIN";
    inform(mInch ? "-Attribute: 'MOIN' inch" : "-Attribute: 'MOMM' mm");
    return true;
}

// There is one factor for both axes, so Y must not ask for other decimals than X.
bool CGerberReader::interpretFormat(const QString& command)
{
    static const QRegularExpression cFormat(R"(^FSLAX\d(\d)(?:Y\d(\d))?)");
    const QRegularExpressionMatch match = cFormat.match(command);
    if (!match.hasMatch() || (match.capturedLength(2) && match.captured(2) != match.captured(1)))
        return fail(fill("unknown attribute: %1 ##################", command));
    mDivisor = std::pow(10.0, match.captured(1).toInt());
    inform(fill("-Attribute 'FSLAX'. Scaling: %1", unit() / mDivisor));
    return true;
}

// "SRX3Y2I5J4" asks for 3 by 2 of what follows. No copies are made, so only a count of 1 is read right.
bool CGerberReader::interpretRepeat(const QString& command)
{
    static const QRegularExpression cCopies("[XY]0*([2-9]|[1-9][0-9])");
    inform("-Attribute 'SR'. step and repeat ####################");
    return !command.contains(cCopies) || fail(fill("line %1: the copies of '%2' can't be made", mLine, command));
}

// The tool becomes the current one, whatever its shape.
void CGerberReader::defineAperture(const QString& command)
{
    static const QRegularExpression cAperture(R"(^AD.(\d*)(C?)[^,]*,?(.*))");
    const QRegularExpressionMatch match = cAperture.match(command);
    mTool = match.captured(1).toInt();
    if (!match.capturedLength(2)) {
        inform(fill("unknown aperture '%1' #####################", command));
        return;
    }
    double diameter = 0;
    scanNumbers(match.captured(3), { &diameter });
    if (mTool < cMaxTools)
        diameters[mTool] = diameter;
    inform(fill("-Attribute 'AD'. Tool: '%1', Diameter: %2", mTool, diameter));
}

// False when it is none.
bool CGerberReader::interpretAttribute(const QString& command)
{
    for (const auto& remark : cRemarks) {
        if (command.startsWith(remark.start)) {
            inform(remark.message + (remark.withCommand ? command : QString()));
            return true;
        }
    }
    if (command == "IPPOS" || command == "IPNEG") {
        attributes.negative = command == "IPNEG";
        inform(attributes.negative ? "-Attribute: 'IPNEG' negative polarity" : "-Attribute: 'IPPOS' positive polarity");
    } else if (command.startsWith("OF")) {
        scanNumbers(command, { &attributes.offsetX, &attributes.offsetY });
        inform(fill("-Attribute 'OF'. Offset. x: %1, y: %2", attributes.offsetX, attributes.offsetY));
    } else if (command.startsWith("SF")) {
        scanNumbers(command, { &attributes.scaleX, &attributes.scaleY });
        inform(fill("-Attribute 'SF'. Scale. x: %1, y: %2", attributes.scaleX, attributes.scaleY));
    } else if (command.startsWith("IR")) {
        scanNumbers(command, { &attributes.rotation });
        inform(fill("-Attribute 'IR'. Rotation angle: %1", attributes.rotation));
    } else if (command.startsWith("MI")) {
        attributes.mirrorX = command.contains("A1");
        attributes.mirrorY = command.contains("B1");
        inform(fill("-Attribute 'MI'. Mirror. x: %1, y: %2", int(attributes.mirrorX), int(attributes.mirrorY)));
    } else {
        return false;
    }
    return true;
}
