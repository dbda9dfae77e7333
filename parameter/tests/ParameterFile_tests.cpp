// The parameter file object: its hardware ids and trees, groups of objects, loading and importing.
#include "CParameterFileErrorHandler.h"
#include "FullDisk.h"
#include "ParameterTest.h"

using namespace NParamDef;
using namespace Nz7eGlobal;
using ParameterFile = ParameterTest;

#define EXPECT_REFUSED(file, call, text)   \
    do {                                   \
        EXPECT_FALSE(file->call);          \
        EXPECT_EQ(file->errorMsg(), text); \
    } while (false)

TEST_F(ParameterFile, HoldsAHardwareIdFromItsFirstRootOn)
{
    const TFile file = single();
    EXPECT_TRUE(file->addHardwareId("A"));
    EXPECT_REFUSED(file, selectHardwareId("A"), "Hardware id \"A\" does not exist. Select failed.");
    EXPECT_TRUE(file->saveParamFile(cValuePath, "", cVersion));
    EXPECT_FALSE(QFile::exists(cValuePath));

    file->rootGroup(3);
    EXPECT_FALSE(file->isChanged());
    EXPECT_REFUSED(file, addHardwareId("A"), "Hardware id \"A\" already exists. Add failed.");
    EXPECT_REFUSED(file, removeHardwareId("A"), "Cannot remove the active hardware id \"A\".");
    EXPECT_REFUSED(file, removeHardwareId("B"), "Hardware id \"B\" does not exist. Remove failed.");
    EXPECT_REFUSED(file, renameHardwareId("A", "A"), "Hardware id \"A\" already exists. Rename failed.");
    EXPECT_REFUSED(file, cloneHardwareId("B", "C"), "Source hardware id \"B\" does not exist. Clone failed.");

    EXPECT_TRUE(file->renameHardwareId("A", "b"));
    EXPECT_EQ(file->hardwareId(), "b");
    EXPECT_TRUE(file->cloneHardwareId("b", "C"));
    EXPECT_EQ(file->hardwareIds(), QStringList({ "C", "b" }));
    EXPECT_EQ(file->changedList(), QStringList({ "b", "C" }));

    file->setSubDevType(3, E_SUBDEV_DRIVE);
    file->setSubDevType(5, E_SUBDEV_DRIVE);
    EXPECT_EQ(file->subDeviceIds(E_SUBDEV_DRIVE), QList<u8> { 3 });
    file->setFileType(E_PARAM_PARAMETERS);
    EXPECT_TRUE(file->doesSubDeviceExist(3));
    file->setFileType(E_PARAM_MOTOR_PARAMS);
    EXPECT_TRUE(file->hardwareIds().isEmpty() && !file->isChanged());
}

TEST_F(ParameterFile, ClonesAreIndependentAndBringOnlyValidDefinitions)
{
    const TFile source = loaded(section("A", group("G", param("defined", "1") + param("undefined", "2"))));
    source->addDef("defined", E_TYPE_U8, 1);
    const TFile file = single();
    EXPECT_REFUSED(file, cloneHardwareIdFromInstance("A", nullptr),
                   "Other instance is not from type CParameterFileBaseImpl. Clone failed.");
    ASSERT_TRUE(file->cloneHardwareIdFromInstance("A", source.get()));
    file->setParamValue("defined", 5, 8);
    source->deleteNode(source->findParameter(source->rootGroup(8), "undefined"));

    EXPECT_EQ(tree(source), "G(defined=1)");
    EXPECT_EQ(tree(file), "G(defined=5 undefined=2)");
    EXPECT_TRUE(file->paramDef("defined").valid());
    EXPECT_TRUE(file->saveParamDefFile(cDefPath, cVersion)) << file->errorMsg();
}

TEST_F(ParameterFile, BuildsItsTreeByPaths)
{
    const TFile file = single();
    file->addDef("p", E_TYPE_U8, 4);
    EXPECT_EQ(file->existingSubGroup("A/B", 8), nullptr);
    ICParamTreeNode* b = file->subGroup("A/B/", 8);
    EXPECT_EQ(file->existingSubGroup("A\\B", 8), b);
    EXPECT_EQ(file->subGroup("A//C/D", 8)->siblingNo(), 1);
    ICParamTreeNode* p = file->addParameter(b, "p", "");
    EXPECT_EQ(tree(file), "A(B(p=) /C/D())");
    EXPECT_EQ(p->rootPtr(), file->rootGroup(8));
    EXPECT_EQ(p->id(), 4u);

    EXPECT_EQ(file->subGroup("A/B/p/X", 8), nullptr);
    EXPECT_REFUSED(file, addGroup(b, "p"),
                   "SubDevice 8 : Adding group \"p\" to parent \"B\" failed because there is alrady a parameter with "
                   "the same name!");
    EXPECT_REFUSED(
        file, addParameter(b, "p", 2),
        "SubDevice 8 : Adding parameter \"p\" failed because there is alrady a parameter with the same name!");
    EXPECT_REFUSED(file, addParameter(b, "q"),
                   "SubDevice 8 : Adding parameter \"q\" failed because the parameter definition is missing!");
    EXPECT_REFUSED(file, setParamValue("q", 1, 8),
                   "setParamValue() failed because there is no parameter value for sub device 8 and name \"q\"");
    EXPECT_REFUSED(file, deleteNode(p->rootPtr()),
                   "SubDevice 8 : Node \"rootGroup\" is the root node and cannot be deleted!");

    EXPECT_TRUE(file->setParamValue(4, 9, 8));
    EXPECT_EQ(file->paramValue(4, 8), CParamVal(9));
    EXPECT_TRUE(file->deleteNode(b->parentPtr()));
    EXPECT_EQ(tree(file), "");
    EXPECT_TRUE(file->paramNames(8).isEmpty());
}

TEST_F(ParameterFile, LoadsDefaultsUpToTheFirstEmptyGroup)
{
    const TFile file = loaded(section("A", group("G", param("p", "1")) + group("Empty", "") + param("q", "1")));
    file->addDef("p", E_TYPE_I8, 1).setDefVal(7);
    file->addDef("q", E_TYPE_I8, 2).setDefVal(8);
    EXPECT_FALSE(file->loadDefaultValues());
    EXPECT_EQ(tree(file), "G(p=7) Empty() q=1");
    file->deleteNode(file->subGroup("Empty", 8));
    EXPECT_TRUE(file->loadDefaultValues());
    EXPECT_EQ(tree(file), "G(p=7) q=8");
}

TEST_F(ParameterFile, LooksIntoTheOtherMembersOfItsGroupButChangesOnlyItself)
{
    writeFile(
        cDefPath,
        definitionFile("<Param id='20'><Name>p</Name><Type>u8</Type><VisibleValues refId='10'>1</VisibleValues></Param>"
                       "<Param id='10'><Name>q</Name><Type>u8</Type><Unit>30</Unit></Param>"));
    TFile first(ICParameterFile::createGroup(nullptr, E_PARAM_PARAMETERS, board.log()));
    const TFile second(ICParameterFile::createGroup(first.get(), E_PARAM_PARAMETERS, board.log()));
    const TFile stranger(ICParameterFile::create(E_PARAM_PARAMETERS, board.log()));
    ASSERT_TRUE(first->loadParamDefFile(cDefPath, cVersion));
    first->addParameter(first->rootGroup(0), "p", 1);

    EXPECT_EQ(second->paramDef(20).name(), "p");
    EXPECT_EQ(second->paramValue(20, 0), CParamVal(1));
    EXPECT_TRUE(second->isReferenced("q") && second->isReferenced(0) && !second->isReferenced(30));
    EXPECT_EQ(second->addParameter(second->rootGroup(0), "p", 2), nullptr);
    EXPECT_NE(second->addParameter(second->rootGroup(0), "q", 2), nullptr);
    EXPECT_FALSE(second->setParamValue("p", 2, 0));
    EXPECT_REFUSED(second, paramDefPtr("p"), "There is no parameter defined with name p.");
    EXPECT_EQ(stranger->idByName("p"), cNoId);

    ASSERT_TRUE(second->loadParamDefFile(cDefPath, cVersion));
    EXPECT_EQ(second->referencedBy("q"), QList<u32>({ 20, 20 }));
    first.reset();
    EXPECT_EQ(second->referencedBy("q"), QList<u32> { 20 });
    EXPECT_TRUE(second->paramValue("p", 0).isNull());
}

TEST_F(ParameterFile, AddsASecondLoadToTheFirstAndSavesEachNameOnce)
{
    const TFile file = loaded(section("A", group("G", param("a", "1")) + param("b", "1")));
    writeFile(cValuePath, valueFile(section("A", group("G", param("a", "2")) + param("c", "2")) + section("B", "")));
    EXPECT_REFUSED(file, loadParamFile(cValuePath, "C", cVersion),
                   "File \"/tmp/axis.7param\" load error: There is no matching hardware id for 'C'.");
    EXPECT_EQ(file->hardwareIds(), QStringList("A"));

    ASSERT_TRUE(file->loadParamFile(cValuePath, "A", cVersion));
    file->addDef("d", E_TYPE_U8, 0);
    file->addParameter(file->findParameter(file->rootGroup(8), "c"), "d", 3);
    EXPECT_EQ(tree(file), "G(a=2) b=1 G(a=2) c=2");
    ASSERT_TRUE(file->saveParamFile(cValuePath, "", cVersion));
    EXPECT_TRUE(contentsSetAside(cValuePath).isEmpty()) << "it was loaded after all";

    file->clear();
    ASSERT_TRUE(file->loadParamFile(cValuePath, "", cVersion)) << file->errorMsg();
    EXPECT_EQ(tree(file), "G(a=2) b=1 c=2 d=3");
}

TEST_F(ParameterFile, LoadsTheFirstSubDeviceUnderAnotherId)
{
    writeFile(cValuePath, valueFile("<Data hardwareId='A'><SubDevice><Name>X</Name>" + param("p", "1")
                                    + "</SubDevice><SubDevice id='9'/></Data>"));
    const TFile file = single();
    ASSERT_TRUE(file->loadParamFileAsSubDevId(cValuePath, 8, "", cVersion));
    EXPECT_EQ(file->subDeviceIds(), QList<u8> { 8 });
    EXPECT_EQ(tree(file) + file->subDevName(8), "p=1X");
}

TEST_F(ParameterFile, AsksTheHostAboutVersionsAndHardwareIds)
{
    struct CHost : CParameterFileErrorHandler {
        CHost() : CParameterFileErrorHandler(nullptr) { }
        using CParameterFileErrorHandler::handleHardwareIdError;
        bool handleHardwareIdError(QString& hwId, const QStringList& hwIds, QString&) override
        {
            hwId = hwIds.last();
            return parameterfile() && logfile();
        }
        bool handleFileVersionError(const QString&, const QString&) override { return true; }
        bool handleDefFileVersionError(const QString&, const QString&) override { return false; }
    };
    writeFile(cValuePath, valueFile(section("A", "") + section("B", ""), "2.0"));
    writeFile(cDefPath, definitionFile("", "1.1"));
    const TFile file = single();
    file->setErrorHandler(new CHost);
    EXPECT_TRUE(file->loadParamFile(cValuePath, "unknown", cVersion));
    EXPECT_EQ(file->hardwareId(), "B");
    EXPECT_FALSE(file->loadParamDefFile(cDefPath, cVersion));

    file->setErrorHandler(nullptr);
    EXPECT_FALSE(file->loadParamFile(cValuePath, "", cVersion));
    EXPECT_TRUE(file->loadParamDefFile(cDefPath, cVersion));
}

TEST_F(ParameterFile, ForgetsOnlyTheChangesThatItHasSaved)
{
    const TFile file = loaded(section("A", param("p", "1")));
    file->setParamValue("p", 2, 8);
    file->cloneHardwareId("A", "B");
    {
        const FullDisk full;
        EXPECT_FALSE(file->saveParamFile(cValuePath, "", cVersion));
    }
    EXPECT_EQ(readFile(cValuePath), valueFile(section("A", param("p", "1"))));
    EXPECT_REFUSED(file, saveParamFile(cValuePath, "X", cVersion),
                   "Saving parameters for hardware ID \"X\" failed because there are no parameters.");

    ASSERT_TRUE(file->saveParamFile(cValuePath, "A", cVersion));
    EXPECT_EQ(file->changedList(), QStringList("B"));
    ASSERT_TRUE(file->saveParamFile(cValuePath, "", cVersion));
    EXPECT_FALSE(file->isChanged());
}

TEST_F(ParameterFile, ImportsIntoItsDestinationAndMarksWhatHappened)
{
    const QByteArray own = param("zero", "") + param("same", "0xa") + param("kept", "1") + param("empty", "");
    const TFile file = loaded(section("A", own) + section("B", own));
    for (const char* name : { "zero", "same", "empty" })
        file->addDef(name, E_TYPE_U16, 0).setDefVal(10);
    writeFile("/tmp/other", valueFile(section("X", param("kept", "9"))
                                      + section("Y", param("zero", "0") + param("same", "10") + param("new", "1"))));

    EXPECT_EQ(file->importParamFile("/tmp/other", "Y", "B"), 7);
    EXPECT_EQ(board.take(), QStringList("Warning, empty of sub device 8: Default value is used."));
    EXPECT_EQ(file->changedList(), QStringList("B"));
    EXPECT_EQ(tree(file), "zero= same=0xa kept=1 empty=");
    file->selectHardwareId("B");
    EXPECT_EQ(tree(file), "zero=0 same=0xa kept=1 empty=10");
    const auto has = [&](const char* name, QLatin1String property) {
        return file->rootGroup(8)->childPtr(name)->property(property).toBool();
    };
    EXPECT_TRUE(has("zero", PROPERTY_CHANGED) && !has("same", PROPERTY_CHANGED) && has("empty", PROPERTY_WARNING));

    EXPECT_EQ(file->importParamFile(file.get(), "B", ""), 0);
    EXPECT_FALSE(has("empty", PROPERTY_WARNING));
    file->removeAllProperties();
    EXPECT_FALSE(has("zero", PROPERTY_CHANGED));

    file->setParamValue("kept", "", 8);
    EXPECT_EQ(file->importParamFile("/tmp/other", "Y", ""), 1);
    EXPECT_EQ(file->errorMsg(), "Definition of parameter \"kept\" not found. Import failed.");
    EXPECT_TRUE(has("kept", PROPERTY_ERROR));
}

TEST_F(ParameterFile, KeepsACopyOfADamagedFileWhoseImportFailed)
{
    const TFile file = loaded(section("A", param("p", "1")));
    const QByteArray damaged = valueFile(section("B", param("p", "2"))).chopped(5), sound = readFile(cValuePath);
    for (const auto& [bytes, setAside] : { std::pair(damaged, QByteArrayList { damaged }), { sound, {} } }) {
        QDir("/tmp/import").removeRecursively();
        writeFile("/tmp/import/x.7param", bytes);
        EXPECT_EQ(file->importParamFile("/tmp/import/x.7param", "X", "A"), 1);
        EXPECT_TRUE(file->saveParamFile("/tmp/import/x.7param", "", cVersion)) << file->errorMsg();
        EXPECT_EQ(contentsSetAside("/tmp/import/x.7param"), setAside);
    }
}

TEST_F(ParameterFile, SavesToAFileThatWasMendedAndImportedAfterAll)
{
    const TFile file = loaded(section("A", param("p", "1")));
    writeFile("/tmp/import/x.7param", "damaged");
    ASSERT_EQ(file->importParamFile("/tmp/import/x.7param", "B", "A"), 1);
    writeFile("/tmp/import/x.7param", valueFile(section("B", param("p", "2"))));
    QFile mended("/tmp/import/x.7param");
    ASSERT_TRUE(mended.open(QFile::ReadWrite));
    mended.setFileTime(QDateTime::currentDateTime().addDays(1), QFile::FileModificationTime);
    EXPECT_EQ(file->importParamFile(mended.fileName(), "B", "A"), 0) << file->errorMsg();
    EXPECT_TRUE(file->saveParamFile(mended.fileName(), "", cVersion)) << file->errorMsg();
}

TEST_F(ParameterFile, SaysWhyAnImportCannotBegin)
{
    const TFile file = loaded(section("A", ""));
    const auto refusal = [&](int result) { return result == 1 ? file->errorMsg() : "not refused"; };
    EXPECT_EQ(refusal(file->importParamFile(cValuePath, "X", "")),
              "File \"/tmp/axis.7param\" parse error: Hardware id 'A' is wrong. Expected was 'X'.");
    EXPECT_EQ(refusal(file->importParamFile(cValuePath, "", "X")),
              "Destination hardware id \"X\" does not exist. Import failed.");
    EXPECT_EQ(refusal(file->importParamFile(file.get(), "X", "")),
              "Other instance does not contain source hardware id \"X\". Import failed.");
    EXPECT_EQ(refusal(file->importParamFile(nullptr, "A", "")),
              "Other instance is not from type CParameterFileBaseImpl. Import failed.");
    EXPECT_EQ(file->hardwareId(), "A");
}
