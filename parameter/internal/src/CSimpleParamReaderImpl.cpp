#include "CSimpleParamReaderImpl.h"

#include <QCoreApplication>
#include <QFileInfo>

#include <limits>

#include "CParameterFileImpl.h"
#include "Fill.h"

using namespace NParamDef;
using Nz7eGlobal::EParamFileType;

namespace {

constexpr QLatin1String cDefinitionSuffix(".7pdef");
constexpr QLatin1String cValueSuffix(".7param");

QString tr(const char* text)
{
    return QCoreApplication::translate("CSimpleParamReaderImpl", text);
}

QString ensureSuffix(const QString& path, QLatin1String suffix)
{
    return QFileInfo(path).suffix().isEmpty() ? path + suffix : path;
}

// A limit that would cross the other one stays empty: the file couldn't be loaded again.
void fillEmptyLimits(CParamDefItem& definition, const CParamVal& min, const CParamVal& max)
{
    const auto tryLimit = [&](void (CParamDefItem::*set)(const CParamVal&), const CParamVal& limit) {
        CParamDefItem trial = definition;
        (trial.*set)(limit);
        if (!hasInvertedLimits(trial))
            (definition.*set)(limit);
    };
    if (definition.minVal().isEmpty())
        tryLimit(&CParamDefItem::setMinVal, min);
    if (definition.maxVal().isEmpty())
        tryLimit(&CParamDefItem::setMaxVal, max);
}

QString noNumberText(const QString& name, u8 subDevId, const CParamVal& value, EParamType type)
{
    return fill(tr("Error while reading parameter \"%1\" on subdevice %2 : Value \"%3\" is not an %4 value."), name,
                subDevId, value.asStr(), CParamDefItem::typeToString(type));
}

} // namespace

ICSimpleParamReader* ICSimpleParamReader::create(EParamFileType fileType, QString hardwareId, EAccessRight accessRights,
                                                 ICLogfile* logfile, u32 paramDefFileVersion, u32 paramFileVersion)
{
    return new CSimpleParamReaderImpl(true, fileType, hardwareId, accessRights, logfile, paramDefFileVersion,
                                      paramFileVersion);
}

ICSimpleParamReader* ICSimpleParamReader::createSingle(EParamFileType fileType, QString hardwareId,
                                                       EAccessRight accessRights, ICLogfile* logfile,
                                                       u32 paramDefFileVersion, u32 paramFileVersion)
{
    return new CSimpleParamReaderImpl(false, fileType, hardwareId, accessRights, logfile, paramDefFileVersion,
                                      paramFileVersion);
}

ICSimpleParamReader::~ICSimpleParamReader() = default;

CSimpleParamReaderImpl::CSimpleParamReaderImpl(bool inGroup, EParamFileType fileType, const QString& hardwareId,
                                               EAccessRight accessRights, ICLogfile* logfile, u32 paramDefFileVersion,
                                               u32 paramFileVersion)
    : mOwnLogfile(logfile ? nullptr : ICLogfile::createLogfile(ICLogfile::E_NullLog, QString(), 0)),
      mLogfile(logfile ? logfile : mOwnLogfile.get()),
      mParamFile(inGroup ? new CParameterFileImpl(fileType, mLogfile) : new CParameterFileBaseImpl(fileType, mLogfile)),
      mFirstHardwareId(hardwareId),
      mAccessRights(accessRights),
      mParamDefFileVersion(paramDefFileVersion),
      mParamFileVersion(paramFileVersion)
{
    mParamFile->addHardwareId(hardwareId);
}

CSimpleParamReaderImpl::~CSimpleParamReaderImpl()
{
    saveFiles();
}

bool CSimpleParamReaderImpl::passOnError(bool succeeded, QString& errMsg) const
{
    if (!succeeded)
        errMsg += mParamFile->errorMsg() + QLatin1Char('\n');
    return succeeded;
}

// Files

bool CSimpleParamReaderImpl::load(QString paramDefFile, QString paramFile, QString& errMsg)
{
    mParamDefFileName = ensureSuffix(paramDefFile, cDefinitionSuffix);
    mParamFileName = ensureSuffix(paramFile, cValueSuffix);
    if (QFileInfo(mParamDefFileName).absoluteFilePath() == QFileInfo(mParamFileName).absoluteFilePath())
        mParamDefFileName += cDefinitionSuffix; // the values keep the name under which older versions have left them
    mParamFileLoaded = false;
    mParamDefFileLoaded = passOnError(mParamFile->loadParamDefFile(mParamDefFileName, mParamDefFileVersion), errMsg);
    if (!mParamDefFileLoaded && !mayCreate()) {
        mParamFile->markUnread(mParamFileName);
        return false;
    }
    bool holdsId = true;
    mParamFileLoaded = mayCreate()
                           ? mParamFile->loadParamFileFor(mParamFileName, hardwareId(), mParamFileVersion, holdsId)
                           : mParamFile->loadParamFile(mParamFileName, hardwareId(), mParamFileVersion);
    passOnError(mParamFileLoaded && holdsId, errMsg);
    return mParamFileLoaded || mayCreate();
}

bool CSimpleParamReaderImpl::load(QString path, QString& errMsg)
{
    const QFileInfo info(path);
    const QString stem = info.absolutePath() + QLatin1Char('/') + info.completeBaseName();
    return load(stem + cDefinitionSuffix, stem + cValueSuffix, errMsg);
}

void CSimpleParamReaderImpl::setMetaData(const QString& author, const QString& comment)
{
    mHeadOfNewFiles = CXMLMetaData(QDate(), author, comment);
}

bool CSimpleParamReaderImpl::saveFiles()
{
    const bool definitionsAreSaved = !mParamFile->defChanged() || saveDefinitions();
    const bool valuesAreSaved = mParamFile->changedList().isEmpty() || saveValues();
    return definitionsAreSaved && valuesAreSaved;
}

bool CSimpleParamReaderImpl::saveDefinitions()
{
    logText(mLogfile, eTraceSteps, fill(tr("Saving changed parameter definition file \"%1\"."), mParamDefFileName));
    if (!mParamDefFileLoaded && !mHeadOfNewFiles.isEmpty())
        mParamFile->setDefMetaData(mHeadOfNewFiles.author(), mHeadOfNewFiles.comment());
    return mParamFile->saveParamDefFile(mParamDefFileName, mParamDefFileVersion);
}

bool CSimpleParamReaderImpl::saveValues()
{
    logText(mLogfile, eTraceSteps, fill(tr("Saving changed parameter file \"%1\"."), mParamFileName));
    if (!mParamFileLoaded && !mHeadOfNewFiles.isEmpty())
        mParamFile->setMetaData(mHeadOfNewFiles.author(), mHeadOfNewFiles.comment());
    return mParamFile->saveParamFile(mParamFileName, QString(), mParamFileVersion);
}

bool CSimpleParamReaderImpl::closeFiles(bool save)
{
    const bool result = !save || saveFiles();
    mParamFile->clear();
    mParamFile->addHardwareId(mFirstHardwareId);
    mParamDefFileName.clear();
    mParamFileName.clear();
    mParamDefFileLoaded = false;
    mParamFileLoaded = false;
    mHeadOfNewFiles = {};
    return result;
}

// Getters with a default

bool CSimpleParamReaderImpl::getParam(u8 subDevId, const QString& name, const QString& group, EParamType type,
                                      CParamVal& val, CParamVal defVal, QString& errMsg, u32 id, CParamDefItem** def)
{
    CParamDefItem* definition = mParamFile->paramDefPtr(name);
    if (!definition && mayCreate()) {
        definition = addDef(name, type, id);
        definition->setDefVal(defVal);
    }
    if (def)
        *def = definition;
    val = defVal;
    if (!passOnError(definition, errMsg))
        return false;

    if (const CParamVal stored = mParamFile->paramValue(name, subDevId); !stored.isNull()) {
        val = stored;
        return true;
    }
    if (!mayCreate()) {
        errMsg += fill(tr("Error : Parameter \"%1\" does nor exist on subdevice %2.\n"), name, subDevId);
        return false;
    }
    // A null value would count as missing, and be added again by the next look-up.
    mParamFile->addParameter(mParamFile->subGroup(group, subDevId), name, defVal.isNull() ? CParamVal("") : defVal);
    return true;
}

bool CSimpleParamReaderImpl::getParam(u8 subDevId, const QString& name, const QString& group, QString& val,
                                      const QString& defVal, QString& errMsg, u32 id, CParamDefItem** def)
{
    CParamVal value;
    const bool found = getParam(subDevId, name, group, E_TYPE_STR, value, defVal, errMsg, id, def);
    val = value.asStr();
    return found;
}

template<typename Number>
bool CSimpleParamReaderImpl::getNumber(u8 subDevId, const QString& name, const QString& group, Number& val,
                                       Number defVal, QString& errMsg, u32 id, CParamDefItem** def)
{
    constexpr bool cIsInteger = std::is_integral_v<Number>;
    const EParamType type = CParamDefItem::type(defVal);
    CParamVal value;
    CParamDefItem* definition = nullptr;
    const bool found = getParam(subDevId, name, group, type, value, defVal, errMsg, id, &definition);
    if (def)
        *def = definition;
    if (!found)
        return false;
    if (cIsInteger && mayCreate())
        fillEmptyLimits(*definition, std::numeric_limits<Number>::min(), std::numeric_limits<Number>::max());
    if (value.value(val))
        return true;

    val = defVal;
    if (mayWrite())
        mParamFile->setParamValue(name, defVal, subDevId);
    const QString message = noNumberText(name, subDevId, value, type) + fill(tr(" Default Value %1 is taken."), defVal);
    const QLatin1String prefix(cIsInteger ? "CBaseParamReader::getSignedParam() " : "CBaseParamReader::getParam(f64) ");
    logText(mLogfile, eTraceDebug, prefix + message);
    errMsg += message + QLatin1Char('\n');
    return mayWrite();
}

// Plain getters

bool CSimpleParamReaderImpl::getParam(u8 subDevId, const QString& name, CParamVal& val, QString& errMsg)
{
    val = mParamFile->paramValue(name, subDevId);
    if (val.isNull())
        errMsg += fill(tr("Error : Parameter \"%1\" does not exist on subdevice %2.\n"), name, subDevId);
    return !val.isNull();
}

bool CSimpleParamReaderImpl::getParam(u8 subDevId, const QString& name, QString& val, QString& errMsg)
{
    CParamVal value;
    if (!getParam(subDevId, name, value, errMsg))
        return false;
    val = value.asStr();
    return true;
}

template<typename Number>
bool CSimpleParamReaderImpl::getNumber(u8 subDevId, const QString& name, Number& val, QString& errMsg)
{
    CParamVal value;
    if (!getParam(subDevId, name, value, errMsg))
        return false;
    if (value.value(val))
        return true;
    const QString message = noNumberText(name, subDevId, value, CParamDefItem::type(val));
    if (std::is_integral_v<Number>)
        logText(mLogfile, eTraceDebug, QLatin1String("CBaseParamReader::getUnsignedParam() ") + message);
    errMsg += message + QLatin1Char('\n');
    return false;
}

CParamDefItem* CSimpleParamReaderImpl::paramDefPtr(const QString& name, QString& errMsg)
{
    CParamDefItem* definition = mParamFile->paramDefPtr(name);
    passOnError(definition, errMsg);
    return definition;
}

// Changes

bool CSimpleParamReaderImpl::selectHardwareId(const QString& hardwareId)
{
    return mParamFile->selectHardwareId(hardwareId) || (mayCreate() && mParamFile->addHardwareId(hardwareId));
}

void CSimpleParamReaderImpl::setSubDevType(u8 subDevId, ESubDeviceTypes type)
{
    if (mayWrite())
        mParamFile->setSubDevType(subDevId, type);
}

void CSimpleParamReaderImpl::setSubDevName(u8 subDevId, const QString& name)
{
    if (mayWrite())
        mParamFile->setSubDevName(subDevId, name);
}

bool CSimpleParamReaderImpl::setParam(u8 subDevId, const QString& name, CParamVal val, QString& errMsg)
{
    if (mayWrite())
        return passOnError(mParamFile->setParamValue(name, val, subDevId), errMsg);
    errMsg += fill(tr("Error : Cannot change the value of parameter \"%1\" on sub device %2 because the file is write "
                      "protected !\n"),
                   name, subDevId);
    return false;
}

bool CSimpleParamReaderImpl::deleteGroup(u8 subDevId, const QString& group, QString& errMsg)
{
    const auto tell = [&](const QString& text) { errMsg += fill(text, group, subDevId); };
    if (!mayCreate()) {
        tell(tr("Error : Cannot delete Group \"%1\" on sub device %2 because the file is write protected !\n"));
        return false;
    }
    if (ICParamTreeNode* node = mParamFile->existingSubGroup(group, subDevId))
        return passOnError(mParamFile->deleteNode(node), errMsg);
    tell(tr("Warning : Cannot delete Group \"%1\" on sub device %2 because the group does not exist !\n"));
    return true;
}

bool CSimpleParamReaderImpl::deleteParam(u8 subDevId, const QString& name, const QString& group, QString& errMsg)
{
    const auto tell = [&](const QString& text) { errMsg += fill(text, group, name, subDevId); };
    if (!mayCreate()) {
        tell(tr("Error : Cannot delete parameter \"%1/%2\" on sub device %3 because the file is write protected !\n"));
        return false;
    }
    const ICParamTreeNode* parent = mParamFile->existingSubGroup(group, subDevId);
    if (!parent) {
        tell(tr("Warning : Cannot delete parameter \"%1/%2\" on sub device %3 because the group does not exist !\n"));
        return true;
    }
    if (ICParamTreeNode* node = parent->childPtr(name))
        return passOnError(mParamFile->deleteNode(node), errMsg);
    tell(tr("Warning : Cannot delete parameter \"%1/%2\" on sub device %3 because the parameter does not exist !\n"));
    return true;
}
