// The directories of the system, and paths for file transfers.
#include "CFTPath.h"
#include "CPath.h"
#include "Nz7eGlobal.h"

#include <QDir>

#include <gtest/gtest.h>

TEST(CPath, CreatesDirectoriesOnlyOnDemandAndForTheWholeGroup)
{
    EXPECT_EQ(CPath::constConfigPath(false), "/opt/QUILLON/etc/conf/");
    EXPECT_FALSE(QDir("/opt/QUILLON/etc/conf").exists());

    for (const QString& path : { CPath::constConfigPath(true), CPath::configPath(true), CPath::logPath(true) }) {
        EXPECT_TRUE(QDir(path).exists()) << qPrintable(path);
        const auto forOthers = QFileDevice::WriteOther | QFileDevice::ReadOther | QFileDevice::ExeOther;
        EXPECT_EQ(QFile::permissions(path) & forOthers, QFileDevice::ReadOther | QFileDevice::ExeOther);
        EXPECT_TRUE(QFile::permissions(path) & QFileDevice::WriteGroup) << qPrintable(path);
    }
}

TEST(CPath, LeavesThePermissionsOfAnExistingDirectoryAlone)
{
    const auto closed = QFileDevice::ReadOwner | QFileDevice::WriteOwner | QFileDevice::ExeOwner;
    QFile::setPermissions(CPath::logPath(true), closed);
    EXPECT_FALSE(QFile::permissions(CPath::logPath(true)) & QFileDevice::ReadOther);
}

TEST(CPath, AddsAndRemovesOneSeparator)
{
    EXPECT_EQ(CPath::ensurePathSeparatorAtEnd("a"), "a/");
    EXPECT_EQ(CPath::ensurePathSeparatorAtEnd("a/"), "a/");
    EXPECT_EQ(CPath::ensurePathSeparatorAtEnd(""), "/");
    EXPECT_EQ(CPath::ensurePathSeparatorAtStart("a"), "/a");
    EXPECT_EQ(CPath::ensurePathSeparatorAtStart("/a"), "/a");
    EXPECT_EQ(CPath::removePathSeparatorAtStart("//a"), "/a");
    EXPECT_EQ(CPath::removePathSeparatorAtStart("a"), "a");
    EXPECT_EQ(CPath::removePathSeparatorAtStart(""), "");
}

TEST(CFTPath, FindsTheInnermostEntryPointOfAPath)
{
    for (u32 bit = 1; bit <= 64; bit *= 2) {
        const auto entryPoint = static_cast<CFTPath::EEntryPoint>(bit);
        EXPECT_EQ(CFTPath::fromPath(CFTPath::toPath(entryPoint)), entryPoint);
    }
    EXPECT_EQ(CFTPath::toPath(static_cast<CFTPath::EEntryPoint>(3)), "<invalid>");

    const struct {
        const char* path;
        CFTPath::EEntryPoint entryPoint;
    } rows[] = {
        { "/opt/QUILLON/etc/conf/a.xml", CFTPath::E_CONST_CONFIG },
        { "/opt/QUILLON/etc/config", CFTPath::E_INSTALLATION },
        { "/opt/QUILLON", CFTPath::E_INSTALLATION },
        { "/tmpfiles/a", CFTPath::E_ROOT },
        { "/opt/QUILLON/../../tmp/a", CFTPath::E_TMP },
        { "tmp/a", CFTPath::E_NO_ENTRY_POINT },
        { "", CFTPath::E_NO_ENTRY_POINT },
    };
    for (const auto& row : rows)
        EXPECT_EQ(CFTPath::fromPath(row.path), row.entryPoint) << row.path;
}
