// From the text of a drill file to the stripes of a product.
#include "Fill.h"
#include "LibraryTest.h"

#include <random>

namespace {

const QByteArray cMm = "%FSLAX24Y24*%\n%MOMM*%\n";

class DrillFile : public Installation
{
protected:
    DrillFile()
    {
        pq2Data().init({}, {});
        collectErrors();
    }

    // "x,y:tool" for each hole, and "|" after each stripe.
    std::string holes() const
    {
        QString text;
        for (const Holes& stripe : engine.layout()->stripes) {
            for (const SHole& hole : stripe)
                text += fill("%1,%2:%3 ", hole.x, hole.y, hole.tool);
            text += '|';
        }
        return text.toStdString();
    }

    CProduct engine;
};

} // namespace

TEST_F(DrillFile, EveryFlashIsAHoleAtItsPlace)
{
    const std::pair<QByteArray, const char*> cases[] = {
        { cMm + "X100000Y50000D03*\r\nY60000*X20000*\nM02*", "10,5:0 10,6:0 2,6:0 |" },
        { cMm + "Y10000X20000D03*X30000D02*X40000*X50000D01*", "2,1:0 |" },
        { cMm + "%ADD12C,0.3*%X10000D03*G54D7*X20000*", "1,0:12 2,0:7 |" },
        { "%MOIN*%%FSLAX25Y25*%X100000Y0D03*", "25.4,0:0 |" },
        { "%FSLAX25Y25*MOIN*%X100000Y0D03*", "25.4,0:0 |" },
        { "%MOIN*\r\nFSLAX25Y25*\r\n%X100000Y0D03*", "25.4,0:0 |" },
        { "%FSLAX23Y23*%G70*X1000D03*G90G71*X1000Y1000*", "25.4,0:0 1,1:0 |" },
        { cMm + "* a remark\nX10000D03*\n**X20000D03*", "1,0:0 2,0:0 |" },
        { cMm + "X10000D3**X20000D3*X30000D3*", "1,0:0 2,0:0 3,0:0 |" },
        { cMm + "G01X10000Y10000D03*G04 X5Y5D03*G54D11X20000*", "1,1:0 2,1:11 |" },
        { cMm + "X10000D03*G03X20000Y0I5J-5D01*X30000*", "1,0:0 |" },
        { cMm + "X+10000Y+20000D03*", "1,2:0 |" },
        { cMm + "X-1Y0D03*X2000001*X2000000Y2000000*", "200,200:0 |" },
        { "%FSLAX35Y35*%X20000000Y20000001D03*Y20000000*", "200,200:0 |" },
        { cMm + "X0Y30000D03*X500000Y0*X0Y10000*", "0,1:0 0,3:0 |50,0:0 |" },
        { cMm + "X0D03*X1000000*", "0,0:0 ||100,0:0 |" },
        { cMm + "X10000D03*" + '\0' + "rubbish", "1,0:0 |" },
        { cMm + "X10000D03*M02", "1,0:0 |" },
        { cMm + "X10000D03*M00 \r\n", "1,0:0 |" },
        { cMm + "X10000D03*M02*\t \n", "1,0:0 |" },
        { cMm + "X10000D03*\r\n\x1A", "1,0:0 |" },
        { cMm + "X10000D03*M02\r\n\x1A\x1A\r\n", "1,0:0 |" },
        { cMm + "X10000D03*\nG04 the end", "1,0:0 |" },
        { cMm + "X10000D03*\nG04 the end\r\n\x1A", "1,0:0 |" },
        { cMm + "X10000D03*%ADD11C,1*%X20000D03*", "1,0:0 2,0:11 |" },
        { "%AMOC8*5,1,8,0,0,1.08239X$1,22.5*%%IPPOS*%%LPD*%%SRX1Y1I25J0*%%SR*%%LNtop*%M00*", "" },
    };
    for (const auto& [text, expected] : cases) {
        EXPECT_EQ(load(engine, text), 0) << text.constData();
        EXPECT_EQ(holes(), expected) << text.constData();
        EXPECT_TRUE(pq2Data().productLoaded);
    }
}

TEST_F(DrillFile, AFileThatCantBeReadRightLeavesNoProduct)
{
    const std::pair<QByteArray, const char*> cases[] = {
        { "D10*", "unknown char: 44" },
        { " X1*", "unknown char: 20" },
        { "X1.5Y2D03*", "unknown char: 2e" },
        { "X99999999999*", "unknown char: 39" },
        { "X1Y1D03\nX2Y2D03\n", "unknown char: 58" },
        { "G91*", "unknown G-Code: 91" },
        { "%FSTAX24Y24*%", "unknown attribute: FSTAX24Y24 ##################" },
        { "%FSLAX2*%", "unknown attribute: FSLAX2 ##################" },
        { "%FSLAX24Y25*%", "unknown attribute: FSLAX24Y25 ##################" },
        { "\n%TF.Part*%", "unknown attribute [4]: 'TF' 'TF.Part'" },
        { "%SRX1Y10I0J5*%", "line 3: the copies of 'SRX1Y10I0J5' can't be made" },
        { "%LPD*SRX2Y1I5J0*%", "line 3: the copies of 'SRX2Y1I5J0' can't be made" },
        { "G54 D11*X1D03*", "line 3: tool 11 can only be selected with G54D11" },
        { "G54D128*X1*", "line 3: a hole needs tool 128, but there are only 0 to 127" },
        { "M48\nMETRIC\nT1C0.3\n%\nT1\nX1.0Y1.0\nM30\n", "line 10: the file ends inside a block" },
        { "X60\n", "line 4: the file ends inside a block" },
        { "G54D1\n", "line 3: the file ends inside a block" },
        { "M01", "line 3: the file ends inside a block" },
        { "X60\x1A", "line 3: the file ends inside a block" },
        { "\x1AX60*", "unknown char: 1a" },
    };
    const QByteArray good = cMm + "%ADD10C,1*%X10000D03*";
    for (const auto& [text, error] : cases) {
        ASSERT_EQ(load(engine, good + "M02*"), 0);
        EXPECT_EQ(load(engine, good + text), 25376) << text.constData();
        EXPECT_EQ(takeErrors(), error);
        EXPECT_EQ(holes(), "");
        EXPECT_FALSE(pq2Data().productLoaded || PQ2_getToolParameter(10)->defined);
    }

    load(engine, good);
    EXPECT_EQ(engine.loadGerberFile("missing", "/tmp", 0, 0, 0, 0, 0), 258);
    EXPECT_EQ(holes(), "1,0:10 |");
    EXPECT_FALSE(pq2Data().productLoaded);
}

TEST_F(DrillFile, AFileThatIsCutInsideABlockIsRefused)
{
    QByteArray before;
    for (const QByteArray block :
         { "%FSLAX24Y24*MOMM*%", "%ADD10C,0.3*%", "G54D10*", "X600000Y-5D03*", "G01Y600000*", "M01*", "M02" }) {
        for (int length = 1; length < block.size(); ++length)
            EXPECT_EQ(load(engine, before + block.left(length)), 25376) << block.left(length).constData();
        before += block;
        EXPECT_EQ(load(engine, before), 0) << block.constData();
        before += "\r\n";
    }
}

TEST_F(DrillFile, AperturesDefineToolsAndAttributesAreRecorded)
{
    PQ2_getToolParameter(13)->pulseTime = 70;
    load(engine, "%ADD14C,1*%");
    load(engine, "%ADD13C,0.3000*ADD127C,1.5X0.2*%%ADD15R,1X2*%%ADD999C,1*%%OFA1.5B-2*%%MIA0B1*%%IR90*%%IPNEG*%");
    EXPECT_THAT(*PQ2_getToolParameter(13), testing::FieldsAre(1, 13, 0.3, 0, 0, 70, 0));
    EXPECT_THAT(*PQ2_getToolParameter(127), testing::FieldsAre(1, 127, 1.5, 0, 0, 0, 0));
    EXPECT_FALSE(PQ2_getToolParameter(14)->defined || PQ2_getToolParameter(15)->defined);
    EXPECT_EQ(PQ2_getToolParameter(128), nullptr);
    EXPECT_THAT(engine.attributes(), testing::FieldsAre(90, 0, 0, 1.5, -2, true, false, true));
}

TEST_F(DrillFile, WhatAFileAsksForInVainIsReportedAsAnError)
{
    const std::pair<QByteArray, const char*> cases[] = {
        { "%OFA0B0*%%SFA1B1*%%IR0*%%MIA0B0*%%IPPOS*%", "" },
        { "%OFA5B-2*%", "the file's offset isn't applied. x: 5, y: -2" },
        { "%SFA1B2*%", "the file's scale isn't applied. x: 1, y: 2" },
        { "%IR90*%", "the file's rotation isn't applied. angle: 90" },
        { "%LPD*MIA1B0*%", "the file's mirror isn't applied. x: 1, y: 0" },
        { "X-1D03*X0Y2000001*Y0D02*", "the file's holes outside 0 to 200 mm aren't drilled. number: 2" },
        { "G01D01*X5D02*Y5D01*X0*G01X5Y0*", "the file's lines drawn with D01 aren't drilled. number: 3" },
    };
    for (const auto& [text, error] : cases) {
        EXPECT_EQ(load(engine, cMm + text + "X10000D03*M02*"), 0);
        EXPECT_EQ(takeErrors(), error);
        EXPECT_EQ(holes(), "1,0:0 |");
    }
}

TEST_F(DrillFile, AFileWithoutAnEndIsLoadedButMayLackHoles)
{
    const std::pair<const char*, QByteArrayList> cases[] = {
        { "",
          { "M02*", "\r\nM02\r\n", "M2 *", "M0*\n", "M00*\r\n\x1A\r\n", "G01*M02 \n", "M02*M30*",
            "M02*\r\nM01*\r\nG04 M30*" } },
        { "the file has no end (M02): holes may be missing",
          { "", "\r\n", "M01*", "G04 M02*", "M02*X10000D03*", '\0' + QByteArray("M02*") } },
    };
    for (const auto& [error, ends] : cases) {
        for (const QByteArray& end : ends) {
            EXPECT_EQ(load(engine, cMm + "X10000D03*" + end), 0) << end.constData();
            EXPECT_EQ(takeErrors(), error) << end.constData();
        }
    }
}

TEST_F(DrillFile, TheProductIsSwappedRepeatedTurnedAndShifted)
{
    const QByteArray hole = cMm + "X100000Y10000D03*";
    load(engine, hole, 1, 2, 1, 12.7);
    EXPECT_EQ(holes(), "1,10:0 13.7,10:0 26.4,10:0 1,22.7:0 13.7,22.7:0 26.4,22.7:0 |");
    EXPECT_EQ(load(engine, hole, 0, 100000, 100000, 0.001), 25376);

    pq2Data().configuration.change([](SConfiguration& values) {
        values.PROGRAMM.ANGLE = 90;
        values.PROGRAMM.OFFSET_X = 100;
        values.PROGRAMM.OFFSET_Y = 30;
    });
    load(engine, hole);
    EXPECT_EQ(holes(), "101,20:0 |");
}

TEST_F(DrillFile, DamagedFilesAreReadOrRefused)
{
    const QByteArray whole = cMm + "%ADD10C,0.3*%%OFA0B0*%G04 text*\nG54D10*G01X100000Y-5D03*\n*\nY70000*M02*";
    std::mt19937 random(1);
    for (int i = 0; i < 5000; ++i) {
        QByteArray text = whole.left(int(random() % u32(whole.size())) + 1);
        text[int(random() % u32(text.size()))] = whole[int(random() % u32(whole.size()))];
        const int result = CGerberReader(text, false).parseGerber();
        ASSERT_EQ(result == 0, takeErrors().empty()) << text.constData();
    }
}
