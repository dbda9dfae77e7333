// The parameter file object: giving its parameters the values of another file or object.

#include "CParameterFileBaseImpl.h"

#include <QScopedValueRollback>

#include "CMessageBoardHelper.h"
#include "CParamValueFile.h"
#include "CParameterFileHelper.h"
#include "Fill.h"

using namespace NParamDef;

namespace {

// What findParameter() answers, for all names in one walk.
void collectParameters(const ICParamTreeNode& node, QHash<QString, ICParamTreeNode*>& nodes)
{
    for (int i = 0; i < node.childCnt(); ++i) {
        ICParamTreeNode* child = node.childPtr(i);
        if (child->isParam() && !nodes.contains(child->name()))
            nodes.insert(child->name(), child);
        collectParameters(*child, nodes);
    }
}

} // namespace

int CParameterFileBaseImpl::importParamFile(const QString& path, const QString& sourceId, const QString& destId)
{
    CParamValueFile file(mFileType, mLogfile, mErrorHandler.get());
    TParameterSet source;
    const EParamFileResult result = file.loadOne(path, CStr::revisionToString(mParamFileVersion), sourceId, source);
    if (result == eLoaded || result == eHardwareIdRejected) // sound files
        mUnreadableFiles->renew(path);
    else
        markUnread(path);
    if (result == eLoaded)
        return importParameters(destId, source);
    return refuseImport(file.errorMsg(), tr("importParamFile() Loading parameter value file failed"));
}

int CParameterFileBaseImpl::importParamFile(ICParameterFile* other, const QString& sourceId, const QString& destId)
{
    const auto* source = dynamic_cast<const CParameterFileBaseImpl*>(other);
    if (!source)
        return refuseImport(tr("Other instance is not from type CParameterFileBaseImpl. Import failed."));
    if (!source->containsHardwareId(sourceId))
        return refuseImport(
            fill(tr("Other instance does not contain source hardware id \"%1\". Import failed."), sourceId));
    return importParameters(destId, source->mSets.at(sourceId));
}

int CParameterFileBaseImpl::refuseImport(const QString& message, const QString& context) const
{
    fail(message, context);
    return eImportFailed;
}

int CParameterFileBaseImpl::importParameters(const QString& destId, const TParameterSet& source)
{
    // All setters work on the selected hardware id.
    const QScopedValueRollback<QString> selection(mHardwareId, destId.isEmpty() ? mHardwareId : destId);
    if (!containsHardwareId(mHardwareId))
        return refuseImport(fill(tr("Destination hardware id \"%1\" does not exist. Import failed."), mHardwareId));
    int result = eImportOk;
    for (const u8 subDevId : subDeviceIds()) {
        const auto found = source.find(subDevId);
        if (const int problem = importSubDevice(subDevId, found == source.end() ? TValues() : found->second.values))
            result = problem;
    }
    return result;
}

// Goes on after a problem, and answers the last one.
int CParameterFileBaseImpl::importSubDevice(u8 subDevId, const TValues& source)
{
    QHash<QString, ICParamTreeNode*> nodes;
    collectParameters(*rootGroup(subDevId), nodes);
    int result = eImportOk;
    const TValues before = subDevice(subDevId).values;
    for (auto it = before.begin(); it != before.end(); ++it) {
        const QString& name = it.key();
        if (source.contains(name))
            importValue(name, source[name], subDevId, nodes.value(name));
        else if (it->isEmpty())
            result = importDefault(name, subDevId, nodes.value(name));
    }
    return result;
}

void CParameterFileBaseImpl::importValue(const QString& name, const CParamVal& value, u8 subDevId,
                                         ICParamTreeNode* node)
{
    const bool differs =
        !CParameterFileHelper::compareValues(subDevice(subDevId).values.value(name), value, paramDef(name));
    if (differs)
        setParamValue(name, value, subDevId);
    if (node && differs)
        node->setProperty(PROPERTY_CHANGED, true);
    if (node && node->property(PROPERTY_WARNING).toBool())
        node->setProperty(PROPERTY_WARNING, false);
}

int CParameterFileBaseImpl::importDefault(const QString& name, u8 subDevId, ICParamTreeNode* node)
{
    const CParamDefItem definition = paramDef(name);
    if (!definition.valid()) {
        if (node) {
            const QString error = tr("Definition is missing.");
            node->setProperty(PROPERTY_ERROR, true);
            node->setProperty(PROPERTY_ERROR_MESSAGE, error);
            CMessageBoardHelper::setCritical(error, mLogfile);
        }
        return refuseImport(fill(tr("Definition of parameter \"%1\" not found. Import failed."), name));
    }
    setParamValue(name, definition.defVal(), subDevId);
    if (node) {
        const QString warning = tr("Default value is used.");
        node->setProperty(PROPERTY_WARNING, true);
        node->setProperty(PROPERTY_WARNING_MESSAGE, warning);
        CMessageBoardHelper::setWarning(fill(tr("%1 of sub device %2:"), name, subDevId) + QLatin1Char(' ') + warning,
                                        mLogfile);
    }
    return eImportUsedDefaults;
}
