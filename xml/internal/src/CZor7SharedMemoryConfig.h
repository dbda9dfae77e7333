// Reads the layout of shared memory: named areas, and in each the numbered blocks with their names and sizes.
#pragma once

#include "CZor7AbstractConfig.h"

class CZor7SharedMemoryConfig : public CZor7AbstractConfig
{
    Q_OBJECT

public:
    explicit CZor7SharedMemoryConfig(ICLogfile* logfile) : CZor7AbstractConfig(logfile) { }

    QVariant confData() const override { return QVariant::fromValue(mSharedMemories); }

protected:
    bool evaluateDomTree(const QDomDocument& document) override;
    QString rootTag() const override;
    virtual bool evaluateSharedMemory(const QDomElement& element, NZor7Config::SSharedMemory& record);

private:
    NZor7Config::TSharedMemoryMap mSharedMemories; // of the last successful load
};
