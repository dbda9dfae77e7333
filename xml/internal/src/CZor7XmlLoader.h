// Reads one configuration document. A document that comes from a file may include others: each Include element is
// replaced by the content of the file that it names, which is a complete document of the same kind.
#pragma once

#include <QDomDocument>
#include <QObject>
#include <QStringList>
#include <QVector>

#include <memory>

class ICLogfile;

class CZor7XmlLoader : public QObject
{
    Q_OBJECT

public:
    // Included files must have the root tag; the log may be null.
    CZor7XmlLoader(ICLogfile* logfile, const QString& rootTag);

    bool loadFile(const QString& path);

    // Include elements stay what they are: there is no directory in which to look for them.
    bool loadByteArray(const QByteArray& data, const QString& name);

    QDomDocument getDocument() const { return mDocument; }
    QString getLastError() const { return mLastError; }

    // The file from which an element was included, empty for an element of the loaded file itself.
    QString includedFile(const QDomNode& node) const;

private:
    struct SIncluded {
        QDomElement element;
        QString file;
    };

    void error(const QString& text);
    bool parseIncludesInDocument();
    bool includeDocument(const QString& path, QDomDocumentFragment* fragment);

    ICLogfile* mLogfile;
    QString mRootTag;
    QString mFileName;
    QDomDocument mDocument;
    QString mLastError;
    QStringList mIncludedBy;      // the files that are being loaded around this one, outermost first
    QVector<SIncluded> mIncluded; // what other files put into the document, the innermost files first
    std::shared_ptr<int> mIncludeCount = std::make_shared<int>(0); // of the whole load, with those of included files
};
