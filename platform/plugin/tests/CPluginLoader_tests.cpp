// Which libraries of a directory are offered as plug-ins, and what becomes of the others.
#include "CPluginLoader.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <dlfcn.h>
#include <filesystem>
#include <string>
#include <vector>

namespace fs = std::filesystem;

namespace {

using Names = std::vector<std::string>;

const fs::path cBuilt = TEST_PLUGIN_DIR;
const fs::path cDirectory = "/tmp/plugins";

class Plugins : public CPluginLoader
{
public:
    explicit Plugins(size_t room) : CPluginLoader(ICPlugin::E_OdictPlugin, 5), mRoom(room) { }
    ~Plugins() override
    {
        for (SStored& stored : mStored) {
            delete stored.plugin;
            closePlugin(stored.handle, stored.name.c_str());
            EXPECT_FALSE(stored.handle);
        }
    }

    Names names() const
    {
        Names names;
        for (const SStored& stored : mStored)
            names.push_back(stored.name);
        return names;
    }

protected:
    bool storePluginInterface(ICPlugin* plugin, void* handle, const char* name) override
    {
        if (mStored.size() == mRoom)
            return false;
        mStored.push_back({ plugin, handle, name });
        return true;
    }

private:
    struct SStored {
        ICPlugin* plugin;
        void* handle;
        std::string name;
    };
    size_t mRoom;
    std::vector<SStored> mStored;
};

void install(const char* plugin, const char* name)
{
    fs::create_directories(cDirectory);
    fs::copy_file(cBuilt / plugin, cDirectory / name, fs::copy_options::overwrite_existing);
}

bool isLoaded(const char* name)
{
    void* handle = dlopen((cDirectory / name).c_str(), RTLD_NOW | RTLD_NOLOAD);
    return handle && dlclose(handle) == 0;
}

} // namespace

TEST(PluginLoader, OffersTheMatchingPluginsInTheOrderOfTheirFileNames)
{
    install("fittingPlugin.so", "c.so");
    install("fittingPlugin.so", "a.so");
    install("fittingPlugin.so", "B.so");
    install("fittingPlugin.so", "a.so.old");
    install("outdatedPlugin.so", "b.so");
    install("foreignPlugin.so", "d.so");
    fs::create_directory(cDirectory / "e.so");
    {
        Plugins plugins(64);
        plugins.init(cDirectory.c_str());
        EXPECT_EQ(plugins.names(), (Names { "B.so", "a.so", "c.so" }));
        EXPECT_TRUE(isLoaded("a.so"));
        EXPECT_FALSE(isLoaded("b.so"));
        EXPECT_FALSE(isLoaded("d.so"));
    }
    EXPECT_FALSE(isLoaded("a.so"));
}

TEST(PluginLoader, DeletesAndClosesAPluginThatIsRefused)
{
    install("fittingPlugin.so", "a.so");
    Plugins plugins(0);
    plugins.init(cDirectory.c_str());
    EXPECT_TRUE(std::getenv("TEST_PLUGIN_DELETED"));
    EXPECT_FALSE(isLoaded("a.so"));
}

TEST(PluginLoader, TakesAMissingDirectoryForAnEmptyOne)
{
    Plugins plugins(64);
    plugins.init("/opt/QUILLON/plugins/odict");
    EXPECT_TRUE(plugins.names().empty());
}
