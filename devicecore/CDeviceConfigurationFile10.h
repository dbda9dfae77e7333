// The device configuration file of version 1.0, which ICDeviceConfigurationFile::instance() makes.
#pragma once

#include "CDeviceConfigurationFileBase.h"

class Z7_EXPORT CDeviceConfigurationFile10 : public CDeviceConfigurationFileBase
{
public:
    static constexpr QLatin1String mVERSIONSTRING { "1.0" };

    using CDeviceConfigurationFileBase::CDeviceConfigurationFileBase;
    using CDeviceConfigurationFileBase::createNewDocument;
    using CDeviceConfigurationFileBase::open;
    using CDeviceConfigurationFileBase::save;

    void createNewDocument() override;
    EFileResult open(const QString& path) override;
    EFileResult save(const QString& path) override;
    EFileResult load(const QByteArray& buffer) override;
    QString requiredFileVersion() const override { return mVERSIONSTRING; }
    EFileResult setOdictFile(const CFileElement& file) override;
    CFileElement odictFile() const override;
    EFileResult setFaultTextFile(const CFileElement& file) override;
    CFileElement faultTextFile() const override;
    QList<CParamFileElement> paramFiles() const override;
    EFileResult paramFiles(QList<CParamFileElement>& files) const override;
    EFileResult setParamFiles(const QList<CParamFileElement>& files) override;
    bool containsParamFile(const CParamFileElement& file) const override;
    EFileResult addParamFile(const CParamFileElement& file) override;
    EFileResult addParamFile(const QString& path, EParamFileType type) override;
    EFileResult removeParamFile(const CParamFileElement& file) override;
    EFileResult removeParamFile(const QString& path, EParamFileType type) override;
    QStringList fpgaFiles() const override;
    EFileResult setFpgaFiles(const QStringList& names) override;
    bool containsFpgaFile(const QString& path) const override;
    EFileResult appendFpgaFile(const QString& path) override;
    EFileResult removeFpgaFile(const QString& path) override;
    EFileResult setActiveFpgaFile(const QString& path) override;
    QString activeFpgaFile() const override;
    QList<CFileElement> additionalFiles() const override;
    EFileResult setAdditionalFiles(const QList<CFileElement>& files) override;
    bool containsAdditionalFile(const CFileElement& file) const override;
    EFileResult appendAdditionalFile(const CFileElement& file) override;
    EFileResult removeAdditionalFile(const CFileElement& file) override;
    EFileResult setPlugins(const QList<CPluginElement>& plugins) override;
    QList<CPluginElement> plugins() const override;
    EFileResult plugins(QList<CPluginElement>& plugins) const override;
    void setExecutionPlugin(const QString& name) override;
    QString executionPlugin() const override;
    void setOpcUaEnabled(bool enabled) override;
    bool isOpcUaEnabled() const override;
    EFileResult setOpcUaFiles(const QList<CFileElement>& files) override;
    EFileResult opcUaFiles(QList<CFileElement>& files) const override;
    EFileResult setEtherCatMasterFile(const CFileElement& file) override;
    CFileElement etherCatMasterFile() const override;

    bool handleVersionError(const QString& requiredVersion, const QString& fileVersion) override;
    EFileResult setDeviceElement(const CDeviceBaseElement& device, const QDomElement& element) override;
    EFileResult deviceElement(CDeviceBaseElement& device, const QDomElement& element) const override;

    // The boards in the two option slots; 0 when the file doesn't tell.
    virtual EFileResult setOptionAHardwareId(u16 id);
    virtual u16 optionAHardwareId() const;
    virtual EFileResult setOptionBHardwareId(u16 id);
    virtual u16 optionBHardwareId() const;

private:
    EFileResult finishOpening(bool opened, const QString& complaint);
    QDomElement inConfig(const QString& tag) { return domElement(tag, configDomElement({})); } // creates all it needs
    CFileElement fileIn(const QString& tag) const;
    EFileResult replaceFileIn(const QString& tag, const CFileElement& file);
    EFileResult setOptionId(const QString& slot, u16 id, QDomElement modules);
};
