// An element whose children can be found by name without walking through them: the document itself only has a list,
// and a group of a parameter file has hundreds of entries.
#pragma once

#include <QDomDocument>
#include <QHash>

#include <list>
#include <memory>
#include <unordered_map>

class CElementIndex
{
public:
    using TChildren = std::list<CElementIndex>; // they never move

    explicit CElementIndex(const QDomElement& element = {}) : mElement(element) { }

    QDomElement& element() { return mElement; }

    // In the order of the document. From the first call on, child elements must only be added with append().
    TChildren& children(const QString& name);
    CElementIndex& append(const QString& name);

private:
    QDomElement mElement;
    std::unique_ptr<std::unordered_map<QString, TChildren>> mChildren; // null until somebody asks
};
