// An element of a description, together with the place for the error text. Whatever gives a bool is required, and has
// said what is wrong when it fails; so the steps of reading can be joined with &&.
#pragma once

#include "CDomDoc.h"
#include "CGLabels.h"
#include "CWriteProtectString.h"
#include "Fill.h"

#include <QCoreApplication>

class CElement
{
    Q_DECLARE_TR_FUNCTIONS(CIso15745Impl)

public:
    CElement(const QDomElement& element, QString& error) : mElement(element), mError(&error) { }

    explicit operator bool() const { return !mElement.isNull(); }
    const QDomElement& dom() const { return mElement; }
    QString& error() const { return *mError; }
    // The same element, whose errors go elsewhere.
    CElement reportingTo(QString& error) const { return { mElement, error }; }

    // Always false. %1 is the tag, %2 the line, then come the values.
    template<typename... Values>
    bool fail(const QString& text, Values... values) const
    {
        *mError = fill(text, mElement.tagName(), mElement.lineNumber(), values...);
        return false;
    }

    // Below a missing element everything is missing, and the first error stays: child(a).child(b).
    CElement child(const QString& tag) const;
    CElement optionalChild(const QString& tag) const { return { mElement.firstChildElement(tag), *mError }; }

    // Calls `read` for the children with that tag, or for all if it is empty, until one fails.
    template<typename Read>
    bool eachChild(const QString& tag, Read read) const
    {
        for (QDomElement next = mElement.firstChildElement(tag); !next.isNull(); next = next.nextSiblingElement(tag)) {
            if (!read(CElement(next, *mError)))
                return false;
        }
        return true;
    }

    bool attribute(const QString& name, QString& text) const;
    QString optionalAttribute(const QString& name) const { return mElement.attribute(name); }

    // What the element holds. False for a missing one: child(tag).read(value).
    bool read(QString& text) const;
    bool read(CWriteProtectString& text) const;
    bool read(CGLabels& group) const;
    bool read(CWriteProtectGLabels& group) const;

private:
    bool read(CGLabel& label) const;
    bool readOnlyAttribute(bool& readOnly) const;

    QDomElement mElement;
    QString* mError;
};
