// The names of all elements, attributes and values in the XML files of the system. Readers and writers take them from
// here; the files of every machine hold them, so a text never changes, not even a misspelt one. Case counts.
#pragma once

#include <QLatin1String>
#include <QString>

namespace NZor7XmlTags {

// Root elements: they tell which kind of file a document is.
const QString TAG_ROOT_SHM = QStringLiteral("Zor7SharedMemoryConfig");
const QString TAG_ROOT_SERVER = QStringLiteral("Zor7ObjectServerConfig");
const QString TAG_ROOT_APP = QStringLiteral("Zor7AppObjectConfig");
const QString TAG_ROOT_DRIVE_LIST = QStringLiteral("Zor7DeviceListConfig");
const QString TAG_ROOT_PROJECT = QStringLiteral("Zor7ProjectFile");
const QString TAG_ROOT_DEVICECONFIG = QStringLiteral("Zor7DeviceConfig");
const QString TAG_ROOT_PARAM_DEF = QStringLiteral("Zor7ParamDefinition");
const QString TAG_ROOT_PARAMETERS = QStringLiteral("Zor7Parameters");
const QString TAG_ROOT_CONST = QStringLiteral("Zor7Const");
const QString TAG_ROOT_MOTOR_PARAMETERS = QStringLiteral("Zor7MotorParameters");
const QString TAG_ROOT_DEVICESETTINGS = QStringLiteral("Zor7DeviceSettings");
const QString TAG_ROOT_CDB_PLUGINS = QStringLiteral("Zor7ConfigDatabasePlugins");
const QString TAG_ROOT_APP_COLORS = QStringLiteral("Zor7ApplicationColors");
const QString TAG_ROOT_CONF_PARAM = QStringLiteral("Zor7ConfigParams");
const QString TAG_ROOT_DEVICE_DB = QStringLiteral("Zor7DeviceDatabase");
const QString TAG_ROOT_PLUGIN_PARAM = QStringLiteral("Zor7PluginParameters");
const QString TAG_ROOT_FIRMWARE_DB = QStringLiteral("Zor7FirmwareDataBase");
const QString TAG_ROOT_LOGIC_DB = QStringLiteral("Zor7LogicDataBase");
const QString TAG_ROOT_BACKUP_CONFIG = QStringLiteral("Zor7BackupConfig");
const QString TAG_ROOT_OEM_PARAMETERS = QStringLiteral("Zor7OemParameters");
const QString TAG_ROOT_FAULT_TEXTS = QStringLiteral("Zor7FaultTexts");
const QString TAG_ROOT_DRIVESETUP_STEPS = QStringLiteral("Zor7DriveSetupSteps");
const QString TAG_ROOT_TYPEPLATE_DATA = QStringLiteral("Zor7TypePlateData");
const QString TAG_ROOT_OPCUA_PROJECT = QStringLiteral("Zor7OpcUaProject");
const QString TAG_ROOT_OPTION_MODUL_DB = QStringLiteral("Zor7OptionModulDatabase");
const QString TAG_ROOT_PARAMETER_IMGSRC = QStringLiteral("Zor7ParameterImageSource");
const QString TAG_ROOT_XML_SETTINGS = QStringLiteral("C_SETTINGS_FORMAT");
const QString TAG_ROOT_C_COMPENSATION = QStringLiteral("C_COMPENSATION_FORMAT");

// The head of a versioned file.
const QString TAG_HEAD = QStringLiteral("Head");
const QString TAG_DATE = QStringLiteral("Date");
const QString TAG_AUTHOR = QStringLiteral("Author");
const QString TAG_COMMENT = QStringLiteral("Comment");

// Elements.
const QString TAG_ARRAY_INDEX = QStringLiteral("ArrayIndex");
const QString TAG_ARRAY_LENGTH = QStringLiteral("ArrayLength");
const QString TAG_BIN = QStringLiteral("Bin");
const QString TAG_BINARIES = QStringLiteral("Binaries");
const QString TAG_BIT = QStringLiteral("Bit");
const QString TAG_BITSET = QStringLiteral("BitSet");
const QString TAG_BLOCK = QStringLiteral("Block");
const QString TAG_BODY = QStringLiteral("Body");
const QString TAG_BRUSH = QStringLiteral("Brush");
const QString TAG_BUS_ID = QStringLiteral("BusId");
const QString TAG_CHECK = QStringLiteral("Check");
const QString TAG_CHECKED = QStringLiteral("Checked");
const QString TAG_CLASS = QStringLiteral("Class");
const QString TAG_COLOR = QStringLiteral("Color");
const QString TAG_CONF = QStringLiteral("Conf");
const QString TAG_CONFIG = QStringLiteral("Config");
const QString TAG_CONFIGNAME = QStringLiteral("ConfigurationName");
const QString TAG_CONSTCONF = QStringLiteral("ConstConf");
const QString TAG_COUNT = QStringLiteral("Count");
const QString TAG_CREATIONDATE = QStringLiteral("CreationDate");
const QString TAG_DATA = QStringLiteral("Data");
const QString TAG_DEF_VAL = QStringLiteral("DefVal");
const QString TAG_DEPENDENCIES = QStringLiteral("Dependencies");
const QString TAG_DESCRIPTION = QStringLiteral("Description");
const QString TAG_DEVICE = QStringLiteral("Device");
const QString TAG_DEVICE_DB_DEF = QStringLiteral("DeviceDbDef");
const QString TAG_DEVICE_DB_PARAM = QStringLiteral("DeviceDbParam");
const QString TAG_DEVICE_DIR = QStringLiteral("DeviceDir");
const QString TAG_DEVICE_ENTRYPOINT = QStringLiteral("DeviceEntryPoint");
const QString TAG_DEVICE_LIST = QStringLiteral("DeviceList");
const QString TAG_DEVICE_UUID = QStringLiteral("DeviceUuid");
const QString TAG_DICTIONARY = QStringLiteral("Dictionary");
const QString TAG_DIMENSION = QStringLiteral("Dimension");
const QString TAG_DIR_NAME = QStringLiteral("DirName");
const QString TAG_DRIVE_NO = QStringLiteral("DriveNo");
const QString TAG_DROPBOX = QStringLiteral("DropBox");
const QString TAG_ENTRYPOINT = QStringLiteral("EntryPoint");
const QString TAG_ENUM = QStringLiteral("Enum");
const QString TAG_ETHERCATMASTER = QStringLiteral("EtherCatMaster");
const QString TAG_EXECUTIONPLUGIN = QStringLiteral("ExecutionPlugin");
const QString TAG_FACTOR = QStringLiteral("Factor");
const QString TAG_FAULTTEXT_FILE = QStringLiteral("FaultTextFile");
const QString TAG_FILE = QStringLiteral("File");
const QString TAG_FILES = QStringLiteral("Files");
const QString TAG_FIRMWARE = QStringLiteral("Firmware");
const QString TAG_FIRMWARES = QStringLiteral("Firmwares");
const QString TAG_FPGA_FILES = QStringLiteral("FPGA_FileNames");
const QString TAG_GROUP = QStringLiteral("Group");
const QString TAG_HARDWARE = QStringLiteral("Hardware");
const QString TAG_HARDWAREID = QStringLiteral("HardwareId");
const QString TAG_HINT = QStringLiteral("Hint");
const QString TAG_HOST = QStringLiteral("Host");
const QString TAG_INCLUDE = QStringLiteral("Include");
const QString TAG_ITEM = QStringLiteral("Item");
const QString TAG_ITEMS = QStringLiteral("Items");
const QString TAG_LINK = QStringLiteral("Link");
const QString TAG_LOGIC = QStringLiteral("Logic");
const QString TAG_LOGICS = QStringLiteral("Logics");
const QString TAG_MAX_OBJ = QStringLiteral("MaxObj");
const QString TAG_MAX_VAL = QStringLiteral("MaxVal");
const QString TAG_MESSAGE = QStringLiteral("Message");
const QString TAG_MIN_OBJ = QStringLiteral("MinObj");
const QString TAG_MIN_VAL = QStringLiteral("MinVal");
const QString TAG_NAME = QStringLiteral("Name");
const QString TAG_OBJECT = QStringLiteral("Object");
const QString TAG_OPCUA = QStringLiteral("OpcUa");
const QString TAG_OPCUA_ENABLED = QStringLiteral("OpcUaEnabled");
const QString TAG_OPCUA_FILES = QStringLiteral("OpcUaFiles");
const QString TAG_OPTION_A = QStringLiteral("OptionA");
const QString TAG_OPTION_B = QStringLiteral("OptionB");
const QString TAG_OPTIONMODULE = QStringLiteral("OptionModule");
const QString TAG_OPTIONMODULES = QStringLiteral("OptionModuleS");
const QString TAG_OPTIONS = QStringLiteral("Options");
const QString TAG_PARAM = QStringLiteral("Param");
const QString TAG_PARAM_DEF = QStringLiteral("ParamDef");
const QString TAG_PARAMETERFILES = QStringLiteral("ParameterFiles");
const QString TAG_PARAMETERS = QStringLiteral("Parameters");
const QString TAG_PLUGINS = QStringLiteral("Plugins");
const QString TAG_PLUGIN = QStringLiteral("Plugin");
const QString TAG_PORT = QStringLiteral("Port");
const QString TAG_PRIORITY = QStringLiteral("Priority");
const QString TAG_PRODUCT_NAME = QStringLiteral("ProductName");
const QString TAG_PRODUCT_ID = QStringLiteral("ProductId");
const QString TAG_PRODUCT_VERSION = QStringLiteral("ProductVersion");
const QString TAG_PRODUCT_REVISION = QStringLiteral("ProductRevision");
const QString TAG_PROJECT = QStringLiteral("Project");
const QString TAG_PROJECT_DIR = QStringLiteral("ProjectDir");
const QString TAG_RADIO = QStringLiteral("Radio");
const QString TAG_RW_BYTECOUNT = QStringLiteral("ReadWriteByteCount");
const QString TAG_REQUIRED = QStringLiteral("Required");
const QString TAG_REQUIREMENTS = QStringLiteral("Requirements");
const QString TAG_REVISIONDATE = QStringLiteral("RevisionDate");
const QString TAG_VX2_FIRMWARE = QStringLiteral("VX2Firmware");
const QString TAG_VX2_LOGIC = QStringLiteral("VX2Logic");
const QString TAG_VX2_PARAM = QStringLiteral("VX2Param");
const QString TAG_SELECTION = QStringLiteral("Selection");
const QString TAG_SERIAL = QStringLiteral("Serial");
const QString TAG_SHARED_MEMORY = QStringLiteral("SharedMemory");
const QString TAG_SIZE = QStringLiteral("Size");
const QString TAG_SUB_DEVICE = QStringLiteral("SubDevice");
const QString TAG_TYPE = QStringLiteral("Type");
const QString TAG_UNCHECKED = QStringLiteral("Unchecked");
const QString TAG_UNDEFINED = QStringLiteral("Undefined");
const QString TAG_UNIT = QStringLiteral("Unit");
const QString TAG_UNIT_FILE = QStringLiteral("Unit");
const QString TAG_UNIT_DEF_FILE = QStringLiteral("UnitDef");
const QString TAG_UNITNAME = QStringLiteral("UnitName");
const QString TAG_UNITSCALE_MACHINE = QStringLiteral("UnitScale");
const QString TAG_UNITSCALE_TYPE = QStringLiteral("UnitScaleType");
const QString TAG_UNITSCALE_USER = QStringLiteral("F_UnitScale");
const QString TAG_QUILLON = QStringLiteral("Quillon");
const QString TAG_UUID = QStringLiteral("Uuid");
const QString TAG_VERSION = QStringLiteral("Version");
const QString TAG_VALUE = QStringLiteral("Value");
const QString TAG_VISIBLE_VALUES = QStringLiteral("VisibleValues");

// What the "Type" of an entry of a settings file can be.
const QString TAG_SETTINGS_TYPE_I8 = QStringLiteral("INT8");
const QString TAG_SETTINGS_TYPE_I16 = QStringLiteral("INT16");
const QString TAG_SETTINGS_TYPE_I32 = QStringLiteral("INT32");
const QString TAG_SETTINGS_TYPE_I64 = QStringLiteral("INT64");
const QString TAG_SETTINGS_TYPE_U8 = QStringLiteral("UINT8");
const QString TAG_SETTINGS_TYPE_U16 = QStringLiteral("UINT16");
const QString TAG_SETTINGS_TYPE_U32 = QStringLiteral("UINT32");
const QString TAG_SETTINGS_TYPE_U64 = QStringLiteral("UINT64");
const QString TAG_SETTINGS_TYPE_STR = QStringLiteral("STRING");
const QString TAG_SETTINGS_TYPE_BOOL = QStringLiteral("BOOLEAN");
const QString TAG_SETTINGS_TYPE_F64 = QStringLiteral("REAL64");

// Elements of compensation files.
constexpr QLatin1String TAG_COMPENSATION_HEADER("HEADER");
constexpr QLatin1String TAG_COMPENSATION_MIN("MIN");
constexpr QLatin1String TAG_COMPENSATION_MAX("MAX");
constexpr QLatin1String TAG_COMPENSATION_POINTLIST("POINTLIST");
constexpr QLatin1String TAG_COMPENSATION_POINT("POINT");
constexpr QLatin1String TAG_COMPENSATION_POSITION("POSITION");
constexpr QLatin1String TAG_COMPENSATION_ADJUST("ADJUST");
constexpr QLatin1String TAG_COMPENSATION_ERROR("ERROR");

// Attributes. Settings files have names of their own for the version and for what describes an entry.
const QString ATTR_BLOCK = QStringLiteral("block");
const QString ATTR_COUNT = QStringLiteral("count");
const QString ATTR_EDIT = QStringLiteral("edit");
const QString ATTR_ELEMENT_SIZE = QStringLiteral("elementsize");
const QString ATTR_LANGUAGE = QStringLiteral("language");
const QString ATTR_HARDWAREID = QStringLiteral("hardwareId");
const QString ATTR_ID = QStringLiteral("id");
const QString ATTR_INVERT = QStringLiteral("invert");
const QString ATTR_NAME = QStringLiteral("name");
const QString ATTR_MODE = QStringLiteral("mode");
const QString ATTR_OFFSET = QStringLiteral("offset");
const QString ATTR_POS = QStringLiteral("pos");
const QString ATTR_REF_ID = QStringLiteral("refId");
const QString ATTR_SERIAL_NO = QStringLiteral("serialNo");
const QString ATTR_SIZE = QStringLiteral("size");
const QString ATTR_SUBDIR = QStringLiteral("subdir");
const QString ATTR_TYPE = QStringLiteral("type");
const QString ATTR_VALUE = QStringLiteral("value");
const QString ATTR_VERSION = QStringLiteral("version");
const QString ATTR_SETTINGS_VERSION = QStringLiteral("Version");
const QString ATTR_SETTINGS_TYPE = QStringLiteral("Type");
const QString ATTR_SETTINGS_UNIT = QStringLiteral("unit");
const QString ATTR_SETTINGS_COMMENT = QStringLiteral("comment");
const QString ATTR_LEVEL_READ = QStringLiteral("r");
const QString ATTR_LEVEL_WRITE = QStringLiteral("w");
const QString ATTR_LEVEL_VISIBLE = QStringLiteral("v");

// Values, and the boolean words of settings files.
const QString VALUE_TRUE = QStringLiteral("true");
const QString VALUE_FALSE = QStringLiteral("false");
const QString VALUE_UNSIGNED = QStringLiteral("unsigned");
const QString VALUE_SIGNED = QStringLiteral("signed");
const QString VALUE_FLOAT = QStringLiteral("float");
const QString VALUE_STRING = QStringLiteral("string");
const QString VALUE_DEVICE = QStringLiteral("Device");
const QString VALUE_POWER_SUPPLY = QStringLiteral("PowerSupply");
const QString VALUE_DRIVE = QStringLiteral("Drive");
const QString TAG_SETTINGS_VAL_TRUE = QStringLiteral("TRUE");
const QString TAG_SETTINGS_VAL_FALSE = QStringLiteral("FALSE");

} // namespace NZor7XmlTags
