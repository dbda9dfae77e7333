// From dictionary files to the dictionary in shared memory.
#include "ICTargetOdictLoader.h"
#include "OdictTest.h"
#include "TestLog.h"

using namespace NTargetOdict;

class OdictLoader : public OdictTest
{
protected:
    std::unique_ptr<ICTargetOdictLoader> loader { ICTargetOdictLoader::create(odict.get(), nullptr) };
    QString error;
    COdictEntry entry;

    // A dictionary file with one object for each id, named "[id]Name".
    static QString write(const QString& name, u32 odictNo, const std::vector<u32>& ids)
    {
        QString text = QString("<Zor7ObjectServerConfig version='1.0'><Dictionary id='%1'><SharedMemory id='GLOBAL'>"
                               "<Block id='7'>")
                           .arg(odictNo);
        for (const u32 id : ids) {
            text += QString("<Object id='%1'><Name>[%1]Name</Name><Link offset='0'/><Unit>UNIT_U32</Unit></Object>")
                        .arg(id);
        }
        text += "</Block></SharedMemory></Dictionary></Zor7ObjectServerConfig>";

        const QString path = "/opt/QUILLON/etc/conf/" + name;
        writeFile(path, text.toUtf8());
        return path;
    }
};

TEST_F(OdictLoader, MergesFilesAndKnowsTheirObjectsByName)
{
    write("a.xml", 0, { 0, 30 });
    const QString b = write("b.xml", 0, { 10, 20 });
    write("c.xml", 4, { 40 });
    EXPECT_EQ(loader->initOdictInShm("a.xml;;" + b, 0, error), 0) << error;
    EXPECT_EQ(odict->nextObjId(0, 0), 10u);
    EXPECT_EQ(odict->getObject(0, 30, entry), 0);
    EXPECT_EQ(u32 { entry.object.shmId }, shmMu_shmId(area));
    EXPECT_TRUE(loader->contains(20));

    EXPECT_EQ(loader->initOdictInShm("c.xml", 4, error), 0) << error;
    EXPECT_FALSE(loader->contains(20)) << "ids are those of the last load";
    EXPECT_TRUE(loader->contains("[20]Name"));
    EXPECT_EQ(loader->indexByNameMap().value("[40]Name"), 40u);
    EXPECT_EQ(error, "");
}

TEST_F(OdictLoader, LeavesTheDictionaryAloneWhenAFileIsWrong)
{
    const QString good = write("good.xml", 0, { 0, 1 });
    const QString other = write("100%s %1.xml", 3, { 2 });
    const QString empty = write("empty.xml", 0, {});
    ASSERT_EQ(loader->initOdictInShm(good, 0, error), 0);

    const struct {
        QString files;
        int result;
        QString error;
    } loads[] = {
        { "missing.xml;" + good, 11,
          "ERROR while loading odict file. -> failed to open file "
          "\"/opt/QUILLON/etc/conf/missing.xml\": No such file or directory." },
        { other + ";" + good, 12, "ERROR : Odict file \"" + other + "\" does not contain an odict with id=0." },
        { empty, 20,
          "ERROR : ICTargetOdict::initNewOdict(0,0) returns error code -38: \"SHM_ODICT_ERR_FULL\", Odict "
          "Error: Object cannot be added. The odict is full." },
        { "", 20,
          "ERROR : ICTargetOdict::initNewOdict(0,0) returns error code -38: \"SHM_ODICT_ERR_FULL\", Odict "
          "Error: Object cannot be added. The odict is full." },
    };
    const TestLog log;
    loader.reset(ICTargetOdictLoader::create(odict.get(), log.get()));
    for (const auto& row : loads) {
        EXPECT_EQ(loader->initOdictInShm(row.files, 0, error), row.result) << row.files;
        EXPECT_EQ(error, row.error);
        EXPECT_EQ(odict->getObject(0, 1, entry), 0) << row.files;
    }
    EXPECT_TRUE(log.contains("CTargetOdictImpl::initOdict() " + loads[1].error.toStdString()))
        << "the text as it is, whatever percent signs it holds";
}

TEST_F(OdictLoader, RefusesAnObjectThatTwoFilesDefine)
{
    const QString files = write("a.xml", 0, { 0, 16 }) + ";" + write("b.xml", 0, { 16, 17 });
    EXPECT_EQ(loader->initOdictInShm(files, 0, error), 21);
    EXPECT_EQ(error, "ERROR : shmOdict_addObject(16) returns error code -37: \"SHM_ODICT_ERR_SEQUENCE\", Odict Error: "
                     "Wrong sequence of indices while adding objects.");
    EXPECT_EQ(odict->getObject(0, 0, entry), SHM_ODICT_ERR_INIT);
}
