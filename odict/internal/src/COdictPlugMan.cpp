#include "COdictPlugMan.h"

#include <cstdio>

#include "odictReport.h"

COdictPlugMan::COdictPlugMan() : CPluginLoader(ICPlugin::E_OdictPlugin, ICOdictPlugin::mcInterfaceVersion) { }

COdictPlugMan::~COdictPlugMan()
{
    for (u32 i = 0; i < mPluginCount; i++) {
        delete mPlugins[i].pInterface;
        closePlugin(mPlugins[i].handle, mPlugins[i].name);
    }
}

void COdictPlugMan::init()
{
    CPluginLoader::init("/opt/QUILLON/plugins/odict");
}

ICOdictPlugin* COdictPlugMan::pluginInterface(u32 index) const
{
    // The loader stores only plug-ins of the type that was asked for.
    return index < mPluginCount ? static_cast<ICOdictPlugin*>(mPlugins[index].pInterface) : nullptr;
}

bool COdictPlugMan::storePluginInterface(ICPlugin* pluginInterface, void* handle, const char* name)
{
    if (mPluginCount == mPlugins.size()) {
        reportError(nullptr, "COdictPlugMan::%s: Number of Plugins for interface %u exceeds maximum number of %u.",
                    __func__, static_cast<u32>(mInterfaceType), static_cast<u32>(mPlugins.size()));
        return false;
    }
    SPluginEntry& entry = mPlugins[mPluginCount++];
    snprintf(entry.name, sizeof(entry.name), "%s", name);
    entry.handle = handle;
    entry.pInterface = pluginInterface;
    return true;
}

COdictPlugMan* COdictPlugManFactory::mpInstance = nullptr;
i32 COdictPlugManFactory::mRefCnt = 0;

COdictPlugMan* COdictPlugManFactory::createInstance()
{
    mRefCnt++;
    if (!mpInstance) {
        mpInstance = new COdictPlugMan;
        // Only now: a plug-in may make a dictionary object of its own while it is loaded.
        mpInstance->init();
    }
    return mpInstance;
}

void COdictPlugManFactory::destroyInstance()
{
    if (mRefCnt == 0)
        return;
    if (--mRefCnt == 0) {
        delete mpInstance;
        mpInstance = nullptr;
    }
}
