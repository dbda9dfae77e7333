// Compensation tables. That the controller reads them is shown in controller/stage/tests.
#include "ICCompensationFile.h"
#include "ParameterTest.h"

namespace {

const QString cPath = "/tmp/axis.xml";

QByteArray table(const QByteArray& content, const QByteArray& version = "1.0")
{
    return "<C_COMPENSATION_FORMAT version='" + version + "'>" + content + "</C_COMPENSATION_FORMAT>";
}

CCompensationPoint point(const CParamVal& position, const CParamVal& adjustment = 0)
{
    CCompensationPoint result;
    result.setPosition(position);
    result.setAdjustment(adjustment);
    return result;
}

struct CompensationFile : testing::Test {
    QString text() const
    {
        QString all = file->header().minimum().asStr() + ".." + file->header().maximum().asStr();
        for (const CCompensationPoint& each : file->allPoints())
            all += " " + each.position().asStr() + ":" + each.adjustment().asStr();
        return all;
    }

    void setRange(int minimum, int maximum)
    {
        CCompensationHeader header;
        header.setMinimum(minimum);
        header.setMaximum(maximum);
        file->setHeader(header);
    }

    const std::unique_ptr<ICCompensationFile> file { ICCompensationFile::create(nullptr) };
};

} // namespace

TEST_F(CompensationFile, ComesBackAsItWasEdited)
{
    qputenv("USER", "me");
    setRange(-1, 10);
    file->setAllPoints({ point(1), point(2), point("3.50", "1e-3") });
    file->insertPoint(0, point(0, 0.25));
    file->setPoint(1, point(1, -7));
    file->removePoint(2);
    for (const int outside : { -1, file->count() }) {
        file->insertPoint(outside, point(99));
        file->setPoint(outside, point(99));
        file->removePoint(outside);
        EXPECT_TRUE(file->point(outside).position().isNull());
    }

    for (const auto format : { ICCompensationFile::eDataPointError, ICCompensationFile::eDataPointAdjust }) {
        file->setDataPointSaveFormat(format);
        ASSERT_EQ(file->save(cPath, "1.2"), 0);
        ASSERT_EQ(file->load(cPath, "1.0"), 0);
        EXPECT_EQ(text(), "-1..10 0:0.25 1:-7 3.50:1e-3");
        EXPECT_EQ(file->detectedDataPointFormat(), format);
        EXPECT_EQ(file->metaData().author(), "me");
    }
}

TEST_F(CompensationFile, ReadsAllPointsInTheFormOfTheFirstAndSavesThemInTheCurrentOne)
{
    QByteArray buffer = table("<HEADER><MAX>5</MAX></HEADER><POINTLIST><POINT><ERROR>1</ERROR></POINT>"
                              "<POINT><POSITION>2</POSITION><ADJUST>3</ADJUST></POINT></POINTLIST>");
    ASSERT_EQ(file->loadFromBuffer(buffer, ""), 0);
    EXPECT_EQ(text(), "0.0..5 0.0:1 2:0.0");
    ASSERT_EQ(file->saveToBuffer(buffer, "1.0"), 0);
    ASSERT_EQ(file->loadFromBuffer(buffer, "1.0"), 0);
    EXPECT_EQ(file->detectedDataPointFormat(), ICCompensationFile::eDataPointAdjust);
}

TEST_F(CompensationFile, SaysWhyItCannotLoadAndSetsTheFileAside)
{
    const struct {
        QByteArray content;
        int ofFile, ofBuffer;
        const char* text;
    } cases[] = {
        { "", 2, 1, "Parse error at line" },
        { table("<HEADER>"), 2, 2, "Parse error at line" },
        { "<Other/>", 2, 3, "This is not a" },
        { table("", "2.0"), 4, 4, "does not have version" },
        { table("<POINTLIST/>"), 1, 1, "Parse error, HEADER not found." },
        { table("<HEADER/>"), 1, 1, "Parse error, POINTLIST not found." },
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.content.data());
        file->appendPoint(point(1));
        EXPECT_EQ(file->loadFromBuffer(c.content, "1.0"), c.ofBuffer);
        EXPECT_EQ(file->size(), 0);
        writeFile(cPath, c.content);
        EXPECT_EQ(file->load(cPath, "1.0"), c.ofFile);
        EXPECT_TRUE(file->errorMsg().contains(c.text)) << file->errorMsg();
        EXPECT_EQ(file->save(cPath, "1.0"), 0);
        EXPECT_TRUE(contentsSetAside(cPath).contains(c.content));
    }
    EXPECT_EQ(file->save(cPath + "/below a file", "1.0"), 5);
}

TEST_F(CompensationFile, FindsThePointsThatAreOutOfPlace)
{
    QList<double> tooMany;
    for (int i = 0; i < 512; ++i)
        tooMany += i;
    const struct {
        QList<double> positions;
        QList<int> badInAll, badAlone;
    } cases[] = {
        { { 0, 1, 1000 }, {}, {} },    { { -1, 0, 1, 1001 }, { 0, 1, 3 }, { 0, 3 } },
        { { 5, 5 }, { 1 }, { 0, 1 } }, { { 1, 9, 2, 3, 10 }, { 2, 3 }, { 1, 2 } },
        { { qQNaN() }, { 0 }, { 0 } }, { tooMany, { 511 }, { 511 } },
    };
    EXPECT_EQ(file->checkAll(), 1);
    setRange(0, 1000);
    for (const auto& c : cases) {
        file->setAllPoints({});
        for (const double position : c.positions)
            file->appendPoint(point(position));
        QList<int> bad { 99 };
        EXPECT_EQ(file->checkAllPoints(&bad), c.badInAll.isEmpty());
        EXPECT_EQ(bad, c.badInAll);
        EXPECT_EQ(file->checkAll(), c.badInAll.isEmpty() ? 0 : 2);
        for (int i = 0; i < file->count(); ++i)
            EXPECT_EQ(file->checkPoint(i), !c.badAlone.contains(i)) << i;
    }
}
