// Settings files as trees.
#include "FullDisk.h"
#include "ICSettingsFile.h"
#include "ICXmlSettings.h"
#include "ParameterTest.h"
#include "RandomFiles.h"

namespace {

const QString cPath = "/tmp/settings.xml";

QByteArray settings(const QByteArray& content, const QByteArray& version = "1.0")
{
    return "<C_SETTINGS_FORMAT Version='" + version + "'>" + content + "</C_SETTINGS_FORMAT>";
}

// "G(A:1=7[unit,comment])"
QString childrenText(const ICSettingsTreeNode* node)
{
    QStringList parts;
    for (int i = 0; i < node->childCnt(); ++i) {
        const ICSettingsTreeNode* child = node->childPtr(i);
        parts += child->isGroup() ? child->name() + "(" + childrenText(child) + ")"
                                  : QString("%1:%2=%3[%4,%5]")
                                        .arg(child->name(), QString::number(child->type()), child->value().asStr(),
                                             child->unit(), child->comment());
    }
    return parts.join(' ');
}

struct SettingsFile : ParameterTest {
    const std::unique_ptr<ICSettingsFile> file { ICSettingsFile::create(nullptr) };
};

} // namespace

TEST_F(SettingsFile, EditsWhatTheProgramsOwnSettingsReadAndWrite)
{
    using TSettings = std::unique_ptr<ICXmlSettings>;
    {
        const TSettings own(ICXmlSettings::createXmlSettings(cPath, "1.0"));
        own->setValue("SERVER/UDP", "PORT", u16 { 0x3603 }, false, true);
        own->setValue("SERVER", "CYCLE", 0.5, "of polling", "ms", false);
        own->setValue("", "ON", true, false);
    }
    ASSERT_EQ(file->load(cPath, "1.0"), 0);
    EXPECT_EQ(childrenText(file->root()), "SERVER(UDP(PORT:2=0x00003603[,]) CYCLE:9=0.5[ms,of polling]) ON:11=TRUE[,]");
    ICSettingsTreeNode* port = file->root()->childPtr(0)->childPtr(0)->childPtr(0);
    EXPECT_EQ(port->rootPtr(), file->root());
    port->setValue(u16 { 4711 });
    ASSERT_EQ(file->save(cPath, "1.0"), 0);

    u16 number = 0;
    EXPECT_TRUE(TSettings(ICXmlSettings::createXmlSettings(cPath, "1.0"))->getValue("SERVER/UDP", "PORT", number));
    EXPECT_EQ(number, 4711);
}

TEST_F(SettingsFile, KeepsValuesBesideCommentsAndLeavesEmptyGroupsOut)
{
    ASSERT_EQ(
        file->loadFromBuffer(settings("<A Type='INT32'>1<!-- c -->2<![CDATA[3]]></A><S Type='STRING'><!-- c --></S>"
                                      "<G><H><!-- <B Type='INT8'>1</B> --></H></G>"),
                             ""),
        0);
    EXPECT_EQ(childrenText(file->root()), "A:7=123[,] S:10=[,] G(H())");

    Dice dice(0);
    for (int i = 0; i < 30; ++i) {
        ICSettingsTreeNode* text = file->root()->childPtr(1);
        text->setValue(i == 0 ? " " : dice.text());
        text->setUnit(dice.text());
        text->setComment(dice.text());
        const QString before = childrenText(file->root()).remove(" G(H())");
        QByteArray buffer;
        ASSERT_EQ(file->saveToBuffer(buffer, "1.0"), 0);
        ASSERT_EQ(file->loadFromBuffer(buffer, "1.0"), 0);
        EXPECT_EQ(childrenText(file->root()), before);
    }
}

TEST_F(SettingsFile, SaysWhyItCannotLoadAndSetsTheFileAside)
{
    const QString prefix = "File \"/tmp/settings.xml\" parse error: Error while parsing TAG <B> in line 1 : ";
    const QByteArray good = "<A Type='UINT8'>x</A>";
    const struct {
        QByteArray content;
        int code;
        QString text, tree;
    } cases[] = {
        { settings(good).chopped(3), 1, "Parse error", "" },
        { settings(good, "2.0"), 2, "does not have version", "" },
        { settings(good, "1.x"), 2, "does not have version", "" },
        { settings(good + "<B Type='int32'>1</B>"), 3, prefix + "Unknown or missing attribute \"Type\".", "A:1=x[,]" },
        { settings(good + "<B/>"), 3, prefix + "Unknown or missing attribute \"Type\".", "A:1=x[,]" },
        { settings(good + "<B Type='UINT16'/>"), 4, prefix + "Missing value Text.", "A:1=x[,]" },
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.content.data());
        ASSERT_EQ(file->loadFromBuffer(settings("", "1.5"), "1.0"), 0);
        EXPECT_EQ(file->loadFromBuffer(c.content, "1.0"), c.code);
        writeFile(cPath, c.content);
        EXPECT_EQ(file->load(cPath, "1.0"), c.code);
        EXPECT_TRUE(file->errorMsg().contains(c.text)) << file->errorMsg();
        EXPECT_TRUE(board.take().endsWith("Error, " + file->errorMsg()));
        EXPECT_EQ(childrenText(file->root()), c.tree);
        EXPECT_EQ(file->save(cPath, "1.0"), 0);
        EXPECT_TRUE(contentsSetAside(cPath).contains(c.content));
    }
}

TEST_F(SettingsFile, LeavesTheOldFileWhenItCannotSave)
{
    const QByteArray old = settings("<A Type='UINT8'>1</A>");
    writeFile(cPath, old);
    EXPECT_EQ(file->save(cPath, "1.0"), 5) << "without a tree";
    ASSERT_EQ(file->load(cPath, "1.0"), 0);
    {
        const FullDisk full;
        EXPECT_EQ(file->save(cPath, "1.0"), 5);
    }
    file->root()->childPtr(0)->setValue("");
    EXPECT_EQ(file->save(cPath, "1.0"), 5);
    EXPECT_EQ(file->errorMsg(), "Cannot save the settings: <A> has no value.");
    EXPECT_EQ(readFile(cPath), old);
}
