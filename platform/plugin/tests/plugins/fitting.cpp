// A plug-in of the version that the tests ask for.
#include "TestPlugin.h"

ICPlugin* z7tCreatePlugin()
{
    return new TestPlugin<5>;
}
