// Typed access to the parameters of one device, which lie in a pair of files: definitions (.7pdef) and values (.7param).
//
//     std::unique_ptr<ICSimpleParamReader> reader(ICSimpleParamReader::createSingle(
//         Nz7eGlobal::E_PARAM_PARAMETERS, "A7-Axis", NParamDef::E_ACCESS_FULL, log, 0x10000, 0x10000));
//     reader->load("/QUILLON/param/axis", problems);
//     reader->getParam(drive, "MaxSpeed", "Limits", maxSpeed, 3000, problems, 100, nullptr);
//
// `errMsg` is never cleared: each problem adds a line to it. A file that exists but wasn't loaded is renamed before a
// new one takes its place.
#pragma once

#include "ICParameterFile.h"

class Z7_EXPORT ICSimpleParamReader
{
public:
    // The caller deletes the reader; the log may be null. A reader from create() also finds the values and definitions
    // of all others from create(), see ICParameterFile.
    static ICSimpleParamReader* create(Nz7eGlobal::EParamFileType fileType, QString hardwareId,
                                       NParamDef::EAccessRight accessRights, ICLogfile* logfile,
                                       u32 paramDefFileVersion, u32 paramFileVersion);
    static ICSimpleParamReader* createSingle(Nz7eGlobal::EParamFileType fileType, QString hardwareId,
                                             NParamDef::EAccessRight accessRights, ICLogfile* logfile,
                                             u32 paramDefFileVersion, u32 paramFileVersion);

    virtual ~ICSimpleParamReader(); // saves what was changed

    virtual void setParamDefFileVersion(u32 version) = 0;
    virtual u32 paramDefFileVersion() const = 0;
    virtual void setParamFileVersion(u32 version) = 0;
    virtual u32 paramFileVersion() const = 0;

    // A name without a suffix gets its own. If both then lead to the same file, the definitions' gets ".7pdef" behind it.
    // One path stands for the pair, whichever suffix it has. With full access the result is true even when a file can't
    // be loaded, or doesn't hold the hardware id: only `errMsg` tells. A second load adds to what the reader holds, and
    // all of it is saved under the new name, unless closeFiles() comes before.
    virtual bool load(QString paramDefFile, QString paramFile, QString& errMsg) = 0;
    virtual bool load(QString path, QString& errMsg) = 0;
    virtual QString paramDefFileName() const = 0;
    virtual QString paramFileName() const = 0;
    virtual ICParameterFile* parameterFile() = 0; // stays the reader's

    virtual void setMetaData(const QString& author, const QString& comment) = 0; // for files that are new
    virtual bool changed() = 0;
    // Those that were changed; parameterFile()->errorMsg() tells why not. A file is written whole, so two readers of one
    // undo each other's changes.
    virtual bool saveFiles() = 0;
    virtual bool closeFiles(bool save) = 0;

    virtual NParamDef::EAccessRight accessRights() const = 0;
    virtual void setAccessRights(NParamDef::EAccessRight accessRights) = 0;

    virtual QString hardwareId() const = 0;
    virtual QStringList hardwareIds() const = 0;
    virtual bool selectHardwareId(const QString& hardwareId) = 0; // full access adds a missing one

    virtual u32 idByName(const QString& name) const = 0;
    virtual QString nameById(u32 id) const = 0;
    virtual bool containsDef(const QString& name) const = 0;
    virtual bool containsVal(const QString& name, u8 subDevId) const = 0;
    virtual CParamDefItem paramDef(const QString& name) const = 0;
    virtual CParamDefItem* paramDefPtr(const QString& name) = 0;

    // Without the right to write, the setters do nothing.
    virtual QList<u8> subDeviceIds() const = 0;
    virtual QList<u8> subDeviceIds(NParamDef::ESubDeviceTypes type) const = 0;
    virtual NParamDef::ESubDeviceTypes subDevType(u8 subDevId) const = 0;
    virtual void setSubDevType(u8 subDevId, NParamDef::ESubDeviceTypes type) = 0;
    virtual QString subDevName(u8 subDevId) const = 0;
    virtual void setSubDevName(u8 subDevId, const QString& name) = 0;

    // Whatever the access right.
    virtual void addDef(const CParamDefItem& def) = 0;
    virtual CParamDefItem* addDef(const QString& name, NParamDef::EParamType type, u32 id) = 0;

    // Getters with a default; true when `val` may be used. `def`, if given, receives the definition or null.
    //
    //                              read only          read and write              full
    //   no definition or value     false (1)          false (1)                   created with `id`, in `group`
    //   no number of that type     false, default     the default replaces it     the default replaces it
    //
    // (1) A number stays what it was, a text or CParamVal becomes the default. The limits of the definition aren't
    // checked; with full access an integer getter fills empty ones with those of its type.
    virtual bool getParam(u8 subDevId, const QString& name, const QString& group, NParamDef::EParamType type,
                          CParamVal& val, CParamVal defVal, QString& errMsg, u32 id, CParamDefItem** def) = 0;
    virtual bool getParam(u8 subDevId, const QString& name, const QString& group, QString& val, const QString& defVal,
                          QString& errMsg, u32 id, CParamDefItem** def) = 0;
    virtual bool getParam(u8 subDevId, const QString& name, const QString& group, double& val, double defVal,
                          QString& errMsg, u32 id, CParamDefItem** def) = 0;
    virtual bool getParam(u8 subDevId, const QString& name, const QString& group, u8& val, u8 defVal, QString& errMsg,
                          u32 id, CParamDefItem** def) = 0;
    virtual bool getParam(u8 subDevId, const QString& name, const QString& group, u16& val, u16 defVal, QString& errMsg,
                          u32 id, CParamDefItem** def) = 0;
    virtual bool getParam(u8 subDevId, const QString& name, const QString& group, u32& val, u32 defVal, QString& errMsg,
                          u32 id, CParamDefItem** def) = 0;
    virtual bool getParam(u8 subDevId, const QString& name, const QString& group, u64& val, u64 defVal, QString& errMsg,
                          u32 id, CParamDefItem** def) = 0;
    virtual bool getParam(u8 subDevId, const QString& name, const QString& group, i8& val, i8 defVal, QString& errMsg,
                          u32 id, CParamDefItem** def) = 0;
    virtual bool getParam(u8 subDevId, const QString& name, const QString& group, i16& val, i16 defVal, QString& errMsg,
                          u32 id, CParamDefItem** def) = 0;
    virtual bool getParam(u8 subDevId, const QString& name, const QString& group, i32& val, i32 defVal, QString& errMsg,
                          u32 id, CParamDefItem** def) = 0;
    virtual bool getParam(u8 subDevId, const QString& name, const QString& group, i64& val, i64 defVal, QString& errMsg,
                          u32 id, CParamDefItem** def) = 0;

    // These need full access. What isn't there counts as deleted, with a warning; the root group can't be deleted.
    virtual bool deleteGroup(u8 subDevId, const QString& group, QString& errMsg) = 0;
    virtual bool deleteParam(u8 subDevId, const QString& name, const QString& group, QString& errMsg) = 0;

    // Getters that need no definition and change nothing.
    virtual bool getParam(u8 subDevId, const QString& name, CParamVal& val, QString& errMsg) = 0;
    virtual bool getParam(u8 subDevId, const QString& name, QString& val, QString& errMsg) = 0;
    virtual bool getParam(u8 subDevId, const QString& name, double& val, QString& errMsg) = 0;
    virtual bool getParam(u8 subDevId, const QString& name, u8& val, QString& errMsg) = 0;
    virtual bool getParam(u8 subDevId, const QString& name, u16& val, QString& errMsg) = 0;
    virtual bool getParam(u8 subDevId, const QString& name, u32& val, QString& errMsg) = 0;
    virtual bool getParam(u8 subDevId, const QString& name, u64& val, QString& errMsg) = 0;
    virtual bool getParam(u8 subDevId, const QString& name, i8& val, QString& errMsg) = 0;
    virtual bool getParam(u8 subDevId, const QString& name, i16& val, QString& errMsg) = 0;
    virtual bool getParam(u8 subDevId, const QString& name, i32& val, QString& errMsg) = 0;
    virtual bool getParam(u8 subDevId, const QString& name, i64& val, QString& errMsg) = 0;

    virtual CParamDefItem* paramDefPtr(const QString& name, QString& errMsg) = 0;
    virtual bool setParam(u8 subDevId, const QString& name, CParamVal val, QString& errMsg) = 0; // one that exists
};
