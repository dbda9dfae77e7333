// The commands for the objects of the dictionary. Only the dictionary number of olist and odict can be chosen: reading
// and writing is for dictionary 0, the controller's own.
#include "CMemwatch.h"

#include <algorithm>
#include <memory>

#include "CArguments.h"
#include "CStr.h"
#include "Fill.h"
#include "ICTargetOdict.h"

namespace {

constexpr u32 cNoUserLevel = 0xFFFFFFFF;
constexpr u32 cNoObject = 0xFFFFFFFF;

QString because(int code)
{
    return fill(": %1 (\"%2\")", odictErrorStr(code), odictErrorText(code));
}

// The same for what the dictionary has no code for.
QString because(const QString& text)
{
    return fill(": SHMODICT_ERR_GENERIC (\"%1\")", text);
}

// An element of dictionary 0, as messages name it. The index counts elements or bytes.
QString place(u32 objectId, const char* indexName, u32 index, u32 dimIndex)
{
    return fill("object %1 (%2 = %3, dimIndex = %4)", objectId, indexName, index, dimIndex);
}

// Every text object has at least these bytes, every other object fewer.
constexpr u32 cShortestText = 64;

void reportFailedWrite(const QString& command, const QString& what, const QString& place, const QString& reason)
{
    CTui::printError(command, "Failed to write " + what + " into " + place + reason);
}

// False, after telling the user, when these bytes can't hold the number.
bool fits(const QString& command, const QString& value, u32 size, const QString& place, u64& bytes)
{
    if (CStr::strToInteger(value, static_cast<int>(size), bytes))
        return true;
    reportFailedWrite(command, "value " + value, place, because(fill("It doesn't fit into %1 bytes.", size)));
    return false;
}

} // namespace

void CMemwatch::userLevelCmd(const CTui*, const QString& command, QStringList arguments)
{
    if (!hasArea(command) || !hasOdict(command))
        return;
    CArguments read(command, arguments);
    const u32 level = read.number("user level", cNoUserLevel);
    if (!read.areGood())
        return;

    if (level == cNoUserLevel) {
        CTui::printColor(mBrightWhite, fill("Current User Level is %1.\n", mpOdict->userLevel()));
        return;
    }
    mpOdict->setUserLevel(static_cast<u16>(level));
    CTui::printColor(mBrightWhite, fill("User Level was set to %1.\n", mpOdict->userLevel()));
}

void CMemwatch::objectListCmd(const CTui*, const QString& command, QStringList arguments)
{
    if (!hasArea(command) || !hasOdict(command))
        return;
    CArguments read(command, arguments);
    const u32 odictNo = read.number("odict", 0);
    if (!read.areGood())
        return;

    CTui::printColor(mBrightWhite, fill("List Objects in ODICT %1:\n", odictNo));
    // A dictionary that can't be used gives its code in place of the first id, and again for that "object".
    int row = 0;
    for (u32 id = mpOdict->firstObjId(odictNo); id != cNoObject; id = mpOdict->nextObjId(odictNo, id)) {
        COdictEntry entry = {};
        const int result = mpOdict->getObject(odictNo, id, entry);
        if (result != 0) {
            CTui::printError(command,
                             fill("Failed to get definition of object %1 in odict %2", id, odictNo) + because(result));
            return;
        }
        if (row % 50 == 0) {
            CTui::printColor(CTui::ATTR_BRIGHT, CTui::COL_YELLOW, CTui::COL_BLACK,
                             "No.\tObject-ID\tShm\tBlock\tOffset\t\tObjUnit\tObjSize\tArrLen\tDimSize\tDimCnt\t"
                             "rPlugin\twPlugin\trLevel\twLevel\tvLevel\n");
        }
        const NObjectData::SObjectData& object = entry.object;
        CTui::printColor(mBrightWhite,
                         QString::asprintf("%4i\t0x%08x\t%s\t%u\t0x%08x\t%u\t%u\t%u\t%u\t%u\t%i\t%i\t%u\t%u\t%u\n",
                                           ++row, object.objectId, shmName(object.shmId).toLatin1().constData(),
                                           object.blockId, object.offset, object.unit, object.size, object.arrayLength,
                                           object.dimSize, object.dimCount, entry.readPlugin, entry.writePlugin,
                                           object.readLevel, object.writeLevel, object.visibleLevel));
    }
}

void CMemwatch::objectDefCmd(const CTui*, const QString& command, QStringList arguments)
{
    if (!hasArea(command) || !hasOdict(command))
        return;
    CArguments read(command, arguments);
    const u32 id = read.number("objectId");
    const u32 odictNo = read.number("odictNo", 0);
    if (!read.areGood())
        return;

    COdictEntry entry = {};
    const int result = mpOdict->getObject(odictNo, id, entry);
    if (result != 0) {
        CTui::printError(command,
                         fill("Failed to get definition of object %1 in odict %2", id, odictNo) + because(result));
        return;
    }
    const NObjectData::SObjectData& object = entry.object;
    const NUnits::SUnitInfo* const unit = NUnits::unitInfo(object.unit);
    CTui::color(mBrightWhite);
    CTui::print(fill("Definition of Objekt Id %1 in odict %2:\n", id, odictNo));
    CTui::print(fill("\tObject ID : 0x%1 ( %2 )\n", hex(object.objectId, 8), object.objectId));
    CTui::print(fill("\tUnit      : %1 ( %2 )\n", unit ? unit->name : "", object.unit));
    CTui::print(fill("\tSize      : %1,\tArray Len = %2\n", object.size, object.arrayLength));
    CTui::print("Access User Level :\n");
    CTui::print(fill("\tLevel read    : %1\n", object.readLevel));
    CTui::print(fill("\tLevel write   : %1\n", object.writeLevel));
    CTui::print(fill("\tLevel visible : %1\n", object.visibleLevel));
    CTui::print("Shared Memory information :\n");
    CTui::print(fill("\tSHM id    : %1 ( %2 )\n", hex(object.shmId, 8), shmName(object.shmId)));
    CTui::print(fill("\tBlock Id  : %1,\tOffset %2\n", object.blockId, object.offset));
    CTui::print("Dimension :\n");
    CTui::print(fill("\tDimCount  : %1\n", object.dimCount));
    CTui::print(fill("\tDimSize   : %1\n", object.dimSize));
    CTui::print("Plugins :\n");
    CTui::print(fill("\tRead      : %1\n", entry.readPlugin));
    CTui::print(fill("\tWrite     : %1\n", entry.writePlugin));
    CTui::color(mReset);
}

void CMemwatch::objectReadCmd(const CTui*, const QString& command, QStringList arguments)
{
    CArguments read(command, arguments);
    const u32 id = read.number("objectId");
    const u32 index = read.number("arraySubIndex", 0);
    const u32 dimIndex = read.number("dimIndex", 0);
    const u32 length = read.number("len", 4096);
    if (!read.areGood() || !hasOdict(command))
        return;

    // The user may ask for gigabytes; the object has what it has.
    COdictEntry entry = {};
    int result = mpOdict->getObject(0, id, entry);
    const u64 objectSize = u64 { entry.object.size } * entry.object.arrayLength;
    const u32 available = static_cast<u32>(std::min<u64>(length, objectSize));
    const auto buffer = std::make_unique<char[]>(available);
    if (result == 0)
        result = mpOdict->readObject(0, id, index, dimIndex, available, buffer.get());
    const QString from = place(id, "arraySubIndex", index, dimIndex);
    if (result < 0) {
        CTui::printError(command, fill("Failed to read %1 bytes from %2", length, from) + because(result));
        return;
    }
    CTui::printColor(mBrightWhite, fill("Read %1 bytes from %2\n", result, from));
    CTui::hexDump(buffer.get(), static_cast<unsigned long>(result), 0, {});
}

void CMemwatch::reportWrite(const QString& command, int result, QString what, const QString& place, const QString& end)
{
    if (result > 0) {
        what[0] = what[0].toUpper();
        CTui::printColor(mBrightWhite, what + " witten into " + place + end + '\n');
        return;
    }
    // No byte was moved when the object lies outside its block, or the plug-in that serves it isn't loaded.
    reportFailedWrite(command, what, place, result < 0 ? because(result) : because("Nothing was written."));
}

void CMemwatch::objectWriteCmd(const CTui*, const QString& command, QStringList arguments)
{
    CArguments read(command, arguments);
    const u32 id = read.number("objectId");
    const QString value = read.integer("data");
    const u32 index = read.number("arraySubIndex", 0);
    const u32 dimIndex = read.number("dimIndex", 0);
    if (!read.areGood() || !hasOdict(command))
        return;

    // The whole element and no more: behind it lies the next one. Texts get four bytes.
    const QString where = place(id, "arraySubIndex", index, dimIndex);
    COdictEntry entry = {};
    int result = mpOdict->getObject(0, id, entry);
    if (result == 0) {
        u64 bytes = 0;
        const u32 length = entry.object.size <= sizeof(bytes) ? entry.object.size : sizeof(u32);
        if (!fits(command, value, length, where, bytes))
            return;
        result = mpOdict->writeObject(0, id, index, dimIndex, length, &bytes);
    }
    reportWrite(command, result, "value " + value, where, "");
}

void CMemwatch::objectWriteBytesCmd(const CTui*, const QString& command, QStringList arguments)
{
    CArguments read(command, arguments);
    const u32 id = read.number("objectId");
    const QString value = read.integer("data");
    const u32 index = read.number("byteSubIndex", 0);
    const u32 dimIndex = read.number("dimIndex", 0);
    if (!read.areGood() || !hasOdict(command))
        return;

    // Four bytes, or what the object has left there. Where it has nothing, the dictionary says so.
    const QString where = place(id, "byteSubIndex", index, dimIndex);
    u32 rest = 0;
    COdictEntry entry = {};
    int result = mpOdict->getObject(0, id, entry);
    if (result == 0) {
        u64 bytes = 0;
        const u64 size = u64 { entry.object.size } * entry.object.arrayLength;
        const u32 length = index < size ? static_cast<u32>(std::min<u64>(size - index, sizeof(u32))) : sizeof(u32);
        if (!fits(command, value, length, where, bytes))
            return;
        result = mpOdict->writeObjectBytes(0, id, index, dimIndex, length, &bytes, rest);
    }
    reportWrite(command, result, "value " + value, where, fill(". Rest = %1", rest));
}

void CMemwatch::objectWriteStrCmd(const CTui*, const QString& command, QStringList arguments)
{
    CArguments read(command, arguments);
    const u32 id = read.number("objectId");
    const QString text = read.text("data");
    const u32 index = read.number("arraySubIndex", 0);
    const u32 dimIndex = read.number("dimIndex", 0);
    if (!read.areGood() || !hasOdict(command))
        return;

    u16 buffer[cShortestText / sizeof(u16)];
    CStr::toUtf16(text, buffer, sizeof(buffer));
    const int result = mpOdict->writeObject(0, id, index, dimIndex, sizeof(buffer), buffer);
    reportWrite(command, result, fill("string \"%1\"", text), place(id, "arraySubIndex", index, dimIndex), ".");
}

void CMemwatch::objectWriteCStrCmd(const CTui*, const QString& command, QStringList arguments)
{
    CArguments read(command, arguments);
    const u32 id = read.number("objectId");
    const QString text = read.text("data");
    const u32 index = read.number("arraySubIndex", 0);
    const u32 dimIndex = read.number("dimIndex", 0);
    if (!read.areGood() || !hasOdict(command))
        return;

    QByteArray bytes = text.toLatin1();
    COdictEntry entry = {};
    int result = mpOdict->getObject(0, id, entry);
    const u32 size = entry.object.size;
    if (size >= cShortestText && static_cast<u32>(bytes.size()) >= size)
        bytes.truncate(static_cast<int>(size) - 1); // behind it lies the next text
    if (result == 0)
        result = mpOdict->writeObject(0, id, index, dimIndex, static_cast<u32>(bytes.size()) + 1, bytes.data());
    reportWrite(command, result, fill("string \"%1\"", text), place(id, "arraySubIndex", index, dimIndex), ".");
}
