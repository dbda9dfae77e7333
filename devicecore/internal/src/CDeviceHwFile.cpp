#include "CDeviceHwFile.h"

#include "ICXmlSettings.h"
#include "Nz7eDeviceCore.h"

using namespace Nz7eDeviceCore;

namespace {

const QString cGroup = QStringLiteral("PRODUCT");
const QString cKeyName = QStringLiteral("NAME");
const QString cKeyId = QStringLiteral("ID");
const QString cKeyVersion = QStringLiteral("VERSION");
const QString cKeyRevision = QStringLiteral("REVISION");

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
    settings.getValue(cGroup, cKeyName, mProduct.name);
    settings.getValue(cGroup, cKeyId, mProduct.id);
    settings.getValue(cGroup, cKeyVersion, mProduct.version);
    settings.getValue(cGroup, cKeyRevision, mProduct.revision);
    return isValid() ? eFileOk : eFileNotRead;
}

std::unique_ptr<ICXmlSettings> CDeviceHwFile::toSettings(const QString& version) const
{
    std::unique_ptr<ICXmlSettings> settings(ICXmlSettings::createXmlSettings(QString(), version));
    settings->setValue(cGroup, cKeyName, mProduct.name, false);
    settings->setValue(cGroup, cKeyId, mProduct.id, false, true);
    settings->setValue(cGroup, cKeyVersion, mProduct.version, false, true);
    settings->setValue(cGroup, cKeyRevision, mProduct.revision, false, true);
    return settings;
}
