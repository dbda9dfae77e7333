// Answers for a device that isn't there: PC tools find it, show its name and read a few objects from memory.
#pragma once

#include "CZor7CmdExecuter.h"

#include <QMap>

class CVx3DummyCmdExecuter : public CZor7CmdExecuter
{
    Q_OBJECT

public:
    // An empty configuration name means the device name.
    CVx3DummyCmdExecuter(ICLogfile* log, bool integrityCheckRequired, const QString& deviceName,
                         const QString& configurationName);

    int initResult() override { return 0; }
    QString initError() override;

protected:
    u32 serialNumber() const override { return mSerialNumber; }
    QString identification() const override;
    CPingDevInfo deviceInfo() const override;

    NZor7Comm::EZor7Error indexByName(const QString& name, u32& index) const override;
    NZor7Comm::EZor7Error readObjData(u8 dimension, u32 index, u32 offset, u16 sizeWanted, u32& next,
                                      QByteArray& data) override;
    // Accepts everything and stores nothing.
    NZor7Comm::EZor7Error writeObjData(u8 dimension, u32 index, u32 offset, QByteArray data, u32& next) override;

private:
    void addObject(u32 index, const char* name, const QByteArray& bytes);
    int readObjectBytes(u32 index, u32 offset, int wanted, QByteArray& data, u32& remaining) const;

    const u32 mSerialNumber;
    QMap<u32, QByteArray> mObjects;
    QMap<QString, u32> mObjIndexByName;
};
