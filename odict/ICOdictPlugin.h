// The base class of dictionary plug-ins: shared libraries that take over the reads and writes of chosen objects.
//
// A plug-in lies in /opt/QUILLON/plugins/odict, and every process that uses the dictionary loads all of them; the
// directory must be the same for all, since dictionary entries name a plug-in by its place in the list. What the
// dictionary asks of a plug-in:
//
//   a dictionary becomes complete   objectIdLists()   in the process that fills it: which objects do you serve?
//                                   initStage(1)      in every process, with the first access
//   its data become valid           initStage(2)
//   at once after that              initStage(3)
//   an access to a served object    readObjectData(), writeObjectData()
//
// All calls come on the caller's thread. The plug-in object lives until the last dictionary object of the process is
// gone, which at the end of a program can be after the plug-in's own static objects.
#pragma once

#include <QString>

#include "COdictEntry.h"
#include "ICPlugin.h"
#include "ICTargetOdict.h"
#include "NTypes.h"
#include "z7Export.h"

class Z7_EXPORT ICOdictPlugin : public ICPlugin
{
public:
    enum EInitStage { E_Stage1_Plugin_loaded = 1, E_Stage2_Odict_valid = 2, E_Stage3_Init_finished = 3 };

    static constexpr unsigned mcInterfaceVersion = 5;
    static constexpr u32 mcEndOfList = 0xFFFFFFFF;
    static const u32 mEmptyIdList[1]; // for a direction in which the plug-in serves nothing

    ~ICOdictPlugin() override;

    EPluginIFaceTypes interfaceType() const final;
    unsigned interfaceVersion() const final;

    // `odict` is the calling dictionary object, free for any access also from inside the call.
    virtual void initStage(u32 odictNo, EInitStage stage, ICTargetOdict* odict) = 0;

    // Ids of the objects that the plug-in serves, each list ended by mcEndOfList. They are read at once.
    virtual void objectIdLists(u32 odictNo, const u32*& readIds, const u32*& writeIds) = 0;

    // Transfer up to `length` bytes from `byteOffset` in the array of that dimension, never more than the array has
    // left; return the number of bytes or one of the codes -44 to -48 (see NTargetOdict.h).
    virtual int readObjectData(u32 odictNo, const COdictEntry& entry, u32 byteOffset, u32 dimIndex, u32 length,
                               void* buffer, ICTargetOdict* odict) = 0;
    virtual int writeObjectData(u32 odictNo, const COdictEntry& entry, u32 byteOffset, u32 dimIndex, u32 length,
                                void* buffer, ICTargetOdict* odict) = 0;

    // ---- The data of served objects in shared memory: raw access never comes back to a plug-in ----

    int readRawObjectBytes(u32 odictNo, u32 objId, u32 byteSubIndex, u32 dimIndex, u32 length, void* buffer,
                           u32& remaining, ICTargetOdict* odict)
    {
        return odict->readRawObjectBytes(odictNo, objId, byteSubIndex, dimIndex, length, buffer, remaining);
    }
    int writeRawObjectBytes(u32 odictNo, u32 objId, u32 byteSubIndex, u32 dimIndex, u32 length, void* buffer,
                            u32& remaining, ICTargetOdict* odict)
    {
        return odict->writeRawObjectBytes(odictNo, objId, byteSubIndex, dimIndex, length, buffer, remaining);
    }

    u8 readRawObjectValueU8(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, bool& ok, QString& errorText,
                            ICTargetOdict* odict)
    {
        return odict->readRawObjectValueU8(odictNo, objId, dimIndex, arraySubIndex, ok, errorText);
    }
    u16 readRawObjectValueU16(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, bool& ok, QString& errorText,
                              ICTargetOdict* odict)
    {
        return odict->readRawObjectValueU16(odictNo, objId, dimIndex, arraySubIndex, ok, errorText);
    }
    u32 readRawObjectValueU32(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, bool& ok, QString& errorText,
                              ICTargetOdict* odict)
    {
        return odict->readRawObjectValueU32(odictNo, objId, dimIndex, arraySubIndex, ok, errorText);
    }
    u64 readRawObjectValueU64(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, bool& ok, QString& errorText,
                              ICTargetOdict* odict)
    {
        return odict->readRawObjectValueU64(odictNo, objId, dimIndex, arraySubIndex, ok, errorText);
    }
    i8 readRawObjectValueI8(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, bool& ok, QString& errorText,
                            ICTargetOdict* odict)
    {
        return odict->readRawObjectValueI8(odictNo, objId, dimIndex, arraySubIndex, ok, errorText);
    }
    i16 readRawObjectValueI16(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, bool& ok, QString& errorText,
                              ICTargetOdict* odict)
    {
        return odict->readRawObjectValueI16(odictNo, objId, dimIndex, arraySubIndex, ok, errorText);
    }
    i32 readRawObjectValueI32(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, bool& ok, QString& errorText,
                              ICTargetOdict* odict)
    {
        return odict->readRawObjectValueI32(odictNo, objId, dimIndex, arraySubIndex, ok, errorText);
    }
    i64 readRawObjectValueI64(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, bool& ok, QString& errorText,
                              ICTargetOdict* odict)
    {
        return odict->readRawObjectValueI64(odictNo, objId, dimIndex, arraySubIndex, ok, errorText);
    }
    double readRawObjectValueF64(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, bool& ok, QString& errorText,
                                 ICTargetOdict* odict)
    {
        return odict->readRawObjectValueF64(odictNo, objId, dimIndex, arraySubIndex, ok, errorText);
    }

    void writeRawObjectValueU8(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, u8 value, bool& ok,
                               QString& errorText, ICTargetOdict* odict)
    {
        odict->writeRawObjectValueU8(odictNo, objId, dimIndex, arraySubIndex, value, ok, errorText);
    }
    void writeRawObjectValueU16(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, u16 value, bool& ok,
                                QString& errorText, ICTargetOdict* odict)
    {
        odict->writeRawObjectValueU16(odictNo, objId, dimIndex, arraySubIndex, value, ok, errorText);
    }
    void writeRawObjectValueU32(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, u32 value, bool& ok,
                                QString& errorText, ICTargetOdict* odict)
    {
        odict->writeRawObjectValueU32(odictNo, objId, dimIndex, arraySubIndex, value, ok, errorText);
    }
    void writeRawObjectValueU64(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, u64 value, bool& ok,
                                QString& errorText, ICTargetOdict* odict)
    {
        odict->writeRawObjectValueU64(odictNo, objId, dimIndex, arraySubIndex, value, ok, errorText);
    }
    void writeRawObjectValueI8(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, i8 value, bool& ok,
                               QString& errorText, ICTargetOdict* odict)
    {
        odict->writeRawObjectValueI8(odictNo, objId, dimIndex, arraySubIndex, value, ok, errorText);
    }
    void writeRawObjectValueI16(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, i16 value, bool& ok,
                                QString& errorText, ICTargetOdict* odict)
    {
        odict->writeRawObjectValueI16(odictNo, objId, dimIndex, arraySubIndex, value, ok, errorText);
    }
    void writeRawObjectValueI32(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, i32 value, bool& ok,
                                QString& errorText, ICTargetOdict* odict)
    {
        odict->writeRawObjectValueI32(odictNo, objId, dimIndex, arraySubIndex, value, ok, errorText);
    }
    void writeRawObjectValueI64(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, i64 value, bool& ok,
                                QString& errorText, ICTargetOdict* odict)
    {
        odict->writeRawObjectValueI64(odictNo, objId, dimIndex, arraySubIndex, value, ok, errorText);
    }
    void writeRawObjectValueF64(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, double value, bool& ok,
                                QString& errorText, ICTargetOdict* odict)
    {
        odict->writeRawObjectValueF64(odictNo, objId, dimIndex, arraySubIndex, value, ok, errorText);
    }
};
