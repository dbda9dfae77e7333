// The names of the elements, attributes and values in a CANopen device description (ISO 15745).
#pragma once

#include <QString>

namespace NIso15745Tags {

template<int size>
constexpr QLatin1String latin1(const char (&text)[size])
{
    return QLatin1String(text, size - 1);
}

// Elements
inline constexpr QLatin1String TAG_PROFILE_CONTAINER = latin1("ISO15745ProfileContainer");
inline constexpr QLatin1String TAG_PROFILE = latin1("ISO15745Profile");
inline constexpr QLatin1String TAG_PROFILE_HEADER = latin1("ProfileHeader");
inline constexpr QLatin1String TAG_PROFILE_IDENTIFICATION = latin1("ProfileIdentification");
inline constexpr QLatin1String TAG_PROFILE_REVISION = latin1("ProfileRevision");
inline constexpr QLatin1String TAG_PROFILE_NAME = latin1("ProfileName");
inline constexpr QLatin1String TAG_PROFILE_SOURCE = latin1("ProfileSource");
inline constexpr QLatin1String TAG_PROFILE_CLASS_ID = latin1("ProfileClassID");
inline constexpr QLatin1String TAG_PROFILE_DATE = latin1("ProfileDate");
inline constexpr QLatin1String TAG_PROFILE_ADD_INFOS = latin1("AdditionalInformation");
inline constexpr QLatin1String TAG_ISO15745_REFERENCE = latin1("ISO15745Reference");
inline constexpr QLatin1String TAG_ISO15745_PART = latin1("ISO15745Part");
inline constexpr QLatin1String TAG_ISO15745_EDITION = latin1("ISO15745Edition");
inline constexpr QLatin1String TAG_ISO15745_TECHNOLOGY = latin1("ProfileTechnology");
inline constexpr QLatin1String TAG_IAS_INTERFACE_TYPE = latin1("IASInterfaceType");
inline constexpr QLatin1String TAG_PROFILE_BODY = latin1("ProfileBody");
inline constexpr QLatin1String TAG_DEVICE_IDENTITY = latin1("DeviceIdentity");
inline constexpr QLatin1String TAG_VENDOR_NAME = latin1("vendorName");
inline constexpr QLatin1String TAG_VENDOR_ID = latin1("vendorID");
inline constexpr QLatin1String TAG_VENDOR_TEXT = latin1("vendorText");
inline constexpr QLatin1String TAG_DEVICE_FAMILY = latin1("deviceFamily");
inline constexpr QLatin1String TAG_PRODUCT_FAMILY = latin1("productFamily");
inline constexpr QLatin1String TAG_PRODUCT_NAME = latin1("productName");
inline constexpr QLatin1String TAG_PRODUCT_ID = latin1("productID");
inline constexpr QLatin1String TAG_PRODUCT_TEXT = latin1("productText");
inline constexpr QLatin1String TAG_ORDER_NUMBER = latin1("orderNumber");
inline constexpr QLatin1String TAG_VERSION = latin1("version");
inline constexpr QLatin1String TAG_BUILD_DATE = latin1("buildDate");
inline constexpr QLatin1String TAG_SPEC_REVISION = latin1("specificationRevision");
inline constexpr QLatin1String TAG_INSTANCE_NAME = latin1("instanceName");
inline constexpr QLatin1String TAG_DEVICE_MANAGER = latin1("DeviceManager");
inline constexpr QLatin1String TAG_DEVICE_FUNCTION = latin1("DeviceFunction");
inline constexpr QLatin1String TAG_CAPABILITIES = latin1("capabilities");
inline constexpr QLatin1String TAG_PICTURE_LIST = latin1("picturesList");
inline constexpr QLatin1String TAG_DICTIONARY_LIST = latin1("dictionaryList");
inline constexpr QLatin1String TAG_CHARACTERISTICS_LIST = latin1("characteristicsList");
inline constexpr QLatin1String TAG_STANDARD_COMLIANCE_LIST = latin1("standardComplianceList");
inline constexpr QLatin1String TAG_CATEGORY = latin1("category");
inline constexpr QLatin1String TAG_CHARACTERISTIC = latin1("characteristic");
inline constexpr QLatin1String TAG_CHARACTERISTIC_NAME = latin1("characteristicName");
inline constexpr QLatin1String TAG_CHARACTERISTIC_CONTENT = latin1("characteristicContent");
inline constexpr QLatin1String TAG_APPL_PROCESS = latin1("ApplicationProcess");
inline constexpr QLatin1String TAG_APPLICATION_LAYERS = latin1("ApplicationLayers");
inline constexpr QLatin1String TAG_IDENTITY = latin1("identity");
inline constexpr QLatin1String TAG_CAN_OPEN_OBJECT_LIST = latin1("CANopenObjectList");
inline constexpr QLatin1String TAG_DUMMY_USAGE = latin1("dummyUsage");
inline constexpr QLatin1String TAG_DYNAMIC_CHANNELS = latin1("dynamicChannels");
inline constexpr QLatin1String TAG_TRANSPORT_LAYERS = latin1("TransportLayers");
inline constexpr QLatin1String TAG_NETWORK_MANAGEMENT = latin1("NetworkManagement");
inline constexpr QLatin1String TAG_CAN_OPEN_OBJECT = latin1("CANopenObject");
inline constexpr QLatin1String TAG_CAN_OPEN_SUB_OBJECT = latin1("CANopenSubObject");
inline constexpr QLatin1String TAG_PHYSICAL_LAYER = latin1("PhysicalLayer");
inline constexpr QLatin1String TAG_BAUD_RATE = latin1("baudRate");
inline constexpr QLatin1String TAG_SUPPORTED_BAUD_RATE = latin1("supportedBaudRate");

// Attributes
inline constexpr QLatin1String ATTR_SCHEMA_LOCATION = latin1("schemaLocation");
inline constexpr QLatin1String ATTR_FILE_CREATION_DATE = latin1("fileCreationDate");
inline constexpr QLatin1String ATTR_FILE_CREATION_TIME = latin1("fileCreationTime");
inline constexpr QLatin1String ATTR_FILE_CREATOR = latin1("fileCreator");
inline constexpr QLatin1String ATTR_FILE_MODIFICATION_DATE = latin1("fileModificationDate");
inline constexpr QLatin1String ATTR_FILE_MODIFICATION_TIME = latin1("fileModificationTime");
inline constexpr QLatin1String ATTR_FILE_MODIFIED_BY = latin1("fileModifiedBy");
inline constexpr QLatin1String ATTR_FILE_NAME = latin1("fileName");
inline constexpr QLatin1String ATTR_FILE_VERSION = latin1("fileVersion");
inline constexpr QLatin1String ATTR_TYPE = latin1("type");
inline constexpr QLatin1String ATTR_READ_ONLY = latin1("readOnly");
inline constexpr QLatin1String ATTR_VERSION_TYPE = latin1("versionType");
inline constexpr QLatin1String ATTR_LANG = latin1("lang");
inline constexpr QLatin1String ATTR_URI = latin1("URI");
inline constexpr QLatin1String ATTR_DICT_ID = latin1("dictID");
inline constexpr QLatin1String ATTR_TEXT_ID = latin1("textID");
inline constexpr QLatin1String ATTR_MANDATORY_OBJECTS = latin1("mandatoryObjects");
inline constexpr QLatin1String ATTR_OPTIONAL_OBJECTS = latin1("optionalObjects");
inline constexpr QLatin1String ATTR_MANUFACTURER_OBJECTS = latin1("manufacturerObjects");
inline constexpr QLatin1String ATTR_INDEX = latin1("index");
inline constexpr QLatin1String ATTR_NAME = latin1("name");
inline constexpr QLatin1String ATTR_OBJECT_TYPE = latin1("objectType");
inline constexpr QLatin1String ATTR_DATA_TYPE = latin1("dataType");
inline constexpr QLatin1String ATTR_LOW_LIMIT = latin1("lowLimit");
inline constexpr QLatin1String ATTR_HIGH_LIMIT = latin1("highLimit");
inline constexpr QLatin1String ATTR_ACCESS_TYPE = latin1("accessType");
inline constexpr QLatin1String ATTR_DEFAULT_VALUE = latin1("defaultValue");
inline constexpr QLatin1String ATTR_ACTUAL_VALUE = latin1("actualValue");
inline constexpr QLatin1String ATTR_DENOTATION = latin1("denotation");
inline constexpr QLatin1String ATTR_PDO_MAPPING = latin1("PDOmapping");
inline constexpr QLatin1String ATTR_OBJ_FLAGS = latin1("objFlags");
inline constexpr QLatin1String ATTR_UNIQUE_ID_REF = latin1("uniqueIDRef");
inline constexpr QLatin1String ATTR_SUB_NUMBER = latin1("subNumber");
inline constexpr QLatin1String ATTR_SUB_INDEX = latin1("subIndex");
inline constexpr QLatin1String ATTR_VALUE = latin1("value");

// Values
inline constexpr QLatin1String VAL_CAN_OPEN = latin1("CANopen");
inline constexpr QLatin1String VAL_OBJ_E_MAP_NO = latin1("no");
inline constexpr QLatin1String VAL_OBJ_MAP_DEFAULT = latin1("default");
inline constexpr QLatin1String VAL_OBJ_MAP_OPTINAL = latin1("optional");
inline constexpr QLatin1String VAL_OBJ_MAP_TPDO = latin1("TPDO");
inline constexpr QLatin1String VAL_OBJ_MAP_RPDO = latin1("RPDO");
inline constexpr QLatin1String VAL_OBJ_ACCESS_RO = latin1("ro");
inline constexpr QLatin1String VAL_OBJ_ACCESS_WO = latin1("wo");
inline constexpr QLatin1String VAL_OBJ_ACCESS_RW = latin1("rw");
inline constexpr QLatin1String VAL_OBJ_ACCESS_CONST = latin1("const");
inline constexpr QLatin1String VAL_VTYPE_SW = latin1("SW");
inline constexpr QLatin1String VAL_VTYPE_FW = latin1("FW");
inline constexpr QLatin1String VAL_VTYPE_HW = latin1("HW");
inline constexpr QLatin1String VAL_GLABTYP_LABEL = latin1("label");
inline constexpr QLatin1String VAL_GLABTYP_DESCRIPTION = latin1("description");
inline constexpr QLatin1String VAL_GLABTYP_LABEL_REF = latin1("labelRef");
inline constexpr QLatin1String VAL_GLABTYP_DESCRIPTION_REF = latin1("descriptionRef");
inline constexpr QLatin1String VAL_CID_AIP = latin1("AIP");
inline constexpr QLatin1String VAL_CID_PROCESS = latin1("Process");
inline constexpr QLatin1String VAL_CID_INFO_EXCHANGE = latin1("InformationExchange");
inline constexpr QLatin1String VAL_CID_RESOURCE = latin1("Resource");
inline constexpr QLatin1String VAL_CID_DEVICE = latin1("Device");
inline constexpr QLatin1String VAL_CID_COMM_NET = latin1("CommunicationNetwork");
inline constexpr QLatin1String VAL_CID_EQUIPMENT = latin1("Equipment");
inline constexpr QLatin1String VAL_CID_HUMAN = latin1("Human");
inline constexpr QLatin1String VAL_CID_MATERIAL = latin1("Material");
inline constexpr QLatin1String VAL_IFT_CSI = latin1("CSI");
inline constexpr QLatin1String VAL_IFT_HCI = latin1("HCI");
inline constexpr QLatin1String VAL_IFT_ISI = latin1("ISI");
inline constexpr QLatin1String VAL_IFT_API = latin1("API");
inline constexpr QLatin1String VAL_IFT_CMI = latin1("CMI");
inline constexpr QLatin1String VAL_IFT_ESI = latin1("ESI");
inline constexpr QLatin1String VAL_IFT_FSI = latin1("FSI");
inline constexpr QLatin1String VAL_IFT_MTI = latin1("MTI");
inline constexpr QLatin1String VAL_IFT_SEI = latin1("SEI");
inline constexpr QLatin1String VAL_IFT_USI = latin1("USI");
inline constexpr QLatin1String VAL_BAUD_AUTO = latin1("auto-baudRate");
inline constexpr QLatin1String VAL_BAUD_10_KBPS = latin1("10 Kbps");
inline constexpr QLatin1String VAL_BAUD_20_KBPS = latin1("20 Kbps");
inline constexpr QLatin1String VAL_BAUD_50_KBPS = latin1("50 Kbps");
inline constexpr QLatin1String VAL_BAUD_100_KBPS = latin1("100 Kbps");
inline constexpr QLatin1String VAL_BAUD_125_KBPS = latin1("125 Kbps");
inline constexpr QLatin1String VAL_BAUD_250_KBPS = latin1("250 Kbps");
inline constexpr QLatin1String VAL_BAUD_500_KBPS = latin1("500 Kbps");
inline constexpr QLatin1String VAL_BAUD_800_KBPS = latin1("800 Kbps");
inline constexpr QLatin1String VAL_BAUD_1000_KBPS = latin1("1000 Kbps");

} // namespace NIso15745Tags
