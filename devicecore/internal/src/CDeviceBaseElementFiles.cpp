// The files of a device with all their paths, and how stored paths follow when the device or its configuration gets a
// new name.

#include "CDeviceBaseElement.h"

#include "CDeviceFileSystem.h"
#include "ICDeviceConfigurationFile.h"

using namespace Nz7eDeviceCore;
using namespace Nz7eGlobal;

// Standard directories.

QString CDeviceBaseElement::stdObjectDictionaryDevicePath() const
{
    return CDeviceFileSystem::stdObjectDictionaryPath(configurationName());
}

QString CDeviceBaseElement::stdFaultTextFileDevicePath() const
{
    return CDeviceFileSystem::stdFaultTextFilePath(configurationName());
}

QString CDeviceBaseElement::stdParameterFileDevicePath(EParamFileType type) const
{
    return CDeviceFileSystem::stdParamFilePath(type, configurationName());
}

QString CDeviceBaseElement::stdFpgaDevicePath() const
{
    return CDeviceFileSystem::stdFpgaPath();
}

QString CDeviceBaseElement::stdAppPluginDevicePath() const
{
    return CDeviceFileSystem::stdPluginPath();
}

QString CDeviceBaseElement::stdOpcUaFileDevicePath() const
{
    return CDeviceFileSystem::stdOpcUaFilePath(configurationName());
}

QString CDeviceBaseElement::stdEtherCatMasterFileDevicePath() const
{
    return CDeviceFileSystem::stdEtherCatMasterFilePath(configurationName());
}

// Whole files.

CFileElement CDeviceBaseElement::completed(CFileElement file, const QString& standardDevicePath) const
{
    if (file.devicePath().isEmpty())
        file.setDevicePath(standardDevicePath);
    if (file.projectPath().isEmpty())
        file.setProjectPath(CDeviceFileSystem::toRelativeProjectPath(file.devicePath(), *this));
    return file;
}

CFileElement CDeviceBaseElement::odictFile() const
{
    return completed(d->odictFile, stdObjectDictionaryDevicePath());
}

CFileElement CDeviceBaseElement::faultTextFile() const
{
    return completed(d->faultTextFile, stdFaultTextFileDevicePath());
}

QList<CFileElement> CDeviceBaseElement::opcUaFiles() const
{
    QList<CFileElement> files;
    for (const CFileElement& file : d->opcUaFiles)
        files.append(completed(file, stdOpcUaFileDevicePath()));
    return files;
}

CFileElement CDeviceBaseElement::etherCatMasterFile() const
{
    const CFileElement& file = d->etherCatMasterFile;
    return file.fileName().isEmpty() ? file : completed(file, stdEtherCatMasterFileDevicePath());
}

CFileElement CDeviceBaseElement::configurationFile() const
{
    CFileElement file;
    file.setFileName(ICDeviceConfigurationFile::defaultFileName());
    return completed(file, CDeviceFileSystem::qnDeviceConfPath(configurationName()));
}

QList<CFileElement> CDeviceBaseElement::parameterFileElements(EParamFileType type) const
{
    QList<CFileElement> files;
    for (const CParamFileElement& pair : parameterFiles(type)) {
        CFileElement file = completed(pair.valueFile(), stdParameterFileDevicePath(type));
        files.append(file);
        file.setFileName(pair.defFileName());
        files.append(file);
    }
    return files;
}

QList<CFileElement> CDeviceBaseElement::parameterFiles(EDeviceFiles kinds) const
{
    struct SKind {
        EDeviceFile kind;
        EParamFileType type;
    };
    static constexpr SKind cOrder[] = {
        { eDeviceFileDeviceDatabase, E_PARAM_DEVICE_DATABASE },
        { eDeviceFileFirmwareDatabase, E_PARAM_FIRMWARE_DATABASE },
        { eDeviceFileLogicDatabase, E_PARAM_LOGIC_DATABASE },
        { eDeviceFileOptionModuleDatabase, E_PARAM_OPTION_MODULE_DATABASE },
        { eDeviceFileParameters, E_PARAM_SETTINGS },
        { eDeviceFileParameters, E_PARAM_COMPENSATION },
        { eDeviceFileParameters, E_PARAM_PARAMETERS },
        { eDeviceFileConfigParameters, E_PARAM_CONFIG_PARAMS },
        { eDeviceFilePluginParameters, E_PARAM_PLUGIN_PARAMS },
        { eDeviceFileOemParameters, E_PARAM_OEM_PARAMS },
        { eDeviceFileMotorParameters, E_PARAM_MOTOR_PARAMS },
    };
    // The parameters of the older family are settings and compensation files.
    const bool isOlderFamily = deviceClass() == NDeviceConf::E_CLASS_PQ2;

    QList<CFileElement> files;
    for (const SKind& entry : cOrder) {
        const bool isOfOtherFamily =
            entry.kind == eDeviceFileParameters && isOlderFamily == (entry.type == E_PARAM_PARAMETERS);
        if (kinds.testFlag(entry.kind) && !isOfOtherFamily)
            files += parameterFileElements(entry.type);
    }
    return files;
}

CFileElement CDeviceBaseElement::fpgaFileElement(int index) const
{
    CFileElement file;
    file.setFileName(fpgaFile(index));
    file.setDevicePath(stdFpgaDevicePath());
    file.setProjectPath(name() + stdFpgaDevicePath());
    return file;
}

QList<CFileElement> CDeviceBaseElement::fpgaFiles(EDeviceFiles kinds) const
{
    QList<CFileElement> files;
    for (int i = 0; kinds.testFlag(eDeviceFileFpga) && i < fpgaFileCount(); ++i)
        files.append(fpgaFileElement(i));
    if (kinds.testFlag(eDeviceFileLogicDatabase))
        files += parameterFileElements(E_PARAM_LOGIC_DATABASE);
    return files;
}

QList<CFileElement> CDeviceBaseElement::pluginFileElements() const
{
    QList<CFileElement> files;
    for (const CPluginElement& plugin : d->plugins) {
        CFileElement file;
        file.setFileName(plugin.fileName());
        files.append(completed(file, stdAppPluginDevicePath()));
    }
    return files;
}

QList<CFileElement> CDeviceBaseElement::allFiles(EDeviceFiles kinds) const
{
    QList<CFileElement> files;
    if (kinds.testFlag(eDeviceFileConfiguration))
        files += configurationFile();
    if (kinds.testFlag(eDeviceFileObjectDictionary))
        files += odictFile();
    if (kinds.testFlag(eDeviceFileFaultText))
        files += faultTextFile();
    files += parameterFiles(kinds);
    if (kinds.testFlag(eDeviceFilePlugins))
        files += pluginFileElements();
    files += fpgaFiles(kinds & eDeviceFileFpga); // the logic database is among the parameter files
    if (kinds.testFlag(eDeviceFileAdditional))
        files += additionalFiles();
    if (kinds.testFlag(eDeviceFileOpcUa))
        files += opcUaFiles();
    if (kinds.testFlag(eDeviceFileEtherCatMaster) && !d->etherCatMasterFile.fileName().isEmpty())
        files += etherCatMasterFile();
    return files;
}

// New names.

// The files that can have stored paths.
QList<CFileElement*> CDeviceBaseElement::filesWithPaths()
{
    QList<CFileElement*> files { &d->odictFile, &d->faultTextFile };
    for (CFileElement& file : d->opcUaFiles)
        files.append(&file);
    files.append(&d->etherCatMasterFile);
    for (CFileElement& file : d->additionalFiles)
        files.append(&file);
    return files;
}

void CDeviceBaseElement::adaptProjectPaths(const QString& newName)
{
    for (CSubDeviceElement& subDevice : d->subDevices)
        subDevice.adaptProjectPaths(newName);
    for (CFileElement* file : filesWithPaths())
        adaptProjectPath(*file, name(), newName);
}

void CDeviceBaseElement::setNameAndAdaptProjectPaths(const QString& name)
{
    adaptProjectPaths(name);
    setName(name); // the drives need it, too: they find their old folder by it the next time
}

void CDeviceBaseElement::setConfigurationNameAndAdaptPaths(const QString& name)
{
    for (CSubDeviceElement& subDevice : d->subDevices)
        subDevice.setConfigurationNameAndAdaptPaths(name);
    for (CFileElement* file : filesWithPaths())
        adaptDevicePath(*file, configurationName(), name);
    CBaseElement::setConfigurationName(name);
}
