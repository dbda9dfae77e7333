// The XML of the configuration and of the compensation table. One table of keys a record serves reader and writer.
#include "Configuration.h"

#include "Fill.h"

#include <QLocale>
#include <QXmlStreamReader>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <variant>

namespace {

template<typename Record>
struct SKey {
    const char* name;
    std::variant<int Record::*, double Record::*, QString Record::*> member;
    const char* fallback; // for an element that is empty or no number; null: the key is written, but never read
    const char* comment = nullptr;
};

constexpr SKey<SConfiguration> cMachineKeys[] = {
    { "MessageFileName", &SConfiguration::MessageFileName, "", "name of message file" },
    { "IP_Address", &SConfiguration::IP_Address, cDefaultAddress, "PQ2-IP-Address" },
    { "CncType", &SConfiguration::CncType, "1", "cnc-type (0=std, 1=laser-system)" },
    { "NoOfHeads", &SConfiguration::NoOfHeads, "1", "number of scanner heads" },
    { "NoOfDrives", &SConfiguration::NoOfDrives, "4", "number of drives" },
    { "NoOfInputs", &SConfiguration::NoOfInputs, nullptr, "number of inputs" },
    { "NoOfOutputs", &SConfiguration::NoOfOutputs, nullptr, "number of outputs" },
    { "EnableGUI", &SConfiguration::EnableGUI, "1", "enable GUI (0=off, 1= on)" },
    { "REGIONSIZE", &SConfiguration::REGIONSIZE, nullptr },
    { "Visibility", &SConfiguration::Visibility, "-1" },
    { "S_SCALE", &SConfiguration::S_SCALE, "0.0001" },
    { "XY_COMPENSATION_FILE", &SConfiguration::XY_COMPENSATION_FILE, "XY_COMPENSATION.xml" },
};
constexpr SKey<SConfiguration> cVelocityKey[] = { { "V_FLY", &SConfiguration::V_FLY, "10" } };
constexpr SKey<SConfiguration> cRegionKey[] = { { "REGIONSIZE", &SConfiguration::REGIONSIZE, "10" } };

constexpr SKey<SProgramSettings> cProgramKeys[] = {
    { "LastGerberFileName", &SProgramSettings::LastGerberFileName, "" },
    { "LastFilePath", &SProgramSettings::LastFilePath, "" },
    { "OFFSET_X", &SProgramSettings::OFFSET_X, "0" },
    { "OFFSET_Y", &SProgramSettings::OFFSET_Y, "0" },
    { "ANGLE", &SProgramSettings::ANGLE, "0" },
    { "STEPS_X", &SProgramSettings::STEPS_X, "0" },
    { "STEPS_Y", &SProgramSettings::STEPS_Y, "0" },
    { "STEPWIDTH_X", &SProgramSettings::STEPWIDTH_X, "100" },
    { "STEPWIDTH_Y", &SProgramSettings::STEPWIDTH_Y, "100" },
    { "ROTATE", &SProgramSettings::ROTATE, "0" },
    { "FILLMAX", &SProgramSettings::FILLMAX, "1000" },
};

constexpr SKey<SHeadSettings> cHeadKeys[] = {
    { "SCALE", &SHeadSettings::SCALE, "1310.72" },
    { "FIELDWIDTH", &SHeadSettings::FIELDWIDTH, "50" },
    { "FIRMWARE_FILE", &SHeadSettings::FIRMWARE_FILE, "RTC4D2.hex" },
    { "CORRECTION_FILE", &SHeadSettings::CORRECTION_FILE, "cor_1to1.ct5" },
};

constexpr SKey<SDriveSettings> cDriveKeys[] = {
    { "NAME", &SDriveSettings::NAME, "" }, // see nameDrives
    { "LIMIT_LOW", &SDriveSettings::LIMIT_LOW, "-5" },
    { "LIMIT_HIGH", &SDriveSettings::LIMIT_HIGH, "1000" },
};

constexpr SKey<SCompensationTable> cGridKeys[] = {
    { "X_START", &SCompensationTable::X_START, "0" },  { "X_DELTA", &SCompensationTable::X_DELTA, "50" },
    { "X_N", &SCompensationTable::X_N, "20" },         { "Y_START", &SCompensationTable::Y_START, "0" },
    { "Y_DELTA", &SCompensationTable::Y_DELTA, "50" }, { "Y_N", &SCompensationTable::Y_N, "20" },
};

constexpr int cHiddenInLaserSystem = 1 << 4 | 1 << 6 | 1 << 7; // of Visibility: heads, program, G-code
constexpr int cMaxGridSize = 2000;                             // points in each direction

// --- Reading ---

struct SReader : QXmlStreamReader {
    using QXmlStreamReader::QXmlStreamReader;

    // In the element that was read last.
    void addMistake(const QString& text, const QString& value)
    {
        mistakes += fill("has '%1' for %2 (line %3). That is no number, so %4 counts.", text, name().toString(),
                         lineNumber(), value);
    }

    QStringList mistakes;
};

bool convert(const QString& text, QString& value)
{
    value = text;
    return !text.isEmpty();
}

bool convert(const QString& text, int& value)
{
    bool ok = false;
    value = text.toInt(&ok);
    return ok;
}

bool convert(const QString& text, double& value)
{
    bool ok = false;
    value = text.toDouble(&ok);
    return ok && std::isfinite(value);
}

// An element that an error cuts off changes nothing.
template<typename Value>
void readValue(SReader& xml, Value& value, const char* fallback)
{
    const QString text = xml.readElementText(QXmlStreamReader::SkipChildElements);
    if (xml.hasError() || convert(text, value))
        return;
    convert(fallback, value);
    if (!text.trimmed().isEmpty())
        xml.addMistake(text, fallback);
}

// False when the element at hand is none of the keys.
template<typename Record, size_t count>
bool readKey(SReader& xml, const SKey<Record> (&keys)[count], Record& record)
{
    for (const SKey<Record>& key : keys) {
        if (key.fallback && xml.name() == key.name) {
            std::visit([&](auto member) { readValue(xml, record.*member, key.fallback); }, key.member);
            return true;
        }
    }
    return false;
}

// A HEAD or a DRIVE. Without an ID it fills the record of the one before; with an ID that doesn't exist, none.
template<typename Record, size_t keyCount, size_t count>
void readNumbered(SReader& xml, const SKey<Record> (&keys)[keyCount], std::array<Record, count>& records, int& id)
{
    Record nobodys;
    while (xml.readNextStartElement()) {
        if (xml.name() == "ID")
            readValue(xml, id, "0");
        else
            readKey(xml, keys, size_t(id) < count ? records[size_t(id)] : nobodys);
    }
}

void readProgram(SReader& xml, SConfiguration& configuration)
{
    while (xml.readNextStartElement()) {
        if (!readKey(xml, cProgramKeys, configuration.PROGRAMM))
            readKey(xml, cRegionKey, configuration);
    }
}

QString textOfWindow(const std::array<int, 4>& window)
{
    return fill("%1 %2 %3 %4", window[0], window[1], window[2], window[3]);
}

void readWindow(SReader& xml, std::array<int, 4>& window)
{
    QString text;
    readValue(xml, text, "-1 -1 -1 -1");
    std::sscanf(qPrintable(text), "%9d %9d %9d %9d", &window[0], &window[1], &window[2], &window[3]);

    const QStringList words = text.simplified().split(' ', Qt::SkipEmptyParts);
    int number = 0;
    if (!std::all_of(words.begin(), words.end(), [&](const QString& word) { return convert(word, number); }))
        xml.addMistake(text, textOfWindow(window));
}

void nameDrives(SConfiguration& configuration)
{
    for (size_t id = 0; id < configuration.DRIVE.size(); ++id) {
        if (configuration.DRIVE[id].NAME.isEmpty())
            configuration.DRIVE[id].NAME = fill("A%1", id);
    }
}

// At whatever depth it lies.
bool findNextElement(QXmlStreamReader& xml)
{
    while (!xml.atEnd()) {
        if (xml.readNext() == QXmlStreamReader::StartElement)
            return true;
    }
    return false;
}

QPointF readPoint(SReader& xml)
{
    QPointF point;
    while (xml.readNextStartElement()) {
        if (xml.name() == "X" || xml.name() == "Y")
            readValue(xml, xml.name() == "X" ? point.rx() : point.ry(), "0");
        else
            xml.skipCurrentElement();
    }
    return point;
}

// Rows and points beyond the grid are dropped.
void readPoints(SReader& xml, SCompensationTable& table)
{
    table.rows.resize(size_t(std::clamp(table.Y_N, 0, cMaxGridSize)));
    for (size_t row = 0; row < table.rows.size() && xml.readNextStartElement(); ++row) {
        std::vector<QPointF>& points = table.rows[row];
        while (xml.readNextStartElement())
            points.push_back(readPoint(xml));
        points.resize(size_t(std::clamp(table.X_N, 0, cMaxGridSize)));
    }
}

// --- Writing ---

template<typename Value>
QString format(const Value& value)
{
    if constexpr (std::is_same_v<Value, double>)
        return QString::number(value, 'g', QLocale::FloatingPointShortest); // reads back the same
    else
        return toText(value);
}

template<typename Record, size_t count>
void writeKeys(QXmlStreamWriter& xml, const SKey<Record> (&keys)[count], const Record& record)
{
    for (const SKey<Record>& key : keys) {
        if (key.comment)
            xml.writeComment(key.comment);
        std::visit([&](auto member) { xml.writeTextElement(key.name, format(record.*member)); }, key.member);
    }
}

template<typename Keys, typename Records>
void writeNumbered(QXmlStreamWriter& xml, const char* name, const Keys& keys, const Records& records, int count)
{
    for (int id = 0; id < count; ++id) {
        xml.writeStartElement(name);
        xml.writeTextElement("ID", format(id));
        writeKeys(xml, keys, records[size_t(id)]);
        xml.writeEndElement();
    }
}

template<typename Content>
QByteArray document(Content writeContent)
{
    QByteArray bytes;
    QXmlStreamWriter xml(&bytes);
    xml.setAutoFormatting(true);
    xml.writeStartDocument();
    writeContent(xml);
    xml.writeEndDocument(); // closes what is open
    return bytes;
}

} // namespace

SConfiguration::SConfiguration()
{
    nameDrives(*this);
}

QStringList parseConfiguration(const QByteArray& document, SConfiguration& configuration)
{
    SReader xml(document);
    int head = 0;
    int drive = 0;
    while (findNextElement(xml)) {
        const QString name = xml.name().toString();
        if (name == "PROGRAMM")
            readProgram(xml, configuration);
        else if (name == "HEAD")
            readNumbered(xml, cHeadKeys, configuration.HEAD, head);
        else if (name == "DRIVE")
            readNumbered(xml, cDriveKeys, configuration.DRIVE, drive);
        else if (name == "WINDOW")
            readWindow(xml, configuration.WINDOW);
        else if (!readKey(xml, cMachineKeys, configuration))
            readKey(xml, cVelocityKey, configuration);

        if (name == "Visibility" && configuration.CncType == eLaserSystem)
            configuration.Visibility &= ~cHiddenInLaserSystem;
    }
    configuration.NoOfHeads = std::clamp(configuration.NoOfHeads, 0, cMaxHeads);
    configuration.NoOfDrives = std::clamp(configuration.NoOfDrives, 0, cMaxDrives);
    nameDrives(configuration);
    if (xml.hasError())
        xml.mistakes += "is read only up to an error in its XML.";
    return xml.mistakes;
}

QByteArray formatConfiguration(const SConfiguration& configuration)
{
    return document([&](QXmlStreamWriter& xml) {
        xml.writeComment("PQ2-Configuration-Parameter");
        xml.writeStartElement("PQ2_CONFIG");
        writeKeys(xml, cMachineKeys, configuration);
        xml.writeComment("history");
        xml.writeStartElement("PROGRAMM");
        writeKeys(xml, cProgramKeys, configuration.PROGRAMM);
        xml.writeEndElement();
        xml.writeComment("PQ2-Scanner-Head-Parameter");
        writeNumbered(xml, "HEAD", cHeadKeys, configuration.HEAD, configuration.NoOfHeads);
        xml.writeComment("PQ2-Drive-Parameter");
        writeNumbered(xml, "DRIVE", cDriveKeys, configuration.DRIVE, configuration.NoOfDrives);
        writeKeys(xml, cVelocityKey, configuration);
        xml.writeTextElement("WINDOW", textOfWindow(configuration.WINDOW));
    });
}

SCompensationTable parseCompensationTable(const QByteArray& document)
{
    SCompensationTable table;
    SReader xml(document);
    while (findNextElement(xml)) {
        if (xml.name() == "POINTLIST")
            readPoints(xml, table);
        else
            readKey(xml, cGridKeys, table);
    }
    return table;
}

QByteArray formatDefaultCompensationTable()
{
    const SCompensationTable grid = { 0, 50, 20, 0, 50, 20, {} };
    return document([&](QXmlStreamWriter& xml) {
        xml.writeStartElement("PQ2_COMPENSATION_FILE");
        xml.writeComment("PQ2-XY-COMPENSATION-TABLE. All Values in [mm].");
        xml.writeStartElement("HEAD");
        writeKeys(xml, cGridKeys, grid);
        xml.writeEndElement();
        xml.writeStartElement("POINTLIST");
        for (int row = 0; row < grid.Y_N; ++row) {
            xml.writeStartElement("ROW");
            for (int column = 0; column < grid.X_N; ++column) {
                xml.writeStartElement("POINT");
                xml.writeTextElement("X", format(column * grid.X_DELTA));
                xml.writeTextElement("Y", format(row * grid.Y_DELTA));
                xml.writeEndElement();
            }
            xml.writeEndElement();
        }
    });
}
