// The commands of memwatch: they show and change shared memory, its blocks and the objects of the dictionary.
//
// All of them work on the current area, the one that was opened or created last, or on the dictionary. What they change
// is changed at once and without any lock, while the machine works with the same memory.
#pragma once

#include <QList>
#include <QStringList>

#include "CTui.h"
#include "NTypes.h"

class ICTargetOdict;

class CMemwatch
{
public:
    static ICTargetOdict* mpOdict; // belongs to main()

    // Opens the area "GLOBAL" and registers the commands.
    static void addCommands(CTui& tui);

private:
    // CMemwatchAreas.cpp
    static void createCmd(const CTui*, const QString& command, QStringList arguments);
    static void openCmd(const CTui*, const QString& command, QStringList arguments);
    static void infoCmd(const CTui*, const QString& command, QStringList arguments);
    static void dumpCmd(const CTui*, const QString& command, QStringList arguments);
    static void resetCmd(const CTui*, const QString& command, QStringList arguments);
    static void memSetCmd(const CTui*, const QString& command, QStringList arguments);
    static void listBlocksCmd(const CTui*, const QString& command, QStringList arguments);
    static void countBlocksCmd(const CTui*, const QString& command, QStringList arguments);
    static void allocBlockCmd(const CTui*, const QString& command, QStringList arguments);
    static void dumpBlockCmd(const CTui*, const QString& command, QStringList arguments);
    static void readBlockCmd(const CTui*, const QString& command, QStringList arguments);
    static void piList(const CTui*, const QString& command, QStringList arguments);

    // CMemwatchObjects.cpp
    static void userLevelCmd(const CTui*, const QString& command, QStringList arguments);
    static void objectListCmd(const CTui*, const QString& command, QStringList arguments);
    static void objectDefCmd(const CTui*, const QString& command, QStringList arguments);
    static void objectReadCmd(const CTui*, const QString& command, QStringList arguments);
    static void objectWriteCmd(const CTui*, const QString& command, QStringList arguments);
    static void objectWriteBytesCmd(const CTui*, const QString& command, QStringList arguments);
    static void objectWriteStrCmd(const CTui*, const QString& command, QStringList arguments);
    static void objectWriteCStrCmd(const CTui*, const QString& command, QStringList arguments);

    // False, after telling the user, when there is none.
    static bool hasArea(const QString& command);
    static bool hasOdict(const QString& command);

    static bool useArea(void* area); // makes it the current one; null leaves none
    static QString shmName(u32 areaId);

    // Cuts what reaches beyond the end of the area or block; false, after telling the user, when all of it does.
    static bool cutRange(const QString& command, u32 offset, u32& size, const char* sizeName, u32 total,
                         const char* whole);

    static void addShmAreaRules(void* area, QList<CTui::SColorRule>& rules);
    static void addShmBlockRules(u32 headerOffset, QList<CTui::SColorRule>& rules);
    static void memsetPatternX(void* destination, u32 size, const void* pattern, u32 patternSize);

    // Tells what became of writing `what`, such as "value 5", from the result of the dictionary.
    static void reportWrite(const QString& command, int result, QString what, const QString& place, const QString& end);

    static void* mpShmArea; // the current area or null
    static u32 mShmLength;  // its bytes with its header

    static const CTui::STextStyle mBrightWhite; // results
    static const CTui::STextStyle mReset;
};
