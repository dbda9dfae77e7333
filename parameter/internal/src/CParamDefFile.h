// A file of parameter definitions (.7pdef). Only name and type are required.
//
//   <Zor7ParamDefinition version="1.000">
//      <Head/>
//      <Data>
//         <Param id="100">
//            <Name>MaxSpeed</Name> <Type>u16</Type> <Unit>0x000003e8</Unit> <Hint/>
//            <DefVal/> <MinVal/> <MaxVal/> <MinObj>12 13</MinObj> <MaxObj/>
//            <Enum edit="false"> <Item value="1">slow</Item> </Enum>   <Radio> <Item value="1">slow</Item> </Radio>
//            <Check> <Checked/> <Unchecked/> <Undefined/> </Check>
//            <BitSet> <Bit pos="0" invert="false">ready</Bit> </BitSet>
//            <VisibleValues refId="10">1 2</VisibleValues>
#pragma once

#include <QHash>
#include <QSet>

#include "CParamBaseFile.h"
#include "CParamDefItem.h"

using TDefinitions = QHash<QString, CParamDefItem>; // by name

// Whether the minimum exceeds the maximum. No file may hold such a definition.
bool hasInvertedLimits(const CParamDefItem& item);

class CParamDefFile : public CParamBaseFile
{
public:
    using CParamBaseFile::CParamBaseFile;

    EParamFileResult load(const QString& path, const QString& version);
    const TDefinitions& paramDefinitions() const { return mParamDefinitions; }

    // Refuses definitions that load() would refuse.
    using CParamBaseFile::save;
    bool save(const QString& path, const TDefinitions& definitions, const QString& version);

private:
    bool acceptsVersion(const QString& expected, const QString& found) override;

    EParamFileResult readDefinitions();
    EParamFileResult readDefinition(const QDomElement& param);
    EParamFileResult readIdentity(const QDomElement& param, CParamDefItem& item);
    EParamFileResult readUnitAndLimits(const QDomElement& param, CParamDefItem& item);
    EParamFileResult readEnum(const QDomElement& param, CParamDefItem& item);
    EParamFileResult readRadio(const QDomElement& param, CParamDefItem& item);
    EParamFileResult readCheck(const QDomElement& param, CParamDefItem& item);
    EParamFileResult readBitSet(const QDomElement& param, CParamDefItem& item);
    EParamFileResult checkLimits(const QDomElement& param, CParamDefItem& item);
    EParamFileResult readVisibility(const QDomElement& param, CParamDefItem& item);

    CDomDoc::EResult readItems(const QDomElement& list, QList<NParamDef::SNamedI64Value>& items);
    EParamFileResult readCheckValues(const QDomElement& check, NParamDef::SCheckValues& values);
    CDomDoc::EResult readBit(const QDomElement& element, NParamDef::SBitValue& bit);
    EParamFileResult inSection(const QString& tag, u32 id, EParamFileResult result);

    TDefinitions mParamDefinitions;
    QSet<u32> mIds; // of those read so far, but for 0
};
