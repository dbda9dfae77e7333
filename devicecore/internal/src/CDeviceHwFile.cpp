#include "CDeviceHwFile.h"

#include "ICXmlSettings.h"
#include "Nz7eDeviceCore.h"

using namespace Nz7eDeviceCore;

namespace {

const QString group = QStringLiteral("PRODUCT");
const QString keyName = QStringLiteral("NAME");
const QString keyId = QStringLiteral("ID");
const QString keyVersion = QStringLiteral("VERSION");
const QString keyRevision = QStringLiteral("REVISION");

} // namespace

CDeviceHwFile::CDeviceHwFile(ICLogfile*) { }
CDeviceHwFile::~CDeviceHwFile() = default;

bool CDeviceHwFile::isNull() const
{
    return mProduct.name.isEmpty() && mProduct.id == 0 && mProduct.version == 0 && mProduct.revision == 0;
}

bool CDeviceHwFile::isValid() const
{
    return mProduct.id != 0 && !mProduct.name.isEmpty();
}

int CDeviceHwFile::open(const QString& fileName, const QString& version)
{
    const std::unique_ptr<ICXmlSettings> settings(ICXmlSettings::createXmlSettings(fileName, version));
    return read(*settings);
}

int CDeviceHwFile::openFromBuffer(const QByteArray& buffer, const QString& version)
{
    const std::unique_ptr<ICXmlSettings> settings(ICXmlSettings::createXmlSettings(buffer, version));
    return read(*settings);
}

int CDeviceHwFile::save(const QString& fileName, const QString& version)
{
    return toSettings(version)->saveFileAs(fileName) ? eFileOk : eFileNotWritten;
}

int CDeviceHwFile::saveToBuffer(QByteArray& buffer, const QString& version)
{
    return toSettings(version)->saveFileToBuffer(buffer) ? eFileOk : eFileNotWritten;
}

int CDeviceHwFile::read(ICXmlSettings& settings)
{
    mProduct = SProduct();
    settings.getValue(group, keyName, mProduct.name);
    settings.getValue(group, keyId, mProduct.id);
    settings.getValue(group, keyVersion, mProduct.version);
    settings.getValue(group, keyRevision, mProduct.revision);
    return isValid() ? eFileOk : eFileNotRead;
}

std::unique_ptr<ICXmlSettings> CDeviceHwFile::toSettings(const QString& version) const
{
    std::unique_ptr<ICXmlSettings> settings(ICXmlSettings::createXmlSettings(QString(), version));
    settings->setValue(group, keyName, mProduct.name, false);
    settings->setValue(group, keyId, mProduct.id, false, true);
    settings->setValue(group, keyVersion, mProduct.version, false, true);
    settings->setValue(group, keyRevision, mProduct.revision, false, true);
    return settings;
}
