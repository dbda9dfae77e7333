// The building blocks of a device configuration file: finding its fixed elements, and its small recurring entries.
#pragma once

#include "ICDeviceConfigurationFile.h"

class Z7_EXPORT CAbstractDeviceConfigurationFile : public ICDeviceConfigurationFile
{
public:
    using ICDeviceConfigurationFile::ICDeviceConfigurationFile;

    QDomElement findDeviceElement(const QDomElement& element) const override;
    QDomElement findConfigElement(const QDomElement& element) const override;
    QDomElement findParamFilesElement(const QDomElement& element) const override;
    QDomElement findFilesElement(const QDomElement& element) const override;
    QDomElement findPluginsElement(const QDomElement& element) const override;
    EFileResult appendFileElement(const CFileElement& file, const QDomElement& parent) override;
    EFileResult insertFileElement(const CFileElement& file, const QDomElement& parent) override;
    EFileResult fileElement(CFileElement& file, const QDomElement& element) const override;
    EFileResult fileElements(QList<CFileElement>& files, const QDomElement& element) const override;
    EFileResult insertPluginElement(const CPluginElement& plugin, const QDomElement& parent) override;
    EFileResult pluginElement(CPluginElement& plugin, const QDomElement& element) const override;

    // These find as the others do.
    virtual QDomElement findDescriptionElement(const QDomElement& element) const;
    virtual QDomElement findElementInConfigElement(const QString& tag, const QDomElement& element) const;
    virtual QDomElement findOpcUAElement(const QDomElement& element) const;
    virtual QDomElement findEtherCatMasterElement(const QDomElement& element) const;
    virtual QDomElement findOptionModulesElement(const QDomElement& element) const;

    // The same, creating what is missing.
    virtual QDomElement deviceDomElement();
    virtual QDomElement configDomElement(const QDomElement& element);
    virtual QDomElement paramFilesDomElement(const QDomElement& element);
    virtual QDomElement pluginsDomElement(const QDomElement& element);

    virtual EFileResult appendParamFileElement(const CParamFileElement& file, const QDomElement& parent);
    virtual EFileResult insertParamFileElement(const CParamFileElement& file, const QDomElement& parent);
    virtual EFileResult paramFileElement(CParamFileElement& file, const QDomElement& element) const;

    // What has no text is "Undefined".
    virtual QString typeToStr(EParamFileType type) const;
    virtual EParamFileType strToType(const QString& text) const;
    virtual QString deviceClassToStr(NDeviceConf::EDeviceClass deviceClass) const;
    virtual NDeviceConf::EDeviceClass strToDeviceClass(const QString& text) const;

    // Files that have nothing but a name.
    virtual EFileResult appendFileString(const QString& name, const QDomElement& parent);
    virtual EFileResult fileStrings(QStringList& names, const QDomElement& element) const;
    EFileResult fileString(QString& name, const QDomElement& element) const;

    virtual EFileResult appendPluginElement(const CPluginElement& plugin, const QDomElement& parent);

    // A new list takes the place of the parent's child with that tag.
    EFileResult setFileStringList(const QStringList& names, const QString& tag, const QDomElement& parent);
    EFileResult setFileElements(const QList<CFileElement>& files, const QString& tag, const QDomElement& parent);

protected:
    static EFileResult okIf(bool success) { return success ? Nz7eGlobal::E_FILE_OK : Nz7eGlobal::E_FILE_FAILED; }
    static bool hasChildren(const QDomElement& parent, std::initializer_list<QString> tags);
    static QList<QDomElement> descendants(const QDomElement& parent, const QString& tag);

    QDomElement rootElement() const { return domDocument().documentElement(); }
    QString childText(const QDomElement& parent, const QString& tag) const;
    void setChildText(const QDomElement& parent, const QString& tag, const QString& text);
    QDomElement appendElement(QDomElement parent, const QString& tag);

private:
    QDomElement configChild(const QString& tag, const QDomElement& element);
    QDomElement fileEntryIn(const QDomElement& parent);
    QDomElement entryNamed(const QString& name, const QString& tag, const QDomElement& parent);
    QDomElement replaceList(const QString& tag, QDomElement parent);
    void writePlugin(const CPluginElement& plugin, const QDomElement& entry);
};
