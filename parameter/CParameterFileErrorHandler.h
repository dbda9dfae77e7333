// Decides on parameter files of another version or for other hardware. A host program that wants to ask its user
// derives from it and hands its object to ICParameterFile::setErrorHandler. True accepts the file.
#pragma once

#include <QStringList>

#include "z7Export.h"

class ICLogfile;
class ICParameterFile;

class Z7_EXPORT CParameterFileErrorHandler
{
public:
    explicit CParameterFileErrorHandler(ICLogfile* logfile) : mLogfile(logfile) { }
    virtual ~CParameterFileErrorHandler();

    // An import asks for each hardware id of the file in turn. An empty expectation takes any.
    virtual bool handleHardwareIdError(const QString& expected, const QString& found, QString& errorText);
    // A load asks once, and selects `hwId` afterwards. An empty one becomes the first of the list.
    virtual bool handleHardwareIdError(QString& hwId, const QStringList& hwIds, QString& errorText);

    // Refuses only another major number. The other two call it.
    virtual bool handleFileVersionError(const QString& expected, const QString& found);
    virtual bool handleDefFileVersionError(const QString& expected, const QString& found);
    virtual bool handleValueFileVersionError(const QString& expected, const QString& found);

    // For derived classes. Neither is owned, both may be null.
    ICLogfile* logfile() const { return mLogfile; }
    void setLogfile(ICLogfile* logfile) { mLogfile = logfile; }
    ICParameterFile* parameterfile() const { return mParameterFile; }
    void setParameterFile(ICParameterFile* file) { mParameterFile = file; }

private:
    ICLogfile* mLogfile;
    ICParameterFile* mParameterFile = nullptr;
};
