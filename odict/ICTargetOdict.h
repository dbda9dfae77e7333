// The object dictionary: finds the controller's objects by number and reads and writes their data in shared memory.
//
// There are ten dictionaries, 0 to 9, each an area "ODICT%u" in shared memory. One process makes and fills it; any
// other opens it by itself with the first access, and tries again with every access until the dictionary is complete.
//
// Results of type int are 0 or a number of bytes, or a negative code (see NTargetOdict.h). Beware of the order of the
// indices: the typed operations take the dimension before the array index, all others after it.
#pragma once

#include <QString>

#include "COdictEntry.h"
#include "NTargetOdict.h"
#include "NTypes.h"
#include "NUnits.h"
#include "z7Export.h"

class ICLogfile;

// Plug-ins and programs reach the operations by their position: new ones go to the end.
class Z7_EXPORT ICTargetOdict
{
public:
    // The caller deletes the dictionary object; the areas stay. The user level is compared with the levels of every
    // object that is read or written. The log may be null and isn't owned.
    static ICTargetOdict* create(u16 userLevel, ICLogfile* logfile);

    // ---- Raw access: as below, but never through a plug-in, so that plug-ins reach the objects they serve ----

    virtual int readRawObjectBytes(u32 odictNo, u32 objId, u32 byteSubIndex, u32 dimIndex, u32 length, void* buffer,
                                   u32& remaining) = 0;
    virtual int writeRawObjectBytes(u32 odictNo, u32 objId, u32 byteSubIndex, u32 dimIndex, u32 length, void* buffer,
                                    u32& remaining) = 0;

    virtual u8 readRawObjectValueU8(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, bool& ok,
                                    QString& errorText) = 0;
    virtual u16 readRawObjectValueU16(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, bool& ok,
                                      QString& errorText) = 0;
    virtual u32 readRawObjectValueU32(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, bool& ok,
                                      QString& errorText) = 0;
    virtual u64 readRawObjectValueU64(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, bool& ok,
                                      QString& errorText) = 0;
    virtual i8 readRawObjectValueI8(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, bool& ok,
                                    QString& errorText) = 0;
    virtual i16 readRawObjectValueI16(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, bool& ok,
                                      QString& errorText) = 0;
    virtual i32 readRawObjectValueI32(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, bool& ok,
                                      QString& errorText) = 0;
    virtual i64 readRawObjectValueI64(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, bool& ok,
                                      QString& errorText) = 0;
    virtual double readRawObjectValueF64(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, bool& ok,
                                         QString& errorText) = 0;

    virtual void writeRawObjectValueU8(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, u8 value, bool& ok,
                                       QString& errorText) = 0;
    virtual void writeRawObjectValueU16(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, u16 value, bool& ok,
                                        QString& errorText) = 0;
    virtual void writeRawObjectValueU32(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, u32 value, bool& ok,
                                        QString& errorText) = 0;
    virtual void writeRawObjectValueU64(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, u64 value, bool& ok,
                                        QString& errorText) = 0;
    virtual void writeRawObjectValueI8(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, i8 value, bool& ok,
                                       QString& errorText) = 0;
    virtual void writeRawObjectValueI16(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, i16 value, bool& ok,
                                        QString& errorText) = 0;
    virtual void writeRawObjectValueI32(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, i32 value, bool& ok,
                                        QString& errorText) = 0;
    virtual void writeRawObjectValueI64(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, i64 value, bool& ok,
                                        QString& errorText) = 0;
    virtual void writeRawObjectValueF64(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, double value, bool& ok,
                                        QString& errorText) = 0;

    virtual ~ICTargetOdict() = default;

    // ---- Making a dictionary: announce the number of objects, then add them in ascending order of their ids.
    //      It can be used, here and in all other processes, as soon as the last one is in. ----

    virtual int initNewOdict(u32 odictNo, int entryCount) = 0;
    virtual int addObject(u32 odictNo, const NObjectData::SObjectData& data) = 0;

    // ---- Finding objects ----

    virtual void setUserLevel(u16 level) = 0;
    virtual u16 userLevel() = 0;

    // For callers that access an element again and again. No user level is compared.
    virtual int getObjAddress(u32 odictNo, u32 objId, u32 arraySubIndex, u32 dimIndex,
                              NTargetOdict::SObjectAddress& address) = 0;
    virtual int getObject(u32 odictNo, u32 objId, COdictEntry& entry) = 0;

    // The row of the unit table; UNIT_UNKNOWN for a number that has none. Never null.
    virtual int maxUnit() = 0;
    virtual const NUnits::SUnitInfo* unitInfo(NUnits::EObjectUnit unit) = 0;

    // Walk the ids in ascending order; 0xFFFFFFFF at the end. When the dictionary can't be used, also when another
    // process begins to make it anew during the walk, they answer with the negative code as its unsigned value:
    // getObject() then fails with it too, which must end the walk.
    virtual u32 firstObjId(u32 odictNo) = 0;
    virtual u32 nextObjId(u32 odictNo, u32 objId) = 0;

    // ---- Reading and writing: one copy of at most `length` bytes, cut at the end of the dimension. The result is the
    //      number of bytes; `remaining` are those of the dimension behind them. 0 means that nothing was transferred:
    //      treat it as a failure. The "known" operations take an entry that getObject() gave. ----

    virtual int readObject(u32 odictNo, u32 objId, u32 arraySubIndex, u32 dimIndex, u32 length, void* buffer) = 0;
    virtual int readObjectBytes(u32 odictNo, u32 objId, u32 byteSubIndex, u32 dimIndex, u32 length, void* buffer,
                                u32& remaining) = 0;
    virtual int readKnownObject(u32 odictNo, const COdictEntry& entry, u32 arraySubIndex, u32 dimIndex, u32 length,
                                void* buffer) = 0;
    virtual int writeObject(u32 odictNo, u32 objId, u32 arraySubIndex, u32 dimIndex, u32 length, void* buffer) = 0;
    virtual int writeObjectBytes(u32 odictNo, u32 objId, u32 byteSubIndex, u32 dimIndex, u32 length, void* buffer,
                                 u32& remaining) = 0;
    virtual int writeKnownObject(u32 odictNo, const COdictEntry& entry, u32 arraySubIndex, u32 dimIndex, u32 length,
                                 void* buffer) = 0;

    // ---- Single values of objects that really store that type. A failure clears `ok` and appends its text to
    //      `errorText`; a success leaves both alone, so a caller can test `ok` once after any number of calls. ----

    virtual u8 readObjectValueU8(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, bool& ok,
                                 QString& errorText) = 0;
    virtual u16 readObjectValueU16(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, bool& ok,
                                   QString& errorText) = 0;
    virtual u32 readObjectValueU32(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, bool& ok,
                                   QString& errorText) = 0;
    virtual u64 readObjectValueU64(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, bool& ok,
                                   QString& errorText) = 0;
    virtual i8 readObjectValueI8(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, bool& ok,
                                 QString& errorText) = 0;
    virtual i16 readObjectValueI16(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, bool& ok,
                                   QString& errorText) = 0;
    virtual i32 readObjectValueI32(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, bool& ok,
                                   QString& errorText) = 0;
    virtual i64 readObjectValueI64(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, bool& ok,
                                   QString& errorText) = 0;
    virtual double readObjectValueF64(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, bool& ok,
                                      QString& errorText) = 0;

    virtual void writeObjectValueU8(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, u8 value, bool& ok,
                                    QString& errorText) = 0;
    virtual void writeObjectValueU16(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, u16 value, bool& ok,
                                     QString& errorText) = 0;
    virtual void writeObjectValueU32(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, u32 value, bool& ok,
                                     QString& errorText) = 0;
    virtual void writeObjectValueU64(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, u64 value, bool& ok,
                                     QString& errorText) = 0;
    virtual void writeObjectValueI8(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, i8 value, bool& ok,
                                    QString& errorText) = 0;
    virtual void writeObjectValueI16(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, i16 value, bool& ok,
                                     QString& errorText) = 0;
    virtual void writeObjectValueI32(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, i32 value, bool& ok,
                                     QString& errorText) = 0;
    virtual void writeObjectValueI64(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, i64 value, bool& ok,
                                     QString& errorText) = 0;
    virtual void writeObjectValueF64(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, double value, bool& ok,
                                     QString& errorText) = 0;
};
