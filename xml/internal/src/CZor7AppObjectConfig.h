// Reads the dictionaries of an object-server configuration as trees that a program can show to a person: groups and
// objects in the order of the file, with units, bits, enumerations and limits.
#pragma once

#include "CZor7AbstractConfig.h"

class CZor7AppObjectConfig : public CZor7AbstractConfig
{
    Q_OBJECT

public:
    explicit CZor7AppObjectConfig(ICLogfile* logfile) : CZor7AbstractConfig(logfile) { }

    // The trees belong to whoever takes them from here; this reader never deletes them.
    QVariant confData() const override { return QVariant::fromValue(mDictionaries); }

protected:
    using TNode = CTreeNode<NZor7Config::SNode*>;

    // An unknown unit costs one object, every other error the load.
    enum EResult { eOk = 0, eFailed = 1, eSkipped = 9 };

    bool evaluateDomTree(const QDomDocument& document) override;
    QString rootTag() const override;
    virtual int scanGroupsAndObjects(const QDomElement& element, TNode* node);
    virtual int evaluateGroup(const QDomElement& element, TNode* parent);
    virtual int evaluateObject(const QDomElement& element, TNode* parent);
    virtual bool evaluateBitSet(const QDomNode& node, NZor7Config::SObject* object);
    virtual bool evaluateEnum(const QDomNode& node, NZor7Config::SObject* object);
    virtual bool evaluateObjList(const QDomNode& node, QList<u32>*& list);
    virtual int evaluateDimension(const QDomElement& element, TNode* node);
    virtual bool evaluateDictionary(const QDomElement& element, NZor7Config::SAppDictionary& dictionary);

private:
    bool readLevel(const QDomElement& element, const QString& attribute, const char* invalidText, u16 defaultLevel,
                   u16& level) const;
    bool readArrayLength(const QDomElement& element, u32& length) const;

    NZor7Config::TAppDictionaryMap mDictionaries; // of the last successful load
    u32 mDimensionCount = 1;                      // of the Dimension that is being read
};
