// Walking and building the elements of a document.
#pragma once

#include "CDomDoc.h"

// Reads the child elements with that tag (a null one: all) until one answers an error, that is, anything but 0.
template<typename Read>
auto readEach(const QDomElement& parent, const QString& tag, Read read) -> decltype(read(parent))
{
    for (QDomElement child = parent.firstChildElement(tag); !child.isNull(); child = child.nextSiblingElement(tag))
        if (const auto error = read(child))
            return error;
    return {};
}

QDomElement appendElement(QDomElement parent, const QString& tag);
QDomElement appendElement(QDomElement parent, const QString& tag, const QString& text);
void setTextAttribute(QDomElement element, const QString& name, const QString& text); // leaves out what XML can't hold
