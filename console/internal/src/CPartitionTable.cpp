#include "CPartitionTable.h"

#include "CMath.h"
#include "CStr.h"
#include "Fill.h"
#include "ICLogfile.h"
#include "PartitionRecords.h"

#include <algorithm>
#include <array>
#include <limits>

namespace {

constexpr u64 cBytesOfASector = 512;
constexpr u64 cBytesOfTheTable = 34 * cBytesOfASector;
constexpr u64 cBytesOfTheBackup = 33 * cBytesOfASector;
constexpr u64 cBytesOfTheEntries = 32 * cBytesOfASector;
constexpr u64 cSectorsOfTheBackup = 33;
constexpr u32 cMaxMbrSector = std::numeric_limits<u32>::max();

constexpr int cMbrEntries = 4;
constexpr int cMbrEntriesAt = 446;
constexpr int cMbrSignatureAt = 510;
constexpr int cHeaderAt = 512;
constexpr int cEntriesAt = 1024;
constexpr int cBackupHeaderAt = 32 * 512;
constexpr u32 cMinHeaderSize = offsetof(GptHeader, rest);

char* mbrEntryAt(char* buffer, int number)
{
    return buffer + cMbrEntriesAt + (number - 1) * static_cast<int>(sizeof(MbrEntry));
}

bool hasGptSignature(const char* header)
{
    return std::memcmp(header, "EFI PART", 8) == 0;
}

// The header size must have been checked.
u32 headerCrc(GptHeader header)
{
    header.headerCrc = 0;
    return CMath::crc32(&header, static_cast<int>(header.headerSize));
}

} // namespace

CPartitionTable::CPartitionTable(char* buffer, unsigned long long bufferSize, ICLogfile* log)
    : mpBuffer(buffer), mpLogfile(log)
{
    if (bufferSize < cBytesOfTheTable) {
        mError = fill("Not Enough Data. %1 Bytes are given but GPT size is %2 Bytes.", bufferSize, cBytesOfTheTable);
        return;
    }
    if (checkForGpt())
        mPartType = E_Gpt;
    else if (checkForMbr())
        mPartType = E_Mbr;
}

bool CPartitionTable::fail(const QString& error)
{
    mError = error;
    logText(mpLogfile, "Error : " + error);
    return false;
}

bool CPartitionTable::checkForGpt()
{
    if (!hasGptSignature(mpBuffer + cHeaderAt))
        return false;
    if (!checkGptHdrChecksum("Primary", mpBuffer + cHeaderAt, mpBuffer + cEntriesAt, cBytesOfTheEntries))
        return false;

    const auto header = readRecord<GptHeader>(mpBuffer + cHeaderAt);
    if (header.entriesSector != 2) {
        return fail(
            fill("First GPT partition entry starts at sector %1 but should start at sector 2.", header.entriesSector));
    }
    if (header.entrySize != sizeof(GptEntry))
        return fail(fill("Size of GPT partition entry is %1 but should be %2.", header.entrySize, sizeof(GptEntry)));
    logText(mpLogfile, eTraceItems, "Searching for GPT partitions:");
    for (u32 i = 0; i < header.entries; ++i) {
        const auto entry = readRecord<GptEntry>(mpBuffer + cEntriesAt + i * sizeof(GptEntry));
        if (!entry.isUsed())
            continue;
        logText(mpLogfile, eTraceItems,
                fill("  Partition %1 : First sector = %2, Last Sector = %3, Name = %4", i + 1, entry.firstSector,
                     entry.lastSector, CStr::fromUtf16(entry.name, sizeof entry.name)));
        mLastUsedSector = std::max(mLastUsedSector, entry.lastSector);
    }
    return true;
}

bool CPartitionTable::checkForMbr()
{
    if (readRecord<u16>(mpBuffer + cMbrSignatureAt) != 0xAA55)
        return false;
    logText(mpLogfile, eTraceItems, "Searching for MBR partitions:");
    for (int i = 1; i <= cMbrEntries; ++i) {
        const auto entry = readRecord<MbrEntry>(mbrEntryAt(mpBuffer, i));
        if (!entry.isUsed())
            continue;
        mLastUsedSector = std::max<u64>(mLastUsedSector, entry.lastSector());
        mpLogfile->printf(eTraceItems, "  Partition %i : First sector = %u, Last Sector = %u.", i, entry.firstSector,
                          entry.lastSector());
    }
    return true;
}

// The sizes in the header come from the device: they are tested before anything is read by them.
bool CPartitionTable::checkGptHdrChecksum(const QString& name, const char* headerSector, const char* entries,
                                          unsigned long long entriesSize)
{
    const auto header = readRecord<GptHeader>(headerSector);
    if (header.headerSize < cMinHeaderSize || header.headerSize > sizeof(GptHeader)) {
        return fail(fill("%1 GPT header has a size of %2 Bytes but should have %3 to %4.", name, header.headerSize,
                         cMinHeaderSize, sizeof(GptHeader)));
    }
    const u32 crc = headerCrc(header);
    if (crc != header.headerCrc) {
        return fail(fill("%1 GPT header CRC is wrong. Calculated CRC is %2 but CRC in header is %3.", name, crc,
                         header.headerCrc));
    }
    const u64 usedSize = u64 { header.entries } * header.entrySize;
    if (usedSize > entriesSize) {
        return fail(
            fill("%1 GPT partition table has %2 Bytes but only %3 Bytes are supported.", name, usedSize, entriesSize));
    }
    const u32 entriesCrc = CMath::crc32(entries, static_cast<int>(usedSize));
    if (entriesCrc != header.entriesCrc) {
        return fail(fill("%1 GPT partition tabe CRC is wrong. Calculated CRC is %2 but CRC in header is %3.", name,
                         entriesCrc, header.entriesCrc));
    }
    return true;
}

bool CPartitionTable::isGpt()
{
    return mPartType == E_Gpt || fail("Only a valid GPT can be fitted to a device, and the given sectors hold none.");
}

bool CPartitionTable::checkPmbrAndBackupGprPosition(unsigned long long last)
{
    if (!isGpt())
        return false;
    u32 end = 0;
    for (int i = 1; i <= cMbrEntries; ++i) {
        const auto entry = readRecord<MbrEntry>(mbrEntryAt(mpBuffer, i));
        if (!entry.isUsed())
            continue;
        mpLogfile->printf(eTraceDebug, "PMBR : Partition %i First sector = %u, Last Sector = %u.", i, entry.firstSector,
                          entry.lastSector());
        end = std::max(end, entry.lastSector());
    }

    bool good = true;
    if (last > cMaxMbrSector && end != cMaxMbrSector) {
        good = fail(fill("Device is bigger than 2.1 TB. Protective MBR ends at sector %1 but max MBR sector is %2.",
                         end, cMaxMbrSector));
    }
    if (last <= cMaxMbrSector && end != last)
        good = fail(fill("Protective MBR ends at sector %1 but Device end is sector %2.", end, last));
    const auto header = readRecord<GptHeader>(mpBuffer + cHeaderAt);
    if (header.backupSector != last) {
        good =
            fail(fill("Backup GPT header at sector %1 is not the last device sector %2.", header.backupSector, last));
    }
    const u64 lastUsable = last - std::min(last, cSectorsOfTheBackup);
    if (header.lastUsableSector != lastUsable) {
        good = fail(fill("Last usable sector for partitions is %1 but should be %2 ( last device sector - %3 ).",
                         header.lastUsableSector, lastUsable, cSectorsOfTheBackup));
    }
    return good;
}

bool CPartitionTable::repairPmbrAndBackupGprPosition(unsigned long long last)
{
    if (!isGpt())
        return false;
    constexpr u64 cHighestSector = std::numeric_limits<u64>::max() - cSectorsOfTheBackup - 1;
    if (mLastUsedSector > cHighestSector || last > cHighestSector)
        return fail(fill("There is no device with a sector %1.", std::max(mLastUsedSector, last)));
    if (mLastUsedSector + cSectorsOfTheBackup > last) {
        return fail(fill("Device is too small. %1 sectors are needed for partitions and backup GPT but device hat "
                         "only %2 sectors.",
                         mLastUsedSector + cSectorsOfTheBackup + 1, last + 1));
    }

    std::array<MbrEntry, cMbrEntries> entries;
    for (int i = 1; i <= cMbrEntries; ++i)
        entries[i - 1] = readRecord<MbrEntry>(mbrEntryAt(mpBuffer, i));
    const auto used =
        std::count_if(entries.begin(), entries.end(), [](const MbrEntry& entry) { return entry.isUsed(); });
    bool isProtected = false;
    for (int i = 1; i <= cMbrEntries; ++i) {
        MbrEntry& entry = entries[i - 1];
        // Besides the protective entry a hybrid MBR repeats real partitions. Those stay as they are.
        if (!entry.isUsed() || (used > 1 && entry.type != MbrEntry::cProtective))
            continue;
        isProtected = true;
        if (last > cMaxMbrSector) {
            if (entry.sectors == cMaxMbrSector)
                continue;
            entry.sectors = cMaxMbrSector;
            mpLogfile->printf("PMBR Partition %i : Setting LBA sector count to MBR max = %u", i, entry.sectors);
        } else {
            if (entry.lastSector() == last)
                continue;
            if (entry.firstSector > last) {
                return fail(fill("PMBR Partition %1 starts at sector %2 behind the device end %3.", i,
                                 entry.firstSector, last));
            }
            entry.sectors = static_cast<u32>(last) - entry.firstSector + 1;
            mpLogfile->printf("PMBR Partition %i : Setting LBA sector count to  device end = %u", i, entry.sectors);
        }
    }

    if (!isProtected)
        return fail("The MBR has no partition that protects the GPT.");

    auto header = readRecord<GptHeader>(mpBuffer + cHeaderAt);
    if (header.backupSector != last) {
        header.backupSector = last;
        mpLogfile->printf("GPT header : Setting backup GPT header to %llu", last);
    }
    if (header.lastUsableSector != last - cSectorsOfTheBackup) {
        header.lastUsableSector = last - cSectorsOfTheBackup;
        mpLogfile->printf("GPT header : Setting last usable sector to %llu", header.lastUsableSector);
    }
    header.headerCrc = headerCrc(header);

    for (int i = 1; i <= cMbrEntries; ++i)
        writeRecord(mbrEntryAt(mpBuffer, i), entries[i - 1]);
    writeRecord(mpBuffer + cHeaderAt, header);
    return true;
}

unsigned long long CPartitionTable::backupGptSektor() const
{
    constexpr u64 cNowhere = std::numeric_limits<u64>::max();
    if (mPartType != E_Gpt)
        return cNowhere;
    const auto header = readRecord<GptHeader>(mpBuffer + cHeaderAt);
    return header.backupSector >= cSectorsOfTheBackup ? header.backupSector - (cSectorsOfTheBackup - 1) : cNowhere;
}

bool CPartitionTable::checkBackupGpt(const char* buffer, unsigned long long bufferSize)
{
    if (bufferSize < cBytesOfTheBackup) {
        return fail(fill("Not Enough Data. %1 Bytes are given but Backup GPT size is %2 Bytes.", bufferSize,
                         cBytesOfTheBackup));
    }
    if (!hasGptSignature(buffer + cBackupHeaderAt))
        return fail("Signature \"EFI PART\" is missing in Backup GPT table.");
    return checkGptHdrChecksum("Backup", buffer + cBackupHeaderAt, buffer, cBytesOfTheEntries);
}
