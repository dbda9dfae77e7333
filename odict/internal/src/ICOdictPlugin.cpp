#include "ICOdictPlugin.h"

const u32 ICOdictPlugin::mEmptyIdList[1] = { mcEndOfList };

ICOdictPlugin::~ICOdictPlugin() = default;

ICPlugin::EPluginIFaceTypes ICOdictPlugin::interfaceType() const
{
    return E_OdictPlugin;
}

unsigned ICOdictPlugin::interfaceVersion() const
{
    return mcInterfaceVersion;
}
