// A dictionary plug-in that tells when it is deleted: a test sets the flag "TEST_PLUGIN_DELETED" of the environment.
#pragma once

#include "ICPlugin.h"

#include <cstdlib>

template<unsigned version>
class TestPlugin : public ICPlugin
{
public:
    ~TestPlugin() override { setenv("TEST_PLUGIN_DELETED", "1", 1); }
    EPluginIFaceTypes interfaceType() const override { return E_OdictPlugin; }
    unsigned interfaceVersion() const override { return version; }
};
