#include "CParamValueFile.h"

#include <QCoreApplication>
#include <QSet>

#include "Elements.h"
#include "Fill.h"
#include "ICLogfile.h"
#include "ICParameterFile.h"
#include "NZor7XmlTags.h"
#include "NumberBases.h"

using namespace NParamDef;
using namespace NZor7XmlTags;

namespace {

QString tr(const char* text)
{
    return QCoreApplication::translate("CParamValueFile", text);
}

QString parseErrorPrefix()
{
    return tr("File \"%1\" parse error: ");
}

QString repeatedHardwareIdText(const QString& id)
{
    return fill(tr("There are multiple data sections with hardware id %1!"), id);
}

} // namespace

CParamValueFile::CParamValueFile(Nz7eGlobal::EParamFileType type, ICLogfile* logfile,
                                 CParameterFileErrorHandler* handler)
    : CParamBaseFile(logfile, handler), mRootTag(ICParameterFile::fileTypeToStr(type))
{
    if (mRootTag.isEmpty())
        mRootTag = TAG_ROOT_PARAMETERS;
}

// Reading

bool CParamValueFile::acceptsVersion(const QString& expected, const QString& found)
{
    return handler().handleValueFileVersionError(expected, found);
}

EParamFileResult CParamValueFile::loadAll(const QString& path, const QString& version, std::optional<u8> asSubDevId,
                                          TParameterSets& sets, QString& hardwareId, bool* holdsId)
{
    if (const EParamFileResult error = openDocument(path, mRootTag, version))
        return error;
    if (const EParamFileResult error = readAllData(asSubDevId, sets))
        return refuse(path, parseErrorPrefix(), error);
    if (sets.count(hardwareId.trimmed())) // an id that was saved with blanks around it is read without them
        hardwareId = hardwareId.trimmed();
    const QString loadErrorPrefix = tr("File \"%1\" load error: ");
    QString accepted = hardwareId;
    const bool isAccepted = handler().handleHardwareIdError(accepted, hardwareIdsOf(sets), mErrorMsg);
    if (isAccepted)
        hardwareId = accepted;
    else if (holdsId)
        mErrorMsg.prepend(fill(loadErrorPrefix, path));
    else
        return refuse(path, loadErrorPrefix, eHardwareIdRejected);
    if (holdsId)
        *holdsId = isAccepted;
    logText(logfile(), eTraceItems,
            fill(tr("Parameter file \"%1\" loaded successfully. There are parameters for %2 hardware id(s)."), path,
                 sets.size()));
    return eLoaded;
}

EParamFileResult CParamValueFile::loadOne(const QString& path, const QString& version, const QString& hardwareId,
                                          TParameterSet& set)
{
    if (const EParamFileResult error = openDocument(path, mRootTag, version))
        return error;
    if (const EParamFileResult error = readAcceptedData(hardwareId, set))
        return refuse(path, parseErrorPrefix(), error);
    logText(logfile(), eTraceItems,
            fill(tr("Parameter file \"%1\" loaded successfully. There are parameters for %2 subdevice(s)."), path,
                 set.size()));
    return eLoaded;
}

EParamFileResult CParamValueFile::readAllData(std::optional<u8> asSubDevId, TParameterSets& sets)
{
    QDomElement data;
    EParamFileResult result = findFirstData(data);
    for (; result == eLoaded && !data.isNull(); data = data.nextSiblingElement(TAG_DATA)) {
        QString id;
        if (!readHardwareId(data, id))
            return eNoHardwareId;
        if (sets.count(id))
            return fail(eRepeatedHardwareId, repeatedHardwareIdText(id));
        result = readSubDevices(data, asSubDevId, sets[id]);
    }
    return result;
}

EParamFileResult CParamValueFile::readAcceptedData(const QString& hardwareId, TParameterSet& set)
{
    QDomElement data;
    if (const EParamFileResult error = findFirstData(data))
        return error;
    for (; !data.isNull(); data = data.nextSiblingElement(TAG_DATA)) {
        QString id;
        if (!readHardwareId(data, id))
            return eNoHardwareId;
        mErrorMsg.clear();
        if (handler().handleHardwareIdError(hardwareId, id, mErrorMsg))
            return readSubDevices(data, std::nullopt, set);
    }
    return eHardwareIdRejected;
}

EParamFileResult CParamValueFile::findFirstData(QDomElement& data)
{
    data = domDocument().documentElement().firstChildElement(TAG_DATA);
    return data.isNull() ? fail(eNoData, tr("There is no data section !")) : eLoaded;
}

bool CParamValueFile::readHardwareId(const QDomElement& data, QString& id)
{
    const CDomDoc::EResult answer = CDomDoc::existingAttribute(ATTR_HARDWAREID, data, id, mErrorMsg);
    id = id.trimmed();
    return CDomDoc::success(answer);
}

EParamFileResult CParamValueFile::readSubDevices(const QDomElement& data, std::optional<u8> asSubDevId,
                                                 TParameterSet& set)
{
    const QDomElement first = data.firstChildElement(TAG_SUB_DEVICE);
    if (first.isNull())
        return fail(eNoSubDevice, tr("The parameter file does not contain sub devices."));
    if (asSubDevId)
        return readSubDevice(first, *asSubDevId, set,
                             tr("Parametes successfully read from first sub device as subDevId %1."));
    return readEach(data, TAG_SUB_DEVICE, [&](const QDomElement& element) {
        u8 id = 0;
        if (const auto answer = CDomDoc::existingAttributeAsU8(ATTR_ID, element, id, mErrorMsg, cByPrefix))
            return resultOf(answer, eNoSubDeviceId, eBadSubDeviceId);
        if (set.count(id))
            return fail(eRepeatedSubDevice, fill(tr("There are multiple subdevices with subid %1!"), id));
        return readSubDevice(element, id, set, tr("Parametes successfully read from sub device %1."));
    });
}

EParamFileResult CParamValueFile::readSubDevice(const QDomElement& element, u8 id, TParameterSet& set,
                                                const QString& traceText)
{
    SSubDeviceParameters& subDevice = subDeviceOf(set, id);
    if (const EParamFileResult error = readChildren(element, *subDevice.root, subDevice.values))
        return error;
    if (const ESubDeviceTypes type = ICParameterFile::subDeviceTypeFromStr(element.firstChildElement(TAG_TYPE).text()))
        mSubDevices.types.insert(id, type);
    if (const QString name = element.firstChildElement(TAG_NAME).text(); !name.isEmpty())
        mSubDevices.names.insert(id, name);
    logText(logfile(), eTraceItems, fill(traceText, id));
    return eLoaded;
}

EParamFileResult CParamValueFile::readChildren(const QDomElement& element, CParamTreeNodeImpl& node, TValues& values)
{
    return readEach(element, QString(), [&](const QDomElement& child) {
        const QString tag = child.tagName();
        if (tag == TAG_PARAM)
            return readParameter(child, node, values);
        return tag == TAG_GROUP ? readGroup(child, node, values) : eLoaded;
    });
}

EParamFileResult CParamValueFile::readGroup(const QDomElement& group, CParamTreeNodeImpl& parent, TValues& values)
{
    QString name;
    if (CDomDoc::fail(CDomDoc::existingSubElementAsString(TAG_NAME, group, name, mErrorMsg)))
        return eNoGroupName;
    return readChildren(group, *parent.appendNew(name, cNoId), values);
}

EParamFileResult CParamValueFile::readParameter(const QDomElement& param, CParamTreeNodeImpl& parent, TValues& values)
{
    u32 id = 0;
    if (!readParamId(param, id))
        return eBadParamId;
    QString name;
    QString value;
    const auto named = [&](EParamFileResult error) {
        mErrorMsg.prepend(fill(tr("Parameter (name=%1) -> "), name));
        return error;
    };
    if (CDomDoc::fail(CDomDoc::existingSubElementAsString(TAG_NAME, param, name, mErrorMsg)))
        return named(eNoParamName);
    if (CDomDoc::fail(CDomDoc::existingSubElementAsString(TAG_VALUE, param, value, mErrorMsg)))
        return named(eNoValue);
    if (values.contains(name))
        return named(fail(eRepeatedParamName, tr("A parameter with this name alrady exists !")));
    parent.appendNew(name, id == cNoId ? 0 : id); // with cNoId it would be a group, and be saved without its value
    values.insert(name, value);
    return eLoaded;
}

// Writing

namespace {

// Writes the tree of one sub-device. After a second load it has its names twice, which the reader would refuse: only the
// first node of a name is written, and no group that holds nothing but repetitions.
class CTreeWriter
{
public:
    explicit CTreeWriter(const TValues& values) : mValues(values) { mWritten.reserve(values.size()); }

    // Whether anything was written.
    bool appendChildren(const QDomElement& element, const ICParamTreeNode& node)
    {
        bool any = false;
        for (int i = 0; i < node.childCnt(); ++i) {
            const ICParamTreeNode& child = *node.childPtr(i);
            any |= child.isParam() ? appendParameter(element, child) : appendGroup(element, child);
        }
        return any;
    }

private:
    bool appendGroup(QDomElement parent, const ICParamTreeNode& node)
    {
        const QDomElement group = appendElement(parent, TAG_GROUP);
        appendElement(group, TAG_NAME, node.name());
        if (appendChildren(group, node) || node.childCnt() == 0)
            return true;
        parent.removeChild(group);
        return false;
    }

    bool appendParameter(const QDomElement& parent, const ICParamTreeNode& node)
    {
        const bool isNew = !mWritten.contains(node.name());
        if (isNew) {
            mWritten.insert(node.name());
            QDomElement param = appendElement(parent, TAG_PARAM);
            if (node.id() != 0)
                param.setAttribute(ATTR_ID, node.id());
            appendElement(param, TAG_NAME, node.name());
            appendElement(param, TAG_VALUE, mValues.value(node.name()).asStr());
        }
        // A file has no place for what was added below a parameter, so it follows behind.
        return appendChildren(parent, node) || isNew;
    }

    const TValues& mValues;
    QSet<QString> mWritten;
};

void appendSubDevice(const QDomElement& data, u8 id, const SSubDeviceParameters& parameters,
                     const SSubDeviceTable& table)
{
    QDomElement element = appendElement(data, TAG_SUB_DEVICE);
    element.setAttribute(ATTR_ID, id);
    if (const ESubDeviceTypes type = table.types.value(id))
        appendElement(element, TAG_TYPE, ICParameterFile::subDeviceTypeToStr(type));
    if (table.names.contains(id))
        appendElement(element, TAG_NAME, table.names[id]);
    CTreeWriter(parameters.values).appendChildren(element, *parameters.root);
}

} // namespace

bool CParamValueFile::save(const QString& path, const QString& version, const TParameterSets& sets,
                           const QStringList& hardwareIds, const SSubDeviceTable& subDevices)
{
    if (hardwareIds.isEmpty())
        return true;
    const QDomElement root = startDocument(mRootTag, version);
    QSet<QString> idsAsRead;
    for (const QString& hardwareId : hardwareIds) {
        if (idsAsRead.contains(hardwareId.trimmed()))
            return refuseToSave(path, repeatedHardwareIdText(hardwareId.trimmed()));
        idsAsRead.insert(hardwareId.trimmed());
        const QDomElement data = appendElement(root, TAG_DATA);
        setTextAttribute(data, ATTR_HARDWAREID, hardwareId);
        for (const auto& [id, parameters] : sets.at(hardwareId))
            appendSubDevice(data, id, parameters, subDevices);
    }
    return save(path, mErrorMsg);
}
