// One file of a device: its name, where it lies on the controller, and where in a project on the PC.
//
// Device paths are absolute directories, project paths are relative to the project; both end with "/".
#pragma once

#include "CFTPath.h"
#include "CSharedValue.h"
#include "z7Export.h"

#include <QString>

struct CFileElementData : QSharedData {
    QString fileName;
    QString devicePath;
    QString projectPath;
    QString comment;

    static constexpr auto fields()
    {
        using D = CFileElementData;
        return std::make_tuple(&D::fileName, &D::devicePath, &D::projectPath, &D::comment);
    }
};

class Z7_EXPORT CFileElement : public CSharedValue<CFileElement, CFileElementData>
{
public:
    virtual ~CFileElement();

    virtual QString fileName() const { return d->fileName; }
    virtual void setFileName(const QString& fileName) { d->fileName = fileName; }

    // The setters add missing separators; an empty path clears the stored one.
    virtual CFTPath::EEntryPoint deviceEntryPoint() const;
    virtual QString devicePath() const { return d->devicePath; }
    virtual void setDevicePath(const QString& path);
    virtual QString projectPath() const { return d->projectPath; }
    virtual void setProjectPath(const QString& path);

    // Directory and file name.
    virtual QString projectFilePath() const; // empty without a file name
    virtual QString deviceFilePath() const;
    virtual QString relativeDeviceFilePath(CFTPath::EEntryPoint entryPoint) const;

    virtual QString comment() const { return d->comment; }
    virtual void setComment(const QString& comment) { d->comment = comment; }
};
