#include "TestPlugin.h"

ICPlugin* z7tCreatePlugin()
{
    return new TestPlugin<4>;
}
