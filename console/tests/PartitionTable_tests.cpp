// Partition tables of disk images, and their repair for a larger device.
#include "CMath.h"
#include "CPartitionTable.h"
#include "TestLog.h"
#include "TestTools.h"
#include "internal/src/PartitionRecords.h"

#include <fstream>
#include <functional>
#include <gmock/gmock.h>
#include <memory>

using testing::HasSubstr;

namespace {

constexpr char cImage[] = "/tmp/image";
constexpr u64 cSectorsOfTheImage = 16384;
constexpr u64 cSectorsOfTheDevice = 40960;
constexpr u64 cLastSector = cSectorsOfTheDevice - 1;

const std::unique_ptr<ICLogfile> cNoLog(ICLogfile::createLogfile(ICLogfile::E_NullLog, "", 0));

std::string readSectors(u64 first, u64 count)
{
    std::ifstream file(cImage, std::ios::binary);
    std::string sectors(count * 512, '\0');
    file.seekg(static_cast<std::streamoff>(first * 512))
        .read(sectors.data(), static_cast<std::streamsize>(count * 512));
    return sectors;
}

void writeSectors(u64 first, const std::string& sectors)
{
    std::fstream file(cImage, std::ios::binary | std::ios::in | std::ios::out);
    file.seekp(static_cast<std::streamoff>(first * 512))
        .write(sectors.data(), static_cast<std::streamsize>(sectors.size()));
}

constexpr char cWithSgdisk[] = "sgdisk -n 1:2048:4095 -n 2:8192:12287 ";
constexpr char cWithSfdisk[] =
    "printf '%b' 'label: gpt\\n start=2048, size=2048, name=\"50%s%n\"\\n start=8192, size=4096' "
    "| sfdisk -q ";

// An image of 8 MB with two partitions, the higher one ending at sector 12287, written to a device of 20 MB.
std::string tableOfACopiedImage(const std::string& make = cWithSfdisk)
{
    const Outcome made = run("rm -f /tmp/image; truncate -s 8M /tmp/image && " + make + cImage);
    EXPECT_EQ(made.exitCode, 0) << made.output;
    EXPECT_EQ(run("truncate -s 20M /tmp/image").exitCode, 0);
    return readSectors(0, 34);
}

void renewCrc(GptHeader& header)
{
    header.headerCrc = 0;
    header.headerCrc = CMath::crc32(&header, static_cast<int>(header.headerSize));
}

// Changes the header and makes its checksum right again.
void changeHeader(std::string& table, const std::function<void(GptHeader&)>& change)
{
    auto header = readRecord<GptHeader>(&table[512]);
    change(header);
    if (header.headerSize <= 512)
        renewCrc(header);
    writeRecord(&table[512], header);
}

void changeFirstEntry(std::string& table, const std::function<void(GptEntry&)>& change)
{
    auto entry = readRecord<GptEntry>(&table[1024]);
    change(entry);
    writeRecord(&table[1024], entry);
    changeHeader(table, [&](GptHeader& header) { header.entriesCrc = CMath::crc32(&table[1024], 128 * 128); });
}

// What the user of the class does after a repair: the backup goes to the new end of the device.
void writeRepairedTable(const std::string& table, u64 backupSector)
{
    writeSectors(0, table);
    auto header = readRecord<GptHeader>(&table[512]);
    std::swap(header.ownSector, header.backupSector);
    header.entriesSector = backupSector;
    renewCrc(header);
    std::string backup = table.substr(1024) + std::string(512, '\0');
    writeRecord(&backup[32 * 512], header);
    writeSectors(backupSector, backup);
}

} // namespace

TEST(PartitionTable, OfAnImageFitsALargerDeviceAfterTheRepair)
{
    for (const char* make : { cWithSgdisk, cWithSfdisk }) {
        std::string table = tableOfACopiedImage(make);
        CPartitionTable partitions(table.data(), table.size(), cNoLog.get());
        EXPECT_EQ(partitions.partType(), CPartitionTable::E_Gpt) << partitions.error().toStdString();
        EXPECT_EQ(partitions.lastUsedSector(), 12287u);
        std::string oldBackup = readSectors(partitions.backupGptSektor(), 33);
        EXPECT_TRUE(partitions.checkBackupGpt(oldBackup.data(), oldBackup.size())) << partitions.error().toStdString();

        EXPECT_TRUE(partitions.checkPmbrAndBackupGprPosition(cSectorsOfTheImage - 1))
            << partitions.error().toStdString();
        EXPECT_FALSE(partitions.checkPmbrAndBackupGprPosition(cLastSector));
        EXPECT_TRUE(partitions.repairPmbrAndBackupGprPosition(cLastSector));
        EXPECT_TRUE(partitions.checkPmbrAndBackupGprPosition(cLastSector));
        EXPECT_EQ(partitions.backupGptSektor(), cLastSector - 32);

        writeRepairedTable(table, partitions.backupGptSektor());
        EXPECT_THAT(run("sgdisk -v /tmp/image").output, HasSubstr("No problems found."));
        const Outcome verified = run("sfdisk --verify /tmp/image");
        EXPECT_EQ(verified.exitCode, 0);
        EXPECT_THAT(verified.output, HasSubstr("No errors detected."));
    }
}

TEST(PartitionTable, ListsTheNamesOfPartitionsAsTheyAre)
{
    std::string table = tableOfACopiedImage();
    const TestLog log(0x8);
    const CPartitionTable partitions(table.data(), table.size(), log.get());
    EXPECT_THAT(log.text(), HasSubstr("  Partition 1 : First sector = 2048, Last Sector = 4095, Name = 50%s%n\n"));
}

TEST(PartitionTable, LeavesTheOtherPartitionsOfAHybridMbrAlone)
{
    std::string table = tableOfACopiedImage(cWithSgdisk + std::string("-h 1:EE "));
    const auto entries = [&] {
        std::vector<MbrEntry> all;
        for (int at = 446; at < 510; at += 16)
            all.push_back(readRecord<MbrEntry>(&table[static_cast<size_t>(at)]));
        return all;
    };
    const auto before = entries();
    CPartitionTable partitions(table.data(), table.size(), cNoLog.get());
    EXPECT_TRUE(partitions.repairPmbrAndBackupGprPosition(cLastSector));
    const auto after = entries();
    int real = 0;
    for (size_t i = 0; i < before.size(); ++i) {
        if (before[i].isUsed() && before[i].type == MbrEntry::cProtective) {
            EXPECT_EQ(after[i].lastSector(), cLastSector);
        } else {
            real += before[i].isUsed();
            EXPECT_EQ(after[i].sectors, before[i].sectors);
        }
    }
    EXPECT_EQ(real, 1);
}

TEST(PartitionTable, RefusesToRepairWhatItCannotTrust)
{
    const u64 highest = ~u64 { 0 };
    const struct {
        const char* what;
        std::function<void(std::string&)> damage;
        u64 lastDeviceSector;
        const char* error;
    } cases[] = {
        { "short buffer", [](std::string& table) { table.pop_back(); }, cLastSector, "Only a valid GPT" },
        { "plain MBR", [](std::string& table) { table[512] = 'X'; }, cLastSector, "Only a valid GPT" },
        { "wrong checksum", [](std::string& table) { table[520]++; }, cLastSector, "Only a valid GPT" },
        { "tiny header", [](std::string& table) { changeHeader(table, [](auto& h) { h.headerSize = 91; }); },
          cLastSector, "Only a valid GPT" },
        { "huge header", [](std::string& table) { changeHeader(table, [](auto& h) { h.headerSize = 513; }); },
          cLastSector, "Only a valid GPT" },
        { "endless entries", [](std::string& table) { changeHeader(table, [](auto& h) { h.entries = 0x80000001; }); },
          cLastSector, "Only a valid GPT" },
        { "no protective partition", [](std::string& table) { table.replace(446, 64, 64, '\0'); }, cLastSector,
          "The MBR has no partition that protects the GPT." },
        { "partition at the end of all numbers",
          [&](std::string& table) { changeFirstEntry(table, [&](auto& e) { e.lastSector = highest - 5; }); },
          cLastSector, "There is no device with a sector 18446744073709551610." },
        { "device at the end of all numbers", [](std::string&) {}, highest, "There is no device with a sector" },
        { "device one sector too small", [](std::string&) {}, 12287 + 32,
          "Device is too small. 12321 sectors are needed for partitions and backup GPT but device hat only 12320 "
          "sectors." },
    };
    const std::string good = tableOfACopiedImage();
    for (const auto& [what, damage, lastDeviceSector, error] : cases) {
        std::string table = good;
        damage(table);
        table.shrink_to_fit();
        const std::string before = table;
        CPartitionTable partitions(table.data(), table.size(), cNoLog.get());
        EXPECT_FALSE(partitions.repairPmbrAndBackupGprPosition(lastDeviceSector)) << what;
        EXPECT_THAT(partitions.error().toStdString(), HasSubstr(error)) << what;
        EXPECT_EQ(table, before) << what;
    }
}

TEST(PartitionTable, CoversADeviceBeyondTheReachOfAnMbr)
{
    std::string table = tableOfACopiedImage();
    CPartitionTable partitions(table.data(), table.size(), cNoLog.get());
    const u64 last = u64 { 1 } << 33;
    EXPECT_TRUE(partitions.repairPmbrAndBackupGprPosition(last));
    EXPECT_TRUE(partitions.checkPmbrAndBackupGprPosition(last)) << partitions.error().toStdString();
    EXPECT_EQ(readRecord<MbrEntry>(&table[446]).sectors, 0xFFFFFFFFu);
    EXPECT_EQ(partitions.backupGptSektor(), last - 32);
}
