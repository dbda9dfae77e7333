// The simple reader: a parameter file object, the names of its two files, and what its user may do to them.
#pragma once

#include "CParameterFileBaseImpl.h"
#include "ICSimpleParamReader.h"

class CSimpleParamReaderImpl final : public ICSimpleParamReader
{
public:
    CSimpleParamReaderImpl(bool inGroup, Nz7eGlobal::EParamFileType fileType, const QString& hardwareId,
                           NParamDef::EAccessRight accessRights, ICLogfile* logfile, u32 paramDefFileVersion,
                           u32 paramFileVersion);
    ~CSimpleParamReaderImpl() override;

    void setParamDefFileVersion(u32 version) override { mParamDefFileVersion = version; }
    u32 paramDefFileVersion() const override { return mParamDefFileVersion; }
    void setParamFileVersion(u32 version) override { mParamFileVersion = version; }
    u32 paramFileVersion() const override { return mParamFileVersion; }
    bool load(QString paramDefFile, QString paramFile, QString& errMsg) override;
    bool load(QString path, QString& errMsg) override;
    QString paramDefFileName() const override { return mParamDefFileName; }
    QString paramFileName() const override { return mParamFileName; }
    ICParameterFile* parameterFile() override { return mParamFile.get(); }
    void setMetaData(const QString& author, const QString& comment) override;
    bool changed() override { return mParamFile->isChanged(); }
    bool saveFiles() override;
    bool closeFiles(bool save) override;
    NParamDef::EAccessRight accessRights() const override { return mAccessRights; }
    void setAccessRights(NParamDef::EAccessRight accessRights) override { mAccessRights = accessRights; }
    QString hardwareId() const override { return mParamFile->hardwareId(); }
    QStringList hardwareIds() const override { return mParamFile->hardwareIds(); }
    bool selectHardwareId(const QString& hardwareId) override;
    u32 idByName(const QString& name) const override { return mParamFile->idByName(name); }
    QString nameById(u32 id) const override { return mParamFile->nameById(id); }
    bool containsDef(const QString& name) const override { return mParamFile->paramDef(name).valid(); }
    bool containsVal(const QString& name, u8 subDevId) const override
    {
        return !mParamFile->paramValue(name, subDevId).isNull();
    }
    CParamDefItem paramDef(const QString& name) const override { return mParamFile->paramDef(name); }
    CParamDefItem* paramDefPtr(const QString& name) override { return mParamFile->paramDefPtr(name); }
    QList<u8> subDeviceIds() const override { return mParamFile->subDeviceIds(); }
    QList<u8> subDeviceIds(NParamDef::ESubDeviceTypes type) const override { return mParamFile->subDeviceIds(type); }
    NParamDef::ESubDeviceTypes subDevType(u8 subDevId) const override { return mParamFile->subDevType(subDevId); }
    void setSubDevType(u8 subDevId, NParamDef::ESubDeviceTypes type) override;
    QString subDevName(u8 subDevId) const override { return mParamFile->subDevName(subDevId); }
    void setSubDevName(u8 subDevId, const QString& name) override;
    void addDef(const CParamDefItem& def) override { mParamFile->addDef(def); }
    CParamDefItem* addDef(const QString& name, NParamDef::EParamType type, u32 id) override
    {
        return &mParamFile->addDef(name, type, id);
    }
    bool deleteGroup(u8 subDevId, const QString& group, QString& errMsg) override;
    bool deleteParam(u8 subDevId, const QString& name, const QString& group, QString& errMsg) override;
    CParamDefItem* paramDefPtr(const QString& name, QString& errMsg) override;
    bool setParam(u8 subDevId, const QString& name, CParamVal val, QString& errMsg) override;

    bool getParam(u8 subDevId, const QString& name, const QString& group, NParamDef::EParamType type, CParamVal& val,
                  CParamVal defVal, QString& errMsg, u32 id, CParamDefItem** def) override;
    bool getParam(u8 subDevId, const QString& name, const QString& group, QString& val, const QString& defVal,
                  QString& errMsg, u32 id, CParamDefItem** def) override;
    bool getParam(u8 subDevId, const QString& name, CParamVal& val, QString& errMsg) override;
    bool getParam(u8 subDevId, const QString& name, QString& val, QString& errMsg) override;

    // Virtual functions can't be templates.
#define NUMBER_GETTERS(Number)                                                                                         \
    bool getParam(u8 subDevId, const QString& name, const QString& group, Number& val, Number defVal, QString& errMsg, \
                  u32 id, CParamDefItem** def) override                                                                \
    {                                                                                                                  \
        return getNumber(subDevId, name, group, val, defVal, errMsg, id, def);                                         \
    }                                                                                                                  \
    bool getParam(u8 subDevId, const QString& name, Number& val, QString& errMsg) override                             \
    {                                                                                                                  \
        return getNumber(subDevId, name, val, errMsg);                                                                 \
    }
    NUMBER_GETTERS(double)
    NUMBER_GETTERS(u8)
    NUMBER_GETTERS(u16)
    NUMBER_GETTERS(u32)
    NUMBER_GETTERS(u64)
    NUMBER_GETTERS(i8)
    NUMBER_GETTERS(i16)
    NUMBER_GETTERS(i32)
    NUMBER_GETTERS(i64)
#undef NUMBER_GETTERS

private:
    template<typename Number>
    bool getNumber(u8 subDevId, const QString& name, const QString& group, Number& val, Number defVal, QString& errMsg,
                   u32 id, CParamDefItem** def);
    template<typename Number>
    bool getNumber(u8 subDevId, const QString& name, Number& val, QString& errMsg);

    bool mayWrite() const
    {
        return mAccessRights != NParamDef::E_ACCESS_READ_ONLY;
    }
    bool mayCreate() const
    {
        return mAccessRights == NParamDef::E_ACCESS_FULL;
    }
    bool passOnError(bool succeeded, QString& errMsg) const; // that of the parameter file object
    bool saveDefinitions();
    bool saveValues();

    std::unique_ptr<ICLogfile> mOwnLogfile;
    ICLogfile* mLogfile;
    std::unique_ptr<CParameterFileBaseImpl> mParamFile;
    const QString mFirstHardwareId; // as the host named it
    NParamDef::EAccessRight mAccessRights;
    u32 mParamDefFileVersion;
    u32 mParamFileVersion;
    QString mParamDefFileName;
    QString mParamFileName;
    bool mParamDefFileLoaded = false;
    bool mParamFileLoaded = false;
    CXMLMetaData mHeadOfNewFiles; // without a date
};
