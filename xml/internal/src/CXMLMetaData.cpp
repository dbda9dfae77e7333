#include "CXMLMetaData.h"

#include <QDataStream>
#include <QSharedData>

class CXMLMetaDataData : public QSharedData
{
public:
    QDate date;
    QString author = QStringLiteral(""); // empty, not null: streams tell the two apart
    QString comment = QStringLiteral("");
};

CXMLMetaData::CXMLMetaData() : mData(new CXMLMetaDataData) { }

CXMLMetaData::CXMLMetaData(const QDate& date, const QString& author, const QString& comment) : CXMLMetaData()
{
    mData->date = date;
    mData->author = author;
    mData->comment = comment;
}

CXMLMetaData::CXMLMetaData(const CXMLMetaData& other) = default;
CXMLMetaData& CXMLMetaData::operator=(const CXMLMetaData& other) = default;
CXMLMetaData::~CXMLMetaData() = default;

QDate CXMLMetaData::date() const
{
    return mData->date;
}

QString CXMLMetaData::author() const
{
    return mData->author;
}

QString CXMLMetaData::comment() const
{
    return mData->comment;
}

void CXMLMetaData::setDate(const QDate& date)
{
    mData->date = date;
}

void CXMLMetaData::setAuthor(const QString& author)
{
    mData->author = author;
}

void CXMLMetaData::setComment(const QString& comment)
{
    mData->comment = comment;
}

bool CXMLMetaData::isEmpty() const
{
    return !mData->date.isValid() && mData->author.isEmpty() && mData->comment.isEmpty();
}

bool CXMLMetaData::operator==(const CXMLMetaData& other) const
{
    return mData->date == other.mData->date && mData->author == other.mData->author
           && mData->comment == other.mData->comment;
}

bool CXMLMetaData::operator!=(const CXMLMetaData& other) const
{
    return !(*this == other);
}

QDataStream& operator<<(QDataStream& stream, const CXMLMetaData& metaData)
{
    return stream << metaData.mData->date << metaData.mData->author << metaData.mData->comment;
}

QDataStream& operator>>(QDataStream& stream, CXMLMetaData& metaData)
{
    CXMLMetaDataData& data = *metaData.mData;
    return stream >> data.date >> data.author >> data.comment;
}
