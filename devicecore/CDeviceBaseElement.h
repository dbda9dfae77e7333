// A device of a configuration: how it is reached and started, its files, its plug-ins and its drives.
//
// What a device shares with its drives (serial number, name, hardware id, configuration name) is passed down to them
// whenever it is set. Files are mostly stored without paths: the getters of whole files fill in the standard ones.
#pragma once

#include "CBaseElement.h"
#include "CDeviceItem.h"
#include "CFileElement.h"
#include "CParamFileElement.h"
#include "CPluginElement.h"
#include "CSubDeviceElement.h"

#include <QMap>

struct CDeviceBaseElementData : QSharedData {
    u32 serial = 0;
    NDeviceConf::EDeviceClass deviceClass = NDeviceConf::E_CLASS_UNDEFINED;
    QStringList options;                     // of the device program, each with its "-" and its arguments
    QList<CParamFileElement> parameterFiles; // without paths
    CFileElement odictFile;
    CFileElement faultTextFile;
    QList<CFileElement> additionalFiles;
    QList<CPluginElement> plugins;
    QString executionPlugin;
    QStringList fpgaFiles; // names; the first one is active
    bool isOpcUaEnabled = false;
    QList<CFileElement> opcUaFiles;
    u16 optionAHardwareId = 0;
    u16 optionBHardwareId = 0;
    CFileElement etherCatMasterFile;
    CDeviceItem::EHostAddrType hostAddressType = CDeviceItem::E_HOST_ADDR_DEFAULT;
    QHostAddress hostAddress;
    u16 port = 0;
    i32 preferredDeviceListNumber = -1;
    QMap<u8, CSubDeviceElement> subDevices; // by drive id

    static constexpr auto fields()
    {
        using D = CDeviceBaseElementData;
        return std::make_tuple(&D::serial, &D::deviceClass, &D::options, &D::parameterFiles, &D::odictFile,
                               &D::faultTextFile, &D::additionalFiles, &D::plugins, &D::executionPlugin, &D::fpgaFiles,
                               &D::isOpcUaEnabled, &D::opcUaFiles, &D::optionAHardwareId, &D::optionBHardwareId,
                               &D::etherCatMasterFile, &D::hostAddressType, &D::hostAddress, &D::port,
                               &D::preferredDeviceListNumber, &D::subDevices);
    }
};

class Z7_EXPORT CDeviceBaseElement : public CSharedValue<CDeviceBaseElement, CDeviceBaseElementData, CBaseElement>
{
public:
    using EParamFileType = Nz7eGlobal::EParamFileType;
    using EDeviceFiles = Nz7eDeviceCore::EDeviceFiles;

    ~CDeviceBaseElement() override;

    void setName(const QString& name) override;
    void setHardwareId(const CDeviceHardwareId& id) override;
    void setHardwareId(const QString& id) override;
    void setConfigurationName(const QString& name) override;
    u8 driveId() const override { return NTypes::U8_MAX; }
    void setDriveId(u8) override { } // a device is no drive
    bool isDevice() const override { return true; }
    CDeviceBaseElement toBaseDevice() const override { return *this; }
    CDeviceBaseElement* toBaseDevicePtr() override { return this; }

    // When the device or the configuration gets a new name, the stored paths follow, those of the drives too.
    // adaptProjectPaths doesn't store the name.
    virtual void setNameAndAdaptProjectPaths(const QString& name);
    virtual void adaptProjectPaths(const QString& newName);
    virtual void setConfigurationNameAndAdaptPaths(const QString& name);

    // Whether the device can use a parameter file of that type with that hardware id in it.
    virtual bool isParameterHardwareIdCompatible(const CDeviceHardwareId& id, EParamFileType type) const;

    virtual u32 serial() const { return d->serial; }
    virtual void setSerial(u32 serial);
    virtual NDeviceConf::EDeviceClass deviceClass() const { return d->deviceClass; }
    virtual void setDeviceClass(NDeviceConf::EDeviceClass deviceClass) { d->deviceClass = deviceClass; }
    static QString deviceClassString(NDeviceConf::EDeviceClass deviceClass);

    // The boards in the two option slots.
    u16 optionAHardwareId() const { return d->optionAHardwareId; }
    virtual void setOptionAHardwareId(u16 id) { d->optionAHardwareId = id; }
    u16 optionBHardwareId() const { return d->optionBHardwareId; }
    virtual void setOptionBHardwareId(u16 id) { d->optionBHardwareId = id; }

    CDeviceItem::EHostAddrType hostAddressType() const { return d->hostAddressType; }
    void setHostAddressType(CDeviceItem::EHostAddrType type) { d->hostAddressType = type; }
    QHostAddress hostAddress() const { return d->hostAddress; }
    void setHostAddress(const QHostAddress& address) { d->hostAddress = address; }
    u16 port() const { return d->port; }
    void setPort(u16 port) { d->port = port; }
    int preferredDeviceListNumber() const { return d->preferredDeviceListNumber; }
    void setPreferredDeviceListNumber(int number) { d->preferredDeviceListNumber = number; }

    // Start options. Whatever doesn't begin with "-" is ignored, except in a whole list.
    QStringList options() const { return d->options; }
    QString option(int index) const { return d->options.value(index); }
    void appendOption(const QString& option); // once
    void removeOption(const QString& option); // whatever its arguments are
    void setOptions(const QString& commandLine);
    void setOptions(const QStringList& options) { d->options = options; }

    // Parameter files are known by name and type, and stored without their paths. The results tell whether all were
    // added, or whether there was one to remove.
    QList<CParamFileElement> parameterFiles() const { return d->parameterFiles; }
    QList<CParamFileElement> parameterFiles(EParamFileType type) const;
    bool setParameterFiles(const QList<CParamFileElement>& files);
    bool containsParameterFile(const CParamFileElement& file) const;
    virtual bool addParameterFile(const CParamFileElement& file);
    virtual bool addParameterFile(const QString& fileName, EParamFileType type);
    virtual bool removeParameterFile(const CParamFileElement& file);
    virtual bool removeParameterFile(const QString& fileName, EParamFileType type);

    virtual CFileElement odictFile() const;
    virtual void setOdictFile(const CFileElement& file) { d->odictFile = file; }
    virtual QString odictFileName() const { return d->odictFile.fileName(); }
    virtual void setOdictFileName(const QString& name);
    virtual void setFaultTextFile(const CFileElement& file) { d->faultTextFile = file; }
    virtual CFileElement faultTextFile() const;

    virtual QString fpgaFile(int index) const { return d->fpgaFiles.value(index); }
    virtual QStringList fpgaFiles() const { return d->fpgaFiles; }
    int fpgaFileCount() const { return d->fpgaFiles.count(); }
    void appendFpgaFile(const QString& name) { d->fpgaFiles.append(name); }
    bool removeFpgaFile(const QString& name) { return d->fpgaFiles.removeOne(name); }
    bool removeFpgaFile(int index);
    void setFpgaFiles(const QStringList& names) { d->fpgaFiles = names; }
    void clearFpgaFiles() { d->fpgaFiles.clear(); }
    QString activeFpgaFile() const { return fpgaFile(0); }
    void setActiveFpgaFile(const QString& path); // adds it if it isn't in the list

    QList<CFileElement> additionalFiles() const { return d->additionalFiles; }
    CFileElement additionalFile(int index) const { return d->additionalFiles.value(index); }
    int additionalFileCount() const { return d->additionalFiles.count(); }
    void appendAdditionalFile(const CFileElement& file) { d->additionalFiles.append(file); }
    bool removeAdditionalFile(const CFileElement& file) { return d->additionalFiles.removeOne(file); }
    bool removeAdditionalFile(int index);
    void setAdditionalFiles(const QList<CFileElement>& files) { d->additionalFiles = files; }
    void clearAdditionalFiles() { d->additionalFiles.clear(); }

    QList<CPluginElement> plugins() const { return d->plugins; }
    void setPlugins(const QList<CPluginElement>& plugins) { d->plugins = plugins; }
    QString executionPlugin() const { return d->executionPlugin; }
    void setExecutionPlugin(const QString& name) { d->executionPlugin = name; }

    bool isOpcUaEnabled() const { return d->isOpcUaEnabled; }
    void setOpcUaEnabled(bool enabled); // sets the start option, too
    QList<CFileElement> opcUaFiles() const;
    void setOpcUaFiles(const QList<CFileElement>& files) { d->opcUaFiles = files; }
    void appendOpcUaFile(const CFileElement& file) { d->opcUaFiles.append(file); }

    CFileElement etherCatMasterFile() const;
    void setEtherCatMasterFile(const CFileElement& file) { d->etherCatMasterFile = file; }

    // Stores the drive under the id, in place of the one that was there, and returns the id. 255 takes the next free
    // one. The given holder gets what the device shares with its drives, and a name if it has none. An empty holder
    // isn't stored: the answer is 255.
    virtual u8 insertSubDevice(CSubDeviceElement& subDevice, u8 id);
    virtual u8 insertSubDevice(const CSubDeviceElement& subDevice, u8 id);
    CSubDeviceElement subDevice(u8 id) const { return d->subDevices.value(id); }
    QList<CSubDeviceElement> subDevices() const { return d->subDevices.values(); }
    int subDeviceCount() const { return d->subDevices.count(); }
    void removeSubDevice(u8 id) { d->subDevices.remove(id); }
    u8 nextFreeDriveID() const; // gaps aren't filled

    // The device's files, complete with names and paths on the controller and in the project. A parameter file gives
    // two: values and definitions.
    virtual CFileElement configurationFile() const;
    virtual QList<CFileElement> allFiles(EDeviceFiles kinds) const;
    QList<CFileElement> parameterFileElements(EParamFileType type) const;
    QList<CFileElement> parameterFiles(EDeviceFiles kinds) const;
    CFileElement fpgaFileElement(int index) const;
    QList<CFileElement> fpgaFiles(EDeviceFiles kinds) const; // the logic database counts as one
    QList<CFileElement> pluginFileElements() const;

    // Where the files of each kind lie on the controller unless they say otherwise.
    QString stdObjectDictionaryDevicePath() const;
    QString stdFaultTextFileDevicePath() const;
    QString stdParameterFileDevicePath(EParamFileType type) const;
    QString stdFpgaDevicePath() const;
    QString stdAppPluginDevicePath() const;
    QString stdOpcUaFileDevicePath() const;
    QString stdEtherCatMasterFileDevicePath() const;

private:
    CFileElement completed(CFileElement file, const QString& standardDevicePath) const;
    bool isSameParameterFile(const CParamFileElement& stored, const CParamFileElement& file) const;
    QList<CFileElement*> filesWithPaths();
};
