// What all files of a device have in common. Each is read from data/, as a controller has it.
#include "CDeviceEepromFile.h"
#include "CDeviceHwFile.h"
#include "CDeviceOSReleaseFile.h"
#include "CDeviceSettingsFile.h"
#include "CNetworkSettingsFile.h"
#include "CWirelessSettingsFile.h"

#include <QDir>

#include <memory>
#include <ostream>
#include <unistd.h>

#include "Fill.h"
#include "FullDisk.h"
#include "TestFiles.h"

namespace {

QString values(const CDeviceSettingsFile& file)
{
    const CDeviceSettings settings = file.deviceSettings();
    return settings.deviceName() + settings.subDeviceName(0) + settings.subDeviceName(1);
}

QString values(const CNetworkSettingsFile& file)
{
    const CNetworkSettings s = file.networkSettings();
    return QStringList({ s.modeStr(), s.address(), s.subnetMask(), s.gateway(), s.syslogAddress(), s.ntpAddress(),
                         s.ntpModeStr(), s.netConsoleAddress(), QString::number(s.netConsolePort()),
                         s.kernelLogLevel() })
        .join(' ');
}

QString values(const CWirelessSettingsFile& file)
{
    const CWirelessSettings s = file.wirelessSettings();
    return QStringList({ s.address(), s.subnetMask(), s.dhcpStartAddress(), s.dhcpEndAddress(),
                         QString::number(s.channel()), s.ssid() })
        .join(' ');
}

QString values(const CDeviceHwFile& file)
{
    return fill("%1 %2 %3 %4", file.productName(), file.productID(), file.productVersion(), file.productRevision());
}

QString values(const CDeviceEepromFile& f)
{
    const QStringList numbers = { QString::number(f.version()),
                                  QString::number(f.serial()),
                                  QString::number(f.hardwareId()),
                                  QString::number(f.hardwareVersion()),
                                  QString::number(f.featureSet(), 16),
                                  QString::number(f.noOfDrives()),
                                  QString::number(f.day()),
                                  QString::number(f.month()),
                                  QString::number(f.year()) };
    return numbers.join(' ') + f.productId() + f.date();
}

QString values(const CDeviceOSReleaseFile& f)
{
    return QStringList({ f.product(), f.platform(), f.ptxdistVersion(), f.ptxdistBsp(), f.buildDate(),
                         f.toolchainVersion(), f.kernelImage(), f.qtVersion() })
        .join('|');
}

// Some of the classes want to know the version of the file.
template<class File>
auto openFile(File& file, const QString& path, int) -> decltype(file.open(path, "1.0"))
{
    return file.open(path, "1.0");
}
template<class File>
int openFile(File& file, const QString& path, long)
{
    return file.open(path);
}
template<class File>
auto saveFile(File& file, const QString& path, int) -> decltype(file.save(path, "1.0"))
{
    return file.save(path, "1.0");
}
template<class File>
int saveFile(File& file, const QString& path, long)
{
    return file.save(path);
}

struct AnyFile {
    virtual ~AnyFile() = default;
    virtual int open(const QString& path) = 0;
    virtual int save(const QString& path) = 0;
    virtual std::string content() const = 0; // readable when a test fails
};

template<class File>
struct FileOf : AnyFile {
    template<class... Log>
    explicit FileOf(Log... log) : mFile(log...)
    {
    }
    int open(const QString& path) override { return openFile(mFile, path, 0); }
    int save(const QString& path) override { return saveFile(mFile, path, 0); }
    std::string content() const override { return values(mFile).toStdString(); }

    File mFile;
};

template<class File>
std::unique_ptr<AnyFile> withLog()
{
    return std::make_unique<FileOf<File>>(static_cast<ICLogfile*>(nullptr));
}
template<class File>
std::unique_ptr<AnyFile> withoutLog()
{
    return std::make_unique<FileOf<File>>();
}

struct SCase {
    const char* name;
    std::unique_ptr<AnyFile> (*create)();
    const char* content;
    const char* contentOfHalf; // what is read when the file ends in its middle
    int notRead;
    int halfRead;
    int notWritten;
    bool keepsValues; // when another file can't be read
};

std::ostream& operator<<(std::ostream& stream, const SCase& c)
{
    return stream << c.name;
}

const SCase cCases[] = {
    { "settings.7conf", withLog<CDeviceSettingsFile>, "Press 3FeederStößel", "", 1, 1, 1, true },
    { "network.conf", withoutLog<CNetworkSettingsFile>,
      "STATIC 192.168.10.7 255.255.255.0 192.168.10.1 192.168.10.2 192.168.10.3 NTP_DAEMON 192.168.10.4 6667 7",
      "STATIC 192.168.10.7 255.255.255.0 192.168.10.1 192. 0.0.0.0 NTP_DISABLE 0.0.0.0 6666 4", 1, 0, 1, true },
    { "wlan.conf", withoutLog<CWirelessSettingsFile>,
      "192.168.30.1 255.255.255.0 192.168.30.50 192.168.30.60 11 Press3",
      "192.168.30.1 255.255.255.0 192.168.20.10 192.168.20.20 8 VX3", 1, 0, 1, true },
    { "HW.xml", withLog<CDeviceHwFile>, "VX3 Compact 3 16 2", " 2 0 0", 6, 6, 5, false },
    { "eeprom.xml", withLog<CDeviceEepromFile>,
      "2 123456 291 65536 8000000000000001 8 14 3 2016PQ2-471114.03.2016 09:26:53",
      "4294967295 0 18446744073709551615 4294967295 0 0 0 0 0", 0, 0, 5, false },
    { "os-release", withLog<CDeviceOSReleaseFile>,
      "PQ2 Controller|x86-rt|2013.12.0|Controller-1.4|2016-03-14T09:26:53+0100|2013.12.2|bzImage root|5.1.1",
      "PQ2 Controller|x86-rt|2013.12.0|Controller-1.4|2016-03-14T09:26:53+01|||", 6, 0, 5, false },
};

class DeviceFiles : public testing::TestWithParam<SCase>
{
protected:
    const SCase& c = GetParam();
    const QString mOriginal = QString(TEST_DATA_DIR "/") + c.name;
    const QString mPath = QString("/tmp/") + c.name;
    std::unique_ptr<AnyFile> mFile = c.create();
};

} // namespace

TEST_P(DeviceFiles, AreReadAndWrittenBack)
{
    ASSERT_EQ(mFile->open(mOriginal), 0);
    EXPECT_EQ(mFile->content(), c.content);
    writeFile(mPath, QByteArray(10000, 'x')); // longer than the new file
    ASSERT_EQ(mFile->save(mPath), 0);

    const auto copy = c.create();
    EXPECT_EQ(copy->open(mPath), 0);
    EXPECT_EQ(copy->content(), c.content);
    if (!mPath.endsWith("xml") && !mPath.endsWith("7conf")) {
        EXPECT_EQ(readFile(mPath), readFile(mOriginal)) << "scripts read these files line by line";
    }
}

TEST_P(DeviceFiles, TellWhenTheyCannotBeRead)
{
    const std::string valuesOfNewObject = mFile->content();
    QDir().mkdir("/tmp/directory");
    for (const QString& path : { mPath + ".missing", QString("/tmp/directory") }) {
        ASSERT_EQ(mFile->open(mOriginal), 0);
        EXPECT_EQ(mFile->open(path), c.notRead) << qPrintable(path);
        EXPECT_EQ(mFile->content(), c.keepsValues ? c.content : valuesOfNewObject) << qPrintable(path);
    }
}

TEST_P(DeviceFiles, GiveWhatIsLeftOfATruncatedFile)
{
    const QByteArray whole = readFile(mOriginal);
    writeFile(mPath, whole.left(whole.size() / 2));
    EXPECT_EQ(mFile->open(mPath), c.halfRead);
    EXPECT_EQ(mFile->content(), c.contentOfHalf);
}

TEST_P(DeviceFiles, StayForTheirOwnerAloneWhenTheyAreText)
{
    if (mPath.endsWith("xml") || mPath.endsWith("7conf"))
        return; // these get their own permissions
    ASSERT_EQ(mFile->open(mOriginal), 0);
    const auto readers = [&] { return QFile::permissions(mPath) & (QFile::ReadGroup | QFile::ReadOther); };
    ASSERT_EQ(mFile->save(mPath), 0);
    EXPECT_EQ(readers(), QFile::ReadGroup | QFile::ReadOther);
    QFile::setPermissions(mPath, QFile::ReadOwner | QFile::WriteOwner);
    ASSERT_EQ(mFile->save(mPath), 0);
    EXPECT_EQ(readers(), 0);

    if (::geteuid() != 0)
        return; // only root saves to a file that is read-only
    QFile::setPermissions(mPath, QFile::ReadOwner);
    ASSERT_EQ(mFile->save(mPath), 0);
    EXPECT_FALSE(QFile::permissions(mPath) & QFile::WriteOwner);
}

TEST_P(DeviceFiles, KeepTheOldFileOnAFullDisk)
{
    ASSERT_EQ(mFile->open(mOriginal), 0);
    writeFile(mPath, "old");
    {
        FullDisk disk;
        EXPECT_EQ(mFile->save(mPath), c.notWritten);
    }
    EXPECT_EQ(readFile(mPath), "old");
}

INSTANTIATE_TEST_SUITE_P(OfAController, DeviceFiles, testing::ValuesIn(cCases), [](const auto& test) {
    return QString(test.param.name).remove(QRegExp("\\W")).toStdString();
});
