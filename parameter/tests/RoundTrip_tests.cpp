// Whatever is done to parameter files: what was saved loads again, and what doesn't load is never lost.
#include <QDebug>

#include "ICSimpleParamReader.h"
#include "ParameterTest.h"
#include "RandomFiles.h"

using namespace NParamDef;
using RoundTrip = ParameterTest;

namespace {

const QStringList cNames = { "a", "b", "c", "d e", " ", "<&>", "ü" };
const QStringList cHardwareIds = { "A", "B", "U016_001 \"x\"\ny" };
const QStringList cPaths = { "", "G", "G/H", "K\\G", "a" };
const u8 cSubDevices[] = { 0, 8, 255 };

// Only what a file can hold.
void editDefinition(CParamDefItem& item, Dice& dice)
{
    const i64 number = dice.flip() ? NTypes::I64_MIN : dice.below(100);
    const std::function<void()> edits[] = {
        [&] { item.setUnitId(dice.below(3) * 0x7FFFFFFFu); },
        [&] { item.setHint(dice.text()); },
        [&] { item.setDefVal(dice.text()); },
        [&] { item.setMinVal(dice.below(10)); },
        [&] { item.setMaxVal(10 + dice.below(10)); },
        [&] { item.addMinId(NTypes::U32_MAX - dice.below(5)); },
        [&] { item.addMaxId(dice.below(5)); },
        [&] { item.addEnum(number, dice.text()), item.setEnumEditable(dice.flip()); },
        [&] { item.addRadio(number, dice.text()); },
        [&] {
            item.setCheckVals({ number, -1, dice.flip(), -2 });
        },
        [&] { item.addBit(dice.below(70), dice.text(), dice.flip()); },
        [&] { item.setVisibleId(dice.below(9)), item.addVisibleValue(number); },
    };
    dice.oneOf(edits)();
}

void edit(ICParameterFile& file, Dice& dice)
{
    const QString name = dice.oneOf(cNames);
    const QString id = dice.oneOf(cHardwareIds);
    const QString otherId = dice.oneOf(cHardwareIds);
    const u8 sub = dice.oneOf(cSubDevices);
    const auto parent = [&] { return file.subGroup(dice.oneOf(cPaths), sub); };
    const std::function<void()> edits[] = {
        [&] { file.addDef(name, EParamType(1 + dice.below(E_TYPE_STR)), dice.flip() ? 0 : 1 + cNames.indexOf(name)); },
        [&] {
            for (CParamDefItem* item = file.paramDefPtr(name); item && dice.below(8) > 0;)
                editDefinition(*item, dice);
        },
        [&] { file.addParameter(parent(), name); },
        [&] { file.addParameter(parent(), name, dice.text()); },
        [&] { file.addParameter(parent(), name, " \r\n"); },
        [&] { file.setParamValue(name, dice.text(), sub); },
        [&] { file.deleteNode(dice.flip() ? parent() : file.findParameter(file.rootGroup(sub), name)); },
        [&] { dice.flip() ? file.addHardwareId(id) : file.selectHardwareId(id); },
        [&] { dice.flip() ? file.removeHardwareId(id) : file.renameHardwareId(id, otherId); },
        [&] { file.cloneHardwareId(id, otherId); },
        [&] { file.importParamFile(&file, id, otherId); },
        [&] { file.loadDefaultValues(); },
        [&] { file.setSubDevName(sub, dice.text()), file.setSubDevType(sub, ESubDeviceTypes(dice.below(4))); },
        [&] {
            dice.below(4) == 0 && file.loadParamFile(cValuePath, "", cVersion)
                && file.loadParamDefFile(cDefPath, cVersion);
        },
    };
    dice.oneOf(edits)();
}

void describe(const CParamDefItem& item, QDebug& out)
{
    out << item.name() << item.id() << item.type() << item.unitId() << item.hint() << item.defVal().asStr()
        << item.minVal().asStr() << item.maxVal().asStr() << item.minIds() << item.maxIds() << item.isEnumEditable()
        << item.visibleId() << item.visibleVals();
    for (const SNamedI64Value& entry : item.enums() + QList<SNamedI64Value> { {} } + item.radios())
        out << entry.mValue << entry.mName;
    for (const SBitValue& bit : item.bitset())
        out << bit.mPos << bit.mName << bit.mInvert;
    const SCheckValues& check = item.checkVals();
    out << check.mChecked << check.mUnchecked << (check.mTriState ? check.mUndefined : 0) << '\n';
}

// Empty groups, and the first parameter of each name, each with its path.
void describe(const ICParameterFile& file, const ICParamTreeNode& node, const QString& path, QStringList& seen,
              QDebug& out)
{
    if (node.isParam() && !seen.contains(node.name())) {
        seen += node.name();
        out << path << node.id() << file.paramValue(node.name(), node.subDevId()).asStr() << '\n';
    }
    if (node.isGroup() && node.childCnt() == 0)
        out << path << '\n';
    for (int i = 0; i < node.childCnt(); ++i)
        describe(file, *node.childPtr(i), path + '/' + node.childPtr(i)->name(), seen, out);
}

std::string contentText(ICParameterFile& file)
{
    QString text;
    QDebug out(&text);
    for (const QString& name : cNames)
        describe(file.paramDef(name), out);
    const QString selected = file.hardwareId();
    for (const QString& id : file.hardwareIds()) {
        file.selectHardwareId(id);
        for (const u8 sub : file.subDeviceIds()) {
            out << id << sub << file.subDevType(sub) << file.subDevName(sub) << '\n';
            QStringList seen;
            describe(file, *file.rootGroup(sub), "", seen, out);
        }
    }
    file.selectHardwareId(selected);
    return text.toStdString();
}

void editAndSave(ICParameterFile& file, Dice& dice)
{
    for (int i = 0; i < 40; ++i)
        edit(file, dice);
    ASSERT_TRUE(file.saveParamDefFile(cDefPath, cVersion)) << file.errorMsg();
    ASSERT_TRUE(file.saveParamFile(cValuePath, "", cVersion)) << file.errorMsg();
}

} // namespace

TEST_F(RoundTrip, WhatWasSavedAfterAnyEditsLoadsAndIsTheSame)
{
    for (unsigned seed = 0; seed < 40; ++seed) {
        Dice dice(seed);
        const TFile file = single();
        file->addHardwareId("A");
        file->rootGroup(0);
        for (int round = 0; round < 5; ++round) {
            SCOPED_TRACE(testing::Message() << "seed " << seed << ", round " << round);
            ASSERT_NO_FATAL_FAILURE(editAndSave(*file, dice));
            const TFile again = single();
            ASSERT_TRUE(again->loadParamDefFile(cDefPath, cVersion) && again->loadParamFile(cValuePath, "", cVersion))
                << again->errorMsg();
            ASSERT_EQ(contentText(*again), contentText(*file));
        }
        QFile::remove(cValuePath);
    }
}

TEST_F(RoundTrip, ADamagedFileIsNeverOverwrittenByDefaults)
{
    qSetGlobalQHashSeed(0); // fixes the order of the definitions in the file
    Dice dice(1);
    const TFile original = single();
    original->addHardwareId("A");
    for (int round = 0; round < 3; ++round)
        editAndSave(*original, dice);

    int refused = 0;
    for (int i = 0; i < 200; ++i) {
        const QString stem = QString("/tmp/%1/axis").arg(i);
        const QString path = stem + (i % 2 ? ".7pdef" : ".7param");
        writeFile(stem + ".7pdef", readFile(cDefPath));
        writeFile(stem + ".7param", readFile(cValuePath));
        const QByteArray damaged = dice.damaged(readFile(path));
        writeFile(path, damaged);

        const std::unique_ptr<ICSimpleParamReader> reader(
            ICSimpleParamReader::createSingle(Nz7eGlobal::E_PARAM_PARAMETERS, original->hardwareIds().first(),
                                              E_ACCESS_FULL, nullptr, cVersion, cVersion));
        QString problems;
        ASSERT_TRUE(reader->load(stem, problems));
        EXPECT_EQ(readFile(path), damaged);
        int value = 0;
        EXPECT_TRUE(reader->getParam(0, "new", "", value, 1, problems, 0, nullptr));
        ASSERT_TRUE(reader->saveFiles()) << i << reader->parameterFile()->errorMsg();

        EXPECT_TRUE(problems.isEmpty() || problems.contains(path)) << problems;
        EXPECT_EQ(contentsSetAside(path), problems.isEmpty() ? QByteArrayList() : QByteArrayList { damaged }) << i;
        refused += !problems.isEmpty();
    }
    EXPECT_GT(refused, 100);
}
