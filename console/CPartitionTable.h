// Checks the partition table of a block device, and repairs one that was made for a device of another size.
#pragma once

#include "z7Export.h"

#include <QString>

class ICLogfile;

// It works on the caller's buffers only; reading and writing the device is the caller's business:
//
//   sector 0          protective MBR            |
//   sector 1          GPT header                | partTableSectors(), the buffer of the constructor
//   sectors 2 to 33   GPT partition entries     |
//   ...
//   last 33 sectors   backup entries and header | backupPartTableSectors(), from backupGptSektor() on
//
// The last device sector is the number of sectors of the device minus 1.
class Z7_EXPORT CPartitionTable
{
public:
    enum EPartType { E_None = 0, E_Mbr = 1, E_Gpt = 2 };

    // Buffer and log stay the caller's and must outlive the object; the log is required.
    CPartitionTable(char* buffer, unsigned long long bufferSize, ICLogfile* log);

    QString error() const { return mError; } // the most recent one, "All Ok" when there was none
    int partType() const { return mPartType; }
    unsigned long long lastUsedSector() const { return mLastUsedSector; } // of all partitions, 0 when there are none

    unsigned long long sectorSize() const { return 512; }
    unsigned long long partTableSectors() const { return 34; }
    unsigned long long backupPartTableSectors() const { return 33; }

    // Only a GPT can be checked and repaired; other tables are refused.
    bool checkPmbrAndBackupGprPosition(unsigned long long lastDeviceSector);
    bool repairPmbrAndBackupGprPosition(unsigned long long lastDeviceSector);

    // Where the backup GPT begins; the highest number there is when the table names no place for one.
    unsigned long long backupGptSektor() const;
    bool checkBackupGpt(const char* buffer, unsigned long long bufferSize);

private:
    bool checkForGpt();
    bool checkForMbr();
    bool checkGptHdrChecksum(const QString& name, const char* header, const char* entries,
                             unsigned long long entriesSize);
    bool isGpt();
    bool fail(const QString& error);

    QString mError = QStringLiteral("All Ok");
    int mPartType = E_None;
    unsigned long long mLastUsedSector = 0;
    char* const mpBuffer;
    ICLogfile* const mpLogfile;
};
