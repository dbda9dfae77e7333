#include "CDeviceOSReleaseFile.h"

#include <algorithm>

#include "KeyValueText.h"
#include "Nz7eDeviceCore.h"

using namespace Nz7eDeviceCore;

namespace {

constexpr QLatin1String cKeyProduct("PRODUCT");
constexpr QLatin1String cKeyPlatform("PLATFORM");
constexpr QLatin1String cKeyPtxdistVersion("PTXDIST_VERSION");
constexpr QLatin1String cKeyPtxdistBsp("PTXDIST_BSP");
constexpr QLatin1String cKeyBuildDate("BUILD_DATE");
constexpr QLatin1String cKeyToolchainVersion("TOOLCHAIN_VERSION");
constexpr QLatin1String cKeyKernelImage("KERNEL_IMAGE");
constexpr QLatin1String cKeyQtVersion("QT_VERSION");

QString withoutQuotes(QString value)
{
    const QLatin1Char quote('"');
    if (value.startsWith(quote))
        value.remove(0, 1);
    if (value.endsWith(quote))
        value.chop(1);
    return value;
}

} // namespace

CDeviceOSReleaseFile::CDeviceOSReleaseFile(ICLogfile*) { }

CDeviceOSReleaseFile::CDeviceOSReleaseFile(const QString& path, ICLogfile*)
{
    open(path);
}

CDeviceOSReleaseFile::CDeviceOSReleaseFile(const QByteArray& buffer, ICLogfile*)
{
    openFromBuffer(buffer);
}

CDeviceOSReleaseFile::~CDeviceOSReleaseFile() = default;

// Reading and writing

int CDeviceOSReleaseFile::open(const QString& path)
{
    mLines.clear();
    QByteArray bytes;
    if (!readTextFile(path, bytes))
        return eFileNotRead;
    read(bytes);
    return eFileOk;
}

int CDeviceOSReleaseFile::openFromBuffer(const QByteArray& buffer)
{
    mLines.clear();
    if (buffer.isEmpty())
        return eFileNotRead;
    read(buffer);
    return eFileOk;
}

int CDeviceOSReleaseFile::save(const QString& path)
{
    QByteArray bytes;
    saveToBuffer(bytes);
    return saveTextFile(path, bytes) ? eFileOk : eFileNotWritten;
}

int CDeviceOSReleaseFile::saveToBuffer(QByteArray& buffer)
{
    buffer.clear();
    for (const SLine& line : qAsConst(mLines))
        buffer += line.bytes + '\n';
    return eFileOk;
}

void CDeviceOSReleaseFile::read(const QByteArray& bytes)
{
    QList<QByteArray> lines = bytes.split('\n');
    if (lines.size() > 1 && lines.last().isEmpty())
        lines.removeLast(); // behind the last line feed
    for (const QByteArray& line : qAsConst(lines)) {
        QString text = textFromBytes(line);
        if (text.endsWith(QLatin1Char('\r')))
            text.chop(1);
        const QStringList parts = text.split(QLatin1Char('='));
        insert({ parts.first(), withoutQuotes(parts.value(1)), line });
    }
}

// A key that comes again takes the place of the first one. Blank lines and comments only look alike.
void CDeviceOSReleaseFile::insert(const SLine& line)
{
    const bool isKey = !line.key.isEmpty() && !line.key.startsWith(QLatin1Char('#'));
    const auto old = std::find_if(mLines.begin(), mLines.end(), [&](const SLine& l) { return l.key == line.key; });
    if (isKey && old != mLines.end())
        *old = line;
    else
        mLines.append(line);
}

// Values

bool CDeviceOSReleaseFile::isNull() const
{
    return mLines.isEmpty();
}

bool CDeviceOSReleaseFile::isValid() const
{
    return std::all_of(mLines.begin(), mLines.end(),
                       [](const SLine& line) { return !line.key.isEmpty() && !line.value.isEmpty(); });
}

QString CDeviceOSReleaseFile::value(QLatin1String key) const
{
    const auto line = std::find_if(mLines.begin(), mLines.end(), [&](const SLine& l) { return l.key == key; });
    return line == mLines.end() ? QString() : line->value;
}

void CDeviceOSReleaseFile::setValue(QLatin1String key, const QString& value)
{
    const bool isThere = std::any_of(mLines.begin(), mLines.end(), [&](const SLine& l) { return l.key == key; });
    if (!isThere || this->value(key) != value) {
        const QString text = oneLine(value);
        insert({ key, text, (key + QLatin1Char('=') + text).toUtf8() });
    }
}

QString CDeviceOSReleaseFile::product() const
{
    return value(cKeyProduct);
}

QString CDeviceOSReleaseFile::platform() const
{
    return value(cKeyPlatform);
}

QString CDeviceOSReleaseFile::ptxdistVersion() const
{
    return value(cKeyPtxdistVersion);
}

QString CDeviceOSReleaseFile::ptxdistBsp() const
{
    return value(cKeyPtxdistBsp);
}

QString CDeviceOSReleaseFile::buildDate() const
{
    return value(cKeyBuildDate);
}

QString CDeviceOSReleaseFile::toolchainVersion() const
{
    return value(cKeyToolchainVersion);
}

QString CDeviceOSReleaseFile::kernelImage() const
{
    return value(cKeyKernelImage);
}

QString CDeviceOSReleaseFile::qtVersion() const
{
    return value(cKeyQtVersion);
}

void CDeviceOSReleaseFile::setProduct(const QString& product)
{
    setValue(cKeyProduct, product);
}

void CDeviceOSReleaseFile::setPlatform(const QString& platform)
{
    setValue(cKeyPlatform, platform);
}

void CDeviceOSReleaseFile::setPtxdistVersion(const QString& version)
{
    setValue(cKeyPtxdistVersion, version);
}

void CDeviceOSReleaseFile::setPtxdistBsp(const QString& bsp)
{
    setValue(cKeyPtxdistBsp, bsp);
}

void CDeviceOSReleaseFile::setBuildDate(const QString& date)
{
    setValue(cKeyBuildDate, date);
}

void CDeviceOSReleaseFile::setToolchainVersion(const QString& version)
{
    setValue(cKeyToolchainVersion, version);
}

void CDeviceOSReleaseFile::setKernelImage(const QString& image)
{
    setValue(cKeyKernelImage, image);
}

void CDeviceOSReleaseFile::setQtVersion(const QString& version)
{
    setValue(cKeyQtVersion, version);
}
