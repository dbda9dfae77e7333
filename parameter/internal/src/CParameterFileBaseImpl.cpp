// The parameter file object: its hardware ids, sub-devices and definitions, and which of them were changed.

#include "CParameterFileBaseImpl.h"

#include <QCoreApplication>

#include "Fill.h"

using namespace NParamDef;

CParameterFileBaseImpl::CParameterFileBaseImpl(Nz7eGlobal::EParamFileType type, ICLogfile* log)
    : mFileType(type), mLogfile(log), mErrorHandler(std::make_unique<CParameterFileErrorHandler>(nullptr))
{
    if (!log) {
        constexpr unsigned cTraceAll = 0xFFFFFFFF;
        const QString fileName = CStr::createLogFileName(QStringLiteral("ICParameterFile"), false);
        mOwnLogfile.reset(ICLogfile::createLogfile(ICLogfile::E_FileLog, fileName, cTraceAll));
        mLogfile = mOwnLogfile.get();
    }
}

void CParameterFileBaseImpl::setErrorHandler(CParameterFileErrorHandler* handler)
{
    if (handler != mErrorHandler.get())
        mErrorHandler.reset(handler);
    if (!handler)
        return;
    if (!handler->logfile())
        handler->setLogfile(mLogfile);
    handler->setParameterFile(this);
}

void CParameterFileBaseImpl::setFileType(Nz7eGlobal::EParamFileType type)
{
    if (type != mFileType)
        clear();
    mFileType = type;
}

void CParameterFileBaseImpl::clear()
{
    mErrorMsg.clear();
    mParamDefs.clear();
    mIdToName.clear();
    mReferenceIds.clear();
    mDefHead = {};
    mSets.clear();
    mHardwareId.clear();
    mSubDevices = {};
    mHead = {};
    mParamFileVersion = cFirstFileVersion;
    clearChanged();
}

void CParameterFileBaseImpl::setDefMetaData(const QString& author, const QString& comment)
{
    mDefHead = CXMLMetaData(mDefHead.date(), author, comment);
}

void CParameterFileBaseImpl::setMetaData(const QString& author, const QString& comment)
{
    mHead = CXMLMetaData(mHead.date(), author, comment);
}

// Errors and changes

QString CParameterFileBaseImpl::tr(const char* text)
{
    return QCoreApplication::translate("CParameterFileImpl", text);
}

bool CParameterFileBaseImpl::fail(const QString& message, const QString& context, unsigned mask) const
{
    mErrorMsg = message;
    logText(mLogfile, mask, context.isEmpty() ? message : fill(QStringLiteral("%1 : %2"), context, message));
    return false;
}

void CParameterFileBaseImpl::setHwIdChanged(const QString& id)
{
    if (!mChangedList.contains(id))
        mChangedList.append(id);
}

bool CParameterFileBaseImpl::paramChanged(const QString& hardwareId) const
{
    return mChangedList.contains(hardwareId.isEmpty() ? mHardwareId : hardwareId);
}

void CParameterFileBaseImpl::clearChanged()
{
    mDefChanged = false;
    mChangedList.clear();
}

// Hardware ids

bool CParameterFileBaseImpl::selectHardwareId(const QString& id)
{
    if (!containsHardwareId(id))
        return fail(fill(tr("Hardware id \"%1\" does not exist. Select failed."), id));
    mHardwareId = id;
    return true;
}

bool CParameterFileBaseImpl::addHardwareId(const QString& id)
{
    if (containsHardwareId(id))
        return fail(fill(tr("Hardware id \"%1\" already exists. Add failed."), id));
    mHardwareId = id;
    return true;
}

bool CParameterFileBaseImpl::removeHardwareId(const QString& id)
{
    if (id == mHardwareId)
        return fail(fill(tr("Cannot remove the active hardware id \"%1\"."), id));
    if (mSets.erase(id) == 0)
        return fail(fill(tr("Hardware id \"%1\" does not exist. Remove failed."), id));
    setHwIdChanged(id);
    return true;
}

bool CParameterFileBaseImpl::renameHardwareId(const QString& oldId, const QString& newId)
{
    if (!containsHardwareId(oldId))
        return fail(fill(tr("Hardware id \"%1\" does not exist. Rename failed."), oldId));
    if (containsHardwareId(newId))
        return fail(fill(tr("Hardware id \"%1\" already exists. Rename failed."), newId));
    mSets[newId] = std::move(mSets.extract(oldId).mapped());
    if (mHardwareId == oldId)
        mHardwareId = newId;
    setHwIdChanged(newId);
    return true;
}

bool CParameterFileBaseImpl::cloneHardwareId(const QString& sourceId, const QString& newId)
{
    if (!containsHardwareId(sourceId))
        return fail(fill(tr("Source hardware id \"%1\" does not exist. Clone failed."), sourceId));
    return addClone(newId, mSets.at(sourceId));
}

bool CParameterFileBaseImpl::cloneHardwareIdFromInstance(const QString& hardwareId, ICParameterFile* other)
{
    const auto* source = dynamic_cast<const CParameterFileBaseImpl*>(other);
    if (!source)
        return fail(tr("Other instance is not from type CParameterFileBaseImpl. Clone failed."));
    if (!source->containsHardwareId(hardwareId))
        return fail(fill(tr("Other instance does not contain hardware id \"%1\". Clone failed."), hardwareId));
    if (!addClone(hardwareId, source->mSets.at(hardwareId)))
        return false;
    for (const auto& entry : mSets.at(hardwareId)) {
        for (const QString& name : entry.second.values.keys()) {
            const CParamDefItem definition = source->mParamDefs.value(name);
            if (definition.valid() && !mParamDefs.contains(name))
                mParamDefs.insert(name, definition);
        }
    }
    return true;
}

bool CParameterFileBaseImpl::addClone(const QString& id, const TParameterSet& original)
{
    if (containsHardwareId(id))
        return fail(fill(tr("Hardware id \"%1\" already exists. Clone failed."), id));
    for (const auto& [subDevId, parameters] : original)
        mSets[id][subDevId] = { parameters.root->cloneMe(), parameters.values };
    mHardwareId = id;
    setHwIdChanged(id);
    return true;
}

// Sub-devices

QList<u8> CParameterFileBaseImpl::subDeviceIds() const
{
    QList<u8> ids;
    if (containsHardwareId(mHardwareId))
        for (const auto& entry : mSets.at(mHardwareId))
            ids.append(entry.first);
    return ids;
}

QList<u8> CParameterFileBaseImpl::subDeviceIds(ESubDeviceTypes type) const
{
    QList<u8> ids;
    for (const u8 id : subDeviceIds())
        if (subDevType(id) == type)
            ids.append(id);
    return ids;
}

const SSubDeviceParameters* CParameterFileBaseImpl::findSubDevice(u8 subDevId) const
{
    const auto set = mSets.find(mHardwareId);
    if (set == mSets.end())
        return nullptr;
    const auto found = set->second.find(subDevId);
    return found == set->second.end() ? nullptr : &found->second;
}

void CParameterFileBaseImpl::setSubDevType(u8 subDevId, ESubDeviceTypes type)
{
    if (subDevType(subDevId) == type)
        return;
    mSubDevices.types.insert(subDevId, type);
    setHwIdChanged(mHardwareId);
}

void CParameterFileBaseImpl::setSubDevName(u8 subDevId, const QString& name)
{
    if (subDevName(subDevId) == name)
        return;
    mSubDevices.names.insert(subDevId, name);
    setHwIdChanged(mHardwareId);
}

// Definitions

void CParameterFileBaseImpl::addDef(const CParamDefItem& definition)
{
    storeDefinition(definition);
    mDefChanged = true;
}

CParamDefItem& CParameterFileBaseImpl::addDef(const QString& name, EParamType type, u32 id)
{
    addDef(CParamDefItem(name, type, id));
    return mParamDefs[name];
}

void CParameterFileBaseImpl::storeDefinition(const CParamDefItem& definition)
{
    if (definition.id() != 0)
        mIdToName.insert(definition.id(), definition.name());
    mParamDefs.insert(definition.name(), definition);
}

CParamDefItem CParameterFileBaseImpl::paramDef(const QString& name) const
{
    return name.isEmpty() ? CParamDefItem() : mParamDefs.value(name);
}

CParamDefItem CParameterFileBaseImpl::paramDef(u32 id) const
{
    return paramDef(nameById(id));
}

CParamDefItem* CParameterFileBaseImpl::paramDefPtr(const QString& name)
{
    const auto found = mParamDefs.find(name);
    if (found == mParamDefs.end()) {
        fail(fill(tr("There is no parameter defined with name %1."), name), tr("Parameter file paramDefPtr() failed"),
             eTraceDebugItems);
        return nullptr;
    }
    found->setChangedFlag(&mDefChanged);
    return &*found;
}

u32 CParameterFileBaseImpl::idByName(const QString& name) const
{
    const CParamDefItem definition = paramDef(name);
    if (!definition.valid())
        fail(fill(tr("There is no parameter defined with name \"%1\"."), name), tr("Parameter file idByName() failed"));
    return definition.id();
}

QString CParameterFileBaseImpl::nameById(u32 id) const
{
    if (!mIdToName.contains(id))
        reportUnknownId(id, "CParameterFileBaseImpl");
    return ownNameById(id);
}

void CParameterFileBaseImpl::reportUnknownId(u32 id, const char* translationContext) const
{
    fail(fill(QCoreApplication::translate(translationContext, "There is no parameter defined with id %1."), id),
         QCoreApplication::translate(translationContext, "Parameter file nameById() failed"), eTraceDebugItems);
}

bool CParameterFileBaseImpl::isReferenced(const QString& name) const
{
    const u32 id = idByName(name);
    return id != cNoId && isReferenced(id);
}

QList<u32> CParameterFileBaseImpl::referencedBy(const QString& name) const
{
    const u32 id = idByName(name);
    return id == cNoId ? QList<u32>() : referencedBy(id);
}
