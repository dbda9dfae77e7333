// Loads the plug-ins of one interface type and version from a directory. The derived class keeps them.
#pragma once

#include "ICPlugin.h"
#include "z7Export.h"

class Z7_EXPORT CPluginLoader
{
public:
    CPluginLoader(ICPlugin::EPluginIFaceTypes interfaceType, unsigned interfaceVersion);
    virtual ~CPluginLoader();
    CPluginLoader(const CPluginLoader&) = delete;
    CPluginLoader& operator=(const CPluginLoader&) = delete;

    // Offers the plug-ins ("*.so") in the order of their file names, so that a plug-in's index means the same in every
    // process. A missing directory is an empty one.
    void init(const char* directory);

protected:
    // Takes over the plug-in: the derived class deletes it and then calls closePlugin. When it answers false, the
    // loader does both.
    virtual bool storePluginInterface(ICPlugin* pluginInterface, void* handle, const char* name) = 0;

    // Closes the library of a plug-in that is already deleted, and clears the handle.
    void closePlugin(void*& handle, const char* name);

    const ICPlugin::EPluginIFaceTypes mInterfaceType;
    const unsigned mInterfaceVersion;

private:
    void load(const char* path, const char* name);
};
