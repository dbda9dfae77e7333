#include "CDeviceBaseElement.h"

#include "CDeviceFileSystem.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QRegularExpression>

#include <algorithm>

using namespace Nz7eDeviceCore;
using namespace Nz7eGlobal;

namespace {

bool isOption(const QString& text)
{
    return text.startsWith(QLatin1Char('-'));
}

template<class T>
bool removeFrom(QList<T>& list, int index)
{
    if (index < 0 || index >= list.count())
        return false;
    list.removeAt(index);
    return true;
}

} // namespace

CDeviceBaseElement::~CDeviceBaseElement() = default;

// What the device shares with its drives.

void CDeviceBaseElement::setSerial(u32 serial)
{
    d->serial = serial;
    for (CSubDeviceElement& subDevice : d->subDevices)
        subDevice.setDeviceSerial(serial);
}

void CDeviceBaseElement::setName(const QString& name)
{
    for (CSubDeviceElement& subDevice : d->subDevices)
        subDevice.setDeviceName(name);
    CBaseElement::setName(name);
}

void CDeviceBaseElement::setConfigurationName(const QString& name)
{
    for (CSubDeviceElement& subDevice : d->subDevices)
        subDevice.setConfigurationName(name);
    CBaseElement::setConfigurationName(name);
}

void CDeviceBaseElement::setHardwareId(const CDeviceHardwareId& id)
{
    for (CSubDeviceElement& subDevice : d->subDevices)
        subDevice.setHardwareId(id);
    CBaseElement::setHardwareId(id);
}

void CDeviceBaseElement::setHardwareId(const QString& id)
{
    for (CSubDeviceElement& subDevice : d->subDevices)
        subDevice.setHardwareId(id);
    CBaseElement::setHardwareId(id);
}

u8 CDeviceBaseElement::insertSubDevice(CSubDeviceElement& subDevice, u8 id)
{
    if (subDevice.type() == eElementUnknown)
        return NTypes::U8_MAX;
    if (id == NTypes::U8_MAX && !d->subDevices.contains(id))
        id = nextFreeDriveID();
    subDevice.setDriveId(id);
    subDevice.setDeviceSerial(serial());
    subDevice.setDeviceName(name());
    subDevice.setHardwareId(hardwareIdStr());
    subDevice.setConfigurationName(configurationName());
    if (subDevice.name().isEmpty()) {
        const bool isOlderFamily = deviceClass() == NDeviceConf::E_CLASS_PQ2;
        subDevice.setName((isOlderFamily ? QStringLiteral("Sub-Device %1") : QStringLiteral("DRIVE-%1")).arg(id));
    }
    d->subDevices.insert(id, subDevice);
    return id;
}

u8 CDeviceBaseElement::insertSubDevice(const CSubDeviceElement& subDevice, u8 id)
{
    CSubDeviceElement copy(subDevice);
    return insertSubDevice(copy, id);
}

u8 CDeviceBaseElement::nextFreeDriveID() const
{
    return d->subDevices.isEmpty() ? 0 : static_cast<u8>(d->subDevices.lastKey() + 1);
}

QString CDeviceBaseElement::deviceClassString(NDeviceConf::EDeviceClass deviceClass)
{
    switch (deviceClass) {
    case NDeviceConf::E_CLASS_PQ2:
        return QCoreApplication::translate("CDeviceBaseElement", "PQ2");
    case NDeviceConf::E_CLASS_VX3:
        return QCoreApplication::translate("CDeviceBaseElement", "VX3");
    default:
        return QCoreApplication::translate("CDeviceBaseElement", "Undefined");
    }
}

// Start options.

void CDeviceBaseElement::appendOption(const QString& option)
{
    if (isOption(option) && !d->options.contains(option))
        d->options.append(option);
}

void CDeviceBaseElement::removeOption(const QString& option)
{
    if (!isOption(option))
        return;
    const auto isOptionWithArguments = [&](const QString& entry) {
        return entry.startsWith(option) && (entry.size() == option.size() || entry.at(option.size()).isSpace());
    };
    QStringList& options = d->options;
    options.erase(std::remove_if(options.begin(), options.end(), isOptionWithArguments), options.end());
}

void CDeviceBaseElement::setOptions(const QString& commandLine)
{
    static const QRegularExpression cBeginOfOption(QStringLiteral("(^|\\s+)-"));
    d->options.clear();
    for (const QString& option : commandLine.split(cBeginOfOption, Qt::SkipEmptyParts))
        d->options.append(QLatin1Char('-') + option);
}

void CDeviceBaseElement::setOpcUaEnabled(bool enabled)
{
    const QString option = QStringLiteral("-opc");
    d->isOpcUaEnabled = enabled;
    if (enabled)
        appendOption(option);
    else
        removeOption(option);
}

// Parameter files.

QList<CParamFileElement> CDeviceBaseElement::parameterFiles(EParamFileType type) const
{
    QList<CParamFileElement> files;
    for (const CParamFileElement& file : d->parameterFiles)
        if (file.type() == type)
            files.append(file);
    return files;
}

bool CDeviceBaseElement::setParameterFiles(const QList<CParamFileElement>& files)
{
    QList<CParamFileElement> stored;
    for (CParamFileElement file : files) {
        const bool isThere = std::any_of(stored.cbegin(), stored.cend(), [&](const CParamFileElement& other) {
            return other.name() == file.name() && other.type() == file.type();
        });
        if (!isThere) {
            file.setProjectPath({});
            file.setDevicePath({});
            stored.append(file);
        }
    }
    d->parameterFiles = stored;
    return stored.count() == files.count();
}

bool CDeviceBaseElement::isSameParameterFile(const CParamFileElement& stored, const CParamFileElement& file) const
{
    if (stored.name() != file.name())
        return false;
    const bool hasPath = !stored.devicePath().isEmpty();
    return stored.type() == file.type() || (hasPath && stored.devicePath() == stdParameterFileDevicePath(file.type()));
}

bool CDeviceBaseElement::containsParameterFile(const CParamFileElement& file) const
{
    return std::any_of(d->parameterFiles.cbegin(), d->parameterFiles.cend(),
                       [&](const CParamFileElement& stored) { return isSameParameterFile(stored, file); });
}

bool CDeviceBaseElement::addParameterFile(const CParamFileElement& file)
{
    return !containsParameterFile(file) && setParameterFiles(parameterFiles() << file);
}

bool CDeviceBaseElement::removeParameterFile(const CParamFileElement& file)
{
    QList<CParamFileElement> files = parameterFiles();
    for (int i = 0; i < files.count(); ++i) {
        if (isSameParameterFile(files.at(i), file)) {
            files.removeAt(i);
            return setParameterFiles(files);
        }
    }
    return false;
}

bool CDeviceBaseElement::addParameterFile(const QString& fileName, EParamFileType type)
{
    CParamFileElement file;
    file.setName(QFileInfo(fileName).baseName());
    file.setType(type);
    return !fileName.isEmpty() && type != E_PARAM_UNDEFINED && addParameterFile(file);
}

bool CDeviceBaseElement::removeParameterFile(const QString& fileName, EParamFileType type)
{
    CParamFileElement file;
    file.setName(QFileInfo(fileName).baseName());
    file.setType(type);
    return !fileName.isEmpty() && type != E_PARAM_UNDEFINED && removeParameterFile(file);
}

bool CDeviceBaseElement::isParameterHardwareIdCompatible(const CDeviceHardwareId& id, EParamFileType type) const
{
    if (deviceClass() == NDeviceConf::E_CLASS_PQ2)
        return type == E_PARAM_SETTINGS || type == E_PARAM_COMPENSATION;
    switch (type) {
    case E_PARAM_PARAMETERS:
        return id.prefix() == PREFIX_PARAMETER;
    case E_PARAM_CONFIG_PARAMS:
        return id.prefix() == PREFIX_CONFIG_PARAMS;
    case E_PARAM_DEVICE_DATABASE: {
        CDeviceHardwareId own = hardwareId();
        own.setPrefix(PREFIX_DEVICE_DATABASE);
        return own.shortHardwareId() == id.shortHardwareId();
    }
    case E_PARAM_FIRMWARE_DATABASE:
        return id.prefix() == PREFIX_FIRMWARE_DATABASE;
    case E_PARAM_LOGIC_DATABASE:
        return id.prefix() == PREFIX_LOGIC_DATABASE && id.platform() == productId();
    case E_PARAM_PLUGIN_PARAMS:
    case E_PARAM_OEM_PARAMS:
    case E_PARAM_MOTOR_PARAMS:
    case E_PARAM_OPTION_MODULE_DATABASE:
        return true;
    default:
        return false;
    }
}

// Other files.

void CDeviceBaseElement::setOdictFileName(const QString& name)
{
    d->odictFile.setFileName(name);
    d->odictFile.setDevicePath(CDeviceFileSystem::optQNDeviceConfPath(configurationName()));
    d->odictFile.setProjectPath({});
}

bool CDeviceBaseElement::removeFpgaFile(int index)
{
    return removeFrom(d->fpgaFiles, index);
}

void CDeviceBaseElement::setActiveFpgaFile(const QString& path)
{
    if (path.isEmpty())
        return;
    const QString name = QFileInfo(path).fileName();
    QStringList& files = d->fpgaFiles;
    for (int i = 0; i < files.count(); ++i) {
        if (QFileInfo(files.at(i)).fileName() == name) {
            files.swapItemsAt(0, i);
            return;
        }
    }
    files.prepend(name);
}

bool CDeviceBaseElement::removeAdditionalFile(int index)
{
    return removeFrom(d->additionalFiles, index);
}
