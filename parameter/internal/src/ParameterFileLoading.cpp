// The parameter file object: loading and saving its two files.

#include "CParameterFileBaseImpl.h"

#include <QCoreApplication>

#include "CParamValueFile.h"
#include "Fill.h"

bool CParameterFileBaseImpl::loadParamDefFile(const QString& path, u32 version)
{
    CParamDefFile file(mLogfile, mErrorHandler.get());
    file.setUnreadableFiles(mUnreadableFiles);
    if (file.load(path, CStr::revisionToString(version)) != eLoaded)
        return fail(file.errorMsg(), tr("Loading parameter definition file failed"));
    for (const CParamDefItem& definition : file.paramDefinitions()) {
        storeDefinition(definition);
        addReferences(definition);
    }
    mDefHead = file.head();
    return true;
}

// Host programs know it this way: the unit counts only along with a visibility rule, and then even when it is 0.
void CParameterFileBaseImpl::addReferences(const CParamDefItem& definition)
{
    if (definition.id() == 0 || !definition.hasVisibleValues())
        return;
    mReferenceIds[definition.visibleId()].insert(definition.id());
    mReferenceIds[definition.unitId()].insert(definition.id());
}

bool CParameterFileBaseImpl::loadParamFile(const QString& path, const QString& hardwareId, u32 version)
{
    return loadValues(path, std::nullopt, hardwareId, version);
}

bool CParameterFileBaseImpl::loadParamFileFor(const QString& path, const QString& hardwareId, u32 version,
                                              bool& holdsId)
{
    return loadValues(path, std::nullopt, hardwareId, version, &holdsId);
}

bool CParameterFileBaseImpl::loadParamFileAsSubDevId(const QString& path, u8 subDevId, const QString& hardwareId,
                                                     u32 version)
{
    return loadValues(path, subDevId, hardwareId, version);
}

bool CParameterFileBaseImpl::loadValues(const QString& path, std::optional<u8> asSubDevId, QString hardwareId,
                                        u32 version, bool* holdsId)
{
    CParamValueFile file(mFileType, mLogfile, mErrorHandler.get());
    file.setUnreadableFiles(mUnreadableFiles);
    TParameterSets sets;
    if (file.loadAll(path, CStr::revisionToString(version), asSubDevId, sets, hardwareId, holdsId) != eLoaded)
        return fail(file.errorMsg(), tr("Loading parameter value file failed"));
    mHardwareId = hardwareId;
    mHead = file.head();
    mParamFileVersion = version;
    mSubDevices.types.insert(file.subDevices().types);
    mSubDevices.names.insert(file.subDevices().names);
    merge(std::move(sets));
    if (holdsId && !*holdsId)
        fail(file.errorMsg());
    return true;
}

// In a sub-device that is there already, the new nodes follow the old ones whatever their names, and the new values win.
void CParameterFileBaseImpl::merge(TParameterSets sets)
{
    for (auto& [hardwareId, set] : sets) {
        TParameterSet& held = mSets[hardwareId];
        held.merge(set); // leaves those behind that are held
        for (const auto& [subDevId, parameters] : set) {
            SSubDeviceParameters& target = held.at(subDevId);
            for (int i = 0; i < parameters.root->childCnt(); ++i)
                target.root->append(parameters.root->childNode(i)->cloneMe());
            target.values.insert(parameters.values);
        }
    }
}

bool CParameterFileBaseImpl::saveParamDefFile(const QString& path, u32 version)
{
    CParamDefFile file(mLogfile, mErrorHandler.get());
    file.setUnreadableFiles(mUnreadableFiles);
    file.setHead(mDefHead);
    if (!file.save(path, mParamDefs, CStr::revisionToString(version)))
        return fail(file.errorMsg());
    mDefChanged = false;
    return true;
}

bool CParameterFileBaseImpl::saveParamFile(const QString& path, const QString& hardwareId, u32 version)
{
    const bool all = hardwareId.isEmpty();
    if (!all && !containsHardwareId(hardwareId)) {
        const QString text = QCoreApplication::translate(
            "CParameterFileBaseImpl",
            "Saving parameters for hardware ID \"%1\" failed because there are no parameters.");
        return fail(fill(text, hardwareId));
    }
    CParamValueFile file(mFileType, mLogfile, mErrorHandler.get());
    file.setUnreadableFiles(mUnreadableFiles);
    file.setHead(mHead);
    if (!file.save(path, CStr::revisionToString(version), mSets, all ? hardwareIds() : QStringList(hardwareId),
                   mSubDevices))
        return fail(file.errorMsg());
    if (all)
        mChangedList.clear();
    else
        mChangedList.removeOne(hardwareId);
    return true;
}
