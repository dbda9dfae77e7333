// From the files of measured corrections to the table in the drive of one axis, and to that of a pair of drives.
#include "ICCompensationFile.h"
#include "SimulatedStage.h"
#include "StageFiles.h"
#include "axiscompensation.h"
#include "stageparameters.h"
#include "tablecompensation.h"

#include <QDateTime>

#include <cstring>
#include <memory>

using namespace NLxc40;

namespace {

const QString cFolder = "/QUILLON/configurations/param/"; // without a project
const QString cAxisFile = cFolder + "axis.xml", cXml = cFolder + "xy.xml", cCache = cFolder + "xy.tbl";

constexpr u32 cNotFound = eERR_CompensationFileNotFound, cRefused = eERR_ParameterFileNotFound;

// "A=1 B=2" gives <A>1</A><B>2</B>.
QByteArray elements(const QByteArray& values)
{
    QByteArray xml;
    for (const QByteArray& value : values.split(' ')) {
        const QByteArrayList parts = value.split('=');
        xml += "<" + parts[0] + ">" + parts[1] + "</" + parts[0] + ">";
    }
    return xml;
}

QByteArray points(const QByteArrayList& all)
{
    QByteArray xml;
    for (const QByteArray& point : all)
        xml += "<POINT>" + elements(point) + "</POINT>";
    return xml;
}

QByteArray document(const QByteArray& root, const QByteArray& header, const QByteArray& list)
{
    return "<" + root + " version='7'><HEADER>" + elements(header) + "</HEADER><POINTLIST>" + list + "</POINTLIST></"
           + root + ">";
}

void nameAxisFile()
{
    Machine::makeFolders();
    CParamFile file;
    file.openParamFile(true, "user.xml", true);
    file.setValue("DRIVE1/CONFIG", "COMPENSATION_FILENAME", "axis.xml", 0);
}

struct Compensation : StageFiles {
    void SetUp() override
    {
        StageFiles::SetUp();
        ASSERT_EQ(initModule(nullptr), 0u);
        std::strcpy(InitPar[1].CompensationFileName, "axis.xml");
        std::strcpy(InitPar[0].TableCompensationFileName, "xy.anything");
    }

    static u32 readAxis(const QByteArray& range, const QByteArrayList& all)
    {
        writeFile(cAxisFile, document("C_COMPENSATION_FORMAT", range, points(all)));
        return readCompensationFile(1);
    }
    const tsCompensationTable& axis = InitPar[1].CompensationTable;

    // Of a value that stands twice in the header, the first counts.
    static QByteArray tableXml(const QByteArray& changes = "X=0", const QByteArray& moreRows = {})
    {
        return document("C_TABLE_COMPENSATION_FORMAT",
                        changes + " DRIVE_0=2 DRIVE_1=1 START_0=-1 START_1=2 DELTA_0=10 DELTA_1=0.5 SIZE_0=2 SIZE_1=3",
                        "<ROW>" + points({ "ADJ_0=0.0015 ADJ_1=-0.00017", "ADJ_0=1e99", "ADJ_1=1" })
                            + "</ROW><DEEPER><ROW>" + points({ "ADJ_0=x ADJ_1=0.0002" }) + "</ROW></DEEPER>"
                            + moreRows);
    }
    static void age(const QString& path)
    {
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::ReadWrite));
        file.setFileTime(QDateTime::currentDateTime().addSecs(-60), QFileDevice::FileModificationTime);
    }
    static QByteArray installedBytes()
    {
        const TG::tsScaleCompensation* table = TG::getDrivePointers(0).p_scale_compensation;
        EXPECT_EQ(TG::psDrivesData[0].scale_compensation_valid, table != nullptr);
        return table ? QByteArray(reinterpret_cast<const char*>(table), 40 + 8 * table->size_0 * table->size_1) : "";
    }
};

} // namespace

TEST_F(Compensation, LaysThePointsOfAnAxisOnAnEvenGrid)
{
    ASSERT_EQ(readAxis("MIN=0 MAX=10",
                       { "POSITION=0 ADJUST=0.01", "POSITION=10 ERROR=-0.02 ADJUST=5", "POSITION=11 ADJUST=1" }),
              0u);
    EXPECT_FIELD(axis.Points, 512);
    EXPECT_FIELD(axis.Interval, 256u << 16);
    for (const auto& [index, value] :
         { std::pair(0, 100), { 1, 99 }, { 2, 98 }, { 390, -199 }, { 391, -200 }, { 511, -200 } })
        EXPECT_FIELD(axis.Values[index], value) << index;

    ASSERT_EQ(readAxis("MIN=-1 MAX=9", { "POSITION=0 ADJUST=0.001" }), 0u);
    EXPECT_EQ(InitPar[1].CompensationStart, -10240);
    EXPECT_FIELD(axis.Start, 0xD800'FFFFu);
    EXPECT_FIELD(axis.Values[0], 10);
}

TEST_F(Compensation, ReadsWhatTheParameterLibrarySavesInEitherFormat)
{
    const std::unique_ptr<ICCompensationFile> file(ICCompensationFile::create(nullptr));
    CCompensationHeader range;
    range.setMaximum(10.0);
    file->setHeader(range);
    for (const auto& [position, adjustment] : { std::pair(0.0, 0.01), { 10.0, -0.02 } }) {
        CCompensationPoint point;
        point.setPosition(position);
        point.setAdjustment(adjustment);
        file->appendPoint(point);
    }

    for (const auto format : { ICCompensationFile::eDataPointAdjust, ICCompensationFile::eDataPointError }) {
        file->setDataPointSaveFormat(format);
        ASSERT_EQ(file->save(cAxisFile, "1.0"), ICCompensationFile::eCompOk);
        ASSERT_EQ(readCompensationFile(1), 0u);
        EXPECT_FIELD(axis.Interval, 256u << 16);
        for (const auto& [index, value] : { std::pair(0, 100), { 1, 99 }, { 391, -200 } })
            EXPECT_FIELD(axis.Values[index], value) << index;
    }
}

TEST_F(Compensation, LetsNoBadNumberOfAnAxisSpoilAnother)
{
    const struct {
        const char* what;
        QByteArrayList points;
        int first, last;
    } cases[] = {
        { "beyond 16 bits", { "POSITION=0 ADJUST=4", "POSITION=10 ADJUST=-1e30" }, 32767, -32768 },
        { "no correction", { "POSITION=0 ADJUST=x", "POSITION=10 ADJUST=0.01" }, 0, 100 },
        { "no position", { "POSITION=1 ADJUST=0.01", "POSITION=x ADJUST=1" }, 100, 100 },
        { "no number", { "POSITION=0 ADJUST=nan", "POSITION=nan ADJUST=1" }, 0, 0 },
        { "no points", {}, 0, 0 },
    };
    for (const auto& c : cases) {
        ASSERT_EQ(readAxis("MIN=0 MAX=10", c.points), 0u) << c.what;
        EXPECT_FIELD(axis.Values[0], c.first) << c.what;
        EXPECT_FIELD(axis.Values[511], c.last) << c.what;
    }
    for (const char* range : { "MIN=5 MAX=1", "MIN=-1e300 MAX=1e300", "MIN=nan MAX=1", "X=0" }) {
        ASSERT_EQ(readAxis(range, { "POSITION=0 ADJUST=0.01", "POSITION=5 ADJUST=1" }), 0u) << range;
        EXPECT_FIELD(axis.Interval, 0u) << range;
    }
}

TEST_F(Compensation, CreatesAMissingFileOfAnAxisButKeepsABadOne)
{
    EXPECT_EQ(readCompensationFile(1), cNotFound);
    EXPECT_FIELD(axis.Points, 0);
    EXPECT_EQ(readCompensationFile(1), 0u);
    EXPECT_FIELD(axis.Interval, 0x8000'0000u);

    writeFile(cAxisFile, "<C_COMPENSATION_FORMAT>");
    EXPECT_EQ(readCompensationFile(1), cNotFound);
    EXPECT_EQ(readFile(cAxisFile), "<C_COMPENSATION_FORMAT>");

    nameAxisFile();
    EXPECT_EQ(loadParameter(), u32 { eERR_WrongParameterValue });
}

TEST_F(Compensation, TakesTheNameOfAFileForNothingElse)
{
    QDir().mkpath(cFolder);
    std::strcpy(InitPar[1].CompensationFileName, "../outside.xml");
    std::strcpy(InitPar[0].TableCompensationFileName, "a/../../outside");
    EXPECT_EQ(readCompensationFile(1), cNotFound);
    EXPECT_EQ(readTableCompensationFile(0), cNotFound);
    EXPECT_EQ(QDir(cFolder + "..").entryList(QDir::Files), QStringList());
    EXPECT_TRUE(QDir(cFolder).isEmpty());

    std::strcpy(InitPar[0].TableCompensationFileName, "a;touch /tmp/run;");
    readTableCompensationFile(0);
    EXPECT_FALSE(QFile::exists("/tmp/run"));
}

TEST_F(Compensation, ConvertsATableAndThenPrefersItsCache)
{
    InitPar[2].p_factor = 10;
    writeFile(cXml, tableXml());
    ASSERT_EQ(readTableCompensationFile(0), 0u);
    const struct {
        TG::tsScaleCompensation header {
            2, 1, 2, 3, -100'000 * cIncrement + 1, 1'000'000 * cIncrement, 20'000 * cIncrement, 5000 * cIncrement
        };
        i32 points[12] = { 150, -1, NTypes::I32_MAX, 0, 0, 10'000, 0, 2, 0, 0, 0, 0 };
    } expected;
    const QByteArray table(reinterpret_cast<const char*>(&expected), sizeof expected);
    EXPECT_EQ(installedBytes().toHex(), table.toHex());
    EXPECT_FIELD(TG::psDrivesData[0].scale_compensation_row_size, 24);
    EXPECT_EQ(readFile(cCache), table);

    writeFile(cXml, tableXml("DELTA_1=1"));
    age(cXml);
    ASSERT_EQ(readTableCompensationFile(0), 0u);
    EXPECT_EQ(installedBytes(), table);

    age(cCache);
    writeFile(cXml, tableXml("DELTA_1=1"));
    ASSERT_EQ(readTableCompensationFile(0), 0u);
    EXPECT_NE(installedBytes(), table);
    EXPECT_EQ(readFile(cCache), installedBytes());
}

TEST_F(Compensation, RefusesABadTableAndKeepsTheGoodCache)
{
    writeFile(cXml, tableXml());
    ASSERT_EQ(readTableCompensationFile(0), 0u);
    const QByteArray cache = readFile(cCache);
    age(cCache);
    QByteArrayList files = { tableXml().left(100), "<OTHER/>", tableXml("X=0", "<ROW/>") };
    for (const char* changes :
         { "DRIVE_0=1", "DRIVE_0=-1", "DRIVE_1=8", "DRIVE_1=65537", "DRIVE_1=7" /* has no factor */, "SIZE_1=2",
           "SIZE_1=-3", "SIZE_1=32768", "SIZE_0=65538 SIZE_1=65536", "DELTA_0=0.00009", "DELTA_1=-1" })
        files << tableXml(changes);
    files << tableXml("SIZE_0=100 SIZE_1=1250", QByteArray("<ROW/>").repeated(98));
    for (const QByteArray& bad : files) {
        SCOPED_TRACE(bad.toStdString());
        writeFile(cXml, bad);
        EXPECT_EQ(readTableCompensationFile(0), cRefused);
        EXPECT_EQ(installedBytes(), "");
        EXPECT_EQ(readFile(cCache), cache);
        EXPECT_EQ(readFile(cXml), bad);
    }
    writeFile(cXml, tableXml("SIZE_0=100 SIZE_1=1249 DELTA_0=0.0001", QByteArray("<ROW/>").repeated(98)));
    EXPECT_EQ(readTableCompensationFile(0), 0u) << "the largest and finest";
}

TEST_F(Compensation, RefusesABadCache)
{
    const auto cache = [](TG::tsScaleCompensation header, int length) {
        return QByteArray(reinterpret_cast<const char*>(&header), sizeof header).leftJustified(length, 0, true);
    };
    constexpr i64 cOne = cIncrement;
    for (const QByteArray& bad :
         { cache({ 0, 1, 2, 2, 0, cOne, 0, cOne }, 71), cache({ 0, 1, 2, 2, 0, cOne, 0, cOne }, 7),
           cache({ 0, 1, -2, -2, 0, cOne, 0, cOne }, 72), cache({ 0, 1, 1, 4, 0, cOne, 0, cOne }, 72),
           cache({ 8, 1, 2, 2, 0, cOne, 0, cOne }, 72), cache({ 0, 1, 2, 2, 0, cOne, 0, cOne - 1 }, 72) }) {
        writeFile(cCache, bad);
        EXPECT_EQ(readTableCompensationFile(0), cRefused) << bad.toHex().toStdString();
        EXPECT_EQ(installedBytes(), "");
        EXPECT_EQ(readFile(cCache), bad);
    }
    writeFile(cCache, cache({ 0, 1, 2, 2, 0, cOne, 0, cOne }, 72));
    EXPECT_EQ(readTableCompensationFile(0), 0u);
}

TEST_F(Compensation, CreatesAnExampleTableThatCorrectsNothingWhenTheNextStartInstallsIt)
{
    std::strcpy(NCmdLine::sCmdLine.ProjectName, "laser");
    const QString base = "/QUILLON/configurations/laser/param/xy";
    testing::internal::CaptureStdout();
    EXPECT_EQ(readTableCompensationFile(0), cNotFound);
    EXPECT_NE(testing::internal::GetCapturedStdout().find("There was no '" + base.toStdString() + ".xml'"),
              std::string::npos);
    EXPECT_EQ(installedBytes(), "");
    EXPECT_EQ(readFile(base + ".tbl").size(), 840);
    for (const char* ending : { ".xml", ".tbl" })
        EXPECT_TRUE(QFile::permissions(base + ending).testFlag(QFileDevice::WriteOther)) << ending;

    ASSERT_EQ(readTableCompensationFile(0), 0u);
    const TG::tsScaleCompensation& table = *TG::getDrivePointers(0).p_scale_compensation;
    EXPECT_FIELD(table.s_delta_1, 100'000 * cIncrement);
    EXPECT_EQ(installedBytes().mid(sizeof(table)), QByteArray(800, 0));
}

namespace {

// Drives 0 and 1 have a table, and are homed on their cams.
struct CompensatedStage : SimulatedStage {
    void startWith(const QByteArrayList& corners)
    {
        const QByteArray rows = "<ROW>" + points(corners.mid(0, 2)) + "</ROW><ROW>" + points(corners.mid(2)) + "</ROW>";
        writeFile(cXml,
                  document("C_TABLE_COMPENSATION_FORMAT",
                           "DRIVE_0=0 DRIVE_1=1 START_0=-5 START_1=-5 DELTA_0=10 DELTA_1=10 SIZE_0=2 SIZE_1=2", rows));
        setStageParameter("DRIVE0/CONFIG", "TABLE_COMPENSATION_FILENAME", "xy.xml");
        for (const int drive : { 0, 1 }) {
            const QString group = QStringLiteral("DRIVE%1/").arg(drive);
            setStageParameter(group + "LIMITS", "S_LIMIT_N", 0.0);
            setStageParameter(group + "HOMING", "CAL_MODE", u8 { TG::eCAL_NokLimitSwitchN });
            setStageParameter(group + "HOMING", "CAL_INPUT_NO", static_cast<u8>(Machine::axis(drive).camInput));
        }
        start();
    }
};

} // namespace

TEST_F(CompensatedStage, HasOneZeroWhicheverDriveWasHomedFirst)
{
    const QByteArray same = "ADJ_0=0.01 ADJ_1=0.01";
    startWith({ same, same, same, same });
    home({ 0 });
    for (const int last : { 1, 0, 1 }) {
        home({ last });
        host.wait(0.1);
        for (const int drive : { 0, 1 })
            EXPECT_NEAR(Machine::axis(drive).position, -225 * cMillimetre - 100, 4) << drive << ", last " << last;
    }
}

TEST_F(CompensatedStage, LeavesALimitFromWhichItsTableIsAHairAway)
{
    startWith({ "ADJ_0=0 ADJ_1=0", "ADJ_0=0 ADJ_1=0.0003", "ADJ_0=0.0003 ADJ_1=0", "ADJ_0=0.0003 ADJ_1=0.0003" });
    home({ 0, 1 });
    for (int time = 0; time < 2; ++time) {
        EXPECT_EQ(host.run(0, eCMD_goPosition, { 0, 10 * cMillimetre }), 0u);
        EXPECT_EQ(host.run(0, eCMD_doVector, { 1, 0, 10 * cMillimetre }), 0u);
        EXPECT_EQ(host.run(0, eCMD_doVector, { 1, 10 * cMillimetre, 0 }), 0u);
        EXPECT_EQ(host.run(0, eCMD_goPosition, { 0, 0 }), 0u);
    }
}

TEST_F(CompensatedStage, ReachesALimitWhileTheOtherDriveChangesItsCorrection)
{
    startWith({ "ADJ_0=0 ADJ_1=0", "ADJ_0=0 ADJ_1=0", "ADJ_0=0 ADJ_1=0.03", "ADJ_0=0 ADJ_1=0.03" });
    home({ 0, 1 });
    for (const double moment : { 0.07, 0.08, 0.09, 0.1 }) {
        ASSERT_EQ(host.run(0, eCMD_doVector, { 1, 8 * cMillimetre, 200 }), 0u);
        host.start(0, eCMD_goPosition, { 0, 0 });
        host.wait(moment);
        EXPECT_EQ(host.run(1, eCMD_goPosition, { 0, 0 }), 0u) << "after " << moment << " s";
        EXPECT_EQ(host.result(0), 0u);
    }
}

TEST(CompensationInTheDrive, IsLoadedSwitchedOffAndEnabledAtTheReferenceOffset)
{
    writeFile(cAxisFile, document("C_COMPENSATION_FORMAT", "MIN=-1 MAX=9",
                                  points({ "POSITION=0 ADJUST=0.001", "POSITION=9 ADJUST=-0.10005" })));
    nameAxisFile();
    Machine::start({ "-lxc40" });
    SDrivePanel& drive = Machine::axis(1);
    std::atomic<u32>& isEnabled = drive.objects[412];
    const auto& inDrive = reinterpret_cast<const tsCompensationTable&>(drive.compensationTable[4]);

    isEnabled = 1;
    ASSERT_EQ(loadCompensationTable(1), 0u);
    EXPECT_EQ(isEnabled, 0u);
    EXPECT_FIELD(inDrive.Values[511], -1000);
    EXPECT_EQ(std::memcmp(&inDrive, &InitPar[1].CompensationTable, sizeof inDrive), 0);

    Machine::drive(1).cal_ReferenceOffset = -0x30000 * cIncrement;
    ASSERT_EQ(enableCompensationTable(1, true), 0u);
    EXPECT_EQ(isEnabled, 1u);
    EXPECT_FIELD(inDrive.Start, 0xD800'0002u); // -10240 + 0x30000

    EXPECT_EQ(enableCompensationTable(0, true), 0u);
    EXPECT_EQ(Machine::axis(0).objects[412], 0u) << "has no file";

    drive.isSilent = 1;
    EXPECT_NE(loadCompensationTable(1), 0u);
    EXPECT_NE(enableCompensationTable(1, true), 0u);
}
