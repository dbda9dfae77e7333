// The names of the files that make up a device's installation and configuration. Their directories: CDeviceFileSystem.
#pragma once

#include <QLatin1String>

namespace Nz7FileNames {

// Object dictionaries.
constexpr QLatin1String DEFAULT_ODICT_FILENAME("BrennaDictionary_V1.xml");
constexpr QLatin1String DEFAULT_VX3_ODICT_FILENAME("VX3_Dictionary_V1.xml");

// What a device is: its common parameters, type plate and hardware.
constexpr QLatin1String PQ2_COMMON_PARAMETER_FILENAME("parameter.xml");
constexpr QLatin1String PQ2_TYPEPLATE_FILENAME("eeprom.xml");
constexpr QLatin1String VX3_TYPEPLATE_FILEBASENAME("typeplate");
constexpr QLatin1String VX3_HW_FILENAME("HW.xml");

// Settings of the device and of its networks.
constexpr QLatin1String DEFAULT_DEVICE_CONF_CURRENT("configuration.7conf");
constexpr QLatin1String DEFAULT_DEVICE_COMMAND_LINE("commandline.7conf");
constexpr QLatin1String DEFAULT_DEVICE_NETWORK_CONF("network.conf");
constexpr QLatin1String DEFAULT_DEVICE_WLAN_CONF("wlan.conf");
constexpr QLatin1String DEFAULT_DEVICE_USBNETWORK_CONF("usbudhcpd.conf");
constexpr QLatin1String DEVICE_SETTINGS_FILENAME("settings.7conf");
constexpr QLatin1String DEVICE_CONFIG_FILENAME("DeviceConfiguration.7deco");
constexpr QLatin1String CONFIG_DB_PLUNGINS_FILENAME("cdbplugins.7xml");

// Parameter files: for each the base name, the definitions and the values.
constexpr QLatin1String DEVICE_DB_DEVICE_BASEFILENAME("UnitParams");
constexpr QLatin1String DEVICE_DB_DEVICE_DEF_FILENAME("UnitParams.7pdef");
constexpr QLatin1String DEVICE_DB_DEVICE_PARAM_FILENAME("UnitParams.7param");
constexpr QLatin1String DEVICE_DB_FIRMWARE_BASEFILENAME("FirmwareParams");
constexpr QLatin1String DEVICE_DB_FIRMWARE_DEF_FILENAME("FirmwareParams.7pdef");
constexpr QLatin1String DEVICE_DB_FIRMWARE_PARAM_FILENAME("FirmwareParams.7param");
constexpr QLatin1String DEVICE_DB_FPGA_BASEFILENAME("FpgaParams");
constexpr QLatin1String DEVICE_DB_FPGA_DEF_FILENAME("FpgaParams.7pdef");
constexpr QLatin1String DEVICE_DB_FPGA_PARAM_FILENAME("FpgaParams.7param");
constexpr QLatin1String OPTION_MODULE_DB_BASEFILENAME("options");
constexpr QLatin1String OPTION_MODULE_DB_DEVICE_DEF_FILENAME("options.7pdef");
constexpr QLatin1String OPTION_MODULE_DEVICE_PARAM_FILENAME("options.7param");
constexpr QLatin1String DEVICE_INITIALISATION_BASEFILENAME("InitialisationParams");
constexpr QLatin1String DEVICE_INITIALISATION_DEF_FILENAME("InitialisationParams.7pdef");
constexpr QLatin1String DEVICE_INITIALISATION_PARAM_FILENAME("InitialisationParams.7param");
constexpr QLatin1String DEVICE_CONFIGURATION_BASEFILENAME("ConfigurationParams");
constexpr QLatin1String DEVICE_CONFIGURATION_DEF_FILENAME("ConfigurationParams.7pdef");
constexpr QLatin1String DEVICE_CONFIGURATION_PARAM_FILENAME("ConfigurationParams.7param");

// The operating system and what is kept of the device for a repair.
constexpr QLatin1String DEVICE_HISTORY_FILENAME("history.log");
constexpr QLatin1String DEVICE_TIMEZONE_FILENAME("timezone.conf");
constexpr QLatin1String DEVICE_BACKUP_HARDWARE_FILENAME("device.txt");
constexpr QLatin1String DEVICE_BACKUP_HARDWARE_HOOK_FILENAME("device_hook.txt");
constexpr QLatin1String DEVICE_OS_RELEASE_FILENAME("os-release");

// OPC UA, messages, parameter images and the EtherCAT bus.
constexpr QLatin1String DEVICE_OPCUA_NODESET_FILENAME("vx3NodeSet.xml");
constexpr QLatin1String DEVICE_OPCUA_SUBSYSTEM_FILENAME("vx3SubSystem.xml");
constexpr QLatin1String DEFAULT_MESSAGES_FILENAME("VX3_Messages_int.xml");
constexpr QLatin1String DEFAULT_PARAMETER_IMGSOURCE_FILENAME("parameterImageSource.xml");
constexpr QLatin1String DEFAULT_ETHERCAT_MASTER_CONF_FILENAME("EC_BusConfiguration.xml");

} // namespace Nz7FileNames
