// What all configuration readers share: loading the document, its root, version and head, and the way in which errors
// are reported. A reader adds evaluateDomTree(), rootTag() and confData().
#pragma once

#include <QDomDocument>
#include <QObject>

#include "ICZor7Config.h"
#include "NTypes.h"

class CZor7XmlLoader;
class ICLogfile;

class CZor7AbstractConfig : public QObject, public ICZor7Config
{
    Q_OBJECT

public:
    explicit CZor7AbstractConfig(ICLogfile* logfile); // the log may be null

    bool loadConfig(const QString& path) override;
    bool loadConfig(const QByteArray& data, const QString& name) override;
    QString lastErrorMessage() const override { return mLastError; }
    bool isValid() const override { return mValid; }
    NZor7Config::SMetaData metaData() const override { return mMetaData; }
    QStringList warnings() const override { return mWarnings; }
    void clearWarnings() override { mWarnings.clear(); }
    bool hasWarnings() const override { return !mWarnings.isEmpty(); }

protected:
    // Reads the document into the reader's result. On an error it reports and returns false, and the result of the
    // last successful load stays.
    virtual bool evaluateDomTree(const QDomDocument& document) = 0;

    // The root element, or a null element after an error about a wrong root or version was reported.
    virtual QDomElement verifiedRootElement(const QDomDocument& document) const;

    virtual bool evaluateHeader(const QDomElement& root); // false without a head, which is no error
    virtual void setLastErrorMessage(const QString& text) const { mLastError = text; }
    virtual u32 minRequiredVersion() const; // 16 fraction bits

    // The text behind the place where the node stands: file, line, column and tag.
    virtual QString domMsg(const QDomNode& node, const QString& text) const;

    virtual void terror(const QString& text) const;  // to the message board only, when the log traces the loading
    virtual void error(const QString& text) const;   // becomes the last error message
    virtual void warning(const QString& text) const; // goes into the list of warnings
    virtual ICLogfile* logfile() const { return mLogfile; }
    virtual QString rootTag() const = 0;

    // Reports an error at a node and returns false, the result of whoever found it.
    bool fail(const QDomNode& node, const QString& text) const;

    // Evaluates the child elements of that name in document order. False as soon as one is refused.
    template<typename Evaluate>
    static bool forEachChild(const QDomElement& parent, const QString& tag, Evaluate&& evaluate)
    {
        for (QDomElement child = parent.firstChildElement(tag); !child.isNull(); child = child.nextSiblingElement(tag))
            if (!evaluate(child))
                return false;
        return true;
    }

private:
    bool evaluate(const CZor7XmlLoader& loader, bool loaded);

    bool mValid = false;
    mutable QString mLastError;
    NZor7Config::SMetaData mMetaData;
    ICLogfile* mLogfile;
    QString mFileName; // the last file loaded by path
    mutable QStringList mWarnings;
    const CZor7XmlLoader* mLoader = nullptr; // while its document is evaluated
};
