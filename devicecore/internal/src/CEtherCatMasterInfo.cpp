#include "CEtherCatMasterInfo.h"

#include "CSharedValue.h"

#include <QDataStream>
#include <QSharedData>

#include <tuple>

using SPdo = CEtherCatMasterInfo::SPdo;
using SDevice = CEtherCatMasterInfo::SDevice;
using SEtherCATInfo = CEtherCatMasterInfo::SEtherCATInfo;

class CEtherCatMasterInfoData : public QSharedData
{
public:
    SEtherCATInfo info;
};

// Equality

bool SPdo::SEntry::operator==(const SEntry& other) const
{
    return std::tie(index, subIndex, bitLen, name, dataType)
           == std::tie(other.index, other.subIndex, other.bitLen, other.name, other.dataType);
}

bool SPdo::operator==(const SPdo& other) const
{
    return std::tie(syncManager, fixed, mandatory, index, name, entries)
           == std::tie(other.syncManager, other.fixed, other.mandatory, other.index, other.name, other.entries);
}

bool SDevice::SType::operator==(const SType& other) const
{
    return std::tie(productCode, revisionNo, text) == std::tie(other.productCode, other.revisionNo, other.text);
}

bool SDevice::SSm::operator==(const SSm& other) const
{
    return std::tie(enable, startAddress, controlByte, defaultSize)
           == std::tie(other.enable, other.startAddress, other.controlByte, other.defaultSize);
}

bool SDevice::operator==(const SDevice& other) const
{
    return std::tie(type, name, syncManagers, rxPdo, txPdo)
           == std::tie(other.type, other.name, other.syncManagers, other.rxPdo, other.txPdo);
}

bool SEtherCATInfo::operator==(const SEtherCATInfo& other) const
{
    return std::tie(vendor, descriptions) == std::tie(other.vendor, other.descriptions);
}

// The value class

CEtherCatMasterInfo::CEtherCatMasterInfo() : mData(new CEtherCatMasterInfoData) { }

CEtherCatMasterInfo::CEtherCatMasterInfo(const SEtherCATInfo& info) : CEtherCatMasterInfo()
{
    mData->info = info;
}

CEtherCatMasterInfo::CEtherCatMasterInfo(const CEtherCatMasterInfo& other) = default;
CEtherCatMasterInfo& CEtherCatMasterInfo::operator=(const CEtherCatMasterInfo& other) = default;
CEtherCatMasterInfo::~CEtherCatMasterInfo() = default;

CEtherCatMasterInfo& CEtherCatMasterInfo::operator=(const SEtherCATInfo& info)
{
    mData->info = info;
    return *this;
}

bool CEtherCatMasterInfo::isNull() const
{
    return isEmpty();
}

bool CEtherCatMasterInfo::isEmpty() const
{
    return mData->info.isEmpty();
}

void CEtherCatMasterInfo::clear()
{
    mData->info = SEtherCATInfo();
}

SEtherCATInfo CEtherCatMasterInfo::data() const
{
    return mData->info;
}

void CEtherCatMasterInfo::setData(const SEtherCATInfo& info)
{
    mData->info = info;
}

u32 CEtherCatMasterInfo::vendor() const
{
    return mData->info.vendor;
}

void CEtherCatMasterInfo::setVendor(u32 vendor)
{
    mData->info.vendor = vendor;
}

QList<SDevice> CEtherCatMasterInfo::descriptions() const
{
    return mData->info.descriptions;
}

void CEtherCatMasterInfo::setDescriptions(const QList<SDevice>& descriptions)
{
    mData->info.descriptions = descriptions;
}

SDevice CEtherCatMasterInfo::description(int index) const
{
    return mData->info.descriptions.value(index);
}

// Streams. Lists go through readField(): a damaged count may be any number.

using SharedValue::readField;

static QDataStream& operator<<(QDataStream& stream, const SPdo::SEntry& entry)
{
    return stream << entry.index << entry.subIndex << entry.bitLen << entry.name << entry.dataType;
}

static QDataStream& operator>>(QDataStream& stream, SPdo::SEntry& entry)
{
    return stream >> entry.index >> entry.subIndex >> entry.bitLen >> entry.name >> entry.dataType;
}

static QDataStream& operator<<(QDataStream& stream, const SDevice::SSm& syncManager)
{
    return stream << syncManager.enable << syncManager.startAddress << syncManager.controlByte
                  << syncManager.defaultSize;
}

static QDataStream& operator>>(QDataStream& stream, SDevice::SSm& syncManager)
{
    return stream >> syncManager.enable >> syncManager.startAddress >> syncManager.controlByte
           >> syncManager.defaultSize;
}

QDataStream& operator<<(QDataStream& stream, const SPdo& pdo)
{
    return stream << pdo.syncManager << pdo.fixed << pdo.mandatory << pdo.index << pdo.name << pdo.entries;
}

QDataStream& operator>>(QDataStream& stream, SPdo& pdo)
{
    stream >> pdo.syncManager >> pdo.fixed >> pdo.mandatory >> pdo.index >> pdo.name;
    readField(stream, pdo.entries);
    return stream;
}

QDataStream& operator<<(QDataStream& stream, const SDevice& device)
{
    return stream << device.type.productCode << device.type.revisionNo << device.type.text << device.name
                  << device.syncManagers << device.rxPdo << device.txPdo;
}

QDataStream& operator>>(QDataStream& stream, SDevice& device)
{
    stream >> device.type.productCode >> device.type.revisionNo >> device.type.text >> device.name;
    readField(stream, device.syncManagers);
    return stream >> device.rxPdo >> device.txPdo;
}

QDataStream& operator<<(QDataStream& stream, const SEtherCATInfo& info)
{
    return stream << info.vendor << info.descriptions;
}

QDataStream& operator>>(QDataStream& stream, SEtherCATInfo& info)
{
    stream >> info.vendor;
    readField(stream, info.descriptions);
    return stream;
}

QDataStream& operator<<(QDataStream& stream, const CEtherCatMasterInfo& info)
{
    return stream << info.data();
}

QDataStream& operator>>(QDataStream& stream, CEtherCatMasterInfo& info)
{
    SEtherCATInfo data;
    stream >> data;
    info.setData(data);
    return stream;
}
