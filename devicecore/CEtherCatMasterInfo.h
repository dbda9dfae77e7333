// What an EtherCAT master needs to know of the slaves of one vendor, taken from the vendor's slave information file.
//
// All texts are as they stand in the file, numbers in the "#x1A00" notation included. Streams hold the fields in the
// order in which they are declared here.
#pragma once

#include "NTypes.h"
#include "z7Export.h"

#include <QList>
#include <QSharedDataPointer>
#include <QString>

class CEtherCatMasterInfoData;
class QDataStream;

class Z7_EXPORT CEtherCatMasterInfo
{
public:
    // A process data object: what the bus carries to or from a slave in each cycle.
    struct Z7_EXPORT SPdo {
        struct Z7_EXPORT SEntry {
            QString index;
            QString subIndex;
            QString bitLen;
            QString name;
            QString dataType;

            bool operator==(const SEntry& other) const;
        };

        QString syncManager;
        QString fixed;
        QString mandatory;
        QString index;
        QString name;
        QList<SEntry> entries;

        bool operator==(const SPdo& other) const;
        bool isEmpty() const { return *this == SPdo(); }
    };

    struct Z7_EXPORT SDevice {
        struct Z7_EXPORT SType {
            QString productCode;
            QString revisionNo;
            QString text;

            bool operator==(const SType& other) const;
        };
        struct Z7_EXPORT SSm {
            QString enable;
            QString startAddress;
            QString controlByte;
            QString defaultSize;

            bool operator==(const SSm& other) const;
        };

        SType type;
        QString name;
        QList<SSm> syncManagers;
        SPdo rxPdo; // the first one that the slave receives
        SPdo txPdo; // the first one that it sends

        bool operator==(const SDevice& other) const;
        bool isEmpty() const { return *this == SDevice(); }
    };

    struct Z7_EXPORT SEtherCATInfo {
        u32 vendor = 0;
        QList<SDevice> descriptions;

        bool operator==(const SEtherCATInfo& other) const;
        bool isEmpty() const { return *this == SEtherCATInfo(); }
    };

    CEtherCatMasterInfo();
    CEtherCatMasterInfo(const SEtherCATInfo& info);
    CEtherCatMasterInfo(const CEtherCatMasterInfo& other);
    CEtherCatMasterInfo& operator=(const CEtherCatMasterInfo& other);
    CEtherCatMasterInfo& operator=(const SEtherCATInfo& info);
    virtual ~CEtherCatMasterInfo();

    bool isNull() const; // the same as isEmpty: no vendor and no devices
    bool isEmpty() const;
    void clear();

    SEtherCATInfo data() const;
    void setData(const SEtherCATInfo& info);
    u32 vendor() const;
    void setVendor(u32 vendor);
    QList<SDevice> descriptions() const;
    void setDescriptions(const QList<SDevice>& descriptions);
    SDevice description(int index) const; // an empty one when there is none of that index

private:
    QSharedDataPointer<CEtherCatMasterInfoData> mData;
};

Z7_EXPORT QDataStream& operator<<(QDataStream& stream, const CEtherCatMasterInfo::SPdo& pdo);
Z7_EXPORT QDataStream& operator>>(QDataStream& stream, CEtherCatMasterInfo::SPdo& pdo);
Z7_EXPORT QDataStream& operator<<(QDataStream& stream, const CEtherCatMasterInfo::SDevice& device);
Z7_EXPORT QDataStream& operator>>(QDataStream& stream, CEtherCatMasterInfo::SDevice& device);
Z7_EXPORT QDataStream& operator<<(QDataStream& stream, const CEtherCatMasterInfo::SEtherCATInfo& info);
Z7_EXPORT QDataStream& operator>>(QDataStream& stream, CEtherCatMasterInfo::SEtherCATInfo& info);
Z7_EXPORT QDataStream& operator<<(QDataStream& stream, const CEtherCatMasterInfo& info);
Z7_EXPORT QDataStream& operator>>(QDataStream& stream, CEtherCatMasterInfo& info);
