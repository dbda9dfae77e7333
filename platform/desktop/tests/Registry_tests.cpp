// The file that stands in for the registry.
#include "Desktop.h"
#include "FullDisk.h"
#include "Registry.h"
#include "TestFiles.h"

using namespace Desktop;

TEST(Registry, KeepsItsOtherValuesAlsoOnAFullDisk)
{
    EXPECT_TRUE(setRegistryValue("SOFTWARE\\A", "PATH", "old"));
    EXPECT_TRUE(setRegistryValue("Software\\B", "PATH", "b"));
    EXPECT_TRUE(setRegistryValue("Software\\a", "PATH", "new"));
    {
        const FullDisk disk(10);
        EXPECT_FALSE(setRegistryValue("Software\\C", "PATH", "c"));
    }
    EXPECT_EQ(contentOf(userDataDirectory() + "registry.ini"), "[software]\na\\PATH=new\nb\\PATH=b\n");
}

TEST(Registry, SetsAnUnreadableFileAside)
{
    const QString path = userDataDirectory() + "registry.ini";
    writeFile(path, "[software]\nmistyped\n");
    EXPECT_TRUE(setRegistryValue("Software\\A", "PATH", "a"));
    EXPECT_EQ(contentsSetAside(path), QByteArrayList({ "[software]\nmistyped\n" }));
    EXPECT_EQ(contentOf(path), "[software]\na\\PATH=a\n");
}
