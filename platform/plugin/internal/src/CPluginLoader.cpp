#include "CPluginLoader.h"

#include <QDir>

#include <cstdio>
#include <dlfcn.h>
#include <syslog.h>
#include <unistd.h>

namespace {

// The loader works before a program has its log.
void report(const char* name, const char* error)
{
    std::fprintf(stderr, "[z7tPlugin][%i] ERR  Plug-in \"%s\": %s\n", getpid(), name, error);
    syslog(LOG_USER | LOG_ERR, "[z7tPlugin][%i] Plug-in \"%s\": %s", getpid(), name, error);
}

} // namespace

ICPlugin::~ICPlugin() = default;

CPluginLoader::CPluginLoader(ICPlugin::EPluginIFaceTypes interfaceType, unsigned interfaceVersion)
    : mInterfaceType(interfaceType), mInterfaceVersion(interfaceVersion)
{
}

CPluginLoader::~CPluginLoader() = default;

void CPluginLoader::init(const char* directory)
{
    const QDir plugins(QFile::decodeName(directory), "*.so", QDir::Name, QDir::Files);
    for (const QString& name : plugins.entryList())
        load(QFile::encodeName(plugins.absoluteFilePath(name)), QFile::encodeName(name));
}

void CPluginLoader::load(const char* path, const char* name)
{
    void* handle = dlopen(path, RTLD_NOW | RTLD_LOCAL);
    if (!handle) {
        report(name, dlerror());
        return;
    }
    const auto create = reinterpret_cast<decltype(&z7tCreatePlugin)>(dlsym(handle, "z7tCreatePlugin"));
    ICPlugin* plugin = create ? create() : nullptr;
    if (!plugin) {
        report(name, create ? "gives no plug-in" : dlerror());
        closePlugin(handle, name);
        return;
    }
    const bool fits = plugin->interfaceType() == mInterfaceType && plugin->interfaceVersion() == mInterfaceVersion;
    if (!fits || !storePluginInterface(plugin, handle, name)) {
        delete plugin;
        closePlugin(handle, name);
    }
}

void CPluginLoader::closePlugin(void*& handle, const char* name)
{
    if (handle && dlclose(handle) != 0)
        report(name, dlerror());
    handle = nullptr;
}
