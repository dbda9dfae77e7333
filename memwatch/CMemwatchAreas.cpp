// The commands for areas of shared memory and their blocks.
#include "CMemwatch.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <optional>

#include "CArguments.h"

#include "Fill.h"
#include "z7tShm.h"

namespace {

// What the area "PILOAD" holds in its block: which plug-ins the libraries have loaded. They write it, we only read.
struct SPluginList {
    static constexpr u32 mcInitialized = 2;
    static constexpr i32 mcMaxNames = 64;

    u32 state;
    i32 count;
    char baseDirectory[192]; // texts end with a zero or with their field
    char names[mcMaxNames][64];
};
static_assert(sizeof(SPluginList) == 4296);

constexpr char cPluginArea[] = "PILOAD";
constexpr u32 cPluginBlock = 0x47110815;
constexpr const char* cPluginHeadings[] = {
    "List %1 ( SHM ): ",
    "List %1 ( ODICT ): ",
    "List %1 ( SHM debug ): ",
    "List %1 ( ODICT debug): ",
};
constexpr u32 cPluginListCount = std::size(cPluginHeadings);

template<size_t Size>
QString textOf(const char (&field)[Size])
{
    return QString::fromLocal8Bit(field, static_cast<int>(strnlen(field, Size)));
}

std::optional<SShmBlockInfo> findBlock(void* area, u32 blockId)
{
    const SShmBlockInfo block = shmMu_getBlockInfo(area, blockId);
    return block.id == blockId ? std::optional(block) : std::nullopt;
}

template<typename Visit>
void forEachBlock(void* area, Visit visit)
{
    for (u32 id = shmMu_getFirstblockId(area); id != SHM_NO_BLOCK; id = shmMu_getNextBlockId(area, id))
        if (const std::optional<SShmBlockInfo> block = findBlock(area, id)) // another program may have dropped it
            visit(*block);
}

u32 lengthOf(void* area)
{
    return shmMu_getSize(area) + shmMu_shmHdrSize();
}

} // namespace

bool CMemwatch::useArea(void* area)
{
    mpShmArea = area;
    mShmLength = area ? lengthOf(area) : 0;
    return area;
}

bool CMemwatch::cutRange(const QString& command, u32 offset, u32& size, const char* sizeName, u32 total,
                         const char* whole)
{
    if (offset > total) {
        CTui::printError(command, fill("The offset %1 exceeds the length of the %2 %3 !", offset, whole, total));
        return false;
    }
    if (size > total - offset) {
        size = total - offset;
        CTui::printColor(mBrightWhite,
                         fill("%1 is truncated to %2 bytes, which is the end of the %3.\n", sizeName, size, whole));
    }
    return true;
}

void CMemwatch::createCmd(const CTui*, const QString& command, QStringList arguments)
{
    CArguments read(command, arguments);
    const QString name = read.text("SHM-Name");
    const u32 size = read.number("SHM-Size", 0x100000);
    const u32 flags = read.number("flags", 0);
    if (!read.areGood())
        return;

    if (!useArea(shmMu_initialize(name.toLocal8Bit().constData(), size, flags))) {
        CTui::printError(QString(), fill("Cannot create shm area \"%1\"!", name));
        return;
    }
    CTui::printColor(mBrightWhite, fill("Shm area \"%1\" successfully created! Length = %2 bytes. Flags = %3\n", name,
                                        mShmLength, hex(shmMu_shmFlags(mpShmArea), 8)));
}

void CMemwatch::openCmd(const CTui*, const QString& command, QStringList arguments)
{
    CArguments read(command, arguments);
    const QString name = read.text("SHM-Name");
    if (!read.areGood())
        return;

    if (!useArea(shm_getHandleByName(name.toLocal8Bit().constData()))) {
        CTui::printError(QString(), fill("Cannot open shm area \"%1\"!", name));
        return;
    }
    CTui::printColor(mBrightWhite, fill("Shm area \"%1\" successfully opened! Length = %2 bytes.\n", name, mShmLength));
}

void CMemwatch::infoCmd(const CTui*, const QString& command, QStringList arguments)
{
    if (!hasArea(command))
        return;
    CArguments read(command, arguments);
    const u32 blockId = read.number("block", SHM_NO_BLOCK);
    if (!read.areGood())
        return;

    const u32 areaId = shmMu_shmId(mpShmArea);
    CTui::color(mBrightWhite);
    CTui::print(fill("Info for Shared Memory Area at 0x%1:\n", hex(mpShmArea, 8)));
    CTui::print(fill("  ShmName:        \"%1\"\n", shmName(areaId)));
    CTui::print(fill("  ShmId :         0x%1\n", hex(areaId, 8)));
    CTui::print(fill("  Flags:          0x%1\n", hex(shmMu_shmFlags(mpShmArea), 8)));
    CTui::print(fill("  Created by PID: %1\n", shmMu_shmCreaterPid(mpShmArea)));
    CTui::print(fill("  No. of blocks:  %1\n", shmMu_countBlocks(mpShmArea)));
    CTui::print(fill("  Total Size :    %1 bytes\n", lengthOf(mpShmArea)));
    CTui::print(fill("  Total used :    %1 bytes\n", shmMu_usedSize(mpShmArea)));
    CTui::print(fill("  Total Free :    %1 bytes\n", shmMu_freeSize(mpShmArea)));

    if (const std::optional<SShmBlockInfo> block = findBlock(mpShmArea, blockId)) {
        const u32 dataOffset = block->headerOffset + getShmBlockHdrSize();
        CTui::print(fill("\nInfo for SHM Block Id %1:\n", block->id));
        CTui::print(fill("  Data size :    %1 bytes\n", block->size));
        CTui::print(fill("  Hdr address :  0x%1\n", hex(block->header, 8)));
        CTui::print(fill("  Hdr offset :   0x%1\n", QString::number(block->headerOffset, 16)));
        CTui::print(fill("  Data address : 0x%1\n", hex(static_cast<char*>(mpShmArea) + dataOffset, 8)));
        CTui::print(fill("  Data offset :  0x%1\n", QString::number(dataOffset, 16)));
    } else if (blockId != SHM_NO_BLOCK) {
        CTui::printError(command, fill("Block index %1 not found !", blockId));
    }
    CTui::color(mReset);
}

void CMemwatch::dumpCmd(const CTui*, const QString& command, QStringList arguments)
{
    if (!hasArea(command))
        return;
    CArguments read(command, arguments);
    const u32 offset = read.number("offset");
    u32 size = read.number("size");
    if (!read.areGood() || !cutRange(command, offset, size, "Length", mShmLength, "SHM area"))
        return;
    QList<CTui::SColorRule> rules;
    addShmAreaRules(mpShmArea, rules);
    CTui::hexDump(mpShmArea, size, offset, rules);
}

void CMemwatch::resetCmd(const CTui*, const QString& command, QStringList)
{
    if (!hasArea(command))
        return;
    if (const int status = shmMu_reset(mpShmArea)) {
        CTui::printError(command, fill("Failed to reset the SHM area ! Status = %1 (\"%2\")", shmErrorStr(status),
                                       shmErrorText(status)));
        return;
    }
    CTui::printColor(mBrightWhite, "SHM area was reseted.\n");
}

void CMemwatch::memSetCmd(const CTui*, const QString& command, QStringList arguments)
{
    if (!hasArea(command))
        return;
    CArguments read(command, arguments);
    const u32 pattern = read.number("pattern", 0);
    const u32 offset = read.number("offset", 0);
    u32 size = read.number("size", mShmLength);
    if (!read.areGood() || !cutRange(command, offset, size, "Size", mShmLength, "SHM area"))
        return;

    CTui::printColor(mBrightWhite,
                     fill("Initializing %1 bytes from ofsset %2 with pattern 0x%3\n", size, offset, hex(pattern, 8)));
    memsetPatternX(static_cast<char*>(mpShmArea) + offset, size, &pattern, sizeof(pattern));
}

void CMemwatch::listBlocksCmd(const CTui*, const QString& command, QStringList)
{
    if (!hasArea(command))
        return;

    CTui::color(mBrightWhite);
    CTui::print("List of allocated blocks in this SHM area:\n"
                "Number:   Block-ID (hex/dec):       Offset (hex/dec):         Size (hex/dec):           "
                "Data offset:\n");
    int number = 0;
    forEachBlock(mpShmArea, [&number](const SShmBlockInfo& block) {
        CTui::print(QString::asprintf("%6i:   0x%08x  %10u    0x%08x  %10u    0x%08x  %10u    %08x\n", ++number,
                                      block.id, block.id, block.headerOffset, block.headerOffset, block.size,
                                      block.size, block.headerOffset + getShmBlockHdrSize()));
    });
    CTui::color(mReset);
}

void CMemwatch::countBlocksCmd(const CTui*, const QString& command, QStringList)
{
    if (!hasArea(command))
        return;
    CTui::printColor(mBrightWhite, fill("There are %1 blocks in the SHM area.\n", shmMu_countBlocks(mpShmArea)));
}

void CMemwatch::allocBlockCmd(const CTui*, const QString& command, QStringList arguments)
{
    if (!hasArea(command))
        return;
    CArguments read(command, arguments);
    const u32 id = read.number("id");
    const u32 size = read.number("size");
    const u32 pattern = read.number("size", 0);
    if (!read.areGood())
        return;

    void* const data = shmMu_allocBlock(mpShmArea, id, size);
    if (!data) {
        CTui::printError(command, fill("Could not allocate %1 Bytes !", size));
        return;
    }
    CTui::printColor(mBrightWhite, fill("%1 bytes successfully allocated for block %2.\n", size, id));
    CTui::printColor(mBrightWhite, fill("Initializing with pattern 0x%1\n", hex(pattern, 8)));
    memsetPatternX(data, size, &pattern, sizeof(pattern));
}

void CMemwatch::dumpBlockCmd(const CTui*, const QString& command, QStringList arguments)
{
    if (!hasArea(command))
        return;
    CArguments read(command, arguments);
    const u32 id = read.number("id");
    const u32 offset = read.number("offset", 0);
    u32 length = read.number("len", 4096);
    if (!read.areGood())
        return;

    const std::optional<SShmBlockInfo> block = findBlock(mpShmArea, id);
    if (!block) {
        CTui::printError(command, fill("Block with id %1 not found !", id));
        return;
    }
    if (!cutRange(command, offset, length, "Length", block->size + getShmBlockHdrSize(), "block"))
        return;
    QList<CTui::SColorRule> rules;
    addShmBlockRules(0, rules);
    CTui::hexDump(block->header, length, offset, rules);
}

void CMemwatch::readBlockCmd(const CTui*, const QString& command, QStringList arguments)
{
    if (!hasArea(command))
        return;
    CArguments read(command, arguments);
    const u32 id = read.number("id");
    const u32 offset = read.number("offset", 0);
    const u32 length = read.number("len", 4096);
    if (!read.areGood())
        return;

    // The user may ask for gigabytes; the block has what it has.
    const std::optional<SShmBlockInfo> block = findBlock(mpShmArea, id);
    const u32 available = std::min(length, block ? block->size : 0);
    const auto buffer = std::make_unique<char[]>(available);
    const int count = shm_readBlock(mpShmArea, id, offset, available, buffer.get());
    if (count < 0) {
        CTui::printError(command, fill("Failed to read %1 bytes from block %2 ! Status = %3 (\"%4\")", length, id,
                                       shmErrorStr(count), shmErrorText(count)));
        return;
    }
    CTui::printColor(mBrightWhite, fill("%1 bytes are read from block %2 starting at offset %3.\n", count, id, offset));
    CTui::hexDump(buffer.get(), static_cast<unsigned long>(count), 0, {});
}

void CMemwatch::piList(const CTui*, const QString& command, QStringList)
{
    void* const area = shm_getHandleByName(cPluginArea);
    if (!area) {
        CTui::printError(command, fill("Failed to open SHM Area %1", cPluginArea));
        return;
    }
    const auto* lists =
        static_cast<const SPluginList*>(shmMu_probeBlock(area, cPluginBlock, cPluginListCount * sizeof(SPluginList)));
    if (!lists) {
        CTui::printError(command, fill("Failed to find SHM block %1.", cPluginBlock));
        return;
    }

    CTui::color(mBrightWhite);
    CTui::print(fill("There are %1 lists of loaded plugins in the %2 SHM Area:\n", cPluginListCount, cPluginArea));
    for (u32 i = 0; i < cPluginListCount; ++i) {
        const SPluginList& list = lists[i];
        CTui::print(fill(cPluginHeadings[i], i));
        if (list.state != SPluginList::mcInitialized) {
            CTui::print("Not initialized yet !!!\n");
            continue;
        }
        const i32 count = list.count;
        CTui::print(fill("There are %1 Plugins in base dir %2\n", count, textOf(list.baseDirectory)));
        for (i32 name = 0; name < std::min(count, SPluginList::mcMaxNames); ++name)
            CTui::print(fill("    %1\n", textOf(list.names[name])));
    }
    CTui::color(mReset);
}

// The fields of the headers in bright and normal colour by turns.
void CMemwatch::addShmAreaRules(void* area, QList<CTui::SColorRule>& rules)
{
    unsigned long offset = 0;
    CTui::eTextAttr attribute = CTui::ATTR_BRIGHT;
    for (const unsigned long size : { 4, 4, 4, 4, 4, 8, 84, 136, 4, 4 }) {
        rules.append({ offset, size, attribute, CTui::COL_GREEN, CTui::COL_BLACK });
        offset += size;
        attribute = attribute == CTui::ATTR_BRIGHT ? CTui::ATTR_NORMAL : CTui::ATTR_BRIGHT;
    }
    forEachBlock(area, [&rules](const SShmBlockInfo& block) { addShmBlockRules(block.headerOffset, rules); });
}

void CMemwatch::addShmBlockRules(u32 headerOffset, QList<CTui::SColorRule>& rules)
{
    for (u32 word = 0; word < 8; ++word) {
        rules.append({ headerOffset + 4UL * word, 4, word % 2 == 0 ? CTui::ATTR_BRIGHT : CTui::ATTR_NORMAL,
                       CTui::COL_CYAN, CTui::COL_BLACK });
    }
}

void CMemwatch::memsetPatternX(void* destination, u32 size, const void* pattern, u32 patternSize)
{
    char* const bytes = static_cast<char*>(destination);
    for (u64 done = 0; done < size; done += patternSize)
        std::memcpy(bytes + done, pattern, std::min<u64>(patternSize, size - done));
}
