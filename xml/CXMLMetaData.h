// The head of every versioned XML file: its date, its author and a comment. Copies share their data until one changes.
#pragma once

#include <QDate>
#include <QSharedDataPointer>
#include <QString>

#include "z7Export.h"

class CXMLMetaData;
class CXMLMetaDataData;
class QDataStream;

Z7_EXPORT QDataStream& operator<<(QDataStream& stream, const CXMLMetaData& metaData);
Z7_EXPORT QDataStream& operator>>(QDataStream& stream, CXMLMetaData& metaData);

class Z7_EXPORT CXMLMetaData
{
public:
    CXMLMetaData();
    CXMLMetaData(const QDate& date, const QString& author, const QString& comment);
    CXMLMetaData(const CXMLMetaData& other);
    CXMLMetaData& operator=(const CXMLMetaData& other);
    virtual ~CXMLMetaData();

    QDate date() const;
    QString author() const;
    QString comment() const;
    void setDate(const QDate& date);
    void setAuthor(const QString& author);
    void setComment(const QString& comment);

    bool isEmpty() const; // no valid date, no author and no comment
    bool operator==(const CXMLMetaData& other) const;
    bool operator!=(const CXMLMetaData& other) const;

private:
    friend QDataStream& operator<<(QDataStream& stream, const CXMLMetaData& metaData);
    friend QDataStream& operator>>(QDataStream& stream, CXMLMetaData& metaData);

    QSharedDataPointer<CXMLMetaDataData> mData;
};
