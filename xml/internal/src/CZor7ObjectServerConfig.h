// Reads object dictionaries as the controller uses them: for each object where its data lie in shared memory.
//
//   Dictionary                                   an object belongs to the SharedMemory, Block and Dimension around it,
//     SharedMemory id="GLOBAL"                   Groups only sort them for people
//       Block id="13"
//         Dimension count="8" elementsize="512"  eight drives, 512 bytes apart: the object is described once
//           Object id="0x2000" ... Link offset="16"
#pragma once

#include "CZor7AbstractConfig.h"

// No Q_OBJECT: the messages of this reader begin with the name of its base.
class CZor7ObjectServerConfig : public CZor7AbstractConfig
{
public:
    explicit CZor7ObjectServerConfig(ICLogfile* logfile) : CZor7AbstractConfig(logfile) { }

    QVariant confData() const override { return QVariant::fromValue(mDictionaries); }

protected:
    using TObjects = QMap<u32, NZor7Config::SObjectMapping>;

    bool evaluateDomTree(const QDomDocument& document) override;
    QString rootTag() const override;
    virtual bool evaluateDictionary(const QDomElement& element, NZor7Config::SDictionary& dictionary);
    virtual bool evaluateGroup(const QDomElement& element, const QString& sharedMemory, TObjects& objects);
    virtual bool evaluateSharedMemory(const QDomElement& element, TObjects& objects);
    virtual bool evaluateDimension(const QDomElement& element, TObjects& objects);
    virtual bool evaluateBlock(const QDomElement& element, TObjects& objects);
    virtual bool evaluateObject(const QDomElement& element, NZor7Config::SObjectMapping& mapping);

private:
    bool evaluateGroups(const QDomElement& parent, TObjects& objects);
    bool evaluateDimensions(const QDomElement& parent, TObjects& objects);
    bool evaluateObjects(const QDomElement& parent, TObjects& objects);

    bool readNumber(const QDomElement& element, const QString& attribute, const char* invalidText,
                    const char* missingText, u32& value) const;
    bool readAccessLevel(const QDomElement& element, const QString& attribute, const char* invalidText,
                         u16 defaultLevel, u16& level) const;

    NZor7Config::TMappingDictionaryMap mDictionaries; // of the last successful load

    // What was entered last, in this load or an earlier one; objects take their place from here.
    QString mSharedMemory;
    u32 mBlockId = 0;
    u32 mDimElementSize = 1;
    u32 mDimCount = 1;
};
