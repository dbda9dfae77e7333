// The head of a device configuration: what it is called, its version and its dates.
#pragma once

#include "CSharedValue.h"
#include "z7Export.h"

#include <QDate>
#include <QString>

struct CDescriptionElementData : QSharedData {
    QString name;
    QString comment;
    QString version = QLatin1String("1.0");
    QDate creationDate = QDate::currentDate();
    QDate revisionDate = QDate::currentDate();

    static constexpr auto fields()
    {
        using D = CDescriptionElementData;
        return std::make_tuple(&D::name, &D::comment, &D::version, &D::creationDate, &D::revisionDate);
    }
};

// With today's dates in a new one, an element of yesterday isn't null.
class Z7_EXPORT CDescriptionElement : public CSharedValue<CDescriptionElement, CDescriptionElementData>
{
public:
    virtual ~CDescriptionElement();

    QString name() const { return d->name; }
    void setName(const QString& name) { d->name = name; }
    QString comment() const { return d->comment; }
    void setComment(const QString& comment) { d->comment = comment; }

    virtual QString version() const { return d->version; }
    virtual void setVersion(const QString& version) { d->version = version; }
    virtual QDate creationDate() const { return d->creationDate; }
    virtual void setCreationDate(const QDate& date) { d->creationDate = date; }
    virtual QDate revisionDate() const { return d->revisionDate; }
    virtual void setRevisionDate(const QDate& date) { d->revisionDate = date; }
};
