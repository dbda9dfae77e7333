// The words that stand for the enumerations in a file. Each table ends with the invalid value, which is the answer to
// everything that the table doesn't hold.
#include "CNetworkCanOpenProfile.h"
#include "NIso15745Tags.h"

using namespace NIso15745Tags;

namespace {

template<typename Enum>
struct SWord {
    Enum value;
    QLatin1String text;
};

constexpr QLatin1String cInvalidText = latin1("_invalid_");

constexpr SWord<CCanOpenSubObject::EPdoMapping> cPdoMappings[] = {
    { CCanOpenSubObject::eMapNo, VAL_OBJ_E_MAP_NO },          { CCanOpenSubObject::eMapDefault, VAL_OBJ_MAP_DEFAULT },
    { CCanOpenSubObject::eMapOptional, VAL_OBJ_MAP_OPTINAL }, { CCanOpenSubObject::eMapTPDO, VAL_OBJ_MAP_TPDO },
    { CCanOpenSubObject::eMapRPDO, VAL_OBJ_MAP_RPDO },        { CCanOpenSubObject::eMapInvalid, cInvalidText },
};

constexpr SWord<CCanOpenSubObject::EAccessType> cAccessTypes[] = {
    { CCanOpenSubObject::eAccessRO, VAL_OBJ_ACCESS_RO }, { CCanOpenSubObject::eAccessWO, VAL_OBJ_ACCESS_WO },
    { CCanOpenSubObject::eAccessRW, VAL_OBJ_ACCESS_RW }, { CCanOpenSubObject::eAccessConst, VAL_OBJ_ACCESS_CONST },
    { CCanOpenSubObject::eAccessInvalid, cInvalidText },
};

constexpr SWord<CNetworkCanOpenProfile::EBaudrate> cBaudrates[] = {
    { CNetworkCanOpenProfile::eBaudAuto, VAL_BAUD_AUTO },    { CNetworkCanOpenProfile::eBaud10, VAL_BAUD_10_KBPS },
    { CNetworkCanOpenProfile::eBaud20, VAL_BAUD_20_KBPS },   { CNetworkCanOpenProfile::eBaud50, VAL_BAUD_50_KBPS },
    { CNetworkCanOpenProfile::eBaud100, VAL_BAUD_100_KBPS }, { CNetworkCanOpenProfile::eBaud125, VAL_BAUD_125_KBPS },
    { CNetworkCanOpenProfile::eBaud250, VAL_BAUD_250_KBPS }, { CNetworkCanOpenProfile::eBaud500, VAL_BAUD_500_KBPS },
    { CNetworkCanOpenProfile::eBaud800, VAL_BAUD_800_KBPS }, { CNetworkCanOpenProfile::eBaud1000, VAL_BAUD_1000_KBPS },
    { CNetworkCanOpenProfile::eBaudInvalid, cInvalidText },
};

constexpr SWord<CProfileHeader::EClassId> cClassIds[] = {
    { CProfileHeader::eClassAIP, VAL_CID_AIP },
    { CProfileHeader::eClassProcess, VAL_CID_PROCESS },
    { CProfileHeader::eClassInfoExchange, VAL_CID_INFO_EXCHANGE },
    { CProfileHeader::eClassResource, VAL_CID_RESOURCE },
    { CProfileHeader::eClassDevice, VAL_CID_DEVICE },
    { CProfileHeader::eClassCommNet, VAL_CID_COMM_NET },
    { CProfileHeader::eClassEquipment, VAL_CID_EQUIPMENT },
    { CProfileHeader::eClassHuman, VAL_CID_HUMAN },
    { CProfileHeader::eClassMaterial, VAL_CID_MATERIAL },
    { CProfileHeader::eClassInvalid, cInvalidText },
};

constexpr SWord<CProfileHeader::EIASInterfaceType> cInterfaceTypes[] = {
    { CProfileHeader::eIfCSI, VAL_IFT_CSI },      { CProfileHeader::eIfHCI, VAL_IFT_HCI },
    { CProfileHeader::eIfISI, VAL_IFT_ISI },      { CProfileHeader::eIfAPI, VAL_IFT_API },
    { CProfileHeader::eIfCMI, VAL_IFT_CMI },      { CProfileHeader::eIfESI, VAL_IFT_ESI },
    { CProfileHeader::eIfFSI, VAL_IFT_FSI },      { CProfileHeader::eIfMTI, VAL_IFT_MTI },
    { CProfileHeader::eIfSEI, VAL_IFT_SEI },      { CProfileHeader::eIfUSI, VAL_IFT_USI },
    { CProfileHeader::eIfInvalid, cInvalidText },
};

constexpr SWord<CVersion::EVersionType> cVersionTypes[] = {
    { CVersion::eVersionSW, VAL_VTYPE_SW },
    { CVersion::eVersionFW, VAL_VTYPE_FW },
    { CVersion::eVersionHW, VAL_VTYPE_HW },
    { CVersion::eVersionInvalid, cInvalidText },
};

constexpr SWord<CGLabel::EGLabelsType> cLabelTypes[] = {
    { CGLabel::eLabel, VAL_GLABTYP_LABEL },        { CGLabel::eDescription, VAL_GLABTYP_DESCRIPTION },
    { CGLabel::eLabelRef, VAL_GLABTYP_LABEL_REF }, { CGLabel::eDescriptionRef, VAL_GLABTYP_DESCRIPTION_REF },
    { CGLabel::eGLabelInvalid, cInvalidText },
};

template<typename Enum, size_t count>
QString textOf(const SWord<Enum> (&words)[count], Enum value)
{
    for (const SWord<Enum>& word : words) {
        if (word.value == value)
            return word.text;
    }
    return cInvalidText;
}

template<typename Enum, size_t count>
Enum valueOf(const SWord<Enum> (&words)[count], const QString& text)
{
    for (const SWord<Enum>& word : words) {
        if (word.text == text)
            return word.value;
    }
    return words[count - 1].value;
}

template<typename Enum, size_t count>
QMap<Enum, QString> mapOf(const SWord<Enum> (&words)[count])
{
    QMap<Enum, QString> map;
    for (const SWord<Enum>& word : words)
        map.insert(word.value, word.text);
    return map;
}

} // namespace

QString CCanOpenSubObject::pdoMappingAsStr(EPdoMapping mapping)
{
    return textOf(cPdoMappings, mapping);
}

CCanOpenSubObject::EPdoMapping CCanOpenSubObject::pdoMappingFromStr(const QString& text)
{
    return valueOf(cPdoMappings, text);
}

QMap<CCanOpenSubObject::EPdoMapping, QString> CCanOpenSubObject::createMappingMap()
{
    return mapOf(cPdoMappings);
}

QString CCanOpenSubObject::accessTypeAsStr(EAccessType type)
{
    return textOf(cAccessTypes, type);
}

CCanOpenSubObject::EAccessType CCanOpenSubObject::accessTypeFromStr(const QString& text)
{
    return valueOf(cAccessTypes, text);
}

QMap<CCanOpenSubObject::EAccessType, QString> CCanOpenSubObject::createAccessMap()
{
    return mapOf(cAccessTypes);
}

QString CNetworkCanOpenProfile::baudrateAsStr(EBaudrate rate)
{
    return textOf(cBaudrates, rate);
}

CNetworkCanOpenProfile::EBaudrate CNetworkCanOpenProfile::baudrateFromStr(const QString& text)
{
    return valueOf(cBaudrates, text);
}

QMap<CNetworkCanOpenProfile::EBaudrate, QString> CNetworkCanOpenProfile::createBaudrateMap()
{
    return mapOf(cBaudrates);
}

QString CProfileHeader::classIdAsStr(EClassId id)
{
    return textOf(cClassIds, id);
}

CProfileHeader::EClassId CProfileHeader::classIdFromStr(const QString& text)
{
    return valueOf(cClassIds, text);
}

QString CProfileHeader::iasIfTypAsStr(EIASInterfaceType type)
{
    return textOf(cInterfaceTypes, type);
}

CProfileHeader::EIASInterfaceType CProfileHeader::iasIfTypFromStr(const QString& text)
{
    return valueOf(cInterfaceTypes, text);
}

QString CVersion::versionTypeAsStr(EVersionType type)
{
    return textOf(cVersionTypes, type);
}

CVersion::EVersionType CVersion::versionTypeFromStr(const QString& text)
{
    return valueOf(cVersionTypes, text);
}

QString CGLabel::gLabelTypeAsStr(EGLabelsType type)
{
    return textOf(cLabelTypes, type);
}

CGLabel::EGLabelsType CGLabel::gLabelTypeFromStr(const QString& text)
{
    return valueOf(cLabelTypes, text);
}
