#include "CDeviceConfigurationFileBase.h"

#include <QCoreApplication>

#include "CMessageBoardHelper.h"
#include "CStr.h"
#include "Fill.h"
#include "NZor7XmlTags.h"

using namespace NZor7XmlTags;
using namespace Nz7eGlobal;

namespace {

constexpr int cDecimal = 10;
constexpr u8 cNoDriveId = NTypes::U8_MAX;
constexpr QLatin1String cVX2Drive("VX2_drive");
constexpr QLatin1String cVX3Drive("VX3_drive");
constexpr QLatin1String cUnknownDrive("UNKNOWN_drive");

bool isFreeDriveId(const CDeviceBaseElement& device, u8 id)
{
    return id != cNoDriveId && device.subDevice(id).type() == Nz7eDeviceCore::eElementUnknown;
}

// The next one, or else the first gap; cNoDriveId when there is neither.
u8 freeDriveId(const CDeviceBaseElement& device)
{
    if (isFreeDriveId(device, device.nextFreeDriveID()))
        return device.nextFreeDriveID();
    u8 id = 0;
    while (id != cNoDriveId && !isFreeDriveId(device, id))
        ++id;
    return id;
}

// An empty value stands for an entry that `read` fails on.
template<typename Value, typename Read>
bool appendAll(QList<Value>& values, const QList<QDomElement>& entries, Read read)
{
    bool complete = true;
    for (const QDomElement& entry : entries) {
        Value value;
        const bool isRead = read(value, entry) == E_FILE_OK;
        values.append(isRead ? value : Value());
        complete &= isRead;
    }
    return complete;
}

} // namespace

bool CDeviceConfigurationFileBase::handleVersionError(const QString& requiredVersion, const QString& fileVersion)
{
    setOpenResult(E_FILE_FAILED);
    u32 required = 0;
    u32 existing = 0;
    if (!CStr::stringToRevision(requiredVersion, required) || !CStr::stringToRevision(fileVersion, existing))
        return false;
    setCurrentFileVersion(fileVersion);
    if (existing == required)
        return false;
    const char* warning = existing < required ? "The device configuration file was created with a previous version"
                                              : "The device configuration file was created with a later version";
    CMessageBoardHelper::setDebugWarning(QCoreApplication::translate("CDeviceConfigurationFile", warning), logfile());
    setOpenResult(E_FILE_WRONG_VERSION);
    return true;
}

// The description

void CDeviceConfigurationFileBase::setDescription(const CDescriptionElement& description)
{
    setDescriptionElement(description, {});
}

CDescriptionElement CDeviceConfigurationFileBase::description() const
{
    CDescriptionElement result;
    descriptionElement(result, {});
    return result;
}

EFileResult CDeviceConfigurationFileBase::setDescriptionElement(const CDescriptionElement& description,
                                                                const QDomElement& element)
{
    QDomElement target = findDescriptionElement(element);
    if (target.isNull())
        target = domElement(TAG_DESCRIPTION, rootElement());
    target.appendChild(domDocument().createComment(QStringLiteral("Project description")));
    setChildText(target, TAG_NAME, description.name());
    setChildText(target, TAG_COMMENT, description.comment());
    setChildText(target, TAG_VERSION, description.version());
    setChildText(target, TAG_CREATIONDATE, description.creationDate().toString(Qt::ISODate));
    setChildText(target, TAG_REVISIONDATE, description.revisionDate().toString(Qt::ISODate));
    return E_FILE_OK;
}

EFileResult CDeviceConfigurationFileBase::descriptionElement(CDescriptionElement& description,
                                                             const QDomElement& element) const
{
    const QDomElement source = findDescriptionElement(element);
    if (source.isNull())
        return E_FILE_FAILED;
    description.setName(childText(source, TAG_NAME));
    description.setComment(childText(source, TAG_COMMENT));
    description.setVersion(childText(source, TAG_VERSION));
    description.setCreationDate(QDate::fromString(childText(source, TAG_CREATIONDATE), Qt::ISODate));
    description.setRevisionDate(QDate::fromString(childText(source, TAG_REVISIONDATE), Qt::ISODate));
    return okIf(hasChildren(source, { TAG_NAME, TAG_COMMENT, TAG_VERSION, TAG_CREATIONDATE, TAG_REVISIONDATE }));
}

// Writing the device

void CDeviceConfigurationFileBase::setConfiguration(const CDeviceElement& device)
{
    setDeviceElement(device, {});
}

EFileResult CDeviceConfigurationFileBase::setDeviceElement(const CDeviceBaseElement& device, const QDomElement& element)
{
    const QDomElement former = findDeviceElement(element);
    QDomElement parent = former.isNull() ? element : former.parentNode().toElement();
    if (parent.isNull())
        parent = rootElement();
    const QDomNode next = former.nextSibling();
    parent.removeChild(former);
    const bool isOneOfSeveral = hasChildren(parent, { TAG_DEVICE });

    // The operations below find the first one, so it stands there until it is complete.
    const QDomElement target = parent.insertBefore(domDocument().createElement(TAG_DEVICE), QDomNode()).toElement();
    setChildText(target, TAG_HARDWAREID, device.hardwareIdStr());
    setChildText(target, TAG_CLASS, deviceClassToStr(device.deviceClass()));
    setChildText(target, TAG_NAME, device.name());
    setChildText(target, TAG_COMMENT, device.comment());
    setChildText(target, TAG_CONFIGNAME, device.configurationName());
    writeConfig(device, domElement(TAG_CONFIG, target));
    for (const CSubDeviceElement& subDevice : device.subDevices())
        appendSubDeviceElement(subDevice, target);
    if (isOneOfSeveral && !next.isNull())
        parent.insertBefore(target, next);
    else
        parent.appendChild(target);
    return E_FILE_OK;
}

void CDeviceConfigurationFileBase::writeConfig(const CDeviceBaseElement& device, const QDomElement& config)
{
    setChildText(config, TAG_OPTIONS, device.options().join(QLatin1Char(' ')));
    setParamFileElementList(device.parameterFiles(), config);
    appendFileElement(device.odictFile(), domElement(TAG_DICTIONARY, config));
    appendFileElement(device.faultTextFile(), domElement(TAG_FAULTTEXT_FILE, config));
    setFileStringList(device.fpgaFiles(), TAG_FPGA_FILES, config);
    setOpcUaEnabled(device.isOpcUaEnabled());
    setOpcUaFiles(device.opcUaFiles());
    appendFileElement(device.etherCatMasterFile(), domElement(TAG_ETHERCATMASTER, config));
    setFileElements(device.additionalFiles(), TAG_FILES, config);
    setPluginElementList(device.plugins(), config);
    setChildText(config, TAG_EXECUTIONPLUGIN, device.executionPlugin());
}

QDomElement CDeviceConfigurationFileBase::createSubDeviceDomElement(const CSubDeviceElement& subDevice)
{
    QDomElement element = domDocument().createElement(TAG_SUB_DEVICE);
    element.setAttribute(ATTR_TYPE, subDevice.isVX2() ? cVX2Drive : subDevice.isVX3() ? cVX3Drive : cUnknownDrive);
    return element;
}

EFileResult CDeviceConfigurationFileBase::appendSubDeviceElement(const CSubDeviceElement& subDevice, QDomElement parent)
{
    if (parent.isNull())
        return E_FILE_FAILED;
    const QDomElement target = parent.appendChild(createSubDeviceDomElement(subDevice)).toElement();
    setChildText(target, TAG_HARDWAREID, subDevice.hardwareIdStr());
    setChildText(target, TAG_NAME, subDevice.name());
    setChildText(target, TAG_COMMENT, subDevice.comment());
    setChildText(target, TAG_DRIVE_NO, QString::number(subDevice.driveId()));
    setChildText(target, TAG_BUS_ID, QString::number(subDevice.busId()));
    appendFileElement(subDevice.parameterFile(), domElement(TAG_PARAM, target));
    return subDevice.isVX2() ? appendVX2SubDeviceElement(subDevice.toVX2(), target) : E_FILE_OK;
}

EFileResult CDeviceConfigurationFileBase::appendVX2SubDeviceElement(const CSubDeviceVX2Element& subDevice,
                                                                    const QDomElement& element)
{
    if (element.isNull())
        return E_FILE_FAILED;
    appendFileElement(subDevice.vx2ParamFile(), domElement(TAG_VX2_PARAM, element));
    appendFileElement(subDevice.vx2logicFile(), domElement(TAG_VX2_LOGIC, element));
    appendFileElement(subDevice.vx2FirmwareFile(), domElement(TAG_VX2_FIRMWARE, element));
    return E_FILE_OK;
}

// Reading the device

EFileResult CDeviceConfigurationFileBase::configuration(CDeviceElement& device) const
{
    if (deviceElement(device, {}) != E_FILE_OK)
        return E_FILE_FAILED;
    // In a project, the files of a device lie in a folder with its name.
    const auto dropForeignProjectPath = [&](CFileElement file, void (CDeviceBaseElement::*set)(const CFileElement&)) {
        if (file.projectPath().startsWith(device.name()))
            return;
        const QString text = QCoreApplication::translate("CDeviceConfigurationFileBase",
                                                         "The project path of '%1' is invalid and will be removed.");
        CMessageBoardHelper::setDebugWarning(fill(text, file.fileName()), logfile());
        file.setProjectPath({});
        (device.*set)(file);
    };
    dropForeignProjectPath(device.odictFile(), &CDeviceBaseElement::setOdictFile);
    dropForeignProjectPath(device.faultTextFile(), &CDeviceBaseElement::setFaultTextFile);
    return E_FILE_OK;
}

QString CDeviceConfigurationFileBase::options() const
{
    return childText(findConfigElement({}), TAG_OPTIONS);
}

EFileResult CDeviceConfigurationFileBase::deviceElement(CDeviceBaseElement& device, const QDomElement& element) const
{
    const QDomElement source = findDeviceElement(element);
    if (source.isNull())
        return E_FILE_FAILED;
    const QString deviceClass = childText(source, TAG_CLASS);
    device.setHardwareId(childText(source, TAG_HARDWAREID));
    device.setDeviceClass(deviceClass.isEmpty() ? NDeviceConf::E_CLASS_VX3 : strToDeviceClass(deviceClass));
    device.setName(childText(source, TAG_NAME));
    device.setComment(childText(source, TAG_COMMENT));
    device.setConfigurationName(childText(source, TAG_CONFIGNAME));

    bool complete = hasChildren(source, { TAG_HARDWAREID, TAG_CLASS, TAG_NAME, TAG_COMMENT, TAG_CONFIGNAME });
    if (const QDomElement config = findConfigElement(source); !config.isNull())
        complete &= readConfig(device, config);
    complete &= subDeviceElements(device, source) == E_FILE_OK;
    return okIf(complete);
}

// Where the element is empty or missing, the owner keeps its file.
template<class Owner>
bool CDeviceConfigurationFileBase::readFileInto(Owner& owner, void (Owner::*set)(const CFileElement&),
                                                const QDomElement& element) const
{
    if (!element.hasChildNodes())
        return true;
    CFileElement file;
    const EFileResult result = fileElement(file, element);
    (owner.*set)(file);
    return result == E_FILE_OK;
}

bool CDeviceConfigurationFileBase::readConfig(CDeviceBaseElement& device, const QDomElement& config) const
{
    const auto child = [&](const QString& tag) { return existingDomElement(tag, config); };
    bool complete = hasChildren(config, { TAG_OPTIONS });
    device.setOptions(childText(config, TAG_OPTIONS));

    QList<CParamFileElement> parameterFiles;
    complete &= paramFileElementList(parameterFiles, config) == E_FILE_OK;
    device.setParameterFiles(parameterFiles);

    complete &= readFileInto(device, &CDeviceBaseElement::setOdictFile, child(TAG_DICTIONARY));
    complete &= readFileInto(device, &CDeviceBaseElement::setFaultTextFile, child(TAG_FAULTTEXT_FILE));
    complete &= readFileInto(device, &CDeviceBaseElement::setEtherCatMasterFile, child(TAG_ETHERCATMASTER));

    QStringList fpgaNames;
    complete &= fileStrings(fpgaNames, child(TAG_FPGA_FILES)) == E_FILE_OK;
    device.setFpgaFiles(fpgaNames);

    QList<CFileElement> additional;
    complete &= fileElements(additional, findFilesElement(config)) == E_FILE_OK;
    device.setAdditionalFiles(additional);

    QList<CPluginElement> pluginList;
    complete &= pluginElementList(pluginList, config) == E_FILE_OK;
    device.setPlugins(pluginList);
    device.setExecutionPlugin(childText(config, TAG_EXECUTIONPLUGIN));

    QList<CFileElement> opcUa;
    opcUaFiles(opcUa);
    device.setOpcUaEnabled(isOpcUaEnabled());
    device.setOpcUaFiles(opcUa);
    return complete;
}

// Reading the drives

EFileResult CDeviceConfigurationFileBase::subDeviceElements(CDeviceBaseElement& device,
                                                            const QDomElement& element) const
{
    if (element.tagName() != TAG_DEVICE)
        return E_FILE_FAILED;
    bool complete = true;
    QList<CSubDeviceElement> withoutNumber; // they wait, so that they don't take the number of a later one
    for (const QDomElement& entry : descendants(element, TAG_SUB_DEVICE)) {
        CSubDeviceElement subDevice;
        complete &= readSubDevice(subDevice, device, entry);
        const u8 id = CStr::strToU8(cNoDriveId, childText(entry, TAG_DRIVE_NO), cDecimal);
        if (isFreeDriveId(device, id))
            device.insertSubDevice(subDevice, id);
        else
            withoutNumber.append(subDevice);
    }
    for (CSubDeviceElement& subDevice : withoutNumber) {
        const u8 id = freeDriveId(device);
        if (id == cNoDriveId)
            return E_FILE_FAILED;
        device.insertSubDevice(subDevice, id);
    }
    return okIf(complete);
}

// A device element has drives of one family: one that the file has in the other keeps what both share. Its base takes
// both.
bool CDeviceConfigurationFileBase::readSubDevice(CSubDeviceElement& subDevice, const CDeviceBaseElement& device,
                                                 const QDomElement& element) const
{
    const auto readAs = [&](auto edit, auto read) {
        edit.setConfigurationName(device.configurationName()); // first: files without a path get one that has it
        const EFileResult result = (this->*read)(edit, element);
        subDevice = edit;
        return result == E_FILE_OK;
    };
    const bool isVX2 = element.attribute(ATTR_TYPE) == cVX2Drive;
    const bool hasOneFamily = device.type() == Nz7eDeviceCore::eElementDevice;
    if (hasOneFamily ? device.deviceClass() == NDeviceConf::E_CLASS_PQ2 : isVX2)
        return readAs(CSubDeviceVX2ElementEdit(), &CDeviceConfigurationFileBase::vx2SubDeviceItemData);
    const auto isDropped = [&](const QString& tag) { return existingDomElement(tag, element).hasChildNodes(); };
    const bool isWhole =
        !isVX2 || !(isDropped(TAG_VX2_PARAM) || isDropped(TAG_VX2_LOGIC) || isDropped(TAG_VX2_FIRMWARE));
    return readAs(CSubDeviceVX3ElementEdit(), &CDeviceConfigurationFileBase::vx3SubDeviceItemData) && isWhole;
}

EFileResult CDeviceConfigurationFileBase::subDeviceBaseElement(CSubDeviceBaseElement& subDevice,
                                                               const QDomElement& element) const
{
    if (element.isNull())
        return E_FILE_FAILED;
    subDevice.setHardwareId(childText(element, TAG_HARDWAREID));
    subDevice.setName(childText(element, TAG_NAME));
    subDevice.setComment(childText(element, TAG_COMMENT));
    subDevice.setDriveId(static_cast<u8>(childText(element, TAG_DRIVE_NO).toUInt()));
    subDevice.setBusId(childText(element, TAG_BUS_ID).toUInt());
    return okIf(
        readFileInto(subDevice, &CSubDeviceBaseElement::setParameterFile, existingDomElement(TAG_PARAM, element))
        && hasChildren(element, { TAG_HARDWAREID, TAG_NAME, TAG_COMMENT, TAG_DRIVE_NO, TAG_BUS_ID }));
}

EFileResult CDeviceConfigurationFileBase::vx2SubDeviceItemData(CSubDeviceVX2ElementEdit& subDevice,
                                                               const QDomElement& element) const
{
    if (const EFileResult error = subDeviceBaseElement(subDevice, element))
        return error;
    CSubDeviceVX2Element& drive = subDevice;
    const auto child = [&](const QString& tag) { return existingDomElement(tag, element); };
    bool complete = readFileInto(drive, &CSubDeviceVX2Element::setVX2ParamFile, child(TAG_VX2_PARAM));
    complete &= readFileInto(drive, &CSubDeviceVX2Element::setVX2LogicFile, child(TAG_VX2_LOGIC));
    complete &= readFileInto(drive, &CSubDeviceVX2Element::setVX2FirmwareFile, child(TAG_VX2_FIRMWARE));
    return okIf(complete);
}

EFileResult CDeviceConfigurationFileBase::vx3SubDeviceItemData(CSubDeviceVX3ElementEdit& subDevice,
                                                               const QDomElement& element) const
{
    return subDeviceBaseElement(subDevice, element);
}

// Parameter files and plug-ins

EFileResult CDeviceConfigurationFileBase::paramFileElementList(QList<CParamFileElement>& files,
                                                               const QDomElement& element) const
{
    return okIf(
        appendAll(files, descendants(findParamFilesElement(element), TAG_FILE),
                  [this](CParamFileElement& file, const QDomElement& entry) { return paramFileElement(file, entry); }));
}

EFileResult CDeviceConfigurationFileBase::pluginElementList(QList<CPluginElement>& plugins,
                                                            const QDomElement& element) const
{
    return okIf(
        appendAll(plugins, descendants(findPluginsElement(element), TAG_PLUGIN),
                  [this](CPluginElement& plugin, const QDomElement& entry) { return pluginElement(plugin, entry); }));
}

// A list that holds something gives way to a new one at the end of its parent.
QDomElement CDeviceConfigurationFileBase::emptyList(const QDomElement& list, const QString& tag,
                                                    const QDomElement& parent)
{
    if (list.isNull())
        return domElement(tag, parent);
    if (!list.hasChildNodes())
        return list;
    QDomElement owner = list.parentNode().toElement();
    owner.removeChild(list);
    return appendElement(owner, tag);
}

EFileResult CDeviceConfigurationFileBase::setParamFileElementList(const QList<CParamFileElement>& files,
                                                                  const QDomElement& element)
{
    if (element.isNull())
        return E_FILE_FAILED;
    const QDomElement list = emptyList(findParamFilesElement(element), TAG_PARAMETERFILES, element);
    for (const CParamFileElement& file : files)
        appendParamFileElement(file, list);
    return E_FILE_OK;
}

EFileResult CDeviceConfigurationFileBase::setPluginElementList(const QList<CPluginElement>& plugins,
                                                               const QDomElement& element)
{
    if (element.isNull())
        return E_FILE_FAILED;
    const QDomElement list = emptyList(findPluginsElement(element), TAG_PLUGINS, element);
    for (const CPluginElement& plugin : plugins)
        appendPluginElement(plugin, list);
    return E_FILE_OK;
}
