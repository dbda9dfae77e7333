// A pair of parameter files, named by one base name: the values, and the definitions of the parameters.
#pragma once

#include "CFileElement.h"
#include "Nz7eGlobal.h"

struct CParamFileElementData : QSharedData {
    QString name; // without extension
    QString comment;
    Nz7eGlobal::EParamFileType type = Nz7eGlobal::E_PARAM_UNDEFINED;
    i32 driveId = -1; // the sub-device that the files belong to, -1: none
    QString devicePath;
    QString projectPath;

    static constexpr auto fields()
    {
        using D = CParamFileElementData;
        return std::make_tuple(&D::name, &D::comment, &D::type, &D::driveId, &D::devicePath, &D::projectPath);
    }

    static constexpr auto compared()
    {
        using D = CParamFileElementData;
        return std::make_tuple(&D::name, &D::driveId, &D::type, &D::devicePath, &D::projectPath);
    }
};

class Z7_EXPORT CParamFileElement : public CSharedValue<CParamFileElement, CParamFileElementData>
{
public:
    QString name() const { return d->name; }
    void setName(const QString& name) { d->name = name; }
    QString comment() const { return d->comment; }
    void setComment(const QString& comment) { d->comment = comment; }
    Nz7eGlobal::EParamFileType type() const { return d->type; }
    void setType(Nz7eGlobal::EParamFileType type) { d->type = type; }

    // Two names for the same number.
    int driveId() const { return d->driveId; }
    void setDriveId(int id) { d->driveId = id; }
    int subDeviceId() const { return d->driveId; }
    void setSubDeviceId(int id) { d->driveId = id; }

    // As in CFileElement.
    QString devicePath() const { return d->devicePath; }
    void setDevicePath(const QString& path);
    QString projectPath() const { return d->projectPath; }
    void setProjectPath(const QString& path);

    // Settings and compensation files have no definitions: the names of their definition files are empty.
    QString valueFileName() const;
    QString defFileName() const;
    CFileElement valueFile() const;
    CFileElement defFile() const;
    bool exits() const; // whether both files exist in the project

    bool isNull() const; // neither name, type nor comment
    bool isValid() const;

private:
    CFileElement file(const QString& fileName) const;
};
