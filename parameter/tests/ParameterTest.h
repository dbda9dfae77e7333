// Helpers for the tests of parameter files.
#pragma once

#include <gmock/gmock.h>

#include "ICParameterFile.h"
#include "PostedTexts.h"
#include "TestFiles.h"

constexpr u32 cVersion = 0x10000;
const QString cDefPath = "/tmp/axis.7pdef";
const QString cValuePath = "/tmp/axis.7param";

using TFile = std::unique_ptr<ICParameterFile>;

inline void PrintTo(const CParamVal& value, std::ostream* out)
{
    *out << value.asStr();
}

inline QByteArray param(const QByteArray& name, const QByteArray& value)
{
    return "<Param><Name>" + name + "</Name><Value>" + value + "</Value></Param>";
}

inline QByteArray group(const QByteArray& name, const QByteArray& content)
{
    return "<Group><Name>" + name + "</Name>" + content + "</Group>";
}

// With one sub-device, number 8.
inline QByteArray section(const QByteArray& hardwareId, const QByteArray& content)
{
    return "<Data hardwareId='" + hardwareId + "'><SubDevice id='8'>" + content + "</SubDevice></Data>";
}

inline QByteArray valueFile(const QByteArray& sections, const QByteArray& version = "1.000")
{
    return "<Zor7Parameters version='" + version + "'>" + sections + "</Zor7Parameters>";
}

inline QByteArray definitionFile(const QByteArray& params, const QByteArray& version = "1.000")
{
    return "<Zor7ParamDefinition version='" + version + "'><Data>" + params + "</Data></Zor7ParamDefinition>";
}

// The children of a node: "Limits(Max=3 Min=1) Mode=2".
inline QString treeText(const ICParameterFile& file, const ICParamTreeNode* node)
{
    QStringList parts;
    for (int i = 0; i < node->childCnt(); ++i) {
        const ICParamTreeNode* child = node->childPtr(i);
        parts += child->isGroup() ? child->name() + "(" + treeText(file, child) + ")"
                                  : child->name() + "=" + file.paramValue(child->name(), child->subDevId()).asStr();
    }
    return parts.join(' ');
}

struct ParameterTest : testing::Test {
    TFile single() const { return TFile(ICParameterFile::createSingle(Nz7eGlobal::E_PARAM_PARAMETERS, board.log())); }

    // A new object that has loaded these sections.
    TFile loaded(const QByteArray& sections) const
    {
        writeFile(cValuePath, valueFile(sections));
        TFile object = single();
        EXPECT_TRUE(object->loadParamFile(cValuePath, "", cVersion)) << object->errorMsg();
        return object;
    }

    static QString tree(const TFile& object) { return treeText(*object, object->rootGroup(8)); }

    CPostedTexts board;
};
