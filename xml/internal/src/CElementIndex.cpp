#include "CElementIndex.h"

CElementIndex::TChildren& CElementIndex::children(const QString& name)
{
    if (mChildren == nullptr) {
        mChildren = std::make_unique<std::unordered_map<QString, TChildren>>();
        for (QDomElement child = mElement.firstChildElement(); !child.isNull(); child = child.nextSiblingElement())
            (*mChildren)[child.tagName()].emplace_back(child);
    }
    return (*mChildren)[name];
}

CElementIndex& CElementIndex::append(const QString& name)
{
    TChildren& namesakes = children(name);
    const QDomElement child = mElement.ownerDocument().createElement(name);
    mElement.appendChild(child);
    return namesakes.emplace_back(child);
}
