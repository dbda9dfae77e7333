#include "CVx3DummyCmdExecuter.h"

#include "CStr.h"
#include "Fill.h"
#include "ICLogfile.h"
#include "NTargetOdict.h"
#include "z7tShm.h"

#include <QNetworkInterface>

#include <array>

using namespace NZor7Comm;

namespace {

constexpr int cUnitCount = 128;
constexpr u32 cDriveCount = 1;
constexpr u32 cMachineName = 0x0300;

// As numbers lie in the controller's memory.
template<class Number>
QByteArray bytesOf(Number number)
{
    return { reinterpret_cast<const char*>(&number), sizeof number };
}

template<int size>
QByteArray utf16(const QString& text)
{
    std::array<u16, size / sizeof(u16)> units;
    CStr::toUtf16(text, units.data(), size);
    return { reinterpret_cast<const char*>(units.data()), size };
}

// Different on every machine: the last three bytes of the first network card's address.
u32 serialNumberOfThisMachine()
{
    const QString address = QNetworkInterface::interfaceFromName("eth0").hardwareAddress().remove(':');
    return 1900000000 + address.right(6).toUInt(nullptr, 16);
}

} // namespace

CVx3DummyCmdExecuter::CVx3DummyCmdExecuter(ICLogfile* log, bool integrityCheckRequired, const QString& deviceName,
                                           const QString& configurationName)
    : CZor7CmdExecuter(log, integrityCheckRequired), mSerialNumber(serialNumberOfThisMachine())
{
    const QString& configuration = configurationName.isEmpty() ? deviceName : configurationName;

    addObject(0x0000, "ObjDictClass", bytesOf(u32(1)));
    addObject(0x0100, "SerialNumber", bytesOf(mSerialNumber));
    addObject(0x0105, "NoOfDrives", bytesOf(cDriveCount));
    addObject(0x0201, "ConfigurationName", configuration.toLocal8Bit().leftJustified(64, '\0', true));
    addObject(cMachineName, "MachineName", utf16<64>(deviceName));
    addObject(0x0501, "DriveNames", utf16<64>(deviceName + " drive"));
    addObject(0x1100, "Factors", bytesOf(1.0).repeated(cUnitCount));
    addObject(0x1101, "UnitNames", utf16<16>("INC").repeated(cUnitCount));
    addObject(0x1102, "UnitScale", bytesOf(u32(0x02000000)).repeated(cUnitCount));
    addObject(0x1103, "F_UnitScale", bytesOf(u32(0x01000000)).repeated(cUnitCount));
}

// Objects are called as in the controller's dictionary: "[0100]SerialNumber".
void CVx3DummyCmdExecuter::addObject(u32 index, const char* name, const QByteArray& bytes)
{
    mObjects.insert(index, bytes);
    mObjIndexByName.insert(fill("[%1]%2", hex(index, 4), name), index);
}

QString CVx3DummyCmdExecuter::initError()
{
    return QStringLiteral("CVx3DummyCmdExecuter::initError() not implemented !");
}

QString CVx3DummyCmdExecuter::identification() const
{
    const QByteArray name = mObjects.value(cMachineName);
    return CStr::fromUtf16(reinterpret_cast<const u16*>(name.constData()), name.size());
}

CPingDevInfo CVx3DummyCmdExecuter::deviceInfo() const
{
    return { mSerialNumber, cDriveCount, 0 };
}

EZor7Error CVx3DummyCmdExecuter::indexByName(const QString& name, u32& index) const
{
    const auto found = mObjIndexByName.constFind(name);
    if (found == mObjIndexByName.constEnd()) {
        logText(
            mpLogfile, eTraceDebug,
            QStringLiteral("CVx3DummyCmdExecuter::indexByName() : Object \"%1\" does not exist in odict.").arg(name));
        return E_SERVER_OBJ_NOT_FOUND;
    }
    index = *found;
    return E_NONE;
}

int CVx3DummyCmdExecuter::readObjectBytes(u32 index, u32 offset, int wanted, QByteArray& data, u32& remaining) const
{
    const QByteArray bytes = mObjects.value(index);
    if (bytes.isEmpty())
        return NTargetOdict::SHM_ODICT_ERR_NOTFOUND;
    if (offset >= u32(bytes.size()))
        return SHM_ERR_INVALID_SUBINDEX;
    data = bytes.mid(int(offset), wanted);
    remaining = u32(bytes.size()) - offset - u32(data.size());
    return data.size();
}

EZor7Error CVx3DummyCmdExecuter::readObjData(u8 dimension, u32 index, u32 offset, u16 sizeWanted, u32& next,
                                             QByteArray& data)
{
    u32 remaining = 0;
    const int count = readObjectBytes(index, offset, readLimit(sizeWanted), data, remaining);
    if (count <= 0) {
        if (mpLogfile) {
            mpLogfile->printf("CVx3DummyCmdExecuter::readObjData ERROR(Dimension = %i, ObjIndex = %i, ObjByteOffset = "
                              "%i) : shm_readObjectBytes() returns %i: \"%s\", %s",
                              dimension, index, offset, count, odictErrorStr(count), odictErrorText(count));
        }
        next = 0;
        return ShmErrorToEZor7Error(count);
    }
    next = remaining != 0 ? offset + u32(count) : 0;
    if (traces(mpLogfile, eTraceDebug)) {
        mpLogfile->printf("CVx3DummyCmdExecuter::readObjData(Dimension = %i, ObjIndex = %i, ObjByteOffset = %i) : "
                          "Bytes read = %i, NextSubIndex = %i",
                          dimension, index, offset, count, next);
    }
    return E_NONE;
}

EZor7Error CVx3DummyCmdExecuter::writeObjData(u8, u32 index, u32 offset, QByteArray data, u32&)
{
    if (mpLogfile) {
        mpLogfile->printf("CVx3DummyCmdExecuter::writeObjData() : ObjIndex=%i, Offset=%i, size=%i", index, offset,
                          data.size());
    }
    return E_NONE;
}
