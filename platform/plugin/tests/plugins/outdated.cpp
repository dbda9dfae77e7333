// A plug-in of an older version.
#include "TestPlugin.h"

ICPlugin* z7tCreatePlugin()
{
    return new TestPlugin<4>;
}
