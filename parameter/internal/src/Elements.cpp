#include "Elements.h"

#include <algorithm>

namespace {

bool isBlank(const QString& text)
{
    return !text.isEmpty() && std::all_of(text.begin(), text.end(), [](QChar c) { return c.isSpace(); });
}

} // namespace

QDomElement appendElement(QDomElement parent, const QString& tag)
{
    return parent.appendChild(parent.ownerDocument().createElement(tag)).toElement();
}

QDomElement appendElement(QDomElement parent, const QString& tag, const QString& text)
{
    CDomDoc document(parent.ownerDocument());
    QDomElement element = appendElement(parent, tag);
    if (isBlank(text)) // the parser would take a plain text for indentation
        element.appendChild(document.createCDATASection(text));
    else
        document.setNodeValue(element, text);
    return element;
}

void setTextAttribute(QDomElement element, const QString& name, const QString& text)
{
    element.setAttribute(name, text);
    CDomDoc(element.ownerDocument()).setNodeValue(element.attributeNode(name), text);
}
