// Between the elements of a device and those of its configuration file. A null element means the usual place.
#pragma once

#include "CAbstractDeviceConfigurationFile.h"
#include "CSubDeviceVX2ElementEdit.h"
#include "CSubDeviceVX3ElementEdit.h"

class Z7_EXPORT CDeviceConfigurationFileBase : public CAbstractDeviceConfigurationFile
{
public:
    using CAbstractDeviceConfigurationFile::CAbstractDeviceConfigurationFile;

    QString currentFileVersion() const override { return mCurrentFileVersion; }
    void setDescription(const CDescriptionElement& description) override;
    CDescriptionElement description() const override;
    void setConfiguration(const CDeviceElement& device) override;
    EFileResult configuration(CDeviceElement& device) const override;
    QString options() const override;
    bool handleVersionError(const QString& requiredVersion, const QString& fileVersion) override;

    void setCurrentFileVersion(const QString& version) { mCurrentFileVersion = version; }
    EFileResult openResult() const { return mOpenResult; }
    void setOpenResult(EFileResult result) { mOpenResult = result; }

    // The readers set all that is there, and fail when something isn't.
    virtual EFileResult setDescriptionElement(const CDescriptionElement& description, const QDomElement& element);
    virtual EFileResult descriptionElement(CDescriptionElement& description, const QDomElement& element) const;
    virtual QDomElement createSubDeviceDomElement(const CSubDeviceElement& subDevice);
    virtual EFileResult setDeviceElement(const CDeviceBaseElement& device, const QDomElement& element);
    virtual EFileResult appendSubDeviceElement(const CSubDeviceElement& subDevice, QDomElement parent);
    virtual EFileResult appendVX2SubDeviceElement(const CSubDeviceVX2Element& subDevice, const QDomElement& element);
    virtual EFileResult deviceElement(CDeviceBaseElement& device, const QDomElement& element) const;
    virtual EFileResult subDeviceElements(CDeviceBaseElement& device, const QDomElement& element) const;
    virtual EFileResult paramFileElementList(QList<CParamFileElement>& files, const QDomElement& element) const;
    virtual EFileResult setParamFileElementList(const QList<CParamFileElement>& files, const QDomElement& element);
    virtual EFileResult pluginElementList(QList<CPluginElement>& plugins, const QDomElement& element) const;
    virtual EFileResult setPluginElementList(const QList<CPluginElement>& plugins, const QDomElement& element);

    EFileResult subDeviceBaseElement(CSubDeviceBaseElement& subDevice, const QDomElement& element) const;
    EFileResult vx2SubDeviceItemData(CSubDeviceVX2ElementEdit& subDevice, const QDomElement& element) const;
    EFileResult vx3SubDeviceItemData(CSubDeviceVX3ElementEdit& subDevice, const QDomElement& element) const;

private:
    void writeConfig(const CDeviceBaseElement& device, const QDomElement& config);
    bool readConfig(CDeviceBaseElement& device, const QDomElement& config) const;
    bool readSubDevice(CSubDeviceElement& subDevice, const CDeviceBaseElement& device,
                       const QDomElement& element) const;
    template<class Owner>
    bool readFileInto(Owner& owner, void (Owner::*set)(const CFileElement&), const QDomElement& element) const;
    QDomElement emptyList(const QDomElement& list, const QString& tag, const QDomElement& parent);

    QString mCurrentFileVersion;
    EFileResult mOpenResult = Nz7eGlobal::E_FILE_OK;
};
