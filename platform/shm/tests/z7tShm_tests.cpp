// Areas and blocks of shared memory between processes, also damaged and foreign ones.
#include "internal/src/SDirectory.h"
#include "z7tShm.h"

#include <gtest/gtest.h>

#include <atomic>
#include <csignal>
#include <cstring>
#include <fcntl.h>
#include <functional>
#include <limits>
#include <set>
#include <string>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <vector>

namespace {

constexpr u32 cMegabyte = 0x100000;

pid_t startProcess(const std::function<void()>& work)
{
    const pid_t pid = fork();
    if (pid == 0) {
        work();
        _exit(::testing::Test::HasFailure() ? 1 : 0);
    }
    return pid;
}

int exitStatus(pid_t pid)
{
    int status = -1;
    waitpid(pid, &status, 0);
    return status;
}

std::atomic<u32>& word(void* data, u32 index = 0)
{
    return static_cast<std::atomic<u32>*>(data)[index];
}

void waitUntil(const std::function<bool()>& condition)
{
    while (!condition())
        std::this_thread::yield();
}

char* end(void* data, u32 size)
{
    return static_cast<char*>(data) + size;
}

} // namespace

TEST(Areas, CarryDataBetweenProcessesAndOutliveTheirMaker)
{
    const pid_t maker = startProcess([] {
        void* data = shmMu_allocBlock(shmMu_initialize("DATA", cMegabyte, SHM_ALLOC_PERSISTANT), 7, 8);
        ASSERT_TRUE(data);
        word(data) = 1;
        waitUntil([&] { return word(data, 1) == 2; });
    });
    const pid_t partner = startProcess([] {
        waitUntil([] { return shmMu_findBlock(shm_getHandleByName("DATA"), 7, 8); });
        void* data = shmMu_findBlock(shm_getHandleByName("DATA"), 7, 8);
        waitUntil([&] { return word(data) == 1; });
        word(data, 1) = 2;
    });
    EXPECT_EQ(exitStatus(maker), 0);
    EXPECT_EQ(exitStatus(partner), 0);

    void* area = shm_getHandleByName("DATA");
    ASSERT_TRUE(area);
    EXPECT_EQ(shmMu_shmCreaterPid(area), static_cast<u32>(maker));
    u32 words[2] = {};
    EXPECT_EQ(shm_readBlock(area, 7, 0, sizeof(words), words), 8);
    EXPECT_EQ(words[0], 1u);
    EXPECT_EQ(words[1], 2u);
}

TEST(Areas, EndWithAMakerThatDidNotAskForMoreHoweverItEnds)
{
    const pid_t maker = startProcess([] {
        shmMu_initialize("BRIEF", cMegabyte, 0);
        pause();
    });
    const pid_t user = startProcess([] { waitUntil([] { return shm_getHandleByName("BRIEF"); }); });
    EXPECT_EQ(exitStatus(user), 0);
    kill(maker, SIGKILL);
    exitStatus(maker);
    EXPECT_FALSE(shm_getHandleByName("BRIEF"));
    EXPECT_TRUE(shmMu_initialize("BRIEF", cMegabyte, 0));
}

TEST(Areas, AreFoundByTheFirstSixCharactersOfTheirNamesAndByTheirIds)
{
    EXPECT_FALSE(shm_getHandleByName("GLOBAL"));
    void* global = shmMu_initialize("GLOBAL", 1000, 6);
    void* odict = shmMu_initialize("ODICT10", 1000, 6);
    ASSERT_TRUE(global);
    ASSERT_TRUE(odict);
    EXPECT_EQ(shm_getHandle(1586208763), global);
    EXPECT_EQ(shmMu_shmId(global), 1586208763u);
    EXPECT_EQ(shm_getHandleByName("GlobalData"), global);
    EXPECT_EQ(shm_getHandleByName("odict1"), odict);
    EXPECT_EQ(shmMu_initialize("GLOBAL", 2000, 0), global);
    EXPECT_EQ(shmMu_getSize(global), 1000u);
    EXPECT_EQ(shmMu_shmFlags(global), 6u);
    EXPECT_TRUE(shmMu_initialize("../a b", 0, 6)); // every character is allowed, none reaches the file system

    for (const char* name : { "", static_cast<const char*>(nullptr) }) {
        EXPECT_FALSE(shmMu_initialize(name, 1000, 6));
        EXPECT_FALSE(shm_getHandleByName(name));
    }
    for (u32 id : { 0u, 39u, 0xFFFFFFFFu })
        EXPECT_FALSE(shm_getHandle(id)) << id;
    EXPECT_FALSE(shmMu_initialize("HUGE", 0xFFFFFFFF, 6));
}

TEST(Areas, ThatAreRemovedMakeRoomForNewOnesInEveryProcessWhileOldAddressesStayValid)
{
    void* oldArea = shmMu_initialize("ETHCAT", 1000, 6);
    void* oldData = shmMu_allocBlock(oldArea, 1, 4);
    ASSERT_TRUE(oldData);
    word(oldData) = 1;
    const pid_t other = startProcess([] {
        EXPECT_EQ(shm_remove("ETHCAT"), 0);
        EXPECT_EQ(shm_remove("ETHCAT"), SHM_ERR_INVALID_AREA);
        void* data = shmMu_allocBlock(shmMu_initialize("ETHCAT", 2000, 6), 1, 4);
        ASSERT_TRUE(data);
        word(data) = 2;
    });
    EXPECT_EQ(exitStatus(other), 0);

    void* newData = shmMu_findBlock(shm_getHandleByName("ETHCAT"), 1, 4);
    ASSERT_TRUE(newData);
    EXPECT_EQ(word(newData), 2u);
    EXPECT_EQ(word(oldData), 1u);
}

TEST(Areas, ThatAreDamagedAreNotFoundAndGiveWayToNewOnes)
{
    for (const u32 bytesLeft : { 0u, 0x1000u, cMegabyte }) {
        SCOPED_TRACE(bytesLeft);
        const pid_t maker = startProcess([] { EXPECT_TRUE(shmMu_initialize("CUT", cMegabyte, 6)); });
        EXPECT_EQ(exitStatus(maker), 0);
        EXPECT_EQ(truncate("/dev/shm/z7t-CUT", bytesLeft), 0);
        EXPECT_FALSE(shm_getHandleByName("CUT"));
        EXPECT_TRUE(shmMu_initialize("CUT", cMegabyte, 6));
        EXPECT_EQ(shm_remove("CUT"), 0);
    }
}

TEST(Areas, WithADamagedDirectoryAnswerWithErrorsAndGiveWayToNewOnes)
{
    void (*const damages[])(SDirectory&) = {
        [](SDirectory& directory) { directory.state = 0x7FFFFFFF; },
        [](SDirectory& directory) { directory.state = 1000, directory.blocks[1].dataOffset = 0; },
        [](SDirectory& directory) { directory.blocks[1].dataOffset = 0x7FFFFFF0; },
        [](SDirectory& directory) { directory.blocks[1].size = 0xFFFFFFF0; },
        [](SDirectory& directory) { std::memset(static_cast<void*>(&directory.state), 0x5A, 4096); },
    };
    for (const auto& damage : damages) {
        SCOPED_TRACE(&damage - damages);
        void* area = shmMu_initialize("HIT", 1000, 6);
        ASSERT_TRUE(shmMu_allocBlock(area, 1, 8) && shmMu_allocBlock(area, 2, 8));
        damage(SDirectory::of(area));
        EXPECT_EQ(shm_writeBlock(area, 2, 0, 4, "data"), SHM_ERR_INVALID_BLOCK);
        EXPECT_FALSE(shmMu_allocBlock(area, 3, 8));
        EXPECT_LE(shmMu_getSize(area), 1000u);
        void* fresh = shmMu_initialize("HIT", 1000, 6);
        EXPECT_NE(fresh, area);
        EXPECT_EQ(shm_getHandleByName("HIT"), fresh);
    }

    void* area = shm_getHandleByName("HIT");
    for (u32 id : { 1, 2, 3 })
        shmMu_allocBlock(area, id, 8);
    SDirectory::of(area).blocks[2].id = 1;
    EXPECT_EQ(shmMu_getNextBlockId(area, 2), SHM_NO_BLOCK) << "a walk over the blocks would never end";
}

TEST(Areas, AreNeitherHeldUpNorSuppliedByStrangers)
{
    ASSERT_EQ(flock(open("/dev/shm", O_RDONLY), LOCK_EX), 0); // everybody can
    constexpr const char* cFile = "/dev/shm/z7t-PLANT";
    constexpr uid_t cStranger = 4711;
    const struct {
        mode_t mode;
        uid_t owner;
        gid_t group;
        bool isUsed;
    } files[] = {
        { 0666, geteuid(), getegid(), false },
        { 0660, cStranger, cStranger, false },
        { 0660, cStranger, getegid(), true },
    };
    testing::internal::CaptureStderr();
    for (const auto& planted : files) {
        EXPECT_EQ(exitStatus(startProcess([] { EXPECT_TRUE(shmMu_initialize("PLANT", 1000, 6)); })), 0);
        if (chmod(cFile, planted.mode) == 0 && chown(cFile, planted.owner, planted.group) == 0) { // only root can
            EXPECT_EQ(shm_getHandleByName("PLANT") != nullptr, planted.isUsed);
            EXPECT_EQ(shmMu_initialize("PLANT", 1000, 6) != nullptr, planted.isUsed);
        }
        EXPECT_EQ(shm_remove("PLANT"), 0);
    }
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "The shared memory /dev/shm/z7t-PLANT is not used: Everybody may write to it.\n");
}

TEST(Areas, StayReachableWhenProcessesForkWhileAnotherThreadLooksForOne)
{
    std::atomic<bool> isDone { false };
    std::thread seeker([&] {
        while (!isDone)
            shm_getHandleByName("ABSENT");
    });
    std::vector<pid_t> pids;
    for (int i = 0; i < 200; ++i)
        pids.push_back(startProcess([] { pause(); }));
    EXPECT_TRUE(shmMu_initialize("FORKED", 1000, 6)); // would wait for ever
    isDone = true;
    seeker.join();
    for (pid_t pid : pids) {
        kill(pid, SIGKILL);
        exitStatus(pid);
    }
}

TEST(Areas, MadeByManyProcessesAtOnceAreOneAreaWithTheBlocksOfAll)
{
    constexpr u32 cProcesses = 8;
    constexpr u32 cBlocksOfEach = 200;
    std::vector<pid_t> pids;
    for (u32 process = 0; process < cProcesses; ++process) {
        pids.push_back(startProcess([=] {
            void* area = shmMu_initialize("SHARED", cMegabyte, 6);
            for (u32 i = 0; i < cBlocksOfEach; ++i) {
                const u32 id = i * cProcesses + process;
                void* data = shmMu_allocBlock(area, id, 4);
                ASSERT_TRUE(data);
                word(data) = id;
            }
        }));
    }
    for (pid_t pid : pids)
        EXPECT_EQ(exitStatus(pid), 0);
    void* area = shm_getHandleByName("SHARED");
    EXPECT_EQ(shmMu_countBlocks(area), static_cast<int>(cProcesses * cBlocksOfEach));
    for (u32 id = 0; id < cProcesses * cBlocksOfEach; ++id) {
        void* data = shmMu_probeBlock(area, id, 4);
        ASSERT_TRUE(data) << id;
        EXPECT_EQ(word(data), id);
    }
}

TEST(Areas, StayUsableWhenProcessesAreKilledInAStormOfAllocations)
{
    void* area = shmMu_initialize("STORM", 20000, 6);
    std::atomic<u32>& progress = word(shmMu_allocBlock(shmMu_initialize("COUNT", 1000, 6), 0, 4));
    for (int round = 0; round < 50; ++round) {
        const u32 before = progress;
        std::vector<pid_t> pids;
        for (int process = 0; process < 3; ++process) {
            pids.push_back(startProcess([&] {
                for (u32 id = 0;; ++id) {
                    ++progress;
                    if (!shmMu_allocBlock(area, id % 1000, id % 60))
                        shmMu_reset(area);
                }
            }));
        }
        waitUntil([&] { return progress - before > 1000; });
        for (pid_t pid : pids)
            kill(pid, SIGKILL);
        for (pid_t pid : pids)
            exitStatus(pid);

        std::set<u32> ids;
        char* lastEnd = end(area, shmMu_shmHdrSize());
        for (u32 id = shmMu_getFirstblockId(area); id != SHM_NO_BLOCK; id = shmMu_getNextBlockId(area, id)) {
            const SShmBlockInfo block = shmMu_getBlockInfo(area, id);
            EXPECT_TRUE(ids.insert(id).second);
            EXPECT_GE(static_cast<char*>(block.header), lastEnd);
            lastEnd = end(block.header, getShmBlockHdrSize() + block.size);
        }
        EXPECT_LE(lastEnd, end(area, shmMu_shmHdrSize() + shmMu_getSize(area)));
        EXPECT_EQ(ids.size(), static_cast<size_t>(shmMu_countBlocks(area)));
    }
    EXPECT_EQ(shmMu_reset(area), 0);
    EXPECT_TRUE(shmMu_allocBlock(area, 1, 20000 - getShmBlockHdrSize()));
}

TEST(Blocks, FillAnAreaToItsLastByteWhateverTheirAlignmentCosts)
{
    for (u32 entries : { 0u, 1u, 2u, 99u }) {
        const std::string name = "D" + std::to_string(entries);
        const u32 size = 52 * entries + 12 + 2 * getShmBlockHdrSize();
        void* area = shmMu_initialize(name.c_str(), size, 6);
        ASSERT_TRUE(area);
        EXPECT_EQ(shmMu_getSize(area), size);
        EXPECT_EQ(shmMu_freeSize(area), size);
        EXPECT_FALSE(shmMu_allocBlock(area, 0, size));
        void* header = shmMu_allocBlock(area, 0, 12);
        void* table = shmMu_allocBlock(area, 1, 52 * entries);
        ASSERT_TRUE(header);
        ASSERT_TRUE(table);
        EXPECT_EQ(reinterpret_cast<uintptr_t>(table) % 8, 0u);
        EXPECT_LE(end(table, 52 * entries), end(area, shmMu_shmHdrSize() + shmMu_getSize(area)));
        EXPECT_EQ(shmMu_usedSize(area), size);
        EXPECT_EQ(shmMu_freeSize(area), 0u);
        EXPECT_FALSE(shmMu_allocBlock(area, 2, 0));
    }
}

TEST(Blocks, AreFoundByIdAndSize)
{
    void* area = shmMu_initialize("BLOCKS", cMegabyte, 6);
    void* first = shmMu_allocBlock(area, 59, 100);
    void* second = shmMu_allocBlock(area, 2, 8);
    ASSERT_TRUE(first);
    ASSERT_TRUE(second);
    EXPECT_FALSE(shmMu_allocBlock(area, 59, 8));
    EXPECT_FALSE(shmMu_allocBlock(area, SHM_NO_BLOCK, 8));

    const struct {
        u32 id, size;
        void *found, *probed;
    } lookups[] = {
        { 59, 0, first, nullptr },
        { 59, 99, first, nullptr },
        { 59, 100, first, first },
        { 59, 101, nullptr, nullptr },
        { 2, 8, second, second },
        { 3, 0, nullptr, nullptr },
        { SHM_NO_BLOCK, 0, nullptr, nullptr },
    };
    for (const auto& lookup : lookups) {
        EXPECT_EQ(shmMu_findBlock(area, lookup.id, lookup.size), lookup.found) << lookup.id << ' ' << lookup.size;
        EXPECT_EQ(shmMu_probeBlock(area, lookup.id, lookup.size), lookup.probed) << lookup.id << ' ' << lookup.size;
    }

    const SShmBlockInfo info = shmMu_getBlockInfo(area, 59);
    EXPECT_EQ(info.id, 59u);
    EXPECT_EQ(info.size, 100u);
    EXPECT_EQ(end(area, info.headerOffset), info.header);
    EXPECT_EQ(end(info.header, getShmBlockHdrSize()), first);
    for (u32 unknown : { 0u, 3u, SHM_NO_BLOCK })
        EXPECT_NE(shmMu_getBlockInfo(area, unknown).id, unknown);

    EXPECT_EQ(shmMu_getFirstblockId(area), 59u);
    EXPECT_EQ(shmMu_getNextBlockId(area, 59), 2u);
    EXPECT_EQ(shmMu_getNextBlockId(area, 2), SHM_NO_BLOCK);
    EXPECT_EQ(shmMu_getNextBlockId(area, 3), SHM_NO_BLOCK);
}

TEST(Blocks, AllocatedAgainAfterAResetHaveTheirOldAddressesAndData)
{
    void* area = shmMu_initialize("ODICT0", 1000, 6);
    void* first = shmMu_allocBlock(area, 0, 13);
    void* second = shmMu_allocBlock(area, 1, 52);
    ASSERT_TRUE(second);
    word(second, 12) = 4711;
    EXPECT_EQ(shmMu_reset(area), 0);
    EXPECT_EQ(shmMu_countBlocks(area), 0);
    EXPECT_EQ(shmMu_getFirstblockId(area), SHM_NO_BLOCK);
    EXPECT_FALSE(shmMu_findBlock(area, 1, 0));
    EXPECT_EQ(shmMu_allocBlock(area, 0, 13), first);
    EXPECT_EQ(shmMu_allocBlock(area, 1, 52), second);
    EXPECT_EQ(word(second, 12), 4711u);
}

TEST(Blocks, AreReadAndWrittenOnlyBetweenTheirEnds)
{
    void* area = shmMu_initialize("RANGES", 1000, 6);
    shmMu_allocBlock(area, 1, 16);
    char* data = static_cast<char*>(shmMu_allocBlock(area, 2, 16));
    shmMu_allocBlock(area, 3, 16);
    ASSERT_TRUE(data);
    constexpr u32 cMost = std::numeric_limits<u32>::max();

    const struct {
        u32 offset, length;
        int result;
    } ranges[] = {
        { 0, 16, 16 }, { 0, 17, 16 }, { 0, cMost, 16 }, { 4, 8, 8 },   { 15, 2, 1 },     { 15, cMost, 1 },
        { 16, 1, 0 },  { 3, 0, 0 },   { 17, 0, -4 },    { 17, 1, -4 }, { cMost, 1, -4 }, { cMost, cMost, -4 },
    };
    for (const auto& range : ranges) {
        SCOPED_TRACE(::testing::Message() << "offset " << range.offset << ", length " << range.length);
        std::string expected(end(area, 0), 1000);
        const std::string source(16, 'x');
        if (range.result > 0) {
            expected.replace(static_cast<size_t>(data + range.offset - end(area, 0)), static_cast<size_t>(range.result),
                             source, 0, static_cast<size_t>(range.result));
        }
        EXPECT_EQ(shm_writeBlock(area, 2, range.offset, range.length, source.data()), range.result);
        EXPECT_EQ(std::string(end(area, 0), 1000), expected);

        std::string read(20, '-');
        EXPECT_EQ(shm_readBlock(area, 2, range.offset, range.length, read.data()), range.result);
        const size_t count = range.result > 0 ? static_cast<size_t>(range.result) : 0;
        EXPECT_EQ(read, std::string(count, 'x') + std::string(20 - count, '-'));
        std::memset(data, 0, 16);
    }
    char byte = 0;
    EXPECT_EQ(shm_readBlock(nullptr, 2, 0, 1, &byte), SHM_ERR_INVALID_AREA);
    EXPECT_EQ(shm_writeBlock(area, 9, 0, 1, &byte), SHM_ERR_INVALID_BLOCK);
}

TEST(Blocks, AreStillFoundWhenAProgramHasOverwrittenTheWholeArea)
{
    void* area = shmMu_initialize("WIPED", 1000, 6);
    void* data = shmMu_allocBlock(area, 1, 16);
    std::memset(area, 0x55, shmMu_shmHdrSize() + shmMu_getSize(area));
    EXPECT_EQ(shmMu_findBlock(area, 1, 16), data);
    EXPECT_TRUE(shmMu_allocBlock(area, 2, 16));
    EXPECT_EQ(shmMu_reset(area), 0);
}

TEST(Errors, HaveANameAndATextForEveryCode)
{
    EXPECT_STREQ(shmErrorStr(-4), "SHM_ERR_INVALID_SUBINDEX");
    EXPECT_STREQ(shmErrorText(-4), "Shm Error: The subindex in invalid.");
    std::set<std::string> names, texts;
    for (int code : { -2, -3, -4, -5, -6 }) {
        names.insert(shmErrorStr(code));
        texts.insert(shmErrorText(code));
    }
    EXPECT_EQ(names.size(), 5u);
    EXPECT_EQ(texts.size(), 5u);
    for (int code : { 1, -1000, std::numeric_limits<int>::min(), std::numeric_limits<int>::max() }) {
        EXPECT_STREQ(shmErrorStr(code), "???");
        EXPECT_STREQ(shmErrorText(code), "unknown error code");
    }
}
