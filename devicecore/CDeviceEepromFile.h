// The type plate of a device on disk, "eeprom.xml": a settings file that the controller program reads and writes too.
#pragma once

#include "NTypes.h"
#include "z7Export.h"

#include <QByteArray>
#include <QString>

#include <memory>

class ICLogfile;
class ICXmlSettings;

// Works on the settings themselves and keeps no copy: what was changed after `open` or `save` is written to that file
// at the latest when this object is deleted or reads something else.
class Z7_EXPORT CDeviceEepromFile
{
public:
    explicit CDeviceEepromFile(ICLogfile* log); // holds no type plate yet; the log may be null
    CDeviceEepromFile(const QString& fileName, const QString& version, ICLogfile* log);
    CDeviceEepromFile(const QByteArray& buffer, const QString& version, ICLogfile* log);
    virtual ~CDeviceEepromFile();

    void create(const QString& version); // an empty type plate without a file

    // Results are those of Nz7eDeviceCore::EFileResult. A file that is missing or can't be read gives an empty type
    // plate, which is a success; a missing one is created. Only an empty name or buffer fails, and leaves none.
    int open(const QString& fileName, const QString& version);
    int openFromBuffer(const QByteArray& buffer, const QString& version);
    int save(const QString& fileName);
    int saveToBuffer(QByteArray& buffer);

    // Without a type plate the setters do nothing. What isn't there reads as an empty text or 0; version, hardware id
    // and hardware version have all bits set then.
    u32 version() const;
    void setVersion(u32 version);
    u32 serial() const;
    void setSerial(u32 serial);
    u64 hardwareId() const;
    void setHardwareId(u64 id);
    QString productId() const;
    void setProductId(const QString& id);
    u32 hardwareVersion() const;
    void setHardwareVersion(u32 version);
    u64 featureSet() const;
    void setFeatureSet(u64 features);
    u32 noOfDrives() const;
    void setNoOfDrives(u32 count);

    // The day of manufacture.
    double day() const;
    void setDay(double day);
    double month() const;
    void setMonth(double month);
    double year() const;
    void setYear(double year);

    // The time of the last change, "dd.MM.yyyy hh:mm:ss" when the controller wrote it.
    QString date() const;
    void setDate(const QString& date);

private:
    std::unique_ptr<ICXmlSettings> mSettings;
};
