// Parameter files in memory: the definitions (.7pdef), and the values (.7param) of any number of devices.
//
//   definitions, by name and id
//   hardware id "A7-Axis"             one is selected: trees and values are those of that one
//      sub-device 8                   its type and name are the same under all hardware ids
//         rootGroup
//            group "Limits"
//               parameter "MaxSpeed"  its value is found by sub-device and name, whatever its group
//
// Objects can form a group. Then definitions, names, values and references are looked for in all members, the oldest
// first; each change stays in the object itself. What fails says why in errorMsg(). One thread at a time uses a group.
#pragma once

#include <QDate>
#include <QStringList>

#include "CParamDefItem.h"
#include "ICParamTreeNode.h"
#include "Nz7eGlobal.h"

class CParameterFileErrorHandler;
class ICLogfile;

class Z7_EXPORT ICParameterFile
{
public:
    enum EImportResult : int { eImportOk = 0, eImportFailed = 1, eImportUsedDefaults = 7 };

    // The caller deletes the object. Without a log it writes a log file of its own.
    static ICParameterFile* create(Nz7eGlobal::EParamFileType type, ICLogfile* log); // in the group of the process
    static ICParameterFile* createSingle(Nz7eGlobal::EParamFileType type, ICLogfile* log);
    // In the group of the parent, or in a new one when that has none.
    static ICParameterFile* createGroup(ICParameterFile* parent, Nz7eGlobal::EParamFileType type, ICLogfile* log);

    static QString fileTypeToStr(Nz7eGlobal::EParamFileType type);
    static Nz7eGlobal::EParamFileType fileTypeFromStr(const QString& text);
    static const QStringList mSubDevTypeStrings; // by ESubDeviceTypes
    static QString subDeviceTypeToStr(NParamDef::ESubDeviceTypes type);
    static NParamDef::ESubDeviceTypes subDeviceTypeFromStr(const QString& text);

    virtual ~ICParameterFile();

    virtual void setErrorHandler(CParameterFileErrorHandler* handler) = 0; // takes it over; may be null
    virtual Nz7eGlobal::EParamFileType fileType() const = 0;
    virtual void setFileType(Nz7eGlobal::EParamFileType type) = 0; // another one clears the object
    virtual void clear() = 0;
    virtual bool isDefEmpty() = 0;
    virtual QString errorMsg() const = 0;
    virtual u32 paramFileVersion() const = 0;

    // Adding only selects the new id: it is held once it has a root group. A clone is selected, too.
    virtual QString hardwareId() const = 0;
    virtual QStringList hardwareIds() const = 0;
    virtual bool containsHardwareId(const QString& id) const = 0;
    virtual bool selectHardwareId(const QString& id) = 0;
    virtual bool addHardwareId(const QString& id) = 0;
    virtual bool removeHardwareId(const QString& id) = 0; // not the selected one
    virtual bool renameHardwareId(const QString& oldId, const QString& newId) = 0;
    virtual bool cloneHardwareId(const QString& sourceId, const QString& newId) = 0;
    virtual bool cloneHardwareIdFromInstance(const QString& hardwareId, ICParameterFile* other) = 0;

    // Loading adds to what is there, and changes nothing when it fails. Versions are revisions: 0x10019 is 1.025.
    // All hardware ids of the file are loaded, and the given one, or else the first, is selected. The last form takes
    // the first sub-device of each and gives it the id.
    virtual bool loadParamDefFile(const QString& path, u32 version) = 0;
    virtual bool loadParamFile(const QString& path, const QString& hardwareId, u32 version) = 0;
    virtual bool loadParamFileAsSubDevId(const QString& path, u8 subDevId, const QString& hardwareId, u32 version) = 0;

    // Gives the parameters of the destination (empty: the selected id) the values of the source, and adds none. One
    // that is empty and not in the source gets its default. The nodes are marked, see NParamDef::PROPERTY_CHANGED.
    // The answer is an EImportResult.
    virtual int importParamFile(const QString& path, const QString& sourceId, const QString& destId) = 0;
    virtual int importParamFile(ICParameterFile* other, const QString& sourceId, const QString& destId) = 0;

    virtual bool defChanged() const = 0;
    virtual bool paramChanged(const QString& hardwareId) const = 0; // empty: the selected one
    virtual QStringList changedList() const = 0;                    // of hardware ids
    virtual bool isChanged() const = 0;
    virtual void clearChanged() = 0;

    // What couldn't be loaded again is refused, and the old file stays. A file that this object failed to load is
    // renamed first. The new one holds the given hardware id alone, or all of them if that is empty.
    virtual bool saveParamDefFile(const QString& path, u32 version) = 0;
    virtual bool saveParamFile(const QString& path, const QString& hardwareId, u32 version) = 0;

    // The heads of the two files.
    virtual QString defAuthor() const = 0;
    virtual QString defComment() const = 0;
    virtual QDate defDate() const = 0;
    virtual QString author() const = 0;
    virtual QString comment() const = 0;
    virtual QDate date() const = 0;
    virtual void setDefMetaData(const QString& author, const QString& comment) = 0;
    virtual void setMetaData(const QString& author, const QString& comment) = 0;

    virtual NParamDef::ESubDeviceTypes subDevType(u8 subDevId) const = 0;
    virtual void setSubDevType(u8 subDevId, NParamDef::ESubDeviceTypes type) = 0;
    virtual QString subDevName(u8 subDevId) const = 0;
    virtual void setSubDevName(u8 subDevId, const QString& name) = 0;

    // What isn't there is NParamDef::cNoId, empty, invalid or null.
    virtual u32 idByName(const QString& name) const = 0;
    virtual QString nameById(u32 id) const = 0;
    virtual QStringList paramNames(u8 subDevId) const = 0;
    virtual CParamDefItem paramDef(const QString& name) const = 0;
    // Only of this object, and good until definitions are added or cleared. Changes through it count as changes.
    virtual CParamDefItem* paramDefPtr(const QString& name) = 0;
    virtual CParamDefItem paramDef(u32 id) const = 0;
    virtual CParamVal paramValue(const QString& name, u8 subDevId) const = 0;
    virtual CParamVal paramValue(u32 id, u8 subDevId) const = 0;

    // The ids of the loaded definitions with a visibility rule that name this parameter, in the rule or as their unit.
    virtual bool isReferenced(const QString& name) const = 0;
    virtual bool isReferenced(u32 id) const = 0;
    virtual QList<u32> referencedBy(const QString& name) const = 0;
    virtual QList<u32> referencedBy(u32 id) const = 0;

    // Replaces a value that is there, without looking at its type or limits.
    virtual bool setParamValue(const QString& name, CParamVal value, u8 subDevId) = 0;
    virtual bool setParamValue(u32 id, CParamVal value, u8 subDevId) = 0;

    virtual void addDef(const CParamDefItem& definition) = 0; // in place of one with that name
    virtual CParamDefItem& addDef(const QString& name, NParamDef::EParamType type, u32 id) = 0;

    virtual QList<u8> subDeviceIds() const = 0;
    virtual QList<u8> subDeviceIds(NParamDef::ESubDeviceTypes type) const = 0;
    virtual bool doesSubDeviceExist(u8 subDevId) const = 0;

    // The tree. Nodes that are handed in must be those of the selected hardware id. A path is "Limits/Speed", or with
    // backslashes. All three create a missing root, subGroup also the groups of the path.
    virtual ICParamTreeNode* rootGroup(u8 subDevId) = 0;
    virtual ICParamTreeNode* subGroup(QString path, u8 subDevId) = 0;
    virtual ICParamTreeNode* existingSubGroup(QString path, u8 subDevId) = 0;
    virtual ICParamTreeNode* addGroup(ICParamTreeNode* parent, const QString& name) = 0;     // or the one that is there
    virtual ICParamTreeNode* addParameter(ICParamTreeNode* parent, const QString& name) = 0; // needs its definition
    virtual ICParamTreeNode* addParameter(ICParamTreeNode* parent, const QString& name, CParamVal value) = 0;
    virtual ICParamTreeNode* findParameter(ICParamTreeNode* node, const QString& name) = 0; // at any depth below it
    virtual bool deleteNode(ICParamTreeNode* node) = 0; // with all below it and their values; not a root

    // For all below the node, or in all sub-devices. Loading defaults stops, and fails, at a group that is empty.
    virtual bool loadDefaultValues(ICParamTreeNode* node) = 0;
    virtual bool loadDefaultValues() = 0;
    virtual void removeAllProperties(ICParamTreeNode* node) = 0;
    virtual void removeAllProperties() = 0;
};
