// Loading and saving a file that has a version, and what is kept when either fails.
#include "CXmlAbstractZor7File.h"

#include <QDir>
#include <QFileInfo>
#include <QUuid>

#include "FullDisk.h"
#include "NZor7XmlTags.h"
#include "Nz7eGlobal.h"
#include "PostedTexts.h"
#include "TestFiles.h"

namespace {

class CTestFile : public CXmlAbstractZor7File
{
public:
    using CXmlAbstractZor7File::CXmlAbstractZor7File;

    bool handleVersionError(const QString& requiredVersion, const QString& fileVersion) override
    {
        asked += requiredVersion + "/" + fileVersion;
        return acceptsAll;
    }

    bool acceptsAll = false;
    QStringList asked;
};

const QString cPath = "/tmp/file.xml";

class VersionedFile : public testing::Test
{
protected:
    QString rootText() const { return mFile.domDocument().documentElement().text(); }

    CPostedTexts mBoard;
    CTestFile mFile { mBoard.log() };
    QString mError;
};

} // namespace

TEST_F(VersionedFile, ComesBackAsItWasSavedInEveryCodec)
{
    const CXMLMetaData metaData(QDate(2013, 12, 31), "Jürgen", "100 % <safe>");
    mFile.createNewDocument("Root", "1.0");
    EXPECT_TRUE(mFile.setMetaData(CXMLMetaData(QDate(), "x", "y")));
    EXPECT_TRUE(mFile.setMetaData(metaData));
    mFile.setNodeValue(mFile.domElement("Text", mFile.domDocument().documentElement()), QString("ä€中"));

    for (const char* codec : { "UTF-16", "UTF-8", "ISO-8859-15" }) {
        SCOPED_TRACE(codec);
        writeFile(cPath, QByteArray(100000, 'x'));
        ASSERT_TRUE(mFile.save(cPath, codec, mError)) << qPrintable(mError);
        EXPECT_EQ(mFile.textCodec(), codec);
        EXPECT_EQ(QFileInfo(cPath).permissions() & 0xF0FF, Nz7eGlobal::FILE_PERMISSIONS & 0xF0FF);

        CTestFile read;
        ASSERT_TRUE(read.open(cPath, "Root", "1.0", mError)) << qPrintable(mError);
        EXPECT_TRUE(mError.isNull());
        EXPECT_EQ(read.metaData(), metaData);
        const QDomElement root = read.domDocument().documentElement();
        EXPECT_EQ(read.getNodeValue(read.existingDomElement("Text", root)), "ä€中");
        EXPECT_EQ(root.elementsByTagName("Head").size(), 1);
    }
    QByteArray buffer;
    EXPECT_TRUE(mFile.save(buffer, mError));
    EXPECT_EQ(buffer.left(4), QByteArray("\xFF\xFE<\0", 4)) << "a buffer is always UTF-16 with a byte order mark";
}

TEST_F(VersionedFile, WritesItsTextWithDeclarationVersionAndIndentation)
{
    const struct {
        QString rootTag;
        QString version;
        QByteArray root;
    } cases[] = {
        { "Zor7FaultTexts", "1.0", "<Zor7FaultTexts version=\"1.0\"" },
        { "C_SETTINGS_FORMAT", "1.0", "<C_SETTINGS_FORMAT Version=\"1.0\"" },
        { "Zor7FaultTexts", "", "<Zor7FaultTexts" },
    };
    for (const auto& c : cases) {
        mFile.createNewDocument(c.rootTag, c.version, "");
        mFile.domElement("Text", mFile.domDocument().documentElement());
        ASSERT_TRUE(mFile.save("/tmp/new/directory/file.xml", mError)) << qPrintable(mError);
        EXPECT_EQ(readFile("/tmp/new/directory/file.xml"), "\xEF\xBB\xBF<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
                                                               + c.root + ">\n   <Text/>\n</" + c.rootTag.toUtf8()
                                                               + ">\n");
    }
}

TEST_F(VersionedFile, IsLoadedInItsVersionOrInOneThatTheSubclassAccepts)
{
    const struct {
        QString rootTag;
        QByteArray attributes;
        QStringList asked;
    } cases[] = {
        { "Root", "version='1.00'", {} },
        { "Root", "", {} },
        { "Root", "version='1.0'", { "1.00/1.0" } },
        { "C_SETTINGS_FORMAT", "version='2' Version='1.00'", {} },
        { "C_SETTINGS_FORMAT", "Version='2'", { "1.00/2" } },
    };
    for (const auto& c : cases) {
        const QByteArray text = "<" + c.rootTag.toUtf8() + " " + c.attributes + ">text</" + c.rootTag.toUtf8() + ">";
        SCOPED_TRACE(text.constData());
        writeFile(cPath, text);
        for (bool acceptsAll : { true, false }) {
            mFile.acceptsAll = acceptsAll;
            mFile.asked.clear();
            const bool loaded = acceptsAll || c.asked.isEmpty();
            EXPECT_EQ(mFile.open(cPath, c.rootTag, "1.00", mError), loaded);
            EXPECT_EQ(mFile.asked, c.asked);
            EXPECT_EQ(rootText(), loaded ? "text" : "");
            EXPECT_EQ(mFile.open(text, c.rootTag, "1.00", mError), loaded ? 0 : 4);
        }
    }
}

TEST_F(VersionedFile, TellsWhyAFileIsNotLoaded)
{
    const struct {
        QByteArray content;
        QString fileError;
        int bufferResult;
        QString bufferError;
        bool bufferErrorIsPosted;
    } cases[] = {
        { "<Root>\n<a></Root>", "Read file \"/tmp/%2.xml\": Parse error at line 2, column 10: tag mismatch", 2,
          "Read file buffer: Parse error at line 2, column 10: tag mismatch", true },
        { "<Root>\n<a>", "Read file \"/tmp/%2.xml\": Parse error at line 2, column 4: unexpected end of file", 2,
          "Read file buffer: Parse error at line 2, column 4: unexpected end of file", true },
        { "<root/>", "Read file \"/tmp/%2.xml\": This is not a \"Root\" file. RootTagName = \"root\".", 3,
          "Read file buffer: This is not a \"Root\" file. RootTagName = \"root\".", false },
        { "<Root version='2'/>", "Read file \"/tmp/%2.xml\": This file does not have version 1. Version =  2", 4,
          "Read file buffer: Version error, required = 1, existing =  2", false },
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.content.constData());
        mBoard.take();
        writeFile("/tmp/%2.xml", c.content);
        EXPECT_FALSE(mFile.open(QString("/tmp/%2.xml"), "Root", "1", mError));
        EXPECT_EQ(mError, c.fileError);
        EXPECT_EQ(mBoard.take(), QStringList("Error, " + c.fileError));
        EXPECT_TRUE(mFile.domDocument().isNull());

        mBoard.take();
        EXPECT_EQ(mFile.open(c.content, "Root", "1", mError), c.bufferResult);
        EXPECT_EQ(mError, c.bufferError);
        EXPECT_EQ(mBoard.take(), c.bufferErrorIsPosted ? QStringList("Error, " + c.bufferError) : QStringList());
    }
}

TEST_F(VersionedFile, KeepsItsDocumentWhenThereIsNothingToLoad)
{
    ASSERT_EQ(mFile.open(QByteArray("<Root>text</Root>"), "Root", "1", mError), 0);
    EXPECT_FALSE(mFile.open(QString("/tmp/missing.xml"), "Root", "1", mError));
    EXPECT_EQ(mError, "Cannot open file \"/tmp/missing.xml\": File does not exist.");
    EXPECT_FALSE(mFile.open(QString("/tmp"), "Root", "1", mError));
    EXPECT_EQ(mError.left(23), "Cannot open file /tmp: ");
    EXPECT_EQ(mFile.open(QByteArray(), "Root", "1", mError), 1);
    EXPECT_EQ(mError, "Cannot load file buffer: Buffer is empty.");
    EXPECT_EQ(rootText(), "text");
}

TEST_F(VersionedFile, LeavesTheOldFileWhenItCannotBeSaved)
{
    writeFile(cPath, "old");
    mFile.createNewDocument("Root", "1.0");
    {
        FullDisk disk;
        EXPECT_FALSE(mFile.save(cPath, mError));
    }
    EXPECT_EQ(mError, "Cannot write file /tmp/file.xml: File too large");
    EXPECT_EQ(mBoard.take(), QStringList("Error, " + mError));
    EXPECT_EQ(readFile(cPath), "old");
}

TEST_F(VersionedFile, RenamesAFileThatItCouldNotLoadBeforeItSavesThere)
{
    writeFile(cPath, "<Root>much work<Root>");
    EXPECT_FALSE(mFile.open(cPath, "Root", "1", mError));
    mFile.createNewDocument("Root", "1");
    ASSERT_TRUE(mFile.save(cPath, mError));
    ASSERT_TRUE(mFile.save(cPath, mError));

    const QStringList aside = QDir("/tmp").entryList({ "file.xml.unreadable-*" });
    ASSERT_EQ(aside.size(), 1);
    EXPECT_EQ(readFile("/tmp/" + aside[0]), "<Root>much work<Root>");
    EXPECT_EQ(mBoard.take().last(), "Warning, The unreadable file /tmp/file.xml was renamed to /tmp/" + aside[0]);
}

TEST_F(VersionedFile, NamesANewCodecInItsDeclaration)
{
    const struct {
        QByteArray declaration;
        QString data;
    } cases[] = {
        { "<?xml version='1.0' encoding='UTF-8' standalone='yes'?>",
          "version='1.0' encoding=\"ISO-8859-15\" standalone='yes'" },
        { "<?xml version='1.0' standalone='yes'?>", "version='1.0' encoding=\"ISO-8859-15\" standalone='yes'" },
    };
    for (const auto& c : cases) {
        CTestFile file;
        ASSERT_EQ(file.open(c.declaration + "<Root/>", "Root", "1", mError), 0);
        file.setTextCodec("ISO-8859-15");
        EXPECT_EQ(file.domDocument().firstChild().nodeValue(), c.data);
    }
}

TEST_F(VersionedFile, WritesAndReadsTextsOfNodes)
{
    mFile.createNewDocument("Root", "");
    const QDomElement root = mFile.domDocument().documentElement();
    const auto written = [&](auto value) {
        mFile.setNodeValue(root, value);
        return mFile.getNodeValue(root);
    };
    EXPECT_EQ(written(-1), "-1");
    EXPECT_EQ(written(~0ULL), "18446744073709551615");
    EXPECT_EQ(written(true), "true");
    EXPECT_EQ(written(1.0 / 3.0), "0.333333");
    EXPECT_EQ(written(QDate(2013, 12, 31)), "2013-12-31");
    EXPECT_EQ(written(QUuid()), "{00000000-0000-0000-0000-000000000000}");

    ASSERT_EQ(mFile.open(QByteArray("<Root a='1'><!--note-->text<b/>more</Root>"), "Root", "", mError), 0);
    QDomElement element = mFile.domDocument().documentElement();
    EXPECT_EQ(mFile.getNodeValue(element), "text");
    EXPECT_EQ(mFile.getNodeValue(element.firstChildElement("b")), "");
    EXPECT_TRUE(mFile.getNodeValue(element.attributeNode("a")).isNull());
}
