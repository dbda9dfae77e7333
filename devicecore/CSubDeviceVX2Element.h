// A drive of the older family (VX2). Besides its parameters it has a parameter, a logic and a firmware file of its own.
#pragma once

#include "CSubDeviceBaseElement.h"

struct CSubDeviceVX2ElementData : QSharedData {
    CFileElement paramFile;
    CFileElement logicFile;
    CFileElement firmwareFile;

    static constexpr auto fields()
    {
        using D = CSubDeviceVX2ElementData;
        return std::make_tuple(&D::paramFile, &D::logicFile, &D::firmwareFile);
    }
};

class Z7_EXPORT CSubDeviceVX2Element
    : public CSharedValue<CSubDeviceVX2Element, CSubDeviceVX2ElementData, CSubDeviceBaseElement>
{
public:
    ~CSubDeviceVX2Element() override;

    Nz7eDeviceCore::EElementType type() const override { return Nz7eDeviceCore::eElementVX2SubDevice; }
    bool isVX2SubDevice() const override { return true; }
    CSubDeviceVX2Element toVX2SubDevice() const override { return *this; }
    CSubDeviceVX2Element* toVX2SubDevicePtr() override { return this; }

    void adaptProjectPaths(const QString& newDeviceName) override;
    void setConfigurationNameAndAdaptPaths(const QString& name) override;
    QList<CFileElement> allFiles() const override;

    // The setters of names take the name without its directories.
    virtual QString vx2ParamFileName() const { return d->paramFile.fileName(); }
    virtual void setVX2ParamFileName(const QString& path);
    virtual CFileElement vx2ParamFile() const { return d->paramFile; }
    virtual QString vx2logicFileName() const { return d->logicFile.fileName(); }
    virtual void setVX2LogicFileName(const QString& path);
    virtual CFileElement vx2logicFile() const { return d->logicFile; }
    virtual QString vx2FirmwareFileName() const { return d->firmwareFile.fileName(); }
    virtual void setVX2FirmwareFileName(const QString& path);
    virtual CFileElement vx2FirmwareFile() const { return d->firmwareFile; }
    virtual void setVX2ParamFile(const CFileElement& file);
    virtual void setVX2LogicFile(const CFileElement& file);
    virtual void setVX2FirmwareFile(const CFileElement& file);
};
