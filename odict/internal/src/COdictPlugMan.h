// The dictionary plug-ins of this process. All dictionary objects of the process share one manager; the first makes
// it and thereby loads the plug-ins, the last unloads them.
#pragma once

#include <array>

#include "CPluginLoader.h"
#include "ICOdictPlugin.h"

class COdictPlugMan : public CPluginLoader
{
public:
    COdictPlugMan();
    ~COdictPlugMan() override;

    void init();

    // A plug-in's index is its place in the list. Dictionary entries in shared memory hold it, for all processes.
    int pluginCount() const { return static_cast<int>(mPluginCount); }
    ICOdictPlugin* pluginInterface(u32 index) const;

protected:
    bool storePluginInterface(ICPlugin* pluginInterface, void* handle, const char* name) override;

private:
    struct SPluginEntry {
        char name[256];
        void* handle;
        ICPlugin* pInterface;
    };

    std::array<SPluginEntry, 64> mPlugins = {};
    u32 mPluginCount = 0;
};

// Not for several threads at once.
class COdictPlugManFactory
{
public:
    COdictPlugManFactory() = delete;

    static COdictPlugMan* createInstance();
    static void destroyInstance();

private:
    static COdictPlugMan* mpInstance;
    static i32 mRefCnt; // its users
};
