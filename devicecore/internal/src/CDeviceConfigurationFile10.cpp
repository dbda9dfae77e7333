#include "CDeviceConfigurationFile10.h"

#include <QCoreApplication>
#include <QDir>
#include <QSet>

#include <algorithm>

#include "CDomDoc.h"
#include "CMessageBoardHelper.h"
#include "CStr.h"
#include "Fill.h"
#include "ICPreLogfile.h"
#include "NZor7XmlTags.h"

using namespace NZor7XmlTags;
using namespace Nz7eGlobal;

namespace {

constexpr int cByPrefix = 0; // a number base: 0x00a3 is written, C notation is read

QString tr(const char* text)
{
    return QCoreApplication::translate("CDeviceConfigurationFile10", text);
}

template<class Element>
bool haveUniqueNames(const QList<Element>& elements)
{
    QSet<QString> names;
    for (const Element& element : elements)
        names.insert(element.name().toCaseFolded());
    return names.size() == elements.size();
}

bool isSameParamFile(const CParamFileElement& one, const CParamFileElement& other)
{
    return one.name() == other.name() && one.type() == other.type();
}

CParamFileElement paramFileOf(const QString& path, EParamFileType type)
{
    CParamFileElement file;
    file.setName(QFileInfo(path).baseName());
    file.setType(type);
    return file;
}

auto hasDevicePathOf(const CFileElement& file)
{
    return [path = file.deviceFilePath()](const CFileElement& other) { return other.deviceFilePath() == path; };
}

u16 optionId(const QString& slot, const QDomElement& modules)
{
    return CDomDoc::existingSubElementAsU16(slot, modules, 0, cByPrefix);
}

} // namespace

// The document

void CDeviceConfigurationFile10::createNewDocument()
{
    createNewDocument(TAG_ROOT_DEVICECONFIG, requiredFileVersion());
    CXMLMetaData head;
    head.setComment(QStringLiteral("Device Configuration File"));
    if (preLogfile())
        head.setAuthor(preLogfile()->prefix());
    setMetaData(head);
}

EFileResult CDeviceConfigurationFile10::open(const QString& path)
{
    QString error;
    return finishOpening(
        !path.isEmpty() && open(path, TAG_ROOT_DEVICECONFIG, requiredFileVersion(), error),
        fill(tr("The device configuration file could not be opened: %1"), QDir::toNativeSeparators(path)));
}

EFileResult CDeviceConfigurationFile10::load(const QByteArray& buffer)
{
    QString error;
    return finishOpening(!buffer.isEmpty() && open(buffer, TAG_ROOT_DEVICECONFIG, requiredFileVersion(), error) == 0,
                         tr("The device configuration file buffer could not be loaded."));
}

EFileResult CDeviceConfigurationFile10::finishOpening(bool opened, const QString& complaint)
{
    setOpenResult(okIf(opened));
    if (opened)
        setCurrentFileVersion(mVERSIONSTRING); // whichever it had
    else
        CMessageBoardHelper::setDebugCritical(complaint, logfile());
    return openResult();
}

bool CDeviceConfigurationFile10::handleVersionError(const QString& requiredVersion, const QString& fileVersion)
{
    u32 required = 0;
    u32 existing = 0;
    if (!CStr::stringToRevision(requiredVersion, required) || !CStr::stringToRevision(fileVersion, existing))
        return false;
    if (existing < required)
        CMessageBoardHelper::setDebugWarning(tr("The configuration file was created with a previous version"),
                                             logfile());
    if (existing > required)
        CMessageBoardHelper::setDebugWarning(tr("The configuration file was created with a later version"), logfile());
    setCurrentFileVersion(fileVersion);
    return true;
}

EFileResult CDeviceConfigurationFile10::save(const QString& path)
{
    setCurrentFileVersion(mVERSIONSTRING);
    if (path.isEmpty() || rootElement().isNull()) {
        setOpenResult(E_FILE_FAILED);
        return E_FILE_FAILED;
    }
    QString error;
    return okIf(save(path, error));
}

// Option modules

EFileResult CDeviceConfigurationFile10::setDeviceElement(const CDeviceBaseElement& device, const QDomElement& element)
{
    // A "Device" that is handed in is replaced: the new one is found through its parent, or after the one before it.
    const bool isDevice = element.tagName() == TAG_DEVICE;
    const QDomElement parent = isDevice ? element.parentNode().toElement() : element;
    const QDomElement before = isDevice ? element.previousSiblingElement(TAG_DEVICE) : QDomElement();
    const EFileResult result = CDeviceConfigurationFileBase::setDeviceElement(device, element);
    const QDomElement target = before.isNull() ? findDeviceElement(parent) : before.nextSiblingElement(TAG_DEVICE);
    const QDomElement modules = domElement(TAG_OPTIONMODULES, findConfigElement(target));
    setOptionId(TAG_OPTION_A, device.optionAHardwareId(), modules);
    setOptionId(TAG_OPTION_B, device.optionBHardwareId(), modules);
    return result;
}

EFileResult CDeviceConfigurationFile10::deviceElement(CDeviceBaseElement& device, const QDomElement& element) const
{
    const EFileResult result = CDeviceConfigurationFileBase::deviceElement(device, element);
    const QDomElement config = existingDomElement(TAG_CONFIG, findDeviceElement(element));
    if (const QDomElement modules = existingDomElement(TAG_OPTIONMODULES, config); !modules.isNull()) {
        device.setOptionAHardwareId(optionId(TAG_OPTION_A, modules));
        device.setOptionBHardwareId(optionId(TAG_OPTION_B, modules));
    }
    return result;
}

EFileResult CDeviceConfigurationFile10::setOptionId(const QString& slot, u16 id, QDomElement modules)
{
    CDomDoc(domDocument()).setSubElementValue(slot, modules, id, cByPrefix);
    return E_FILE_OK;
}

EFileResult CDeviceConfigurationFile10::setOptionAHardwareId(u16 id)
{
    return setOptionId(TAG_OPTION_A, id, inConfig(TAG_OPTIONMODULES));
}

u16 CDeviceConfigurationFile10::optionAHardwareId() const
{
    return optionId(TAG_OPTION_A, findOptionModulesElement({}));
}

EFileResult CDeviceConfigurationFile10::setOptionBHardwareId(u16 id)
{
    return setOptionId(TAG_OPTION_B, id, inConfig(TAG_OPTIONMODULES));
}

u16 CDeviceConfigurationFile10::optionBHardwareId() const
{
    return optionId(TAG_OPTION_B, findOptionModulesElement({}));
}

// Single files

CFileElement CDeviceConfigurationFile10::fileIn(const QString& tag) const
{
    CFileElement file;
    fileElement(file, findElementInConfigElement(tag, {}));
    return file;
}

EFileResult CDeviceConfigurationFile10::replaceFileIn(const QString& tag, const CFileElement& file)
{
    const QDomElement config = findConfigElement({});
    if (config.isNull())
        return E_FILE_FAILED;
    QDomElement holder = domElement(tag, config);
    if (hasChildren(holder, { TAG_FILE }))
        holder.removeChild(existingDomElement(TAG_FILE, holder));
    return appendFileElement(file, holder);
}

EFileResult CDeviceConfigurationFile10::setOdictFile(const CFileElement& file)
{
    return replaceFileIn(TAG_DICTIONARY, file);
}

CFileElement CDeviceConfigurationFile10::odictFile() const
{
    return fileIn(TAG_DICTIONARY);
}

EFileResult CDeviceConfigurationFile10::setFaultTextFile(const CFileElement& file)
{
    return replaceFileIn(TAG_FAULTTEXT_FILE, file);
}

CFileElement CDeviceConfigurationFile10::faultTextFile() const
{
    return fileIn(TAG_FAULTTEXT_FILE);
}

EFileResult CDeviceConfigurationFile10::setEtherCatMasterFile(const CFileElement& file)
{
    return setFileElements({ file }, TAG_ETHERCATMASTER, configDomElement({}));
}

CFileElement CDeviceConfigurationFile10::etherCatMasterFile() const
{
    return fileIn(TAG_ETHERCATMASTER);
}

// Parameter files. Adding and removing touch one entry: the list as it is read lacks the incomplete ones.

QList<CParamFileElement> CDeviceConfigurationFile10::paramFiles() const
{
    QList<CParamFileElement> files;
    paramFiles(files);
    return files;
}

EFileResult CDeviceConfigurationFile10::paramFiles(QList<CParamFileElement>& files) const
{
    return paramFileElementList(files, findConfigElement({}));
}

EFileResult CDeviceConfigurationFile10::setParamFiles(const QList<CParamFileElement>& files)
{
    return haveUniqueNames(files) ? setParamFileElementList(files, paramFilesDomElement({})) : E_FILE_FAILED;
}

bool CDeviceConfigurationFile10::containsParamFile(const CParamFileElement& file) const
{
    const QList<CParamFileElement> files = paramFiles();
    return std::any_of(files.begin(), files.end(),
                       [&](const CParamFileElement& other) { return isSameParamFile(other, file); });
}

EFileResult CDeviceConfigurationFile10::addParamFile(const CParamFileElement& file)
{
    for (const QDomElement& entry : descendants(findParamFilesElement({}), TAG_FILE))
        if (childText(entry, TAG_NAME).compare(file.name(), Qt::CaseInsensitive) == 0)
            return E_FILE_FAILED;
    return file.isValid() ? appendParamFileElement(file, paramFilesDomElement({})) : E_FILE_FAILED;
}

EFileResult CDeviceConfigurationFile10::addParamFile(const QString& path, EParamFileType type)
{
    return path.isEmpty() || type == E_PARAM_UNDEFINED ? E_FILE_FAILED : addParamFile(paramFileOf(path, type));
}

EFileResult CDeviceConfigurationFile10::removeParamFile(const CParamFileElement& file)
{
    for (const QDomElement& entry : descendants(findParamFilesElement({}), TAG_FILE)) {
        CParamFileElement stored;
        paramFileElement(stored, entry);
        if (isSameParamFile(stored, file)) {
            entry.parentNode().removeChild(entry);
            return E_FILE_OK;
        }
    }
    return E_FILE_FAILED;
}

EFileResult CDeviceConfigurationFile10::removeParamFile(const QString& path, EParamFileType type)
{
    return path.isEmpty() || type == E_PARAM_UNDEFINED ? E_FILE_FAILED : removeParamFile(paramFileOf(path, type));
}

// FPGA files

QStringList CDeviceConfigurationFile10::fpgaFiles() const
{
    QStringList names;
    fileStrings(names, findElementInConfigElement(TAG_FPGA_FILES, {}));
    return names;
}

EFileResult CDeviceConfigurationFile10::setFpgaFiles(const QStringList& names)
{
    return setFileStringList(names, TAG_FPGA_FILES, configDomElement({}));
}

bool CDeviceConfigurationFile10::containsFpgaFile(const QString& path) const
{
    return fpgaFiles().contains(QFileInfo(path).fileName(), Qt::CaseInsensitive);
}

EFileResult CDeviceConfigurationFile10::appendFpgaFile(const QString& path)
{
    const QString name = QFileInfo(path).fileName();
    return name.isEmpty() || containsFpgaFile(name) ? E_FILE_FAILED : setFpgaFiles(fpgaFiles() << name);
}

EFileResult CDeviceConfigurationFile10::removeFpgaFile(const QString& path)
{
    QStringList names = fpgaFiles();
    return names.removeAll(QFileInfo(path).fileName()) > 0 ? setFpgaFiles(names) : E_FILE_FAILED;
}

EFileResult CDeviceConfigurationFile10::setActiveFpgaFile(const QString& path)
{
    const QString name = QFileInfo(path).fileName();
    if (name.isEmpty())
        return E_FILE_FAILED;
    QStringList names = fpgaFiles();
    const int index = names.indexOf(name);
    if (index == 0)
        return E_FILE_OK;
    if (index < 0)
        names.prepend(name);
    else
        names.swapItemsAt(0, index);
    return setFpgaFiles(names);
}

QString CDeviceConfigurationFile10::activeFpgaFile() const
{
    return fpgaFiles().value(0);
}

// Additional files

QList<CFileElement> CDeviceConfigurationFile10::additionalFiles() const
{
    QList<CFileElement> files;
    fileElements(files, findFilesElement({}));
    return files;
}

EFileResult CDeviceConfigurationFile10::setAdditionalFiles(const QList<CFileElement>& files)
{
    return setFileElements(files, TAG_FILES, findConfigElement({}));
}

bool CDeviceConfigurationFile10::containsAdditionalFile(const CFileElement& file) const
{
    const QList<CFileElement> files = additionalFiles();
    return std::any_of(files.begin(), files.end(), hasDevicePathOf(file));
}

EFileResult CDeviceConfigurationFile10::appendAdditionalFile(const CFileElement& file)
{
    return containsAdditionalFile(file) ? E_FILE_FAILED : setAdditionalFiles(additionalFiles() << file);
}

EFileResult CDeviceConfigurationFile10::removeAdditionalFile(const CFileElement& file)
{
    if (!containsAdditionalFile(file))
        return E_FILE_FAILED;
    QList<CFileElement> files = additionalFiles();
    files.erase(std::remove_if(files.begin(), files.end(), hasDevicePathOf(file)), files.end());
    return setAdditionalFiles(files);
}

// Plug-ins

EFileResult CDeviceConfigurationFile10::setPlugins(const QList<CPluginElement>& plugins)
{
    return haveUniqueNames(plugins) ? setPluginElementList(plugins, pluginsDomElement({})) : E_FILE_FAILED;
}

QList<CPluginElement> CDeviceConfigurationFile10::plugins() const
{
    QList<CPluginElement> list;
    plugins(list);
    return list;
}

EFileResult CDeviceConfigurationFile10::plugins(QList<CPluginElement>& plugins) const
{
    return pluginElementList(plugins, findConfigElement({}));
}

void CDeviceConfigurationFile10::setExecutionPlugin(const QString& name)
{
    setNodeValue(inConfig(TAG_EXECUTIONPLUGIN), name);
}

QString CDeviceConfigurationFile10::executionPlugin() const
{
    return childText(findConfigElement({}), TAG_EXECUTIONPLUGIN);
}

// OPC UA

void CDeviceConfigurationFile10::setOpcUaEnabled(bool enabled)
{
    setNodeValue(domElement(TAG_OPCUA_ENABLED, inConfig(TAG_OPCUA)), enabled);
}

bool CDeviceConfigurationFile10::isOpcUaEnabled() const
{
    return CDomDoc::existingSubElementAsBool(TAG_OPCUA_ENABLED, findOpcUAElement({}), false);
}

EFileResult CDeviceConfigurationFile10::setOpcUaFiles(const QList<CFileElement>& files)
{
    return setFileElements(files, TAG_OPCUA_FILES, inConfig(TAG_OPCUA));
}

EFileResult CDeviceConfigurationFile10::opcUaFiles(QList<CFileElement>& files) const
{
    const QDomElement list = existingDomElement(TAG_OPCUA_FILES, findOpcUAElement({}));
    return list.isNull() ? E_FILE_FAILED : fileElements(files, list);
}
