// Constants and codes that the whole system shares: kinds of parameter file, results of file operations, permissions.
#pragma once

#include "NTypes.h"

#include <QFileDevice>
#include <QLatin1String>

namespace Nz7eGlobal {

// Kinds of parameter file. Files and streams hold these numbers.
enum EParamFileType : i32 {
    E_PARAM_UNDEFINED = -1,
    E_PARAM_SETTINGS = 0,
    E_PARAM_COMPENSATION = 1,
    E_PARAM_PARAMETERS = 2,
    E_PARAM_CONFIG_PARAMS = 3,
    E_PARAM_DEVICE_DATABASE = 4,
    E_PARAM_PLUGIN_PARAMS = 5,
    E_PARAM_FIRMWARE_DATABASE = 6,
    E_PARAM_LOGIC_DATABASE = 7,
    E_PARAM_OEM_PARAMS = 8,
    E_PARAM_MOTOR_PARAMS = 9,
    E_PARAM_TYPE_PLATE = 10,
    E_PARAM_OPTION_MODULE_DATABASE = 11
};

enum EFileResult : i32 {
    E_FILE_OK = 0,
    E_FILE_FAILED = 1,
    E_FILE_WRONG_VERSION = 4,
    E_FILE_ELEMENT_NOT_FOUND = 6,
    E_FILE_ELEMENT_INCOMPLETE = 7
};

// Host programs have further states of their own; the system itself only knows the one of a device that it can't reach.
enum EConnectionState : i32 { E_CONNECTION_UNKNOWN = 2 };

// First letter of a hardware id: the kind of file that the id belongs to.
constexpr QLatin1String PREFIX_PARAMETER("I");
constexpr QLatin1String PREFIX_CONFIG_PARAMS("C");
constexpr QLatin1String PREFIX_DEVICE_DATABASE("U");
constexpr QLatin1String PREFIX_FIRMWARE_DATABASE("F");
constexpr QLatin1String PREFIX_LOGIC_DATABASE("L");

// What files and directories get that the system creates: all for owner and group, reading for others.
constexpr QFileDevice::Permissions FILE_PERMISSIONS = QFileDevice::ReadOwner | QFileDevice::WriteOwner
                                                      | QFileDevice::ReadGroup | QFileDevice::WriteGroup
                                                      | QFileDevice::ReadOther;
constexpr QFileDevice::Permissions PATH_PERMISSIONS =
    FILE_PERMISSIONS | QFileDevice::ExeOwner | QFileDevice::ExeGroup | QFileDevice::ExeOther;

} // namespace Nz7eGlobal
