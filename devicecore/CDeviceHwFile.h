// The hardware description of a device, "HW.xml": which product it is.
#pragma once

#include "NTypes.h"
#include "z7Export.h"

#include <QByteArray>
#include <QString>

#include <memory>

class ICLogfile;
class ICXmlSettings;

class Z7_EXPORT CDeviceHwFile
{
public:
    explicit CDeviceHwFile(ICLogfile* log); // may be null
    virtual ~CDeviceHwFile();

    QString productName() const { return mProduct.name; }
    u32 productID() const { return mProduct.id; }
    u32 productVersion() const { return mProduct.version; }
    u32 productRevision() const { return mProduct.revision; }
    void setProductName(const QString& name) { mProduct.name = name; }
    void setProductID(u32 id) { mProduct.id = id; }
    void setProductVersion(u32 version) { mProduct.version = version; }
    void setProductRevision(u32 revision) { mProduct.revision = revision; }

    bool isNull() const;  // nothing is known; a new object isn't null, since it has an id
    bool isValid() const; // it has a name and an id

    // Results are those of Nz7eDeviceCore::EFileResult. Reading succeeds when the description is valid afterwards; what
    // the file doesn't say is as in a new object. A missing file is created, without a product in it.
    int open(const QString& fileName, const QString& version);
    int openFromBuffer(const QByteArray& buffer, const QString& version);
    int save(const QString& fileName, const QString& version);
    int saveToBuffer(QByteArray& buffer, const QString& version);

private:
    struct SProduct {
        QString name;
        u32 id = 2;
        u32 version = 0;
        u32 revision = 0;
    };

    int read(ICXmlSettings& settings);
    std::unique_ptr<ICXmlSettings> toSettings(const QString& version) const;

    SProduct mProduct;
};
