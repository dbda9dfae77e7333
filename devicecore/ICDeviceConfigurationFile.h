// The file that describes a device: its files, plug-ins and drives. An object is the document and nothing else.
//
//   <Zor7DeviceConfig version="1.0">
//      <Head/> <Description/>
//      <Device>
//         <HardwareId/> <Class>vx3</Class> <Name/> <Comment/> <ConfigurationName/>
//         <Config>
//            <Options/> <ParameterFiles/> <Dictionary/> <FaultTextFile/> <FPGA_FileNames/> <OpcUa/> <EtherCatMaster/>
//            <Files/> <Plugins/> <ExecutionPlugin/> <OptionModuleS/>
//         </Config>
//         <SubDevice type="VX3_drive"> <HardwareId/> <Name/> <Comment/> <DriveNo/> <BusId/> <Param/> </SubDevice>
//
// Each file in it is <File> <Name/> <Comment/> <DeviceDir/> <ProjectDir/> </File>. Elements that nobody here knows stay,
// unless the list or device that holds them is written anew.
#pragma once

#include "CDescriptionElement.h"
#include "CDeviceElement.h"
#include "CXmlAbstractZor7File.h"

class Z7_EXPORT ICDeviceConfigurationFile : public CXmlAbstractZor7File
{
public:
    using EFileResult = Nz7eGlobal::EFileResult;
    using EParamFileType = Nz7eGlobal::EParamFileType;

    // A new one that the caller deletes; the log may be null.
    static ICDeviceConfigurationFile* instance(ICLogfile* log);
    static QString defaultFileName();

    using CXmlAbstractZor7File::createNewDocument;
    using CXmlAbstractZor7File::CXmlAbstractZor7File;
    using CXmlAbstractZor7File::open;
    using CXmlAbstractZor7File::save;

    // Opening takes any version that can be read as one. Without a document there is nothing to save: that fails.
    virtual void createNewDocument() = 0;
    virtual EFileResult open(const QString& path) = 0;
    virtual EFileResult save(const QString& path) = 0;
    virtual EFileResult load(const QByteArray& buffer) = 0;
    virtual QString requiredFileVersion() const = 0;
    virtual QString currentFileVersion() const = 0;

    virtual void setDescription(const CDescriptionElement& description) = 0;
    virtual CDescriptionElement description() const = 0;

    // The whole device. Reading fails when something is missing, and still sets all that is there; the drives are added
    // to those that the element has.
    virtual void setConfiguration(const CDeviceElement& device) = 0;
    virtual EFileResult configuration(CDeviceElement& device) const = 0;

    // Single items, read and changed in place. The setters of these two files need a "Config".
    virtual EFileResult setOdictFile(const CFileElement& file) = 0;
    virtual CFileElement odictFile() const = 0;
    virtual EFileResult setFaultTextFile(const CFileElement& file) = 0;
    virtual CFileElement faultTextFile() const = 0;

    // Names of parameter files, as of plug-ins, are unique whatever their case. In a list, an empty element stands for
    // an incomplete entry. Of a path, the name without directory and suffix counts.
    virtual QList<CParamFileElement> paramFiles() const = 0;
    virtual EFileResult paramFiles(QList<CParamFileElement>& files) const = 0;
    virtual EFileResult setParamFiles(const QList<CParamFileElement>& files) = 0;
    virtual bool containsParamFile(const CParamFileElement& file) const = 0;
    virtual EFileResult addParamFile(const CParamFileElement& file) = 0;
    virtual EFileResult addParamFile(const QString& path, EParamFileType type) = 0;
    virtual EFileResult removeParamFile(const CParamFileElement& file) = 0;
    virtual EFileResult removeParamFile(const QString& path, EParamFileType type) = 0;

    // Names without directory; the first is the active one. Looking and appending ignore the case, the others don't.
    virtual QStringList fpgaFiles() const = 0;
    virtual EFileResult setFpgaFiles(const QStringList& names) = 0;
    virtual bool containsFpgaFile(const QString& path) const = 0;
    virtual EFileResult appendFpgaFile(const QString& path) = 0;
    virtual EFileResult removeFpgaFile(const QString& path) = 0;
    virtual EFileResult setActiveFpgaFile(const QString& path) = 0;
    virtual QString activeFpgaFile() const = 0;

    // Known by their path on the device. Setting them needs a "Config".
    virtual QList<CFileElement> additionalFiles() const = 0;
    virtual EFileResult setAdditionalFiles(const QList<CFileElement>& files) = 0;
    virtual bool containsAdditionalFile(const CFileElement& file) const = 0;
    virtual EFileResult appendAdditionalFile(const CFileElement& file) = 0;
    virtual EFileResult removeAdditionalFile(const CFileElement& file) = 0;

    virtual EFileResult setPlugins(const QList<CPluginElement>& plugins) = 0;
    virtual QList<CPluginElement> plugins() const = 0;
    virtual EFileResult plugins(QList<CPluginElement>& plugins) const = 0;
    virtual void setExecutionPlugin(const QString& name) = 0;
    virtual QString executionPlugin() const = 0;

    virtual void setOpcUaEnabled(bool enabled) = 0;
    virtual bool isOpcUaEnabled() const = 0;
    virtual EFileResult setOpcUaFiles(const QList<CFileElement>& files) = 0;
    virtual EFileResult opcUaFiles(QList<CFileElement>& files) const = 0;

    virtual EFileResult setEtherCatMasterFile(const CFileElement& file) = 0;
    virtual CFileElement etherCatMasterFile() const = 0;
    virtual QString options() const = 0;

    // The element itself if it has that name, else its child; for a null element, the one in its usual place. Null when
    // there is none.
    virtual QDomElement findDeviceElement(const QDomElement& element) const = 0;
    virtual QDomElement findConfigElement(const QDomElement& element) const = 0;
    virtual QDomElement findParamFilesElement(const QDomElement& element) const = 0;
    virtual QDomElement findFilesElement(const QDomElement& element) const = 0;
    virtual QDomElement findPluginsElement(const QDomElement& element) const = 0;

    // Single entries. Inserting adds no file that is there, and updates a plug-in of the same name. What has no name
    // isn't written.
    virtual EFileResult appendFileElement(const CFileElement& file, const QDomElement& parent) = 0;
    virtual EFileResult insertFileElement(const CFileElement& file, const QDomElement& parent) = 0;
    virtual EFileResult fileElement(CFileElement& file, const QDomElement& element) const = 0;
    virtual EFileResult fileElements(QList<CFileElement>& files, const QDomElement& element) const = 0;
    virtual EFileResult insertPluginElement(const CPluginElement& plugin, const QDomElement& parent) = 0;
    virtual EFileResult pluginElement(CPluginElement& plugin, const QDomElement& element) const = 0;
};
