// The configuration file and the compensation table.
#include "Desktop.h"
#include "FullDisk.h"
#include "LibraryTest.h"

namespace {

class Configuration : public Installation
{
protected:
    SConfiguration read(const QByteArray& elements)
    {
        writeFile(configurationFile(), "<PQ2_CONFIG>" + elements + "</PQ2_CONFIG>");
        data.init({}, {});
        return data.configuration.get();
    }

    CPQ2_Data data;
};

} // namespace

TEST_F(Configuration, ANewInstallationGetsItsDirectoriesAndTheUsualFile)
{
    EXPECT_EQ(data.writeConfiguration("/tmp/early.xml"), 1);
    EXPECT_FALSE(QFile::exists("/tmp/early.xml"));

    data.init({}, "/tmp/jobs");
    for (const QString& directory : { path("etc/txt"), path("etc/log"), path("data"), QString("/tmp/jobs") })
        EXPECT_TRUE(QDir(directory).exists()) << directory;
    EXPECT_TRUE(QDir(path("etc/conf")).isEmpty());
    EXPECT_EQ(data.writeConfiguration(), 0);
    EXPECT_EQ(contentOf(configurationFile()), contentOf(TEST_DATA_DIR "/PQ2_Configuration.xml"));
    EXPECT_TRUE(readFile(Desktop::userDataDirectory() + "registry.ini").contains("PATH=" + path("").toUtf8()));

    qunsetenv("PUBLIC");
    data.init({}, {});
    EXPECT_EQ(data.installationPath(), Desktop::userDataDirectory() + "QN_AG/PQ2/");
}

TEST_F(Configuration, WhatIsWrittenReadsBackTheSame)
{
    data.init({}, {});
    data.configuration.change([](SConfiguration& values) {
        values.CncType = eStandardMachine;
        values.NoOfHeads = 2;
        values.HEAD[1].SCALE = 1.0 / 3;
        values.DRIVE[3].NAME = "<Zürich & Co>";
        values.PROGRAMM.ANGLE = -0.123456789;
        values.V_FLY = 1234.5678;
        values.WINDOW = { 1, 2, 300, 400 };
    });
    const QByteArray written = formatConfiguration(data.configuration.get());
    data.writeConfiguration();
    data.init({}, {});
    EXPECT_EQ(formatConfiguration(data.configuration.get()).toStdString(), written.toStdString());
    EXPECT_EQ(data.configuration.get().HEAD[1].SCALE, 1.0 / 3);
}

TEST_F(Configuration, EmptyElementsFallBackAndMissingOnesKeepTheirValues)
{
    const SConfiguration values =
        read("<Visibility>255</Visibility><NoOfInputs>8</NoOfInputs><REGIONSIZE>3</REGIONSIZE><V_FLY>nan</V_FLY>"
             "<HEAD><ID>1</ID><SCALE/></HEAD><WINDOW>5 6</WINDOW>"
             "<DRIVE><ID>3</ID><NAME>Z</NAME></DRIVE><DRIVE><NAME/><LIMIT_LOW>7</LIMIT_LOW></DRIVE>"
             "<PROGRAMM><STEPWIDTH_X>x</STEPWIDTH_X><NEW/><ANGLE>9</ANGLE></PROGRAMM>");
    EXPECT_EQ(values.Visibility, 47); // of a laser system
    EXPECT_EQ(values.NoOfInputs, 64);
    EXPECT_EQ(values.REGIONSIZE, 10);
    EXPECT_EQ(values.V_FLY, 10);
    EXPECT_EQ(values.HEAD[0].SCALE, 10485.76);
    EXPECT_EQ(values.HEAD[1].SCALE, 1310.72);
    EXPECT_THAT(values.WINDOW, testing::ElementsAre(5, 6, -1, -1));
    EXPECT_EQ(values.DRIVE[3].NAME, "A3");
    EXPECT_EQ(values.DRIVE[3].LIMIT_LOW, 7);
    EXPECT_EQ(values.PROGRAMM.STEPWIDTH_X, 100);
    EXPECT_EQ(values.PROGRAMM.ANGLE, 0); // behind an unknown element
}

TEST_F(Configuration, NumbersBeyondTheRecordsChangeNothing)
{
    SConfiguration values = read("<NoOfHeads>99</NoOfHeads><NoOfDrives>99</NoOfDrives>"
                                 "<HEAD><ID>6</ID><SCALE>1</SCALE></HEAD><DRIVE><ID>-1</ID><NAME>x</NAME></DRIVE>");
    EXPECT_EQ(formatConfiguration(values),
              formatConfiguration(read("<NoOfHeads>6</NoOfHeads><NoOfDrives>8</NoOfDrives>")));
    EXPECT_EQ(values.NoOfDrives, 8);
}

TEST_F(Configuration, AFileWithAMistakeIsReadUpToItAndSetAside)
{
    const SConfiguration values = read("<NoOfDrives>2</NoOfDrives><NoOfHeads>3</NoOfHead><V_FLY>7</V_FLY>");
    EXPECT_EQ(values.NoOfDrives, 2);
    EXPECT_EQ(values.V_FLY, 10);

    const QByteArray broken = readFile(configurationFile());
    EXPECT_EQ(data.writeConfiguration(), 0);
    EXPECT_EQ(data.writeConfiguration(), 0);
    const QFileInfoList aside = QDir(path("etc/conf")).entryInfoList({ "*.unreadable-*" });
    ASSERT_EQ(aside.size(), 1);
    EXPECT_EQ(readFile(aside[0].filePath()), broken);
    EXPECT_EQ(data.writeConfiguration(path("nowhere/file.xml")), 1);
}

// The fallback counts, but what was typed must not be lost with the next save.
TEST_F(Configuration, AFileWithATextInPlaceOfANumberIsSetAside)
{
    const std::pair<QByteArray, const char*> cases[] = {
        { "<HEAD><SCALE>10485,76</SCALE></HEAD>", "'10485,76' for SCALE (line 1). That is no number, so 1310.72 " },
        { "<V_FLY>inf</V_FLY>", "'inf' for V_FLY" },
        { "<NoOfDrives>2.0</NoOfDrives>", "'2.0' for NoOfDrives" },
        { "<Visibility>4294967296</Visibility>", "'4294967296' for Visibility" },
        { "<DRIVE><ID>%1</ID></DRIVE>", "'%1' for ID" },
        { "<WINDOW>10,10,800,600</WINDOW>", "'10,10,800,600' for WINDOW" },
        { "<V_FLY> 5 </V_FLY><HEAD><SCALE>\n</SCALE></HEAD><WINDOW>5\n6 </WINDOW><WINDOW/><NEW>x</NEW>", "" },
    };
    collectErrors();
    for (const auto& [elements, mistake] : cases) {
        read(elements);
        EXPECT_THAT(takeErrors(), testing::HasSubstr(mistake));
        const QByteArray typed = readFile(configurationFile());
        {
            const FullDisk disk;
            EXPECT_EQ(data.writeConfiguration(), 1);
        }
        EXPECT_EQ(contentOf(configurationFile()), typed.toStdString());
        EXPECT_EQ(data.writeConfiguration(), 0);
        const QFileInfoList aside = QDir(path("etc/conf")).entryInfoList({ "*.unreadable-*" });
        ASSERT_EQ(aside.size(), *mistake ? 1 : 0) << elements.constData();
        for (const QFileInfo& file : aside) {
            EXPECT_EQ(readFile(file.filePath()), typed);
            EXPECT_THAT(takeErrors(), testing::HasSubstr(file.fileName().toStdString()));
            QFile::remove(file.filePath());
        }
        EXPECT_EQ(takeErrors(), "");
    }
}

TEST_F(Configuration, TheCompensationTableIsWrittenFirstAndReadNextTime)
{
    read("");
    EXPECT_TRUE(data.compensation.get().rows.empty());
    read("");
    const SCompensationTable table = data.compensation.get();
    ASSERT_EQ(table.rows.size(), 20u);
    EXPECT_EQ(table.rows[19].at(2), QPointF(100, 950));

    const QByteArray row = "<ROW><POINT><X>1</X><Y>2</Y></POINT><POINT><X>3</X></POINT></ROW>";
    EXPECT_EQ(
        parseCompensationTable("<F><HEAD><X_N>1</X_N><Y_N>1</Y_N></HEAD><POINTLIST>" + row + row + "</POINTLIST></F>")
            .rows,
        std::vector<std::vector<QPointF>>({ { { 1, 2 } } }));
}
