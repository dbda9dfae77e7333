// shmsetup as a program: from layout files to shared memory.
#include <gtest/gtest.h>

#include "RunProgram.h"
#include "TestFiles.h"
#include "z7tShm.h"

namespace {

SProgramResult shmsetup(const QStringList& arguments)
{
    return runProgram(PROGRAM_DIR "/shmsetup", arguments);
}

QString layoutFile(const QString& path, const QByteArray& areas)
{
    writeFile(path, "<Zor7SharedMemoryConfig version='0.1'>" + areas + "</Zor7SharedMemoryConfig>");
    return path;
}

QByteArray area(const QByteArray& name, const QByteArray& blocks)
{
    return "<SharedMemory id='" + name + "'>" + blocks + "</SharedMemory>";
}

QByteArray block(int id, int size)
{
    return "<Block id='" + QByteArray::number(id) + "'><Name>B" + QByteArray::number(id) + "</Name><Size>"
           + QByteArray::number(size) + "</Size></Block>";
}

} // namespace

TEST(ShmSetup, MakesTheMemoryOfTheControllerFromItsLayoutFiles)
{
    const QString directory = "/opt/QUILLON/etc/conf/";
    layoutFile(directory + "shm_br_v1.xml", area("GLOBAL", block(0, 256) + block(33, 65946) + block(18, 34808)));
    layoutFile(directory + "shm_zf4.xml", area("ZFBUS4", block(1, 4096)));
    layoutFile(directory + "ETHCAT.xml", area("ETHCAT", block(0, 4096)));

    const SProgramResult first = shmsetup({});
    EXPECT_EQ(first.status, 0) << first.errors.toStdString();
    EXPECT_TRUE(first.output.contains("GLOBAL: made, 3 of 3 blocks are new")) << first.output.toStdString();
    void* global = shm_getHandleByName("GLOBAL");
    ASSERT_TRUE(global && shm_getHandleByName("ZFBUS4") && shm_getHandleByName("ETHCAT"));
    void* data = shmMu_probeBlock(global, 33, 65946);
    ASSERT_TRUE(data);

    // Again, while a program works with the memory.
    *static_cast<u32*>(data) = 4711;
    const SProgramResult second = shmsetup({});
    EXPECT_EQ(second.status, 0);
    EXPECT_TRUE(second.output.contains("GLOBAL: was there, 0 of 3 blocks are new")) << second.output.toStdString();
    EXPECT_EQ(*static_cast<u32*>(data), 4711u);

    ASSERT_TRUE(shmMu_initialize("ODICT9", 100, SHM_ALLOC_PERSISTANT));
    EXPECT_EQ(shmsetup({ "--remove" }).status, 0);
    EXPECT_FALSE(shm_getHandleByName("GLOBAL") || shm_getHandleByName("ODICT9"));
    EXPECT_EQ(shmsetup({ "--remove" }).status, 0);
}

TEST(ShmSetup, PutsTheBlocksOfSeveralFilesIntoOneArea)
{
    const SProgramResult result = shmsetup({ layoutFile("/tmp/a.xml", area("SHARED", block(1, 100))),
                                             layoutFile("/tmp/b.xml", area("SHARED", block(2, 70000))) });
    EXPECT_EQ(result.status, 0) << result.errors.toStdString();
    EXPECT_EQ(shmMu_countBlocks(shm_getHandleByName("SHARED")), 2);
}

TEST(ShmSetup, SaysWhatIsWrongAndLeavesTheMemoryAlone)
{
    const QString good = layoutFile("/tmp/good.xml", area("GOOD", block(1, 100)));
    const QString broken = layoutFile("/tmp/broken.xml", area("BAD", "<Block/>"));
    const QString resized = layoutFile("/tmp/resized.xml", area("GOOD", block(1, 200)));
    const QString grown = layoutFile("/tmp/grown.xml", area("GOOD", block(1, 100) + block(2, 100000)));

    const auto expectFailure = [](const QStringList& arguments, int status, const char* message) {
        const SProgramResult result = shmsetup(arguments);
        EXPECT_EQ(result.status, status) << message;
        EXPECT_TRUE(result.errors.contains(message)) << result.errors.toStdString();
    };
    expectFailure({ "--create" }, 2, "Unknown option 'create'");
    expectFailure({}, 1, "failed to open file \"/opt/QUILLON/etc/conf/shm_br_v1.xml\"");
    expectFailure({ good, broken }, 1, "In file \"/tmp/broken.xml\" (line 1, column ");
    EXPECT_FALSE(shm_getHandleByName("GOOD")) << "a broken file must not leave half of the memory behind";

    ASSERT_EQ(shmsetup({ good }).status, 0);
    expectFailure({ resized }, 1, "GOOD: block 1 \"B1\" should have 200 bytes, but has 100 bytes.");
    expectFailure({ grown }, 1, "GOOD: block 2 \"B2\" should have 100000 bytes, but doesn't fit");
    EXPECT_TRUE(shmMu_probeBlock(shm_getHandleByName("GOOD"), 1, 100));
}
