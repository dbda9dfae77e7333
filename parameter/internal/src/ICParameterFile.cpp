#include "ICParameterFile.h"

#include "CParameterFileHelper.h"
#include "CParameterFileImpl.h"
#include "NZor7XmlTags.h"

using namespace NParamDef;
using namespace NZor7XmlTags;
using Nz7eGlobal::EParamFileType;

const QStringList ICParameterFile::mSubDevTypeStrings = { QStringLiteral("Undefined"), VALUE_DEVICE, VALUE_POWER_SUPPLY,
                                                          VALUE_DRIVE };

ICParameterFile::~ICParameterFile() = default;

ICParamTreeNode::~ICParamTreeNode() = default;

ICParameterFile* ICParameterFile::create(EParamFileType type, ICLogfile* log)
{
    return new CParameterFileImpl(type, log);
}

ICParameterFile* ICParameterFile::createSingle(EParamFileType type, ICLogfile* log)
{
    return new CParameterFileBaseImpl(type, log);
}

ICParameterFile* ICParameterFile::createGroup(ICParameterFile* parent, EParamFileType type, ICLogfile* log)
{
    return new CParameterFileImpl(dynamic_cast<CParameterFileImpl*>(parent), type, log);
}

QString ICParameterFile::fileTypeToStr(EParamFileType type)
{
    return CParameterFileHelper::fileTypeToStr(type);
}

EParamFileType ICParameterFile::fileTypeFromStr(const QString& text)
{
    return CParameterFileHelper::fileTypeFromStr(text);
}

QString ICParameterFile::subDeviceTypeToStr(ESubDeviceTypes type)
{
    return mSubDevTypeStrings.value(type, mSubDevTypeStrings.first());
}

ESubDeviceTypes ICParameterFile::subDeviceTypeFromStr(const QString& text)
{
    return static_cast<ESubDeviceTypes>(std::max<int>(mSubDevTypeStrings.indexOf(text), E_SUBDEV_UNDEFINED));
}
