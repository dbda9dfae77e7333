// The "os-release" file of a device: which image of the operating system it runs, as lines of KEY=VALUE.
#pragma once

#include "z7Export.h"

#include <QByteArray>
#include <QString>
#include <QVector>

class ICLogfile;

// Other programs and shell scripts read the file as well. So every line that isn't changed is written back as it was,
// with its quotes, and with comments and unknown keys.
class Z7_EXPORT CDeviceOSReleaseFile
{
public:
    explicit CDeviceOSReleaseFile(ICLogfile* log); // may be null
    CDeviceOSReleaseFile(const QString& path, ICLogfile* log);
    CDeviceOSReleaseFile(const QByteArray& buffer, ICLogfile* log);
    virtual ~CDeviceOSReleaseFile();

    // Results are those of Nz7eDeviceCore::EFileResult. After a reading that fails, nothing is left of an earlier one.
    int open(const QString& path);
    int openFromBuffer(const QByteArray& buffer);
    int save(const QString& path);
    int saveToBuffer(QByteArray& buffer);

    bool isNull() const;  // no line at all
    bool isValid() const; // every line has a key and a value; blank lines and comments don't

    // Values without the quotes around them, and only up to a second "=". Empty when there is no such key.
    QString product() const;
    QString platform() const;
    QString ptxdistVersion() const;
    QString ptxdistBsp() const;
    QString buildDate() const;
    QString toolchainVersion() const;
    QString kernelImage() const;
    QString qtVersion() const;

    void setProduct(const QString& product);
    void setPlatform(const QString& platform);
    void setPtxdistVersion(const QString& version);
    void setPtxdistBsp(const QString& bsp);
    void setBuildDate(const QString& date);
    void setToolchainVersion(const QString& version);
    void setKernelImage(const QString& image);
    void setQtVersion(const QString& version);

private:
    struct SLine {
        QString key;
        QString value;
        QByteArray bytes; // as it stands in the file
    };

    void read(const QByteArray& bytes);
    void insert(const SLine& line);
    QString value(QLatin1String key) const;
    void setValue(QLatin1String key, const QString& value);

    QVector<SLine> mLines;
};
