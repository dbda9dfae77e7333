// Merges the dictionary from one or more files, then hands its objects to the dictionary in ascending order.
#pragma once

#include "ICTargetOdictLoader.h"
#include "NZor7Config.h"

class CTargetOdictLoaderImpl final : public ICTargetOdictLoader
{
public:
    CTargetOdictLoaderImpl(ICTargetOdict* odict, ICLogfile* logfile) : mpOdict(odict), mpLogfile(logfile) { }

    int initOdictInShm(QString files, u32 odictNumber, QString& errorText) override;
    QMap<QString, u32> indexByNameMap() const override { return mIndexByName; }
    bool contains(u32 objectId) const override { return mObjectsByIndex.contains(objectId); }
    bool contains(const QString& name) const override { return mIndexByName.contains(name); }

private:
    int initOdict(const QString& files, u32 odictNumber, QString& errorText);
    int createSharedMemoryOdict(u32 odictNumber, QString& errorText);
    void logObject(const NZor7Config::SObjectMapping& mapping) const;

    ICTargetOdict* mpOdict;
    ICLogfile* mpLogfile;
    QMap<QString, u32> mIndexByName;
    QMultiMap<u32, NZor7Config::SObjectMapping> mObjectsByIndex; // of the last load
};
