// A machine with one block of data in shared memory, and a dictionary to describe it.
#pragma once

#include <cstdio>
#include <cstring>
#include <filesystem>
#include <memory>
#include <string>
#include <vector>

#include <unistd.h>

#include <gtest/gtest.h>

#include "ICTargetOdict.h"
#include "TestFiles.h"
#include "z7tOdict.h"
#include "z7tShm.h"

// An object with one dimension behind the other and a user level that everybody has.
inline NObjectData::SObjectData object(u32 id, NUnits::EObjectUnit unit, u32 offset, u32 arrayLength = 1,
                                       u32 dimCount = 1)
{
    NObjectData::SObjectData data = {};
    data.objectId = id;
    data.readLevel = data.writeLevel = data.visibleLevel = 1;
    data.blockId = 7;
    data.offset = offset;
    data.unit = unit;
    data.size = NUnits::UNIT_TABLE[unit].size;
    data.arrayLength = arrayLength;
    data.dimSize = data.size * arrayLength;
    data.dimCount = dimCount;
    return data;
}

class OdictTest : public testing::Test
{
protected:
    static constexpr u32 mcBlockSize = 4096;
    static constexpr const char* mcPluginFolder = "/opt/QUILLON/plugins/odict";

    void* area = shmMu_initialize("GLOBAL", 3 * mcBlockSize, SHM_ALLOC_PERSISTANT);
    unsigned char* block = static_cast<unsigned char*>(shmMu_allocBlock(area, 7, mcBlockSize));
    std::unique_ptr<ICTargetOdict> odict { ICTargetOdict::create(1, nullptr) };

    // ctest runs each test on a machine of its own. When several run in one process, each leaves an empty machine.
    void TearDown() override
    {
        odict.reset();
        targetOdict_Exit();
        std::filesystem::remove_all(mcPluginFolder);
        shm_remove("GLOBAL");
        for (char digit = '0'; digit <= '9'; digit++)
            shm_remove((std::string("ODICT") + digit).c_str());
        targetOdict_Init();
    }

    // The last dictionary object of the process unloads the plug-ins, the next one loads them again.
    void installPlugin()
    {
        odict.reset();
        targetOdict_Exit();
        std::filesystem::create_directories(mcPluginFolder);
        std::filesystem::copy(TEST_PROGRAM_DIR "/invertingPlugin.so", mcPluginFolder);
        odict.reset(ICTargetOdict::create(1, nullptr));
    }

    void fill(std::vector<NObjectData::SObjectData> objects, u32 odictNo = 0)
    {
        ASSERT_EQ(odict->initNewOdict(odictNo, static_cast<int>(objects.size())), 0);
        for (NObjectData::SObjectData& data : objects) {
            if (data.shmId == 0)
                data.shmId = shmMu_shmId(area);
            ASSERT_EQ(odict->addObject(odictNo, data), 0);
        }
    }

    template<typename T>
    void poke(u32 offset, T value)
    {
        std::memcpy(block + offset, &value, sizeof(value));
    }
    template<typename T>
    T peek(u32 offset) const
    {
        T value;
        std::memcpy(&value, block + offset, sizeof(value));
        return value;
    }
};

// Another process of the controller (programs/odictPeer.cpp) and what it answers.
class Peer
{
public:
    explicit Peer(const std::string& arguments)
        : mOutput(popen((TEST_PROGRAM_DIR "/odictPeer " + arguments).c_str(), "r"))
    {
    }
    ~Peer()
    {
        while (answer() != mcNothing) { }
        EXPECT_EQ(pclose(mOutput), 0);
    }
    Peer(const Peer&) = delete;
    Peer& operator=(const Peer&) = delete;

    // The next line that isn't an error line of the dictionary.
    std::string answer()
    {
        char line[1024];
        while (fgets(line, sizeof(line), mOutput))
            if (line[0] != '[')
                return std::string(line, strcspn(line, "\n"));
        return mcNothing;
    }

private:
    static constexpr const char* mcNothing = "nothing";
    FILE* mOutput;
};
