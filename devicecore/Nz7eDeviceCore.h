// Constants of the device library: kinds of elements, kinds of files, results of its file classes, keys of text files.
#pragma once

#include "NTypes.h"

#include <QFlags>
#include <QLatin1String>

namespace Nz7eDeviceCore {

// What an element of a device configuration is. Device configuration files and streams depend on the numbers.
enum EElementType : i32 {
    eElementUnknown = 0,
    eElementDevice = 1,
    eElementVX2SubDevice = 2, // a drive of the older family
    eElementVX3SubDevice = 3  // a drive of the current family
};

// Selects files of a device. Nothing selects the type-plate data.
enum EDeviceFile : u32 {
    eDeviceFileConfiguration = 0x1,
    eDeviceFileObjectDictionary = 0x2,
    eDeviceFileFaultText = 0x4,
    eDeviceFileDeviceDatabase = 0x8,
    eDeviceFileFirmwareDatabase = 0x10,
    eDeviceFileLogicDatabase = 0x20,
    eDeviceFileParameters = 0x40,
    eDeviceFileConfigParameters = 0x80,
    eDeviceFilePluginParameters = 0x100,
    eDeviceFileOemParameters = 0x200,
    eDeviceFileMotorParameters = 0x400,
    eDeviceFilePlugins = 0x800,
    eDeviceFileFpga = 0x1000,
    eDeviceFileAdditional = 0x2000,
    eDeviceFileOpcUa = 0x4000,
    eDeviceFileEtherCatMaster = 0x8000,
    eDeviceFileOptionModuleDatabase = 0x10000
};
Q_DECLARE_FLAGS(EDeviceFiles, EDeviceFile)
Q_DECLARE_OPERATORS_FOR_FLAGS(EDeviceFiles)

// What the file classes answer. The settings files know only eFileOk and eFileFailed, unless their header says more.
enum EFileResult : i32 {
    eFileOk = 0,
    eFileFailed = 1,
    eFileNotWritten = 5,
    eFileNotRead = 6 // it can't be read, or holds nothing of use
};

// Keys of "device.txt", which describes the hardware of a device.
constexpr QLatin1String DEVICETXT_PRODUCT("PRODUCT");
constexpr QLatin1String DEVICETXT_PLATFORM("PLATFORM");
constexpr QLatin1String DEVICETXT_PTXDIST_VERSION("PTXDIST_VERSION");
constexpr QLatin1String DEVICETXT_PTXDIST_BSP("PTXDIST_BSP");
constexpr QLatin1String DEVICETXT_QT_VERSION("QT_VERSION");
constexpr QLatin1String DEVICETXT_PRODUCT_NAME("PRODUCT_NAME");
constexpr QLatin1String DEVICETXT_PRODUCT_ID("PRODUCT_ID");
constexpr QLatin1String DEVICETXT_PRODUCT_VERSION("PRODUCT_VERSION");
constexpr QLatin1String DEVICETXT_PRODUCT_REVISION("PRODUCT_REVISION");
constexpr QLatin1String DEVICETXT_PQ2_PRODUCT_ID("PRODUCT_ID");
constexpr QLatin1String DEVICETXT_PQ2_HW_VERSION("HW_VERSION");

// Keys of "device_hook.txt", which stands beside it.
constexpr QLatin1String DEVICEHOOKTXT_REMOUNT_RW("REMOUNT_RW");
constexpr QLatin1String DEVICEHOOKTXT_PRE_UPDATE_SCRIPT("PRE_UPDATE_SCRIPT");
constexpr QLatin1String DEVICEHOOKTXT_POST_UPDATE_SCRIPT("POST_UPDATE_SCRIPT");

} // namespace Nz7eDeviceCore
