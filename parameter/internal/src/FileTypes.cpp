// CParameterFileHelper: the types of parameter files, and what needs no loaded file.

#include "CParameterFileHelper.h"

#include <QFile>
#include <QTextStream>

#include "CDomDoc.h"
#include "NZor7XmlTags.h"

using namespace NZor7XmlTags;
using namespace Nz7eGlobal;

namespace {

constexpr struct {
    EParamFileType type;
    const QString& rootTag;
} cFileTypes[] = {
    { E_PARAM_SETTINGS, TAG_ROOT_XML_SETTINGS },         { E_PARAM_COMPENSATION, TAG_ROOT_C_COMPENSATION },
    { E_PARAM_PARAMETERS, TAG_ROOT_PARAMETERS },         { E_PARAM_CONFIG_PARAMS, TAG_ROOT_CONF_PARAM },
    { E_PARAM_DEVICE_DATABASE, TAG_ROOT_DEVICE_DB },     { E_PARAM_PLUGIN_PARAMS, TAG_ROOT_PLUGIN_PARAM },
    { E_PARAM_FIRMWARE_DATABASE, TAG_ROOT_FIRMWARE_DB }, { E_PARAM_LOGIC_DATABASE, TAG_ROOT_LOGIC_DB },
    { E_PARAM_OEM_PARAMS, TAG_ROOT_OEM_PARAMETERS },     { E_PARAM_MOTOR_PARAMS, TAG_ROOT_MOTOR_PARAMETERS },
    { E_PARAM_TYPE_PLATE, TAG_ROOT_TYPEPLATE_DATA },     { E_PARAM_OPTION_MODULE_DATABASE, TAG_ROOT_OPTION_MODUL_DB },
};

EParamFileType typeOfFirstLines(QTextStream&& stream)
{
    constexpr int cLinesToLookAt = 3;
    for (int i = 0; i < cLinesToLookAt; ++i) {
        const QString line = stream.readLine();
        if (line.startsWith(QLatin1String("<Zor7")) || line.startsWith(QLatin1String("<C_")))
            return CParameterFileHelper::fileTypeFromStr(line);
    }
    return E_PARAM_UNDEFINED;
}

} // namespace

QHash<EParamFileType, QString> CParameterFileHelper::initFileTypeStrHash()
{
    QHash<EParamFileType, QString> rootTags;
    for (const auto& row : cFileTypes)
        rootTags.insert(row.type, row.rootTag);
    return rootTags;
}

QString CParameterFileHelper::fileTypeToStr(EParamFileType type)
{
    for (const auto& row : cFileTypes)
        if (row.type == type)
            return row.rootTag;
    return {};
}

EParamFileType CParameterFileHelper::fileTypeFromStr(const QString& text)
{
    for (const auto& row : cFileTypes)
        if (text.contains(row.rootTag))
            return row.type;
    return E_PARAM_UNDEFINED;
}

EParamFileType CParameterFileHelper::detectFileType(const QByteArray& buffer)
{
    return typeOfFirstLines(QTextStream(buffer));
}

EParamFileType CParameterFileHelper::detectFileType(const QString& path)
{
    QFile file(path);
    // Not in text mode, which would take the byte 0x0D out of UTF-16 characters.
    return file.exists() && file.open(QIODevice::ReadOnly) ? typeOfFirstLines(QTextStream(&file)) : E_PARAM_UNDEFINED;
}

QString CParameterFileHelper::comment(const QByteArray& buffer)
{
    CDomDoc document;
    if (!document.setContent(buffer))
        return {};
    const QDomElement head = CDomDoc::existingSubElement(TAG_HEAD, document.documentElement());
    return CDomDoc::existingSubElementAsString(TAG_COMMENT, head, QString());
}

bool CParameterFileHelper::compareValues(const CParamVal& a, const CParamVal& b, const CParamDefItem& def)
{
    const bool isUnsigned = def.type() >= NParamDef::E_TYPE_U8 && def.type() <= NParamDef::E_TYPE_U64;
    u64 first = 0;
    u64 second = 0;
    return isUnsigned && a.value(first) && b.value(second) ? first == second : a == b;
}
