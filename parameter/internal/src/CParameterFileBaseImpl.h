// A parameter file object that stands alone. Calls of its own virtual look-ups are meant to be virtual: in a member of a
// group (CParameterFileImpl) they see the whole group.
#pragma once

#include "CParamDefFile.h"
#include "ICLogfile.h"
#include "ICParameterFile.h"
#include "ParameterSets.h"
#include "SafeFile.h"
#include "Versions.h"

class CParameterFileBaseImpl : public ICParameterFile
{
public:
    CParameterFileBaseImpl(Nz7eGlobal::EParamFileType type, ICLogfile* log);

    // Hardware ids, sub-devices and definitions
    void setErrorHandler(CParameterFileErrorHandler* handler) override;
    Nz7eGlobal::EParamFileType fileType() const override { return mFileType; }
    void setFileType(Nz7eGlobal::EParamFileType type) override;
    void clear() override;
    bool isDefEmpty() override { return mParamDefs.isEmpty(); }
    QString errorMsg() const override { return mErrorMsg; }
    u32 paramFileVersion() const override { return mParamFileVersion; }
    QString hardwareId() const override { return mHardwareId; }
    QStringList hardwareIds() const override { return hardwareIdsOf(mSets); }
    bool containsHardwareId(const QString& id) const override { return mSets.count(id) > 0; }
    bool selectHardwareId(const QString& id) override;
    bool addHardwareId(const QString& id) override;
    bool removeHardwareId(const QString& id) override;
    bool renameHardwareId(const QString& oldId, const QString& newId) override;
    bool cloneHardwareId(const QString& sourceId, const QString& newId) override;
    bool cloneHardwareIdFromInstance(const QString& hardwareId, ICParameterFile* other) override;
    bool defChanged() const override { return mDefChanged; }
    bool paramChanged(const QString& hardwareId) const override;
    QStringList changedList() const override { return mChangedList; }
    bool isChanged() const override { return mDefChanged || !mChangedList.isEmpty(); }
    void clearChanged() override;
    QString defAuthor() const override { return mDefHead.author(); }
    QString defComment() const override { return mDefHead.comment(); }
    QDate defDate() const override { return mDefHead.date(); }
    QString author() const override { return mHead.author(); }
    QString comment() const override { return mHead.comment(); }
    QDate date() const override { return mHead.date(); }
    void setDefMetaData(const QString& author, const QString& comment) override;
    void setMetaData(const QString& author, const QString& comment) override;
    NParamDef::ESubDeviceTypes subDevType(u8 subDevId) const override { return mSubDevices.types.value(subDevId); }
    void setSubDevType(u8 subDevId, NParamDef::ESubDeviceTypes type) override;
    QString subDevName(u8 subDevId) const override { return mSubDevices.names.value(subDevId); }
    void setSubDevName(u8 subDevId, const QString& name) override;
    u32 idByName(const QString& name) const override;
    QString nameById(u32 id) const override;
    CParamDefItem paramDef(const QString& name) const override;
    CParamDefItem* paramDefPtr(const QString& name) override;
    CParamDefItem paramDef(u32 id) const override;
    bool isReferenced(const QString& name) const override;
    bool isReferenced(u32 id) const override { return mReferenceIds.contains(id); }
    QList<u32> referencedBy(const QString& name) const override;
    QList<u32> referencedBy(u32 id) const override { return mReferenceIds.value(id).values(); }
    void addDef(const CParamDefItem& definition) override;
    CParamDefItem& addDef(const QString& name, NParamDef::EParamType type, u32 id) override;
    QList<u8> subDeviceIds() const override;
    QList<u8> subDeviceIds(NParamDef::ESubDeviceTypes type) const override;
    bool doesSubDeviceExist(u8 subDevId) const override { return findSubDevice(subDevId) != nullptr; }

    // Trees and values (ParameterFileTree.cpp)
    QStringList paramNames(u8 subDevId) const override;
    CParamVal paramValue(const QString& name, u8 subDevId) const override;
    CParamVal paramValue(u32 id, u8 subDevId) const override;
    bool setParamValue(const QString& name, CParamVal value, u8 subDevId) override;
    bool setParamValue(u32 id, CParamVal value, u8 subDevId) override;
    ICParamTreeNode* rootGroup(u8 subDevId) override;
    ICParamTreeNode* subGroup(QString path, u8 subDevId) override;
    ICParamTreeNode* existingSubGroup(QString path, u8 subDevId) override;
    ICParamTreeNode* addGroup(ICParamTreeNode* parent, const QString& name) override;
    ICParamTreeNode* addParameter(ICParamTreeNode* parent, const QString& name) override;
    ICParamTreeNode* addParameter(ICParamTreeNode* parent, const QString& name, CParamVal value) override;
    ICParamTreeNode* findParameter(ICParamTreeNode* node, const QString& name) override;
    bool deleteNode(ICParamTreeNode* node) override;
    bool loadDefaultValues(ICParamTreeNode* node) override;
    bool loadDefaultValues() override;
    void removeAllProperties(ICParamTreeNode* node) override;
    void removeAllProperties() override;

    // Files (ParameterFileLoading.cpp)
    bool loadParamDefFile(const QString& path, u32 version) override;
    bool loadParamFile(const QString& path, const QString& hardwareId, u32 version) override;
    bool loadParamFileAsSubDevId(const QString& path, u8 subDevId, const QString& hardwareId, u32 version) override;
    bool saveParamDefFile(const QString& path, u32 version) override;
    bool saveParamFile(const QString& path, const QString& hardwareId, u32 version) override;
    // As loadParamFile(), but a file that doesn't hold the id is as good: the id is selected, to be added, and errorMsg()
    // tells that it was missing.
    bool loadParamFileFor(const QString& path, const QString& hardwareId, u32 version, bool& holdsId);
    void markUnread(const QString& path) { mUnreadableFiles->add(path); } // as if it had failed to load

    // Values from elsewhere (ParameterFileImport.cpp)
    int importParamFile(const QString& path, const QString& sourceId, const QString& destId) override;
    int importParamFile(ICParameterFile* other, const QString& sourceId, const QString& destId) override;

protected:
    static QString tr(const char* text);
    QString ownNameById(u32 id) const { return mIdToName.value(id); }
    void reportUnknownId(u32 id, const char* translationContext) const;

private:
    static constexpr unsigned cAlways = 0; // a trace mask

    // Keeps and logs the message. Always false, for the caller to pass on.
    bool fail(const QString& message, const QString& context = {}, unsigned mask = eTraceItems) const;
    void setHwIdChanged(const QString& id);
    void storeDefinition(const CParamDefItem& definition);
    bool addClone(const QString& id, const TParameterSet& original);

    // Under the selected hardware id.
    const SSubDeviceParameters* findSubDevice(u8 subDevId) const;
    SSubDeviceParameters& subDevice(u8 subDevId) { return subDeviceOf(mSets[mHardwareId], subDevId); }
    ICParamTreeNode* findSubGroup(ICParamTreeNode* node, QString path, bool create);
    ICParamTreeNode* refuseNode(const QString& message) const;

    bool loadValues(const QString& path, std::optional<u8> asSubDevId, QString hardwareId, u32 version,
                    bool* holdsId = nullptr); // without it, a file that doesn't hold the id is refused
    void merge(TParameterSets sets);
    void addReferences(const CParamDefItem& definition);

    int refuseImport(const QString& message, const QString& context = {}) const;
    int importParameters(const QString& destId, const TParameterSet& source);
    int importSubDevice(u8 subDevId, const TValues& source);
    void importValue(const QString& name, const CParamVal& value, u8 subDevId, ICParamTreeNode* node);
    int importDefault(const QString& name, u8 subDevId, ICParamTreeNode* node);

    Nz7eGlobal::EParamFileType mFileType;
    std::unique_ptr<ICLogfile> mOwnLogfile;
    ICLogfile* mLogfile;
    std::unique_ptr<CParameterFileErrorHandler> mErrorHandler;
    mutable QString mErrorMsg;
    std::shared_ptr<CUnreadableFiles> mUnreadableFiles = std::make_shared<CUnreadableFiles>(); // outlives clear()

    TDefinitions mParamDefs; // never shared with another table: pointers into it are handed out
    QHash<u32, QString> mIdToName;
    QHash<u32, QSet<u32>> mReferenceIds; // for an id, those that refer to it
    CXMLMetaData mDefHead;
    bool mDefChanged = false;

    TParameterSets mSets;
    QString mHardwareId; // selected; not necessarily among the sets
    SSubDeviceTable mSubDevices;
    CXMLMetaData mHead;
    u32 mParamFileVersion = cFirstFileVersion;
    QStringList mChangedList;
};
