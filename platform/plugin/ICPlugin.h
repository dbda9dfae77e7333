// The base of every plug-in interface, and the one function that a plug-in library must export.
#pragma once

#include "z7Export.h"

class Z7_EXPORT ICPlugin
{
public:
    enum EPluginIFaceTypes {
        E_ShmPlugin = 0,
        E_OdictPlugin = 1,
    };

    virtual ~ICPlugin();
    virtual EPluginIFaceTypes interfaceType() const = 0;
    virtual unsigned interfaceVersion() const = 0;
};

// Each plug-in library defines this function. It gives a new plug-in, which the loader's user deletes.
extern "C" Z7_EXPORT ICPlugin* z7tCreatePlugin();
