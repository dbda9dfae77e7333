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

constexpr QLatin1String invalidText = latin1("_invalid_");

constexpr SWord<CCanOpenSubObject::EPdoMapping> pdoMappings[] = {
    { CCanOpenSubObject::eMapNo, VAL_OBJ_E_MAP_NO },          { CCanOpenSubObject::eMapDefault, VAL_OBJ_MAP_DEFAULT },
    { CCanOpenSubObject::eMapOptional, VAL_OBJ_MAP_OPTINAL }, { CCanOpenSubObject::eMapTPDO, VAL_OBJ_MAP_TPDO },
    { CCanOpenSubObject::eMapRPDO, VAL_OBJ_MAP_RPDO },        { CCanOpenSubObject::eMapInvalid, invalidText },
};

constexpr SWord<CCanOpenSubObject::EAccessType> accessTypes[] = {
    { CCanOpenSubObject::eAccessRO, VAL_OBJ_ACCESS_RO }, { CCanOpenSubObject::eAccessWO, VAL_OBJ_ACCESS_WO },
    { CCanOpenSubObject::eAccessRW, VAL_OBJ_ACCESS_RW }, { CCanOpenSubObject::eAccessConst, VAL_OBJ_ACCESS_CONST },
    { CCanOpenSubObject::eAccessInvalid, invalidText },
};

constexpr SWord<CNetworkCanOpenProfile::EBaudrate> baudrates[] = {
    { CNetworkCanOpenProfile::eBaudAuto, VAL_BAUD_AUTO },    { CNetworkCanOpenProfile::eBaud10, VAL_BAUD_10_KBPS },
    { CNetworkCanOpenProfile::eBaud20, VAL_BAUD_20_KBPS },   { CNetworkCanOpenProfile::eBaud50, VAL_BAUD_50_KBPS },
    { CNetworkCanOpenProfile::eBaud100, VAL_BAUD_100_KBPS }, { CNetworkCanOpenProfile::eBaud125, VAL_BAUD_125_KBPS },
    { CNetworkCanOpenProfile::eBaud250, VAL_BAUD_250_KBPS }, { CNetworkCanOpenProfile::eBaud500, VAL_BAUD_500_KBPS },
    { CNetworkCanOpenProfile::eBaud800, VAL_BAUD_800_KBPS }, { CNetworkCanOpenProfile::eBaud1000, VAL_BAUD_1000_KBPS },
    { CNetworkCanOpenProfile::eBaudInvalid, invalidText },
};

constexpr SWord<CProfileHeader::EClassId> classIds[] = {
    { CProfileHeader::eClassAIP, VAL_CID_AIP },
    { CProfileHeader::eClassProcess, VAL_CID_PROCESS },
    { CProfileHeader::eClassInfoExchange, VAL_CID_INFO_EXCHANGE },
    { CProfileHeader::eClassResource, VAL_CID_RESOURCE },
    { CProfileHeader::eClassDevice, VAL_CID_DEVICE },
    { CProfileHeader::eClassCommNet, VAL_CID_COMM_NET },
    { CProfileHeader::eClassEquipment, VAL_CID_EQUIPMENT },
    { CProfileHeader::eClassHuman, VAL_CID_HUMAN },
    { CProfileHeader::eClassMaterial, VAL_CID_MATERIAL },
    { CProfileHeader::eClassInvalid, invalidText },
};

constexpr SWord<CProfileHeader::EIASInterfaceType> interfaceTypes[] = {
    { CProfileHeader::eIfCSI, VAL_IFT_CSI },     { CProfileHeader::eIfHCI, VAL_IFT_HCI },
    { CProfileHeader::eIfISI, VAL_IFT_ISI },     { CProfileHeader::eIfAPI, VAL_IFT_API },
    { CProfileHeader::eIfCMI, VAL_IFT_CMI },     { CProfileHeader::eIfESI, VAL_IFT_ESI },
    { CProfileHeader::eIfFSI, VAL_IFT_FSI },     { CProfileHeader::eIfMTI, VAL_IFT_MTI },
    { CProfileHeader::eIfSEI, VAL_IFT_SEI },     { CProfileHeader::eIfUSI, VAL_IFT_USI },
    { CProfileHeader::eIfInvalid, invalidText },
};

constexpr SWord<CVersion::EVersionType> versionTypes[] = {
    { CVersion::eVersionSW, VAL_VTYPE_SW },
    { CVersion::eVersionFW, VAL_VTYPE_FW },
    { CVersion::eVersionHW, VAL_VTYPE_HW },
    { CVersion::eVersionInvalid, invalidText },
};

constexpr SWord<CGLabel::EGLabelsType> labelTypes[] = {
    { CGLabel::eLabel, VAL_GLABTYP_LABEL },        { CGLabel::eDescription, VAL_GLABTYP_DESCRIPTION },
    { CGLabel::eLabelRef, VAL_GLABTYP_LABEL_REF }, { CGLabel::eDescriptionRef, VAL_GLABTYP_DESCRIPTION_REF },
    { CGLabel::eGLabelInvalid, invalidText },
};

template<typename Enum, size_t count>
QString textOf(const SWord<Enum> (&words)[count], Enum value)
{
    for (const SWord<Enum>& word : words) {
        if (word.value == value)
            return word.text;
    }
    return invalidText;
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
    return textOf(pdoMappings, mapping);
}

CCanOpenSubObject::EPdoMapping CCanOpenSubObject::pdoMappingFromStr(const QString& text)
{
    return valueOf(pdoMappings, text);
}

QMap<CCanOpenSubObject::EPdoMapping, QString> CCanOpenSubObject::createMappingMap()
{
    return mapOf(pdoMappings);
}

QString CCanOpenSubObject::accessTypeAsStr(EAccessType type)
{
    return textOf(accessTypes, type);
}

CCanOpenSubObject::EAccessType CCanOpenSubObject::accessTypeFromStr(const QString& text)
{
    return valueOf(accessTypes, text);
}

QMap<CCanOpenSubObject::EAccessType, QString> CCanOpenSubObject::createAccessMap()
{
    return mapOf(accessTypes);
}

QString CNetworkCanOpenProfile::baudrateAsStr(EBaudrate rate)
{
    return textOf(baudrates, rate);
}

CNetworkCanOpenProfile::EBaudrate CNetworkCanOpenProfile::baudrateFromStr(const QString& text)
{
    return valueOf(baudrates, text);
}

QMap<CNetworkCanOpenProfile::EBaudrate, QString> CNetworkCanOpenProfile::createBaudrateMap()
{
    return mapOf(baudrates);
}

QString CProfileHeader::classIdAsStr(EClassId id)
{
    return textOf(classIds, id);
}

CProfileHeader::EClassId CProfileHeader::classIdFromStr(const QString& text)
{
    return valueOf(classIds, text);
}

QString CProfileHeader::iasIfTypAsStr(EIASInterfaceType type)
{
    return textOf(interfaceTypes, type);
}

CProfileHeader::EIASInterfaceType CProfileHeader::iasIfTypFromStr(const QString& text)
{
    return valueOf(interfaceTypes, text);
}

QString CVersion::versionTypeAsStr(EVersionType type)
{
    return textOf(versionTypes, type);
}

CVersion::EVersionType CVersion::versionTypeFromStr(const QString& text)
{
    return valueOf(versionTypes, text);
}

QString CGLabel::gLabelTypeAsStr(EGLabelsType type)
{
    return textOf(labelTypes, type);
}

CGLabel::EGLabelsType CGLabel::gLabelTypeFromStr(const QString& text)
{
    return valueOf(labelTypes, text);
}
