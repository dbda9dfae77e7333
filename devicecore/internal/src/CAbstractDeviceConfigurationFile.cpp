#include "CAbstractDeviceConfigurationFile.h"

#include <algorithm>

#include "CStr.h"
#include "NZor7XmlTags.h"

using namespace NDeviceConf;
using namespace NZor7XmlTags;
using namespace Nz7eGlobal;

namespace {

const QString cUndefined = QStringLiteral("Undefined");

// The root elements of the files, but for the first two. Type plates have no text.
const QMap<EParamFileType, QString> cParamFileTypes = {
    { E_PARAM_SETTINGS, QStringLiteral("PQ2Parameters") },
    { E_PARAM_COMPENSATION, QStringLiteral("PQ2Compensation") },
    { E_PARAM_PARAMETERS, TAG_ROOT_PARAMETERS },
    { E_PARAM_CONFIG_PARAMS, TAG_ROOT_CONF_PARAM },
    { E_PARAM_DEVICE_DATABASE, TAG_ROOT_DEVICE_DB },
    { E_PARAM_PLUGIN_PARAMS, TAG_ROOT_PLUGIN_PARAM },
    { E_PARAM_FIRMWARE_DATABASE, TAG_ROOT_FIRMWARE_DB },
    { E_PARAM_LOGIC_DATABASE, TAG_ROOT_LOGIC_DB },
    { E_PARAM_OEM_PARAMS, TAG_ROOT_OEM_PARAMETERS },
    { E_PARAM_MOTOR_PARAMS, TAG_ROOT_MOTOR_PARAMETERS },
    { E_PARAM_OPTION_MODULE_DATABASE, TAG_ROOT_OPTION_MODUL_DB },
};

const QMap<EDeviceClass, QString> cDeviceClasses = {
    { E_CLASS_PQ2, QStringLiteral("pq2") },
    { E_CLASS_VX3, QStringLiteral("vx3") },
};

QDomElement selfOrChild(const QString& tag, const QDomElement& element)
{
    return element.tagName() == tag ? element : element.firstChildElement(tag);
}

// What all readers of an entry do. `read` fills the value, and answers the result.
template<typename Value, typename Read>
EFileResult readEntry(Value& value, const QString& tag, const QDomElement& element, Read read)
{
    if (element.isNull())
        return E_FILE_FAILED;
    const QDomElement entry = selfOrChild(tag, element);
    if (entry.isNull())
        return E_FILE_ELEMENT_NOT_FOUND;
    if (entry.hasChildNodes())
        return read(entry);
    value.clear();
    return E_FILE_OK;
}

EFileResult completeIf(bool isComplete)
{
    return isComplete ? E_FILE_OK : E_FILE_ELEMENT_INCOMPLETE;
}

} // namespace

// Texts

QString CAbstractDeviceConfigurationFile::typeToStr(EParamFileType type) const
{
    return cParamFileTypes.value(type, cUndefined);
}

EParamFileType CAbstractDeviceConfigurationFile::strToType(const QString& text) const
{
    return cParamFileTypes.key(text, E_PARAM_UNDEFINED);
}

QString CAbstractDeviceConfigurationFile::deviceClassToStr(EDeviceClass deviceClass) const
{
    return cDeviceClasses.value(deviceClass, cUndefined);
}

EDeviceClass CAbstractDeviceConfigurationFile::strToDeviceClass(const QString& text) const
{
    return cDeviceClasses.key(text, E_CLASS_UNDEFINED);
}

// Any element

bool CAbstractDeviceConfigurationFile::hasChildren(const QDomElement& parent, std::initializer_list<QString> tags)
{
    return std::none_of(tags.begin(), tags.end(),
                        [&](const QString& tag) { return parent.firstChildElement(tag).isNull(); });
}

QList<QDomElement> CAbstractDeviceConfigurationFile::descendants(const QDomElement& parent, const QString& tag)
{
    QList<QDomElement> found;
    const QDomNodeList nodes = parent.elementsByTagName(tag);
    for (int i = 0; i < nodes.size(); ++i)
        found.append(nodes.at(i).toElement());
    return found;
}

QString CAbstractDeviceConfigurationFile::childText(const QDomElement& parent, const QString& tag) const
{
    return getNodeValue(existingDomElement(tag, parent));
}

void CAbstractDeviceConfigurationFile::setChildText(const QDomElement& parent, const QString& tag, const QString& text)
{
    setNodeValue(domElement(tag, parent), text);
}

QDomElement CAbstractDeviceConfigurationFile::appendElement(QDomElement parent, const QString& tag)
{
    return parent.appendChild(domDocument().createElement(tag)).toElement();
}

// The fixed elements

QDomElement CAbstractDeviceConfigurationFile::findDeviceElement(const QDomElement& element) const
{
    return selfOrChild(TAG_DEVICE, element.isNull() ? rootElement() : element);
}

QDomElement CAbstractDeviceConfigurationFile::findDescriptionElement(const QDomElement& element) const
{
    return selfOrChild(TAG_DESCRIPTION, element.isNull() ? rootElement() : element);
}

QDomElement CAbstractDeviceConfigurationFile::findConfigElement(const QDomElement& element) const
{
    return selfOrChild(TAG_CONFIG, element.isNull() ? findDeviceElement({}) : element);
}

QDomElement CAbstractDeviceConfigurationFile::findElementInConfigElement(const QString& tag,
                                                                         const QDomElement& element) const
{
    return element.isNull() ? existingDomElement(tag, findConfigElement({})) : selfOrChild(tag, element);
}

QDomElement CAbstractDeviceConfigurationFile::findParamFilesElement(const QDomElement& element) const
{
    return findElementInConfigElement(TAG_PARAMETERFILES, element);
}

QDomElement CAbstractDeviceConfigurationFile::findFilesElement(const QDomElement& element) const
{
    return findElementInConfigElement(TAG_FILES, element);
}

QDomElement CAbstractDeviceConfigurationFile::findPluginsElement(const QDomElement& element) const
{
    return findElementInConfigElement(TAG_PLUGINS, element);
}

QDomElement CAbstractDeviceConfigurationFile::findOpcUAElement(const QDomElement& element) const
{
    return findElementInConfigElement(TAG_OPCUA, element);
}

QDomElement CAbstractDeviceConfigurationFile::findEtherCatMasterElement(const QDomElement& element) const
{
    return findElementInConfigElement(TAG_ETHERCATMASTER, element);
}

QDomElement CAbstractDeviceConfigurationFile::findOptionModulesElement(const QDomElement& element) const
{
    return findElementInConfigElement(TAG_OPTIONMODULES, element);
}

QDomElement CAbstractDeviceConfigurationFile::deviceDomElement()
{
    return domElement(TAG_DEVICE, rootElement());
}

QDomElement CAbstractDeviceConfigurationFile::configDomElement(const QDomElement& element)
{
    if (element.tagName() == TAG_CONFIG)
        return element;
    return domElement(TAG_CONFIG, element.isNull() ? deviceDomElement() : element);
}

QDomElement CAbstractDeviceConfigurationFile::paramFilesDomElement(const QDomElement& element)
{
    return configChild(TAG_PARAMETERFILES, element);
}

QDomElement CAbstractDeviceConfigurationFile::pluginsDomElement(const QDomElement& element)
{
    return configChild(TAG_PLUGINS, element);
}

QDomElement CAbstractDeviceConfigurationFile::configChild(const QString& tag, const QDomElement& element)
{
    if (element.tagName() == tag)
        return element;
    return domElement(tag, element.isNull() ? configDomElement({}) : element);
}

// Writing entries

QDomElement CAbstractDeviceConfigurationFile::fileEntryIn(const QDomElement& parent)
{
    return parent.tagName() == TAG_FILE ? parent : appendElement(parent, TAG_FILE);
}

// A new one when there is none.
QDomElement CAbstractDeviceConfigurationFile::entryNamed(const QString& name, const QString& tag,
                                                         const QDomElement& parent)
{
    for (QDomElement entry = parent.firstChildElement(tag); !entry.isNull(); entry = entry.nextSiblingElement(tag))
        if (childText(entry, TAG_NAME).compare(name, Qt::CaseInsensitive) == 0)
            return entry;
    return appendElement(parent, tag);
}

EFileResult CAbstractDeviceConfigurationFile::appendFileElement(const CFileElement& file, const QDomElement& parent)
{
    if (parent.isNull() || file.fileName().isEmpty())
        return okIf(!parent.isNull());
    const QDomElement entry = fileEntryIn(parent);
    setChildText(entry, TAG_NAME, file.fileName());
    setChildText(entry, TAG_COMMENT, file.comment());
    setChildText(entry, TAG_DEVICE_DIR, file.devicePath());
    setChildText(entry, TAG_PROJECT_DIR, file.projectPath());
    return E_FILE_OK;
}

EFileResult CAbstractDeviceConfigurationFile::insertFileElement(const CFileElement& file, const QDomElement& parent)
{
    QList<CFileElement> files;
    fileElements(files, parent);
    return files.contains(file) ? E_FILE_OK : appendFileElement(file, parent);
}

EFileResult CAbstractDeviceConfigurationFile::appendFileString(const QString& name, const QDomElement& parent)
{
    if (!parent.isNull() && !name.isEmpty())
        setChildText(fileEntryIn(parent), TAG_NAME, name);
    return okIf(!parent.isNull());
}

EFileResult CAbstractDeviceConfigurationFile::appendParamFileElement(const CParamFileElement& file,
                                                                     const QDomElement& parent)
{
    if (parent.isNull() || !file.isValid())
        return okIf(!parent.isNull());
    QDomElement entry = fileEntryIn(parent);
    entry.setAttribute(ATTR_TYPE, typeToStr(file.type()));
    setChildText(entry, TAG_NAME, file.name());
    setChildText(entry, TAG_COMMENT, file.comment());
    return E_FILE_OK;
}

EFileResult CAbstractDeviceConfigurationFile::insertParamFileElement(const CParamFileElement& file,
                                                                     const QDomElement& parent)
{
    if (parent.isNull() || !file.isValid())
        return okIf(!parent.isNull());
    return appendParamFileElement(file, entryNamed(file.name(), TAG_FILE, parent));
}

EFileResult CAbstractDeviceConfigurationFile::appendPluginElement(const CPluginElement& plugin,
                                                                  const QDomElement& parent)
{
    if (!parent.isNull() && !plugin.name().isEmpty())
        writePlugin(plugin, appendElement(parent, TAG_PLUGIN));
    return okIf(!parent.isNull());
}

EFileResult CAbstractDeviceConfigurationFile::insertPluginElement(const CPluginElement& plugin,
                                                                  const QDomElement& parent)
{
    if (!parent.isNull() && !plugin.name().isEmpty())
        writePlugin(plugin, entryNamed(plugin.name(), TAG_PLUGIN, parent));
    return okIf(!parent.isNull());
}

void CAbstractDeviceConfigurationFile::writePlugin(const CPluginElement& plugin, const QDomElement& entry)
{
    setChildText(entry, TAG_NAME, plugin.name());
    setChildText(entry, TAG_VERSION, plugin.version());
    setChildText(entry, TAG_PRIORITY, QString::number(plugin.priority()));
}

// Reading entries

EFileResult CAbstractDeviceConfigurationFile::fileElement(CFileElement& file, const QDomElement& element) const
{
    return readEntry(file, TAG_FILE, element, [&](const QDomElement& entry) {
        file.setFileName(childText(entry, TAG_NAME));
        file.setComment(childText(entry, TAG_COMMENT));
        file.setDevicePath(childText(entry, TAG_DEVICE_DIR));
        file.setProjectPath(childText(entry, TAG_PROJECT_DIR));
        return completeIf(hasChildren(entry, { TAG_NAME, TAG_DEVICE_DIR, TAG_PROJECT_DIR }));
    });
}

EFileResult CAbstractDeviceConfigurationFile::fileString(QString& name, const QDomElement& element) const
{
    return readEntry(name, TAG_FILE, element, [&](const QDomElement& entry) {
        name = childText(entry, TAG_NAME);
        return okIf(hasChildren(entry, { TAG_NAME }));
    });
}

EFileResult CAbstractDeviceConfigurationFile::paramFileElement(CParamFileElement& file,
                                                               const QDomElement& element) const
{
    return readEntry(file, TAG_FILE, element, [&](const QDomElement& entry) {
        file.setType(strToType(entry.attribute(ATTR_TYPE)));
        file.setName(childText(entry, TAG_NAME));
        file.setComment(childText(entry, TAG_COMMENT));
        return completeIf(hasChildren(entry, { TAG_NAME, TAG_COMMENT }));
    });
}

EFileResult CAbstractDeviceConfigurationFile::pluginElement(CPluginElement& plugin, const QDomElement& element) const
{
    return readEntry(plugin, TAG_PLUGIN, element, [&](const QDomElement& entry) {
        plugin.setName(childText(entry, TAG_NAME));
        plugin.setVersion(childText(entry, TAG_VERSION));
        plugin.setPriority(CStr::strToI32(0, childText(entry, TAG_PRIORITY)));
        return completeIf(hasChildren(entry, { TAG_NAME, TAG_VERSION, TAG_PRIORITY }));
    });
}

// Lists

EFileResult CAbstractDeviceConfigurationFile::fileElements(QList<CFileElement>& files, const QDomElement& element) const
{
    files.clear();
    for (auto entry = element.firstChildElement(TAG_FILE); !entry.isNull();
         entry = entry.nextSiblingElement(TAG_FILE)) {
        CFileElement file;
        fileElement(file, entry);
        if (!file.isNull())
            files.append(file);
    }
    return okIf(!element.isNull());
}

EFileResult CAbstractDeviceConfigurationFile::fileStrings(QStringList& names, const QDomElement& element) const
{
    names.clear();
    for (auto entry = element.firstChildElement(TAG_FILE); !entry.isNull();
         entry = entry.nextSiblingElement(TAG_FILE)) {
        QString name;
        fileString(name, entry);
        if (!name.isEmpty())
            names.append(name);
    }
    return okIf(!element.isNull());
}

// Null when there can't be such a list.
QDomElement CAbstractDeviceConfigurationFile::replaceList(const QString& tag, QDomElement parent)
{
    if (parent.isNull() || tag.isEmpty())
        return {};
    const QDomElement list = domDocument().createElement(tag);
    parent.replaceChild(list, domElement(tag, parent));
    return list;
}

EFileResult CAbstractDeviceConfigurationFile::setFileElements(const QList<CFileElement>& files, const QString& tag,
                                                              const QDomElement& parent)
{
    const QDomElement list = replaceList(tag, parent);
    for (const CFileElement& file : files)
        appendFileElement(file, list);
    return okIf(!list.isNull());
}

EFileResult CAbstractDeviceConfigurationFile::setFileStringList(const QStringList& names, const QString& tag,
                                                                const QDomElement& parent)
{
    const QDomElement list = replaceList(tag, parent);
    for (const QString& name : names)
        appendFileString(name, list);
    return okIf(!list.isNull());
}
