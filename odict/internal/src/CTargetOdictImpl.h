// The object dictionary over ten areas in shared memory, ODICT0 to ODICT9.
//
// A slot stands for one dictionary. Whatever is asked of it opens its area first and, once the dictionary is complete,
// takes the plug-ins one step further:
//
//   eNew -> stage 1 -> eLoaded -> (the controller's data become valid) -> stage 2 -> eValid -> stage 3 -> eFinished
#pragma once

#include <array>
#include <memory>
#include <type_traits>

#include "CShmOdict.h"
#include "ICOdictPlugin.h"
#include "ICTargetOdict.h"

class COdictPlugMan;

class CTargetOdictImpl final : public ICTargetOdict
{
public:
    CTargetOdictImpl(u16 userLevel, ICLogfile* logfile);
    ~CTargetOdictImpl() override;
    CTargetOdictImpl(const CTargetOdictImpl&) = delete;
    CTargetOdictImpl& operator=(const CTargetOdictImpl&) = delete;

    int initNewOdict(u32 odictNo, int entryCount) override;
    int addObject(u32 odictNo, const NObjectData::SObjectData& data) override;

    void setUserLevel(u16 level) override { mUserLevel = level; }
    u16 userLevel() override { return mUserLevel; }

    int getObjAddress(u32 odictNo, u32 objId, u32 arraySubIndex, u32 dimIndex,
                      NTargetOdict::SObjectAddress& address) override;
    int getObject(u32 odictNo, u32 objId, COdictEntry& entry) override;
    int getObjectPtr(u32 odictNo, u32 objId, const NObjectData::SObjectData*& data);

    int maxUnit() override;
    const NUnits::SUnitInfo* unitInfo(NUnits::EObjectUnit unit) override;

    u32 firstObjId(u32 odictNo) override;
    u32 nextObjId(u32 odictNo, u32 objId) override;

    int readObject(u32 odictNo, u32 objId, u32 arraySubIndex, u32 dimIndex, u32 length, void* buffer) override;
    int readObjectBytes(u32 odictNo, u32 objId, u32 byteSubIndex, u32 dimIndex, u32 length, void* buffer,
                        u32& remaining) override;
    int readKnownObject(u32 odictNo, const COdictEntry& entry, u32 arraySubIndex, u32 dimIndex, u32 length,
                        void* buffer) override;
    int writeObject(u32 odictNo, u32 objId, u32 arraySubIndex, u32 dimIndex, u32 length, void* buffer) override;
    int writeObjectBytes(u32 odictNo, u32 objId, u32 byteSubIndex, u32 dimIndex, u32 length, void* buffer,
                         u32& remaining) override;
    int writeKnownObject(u32 odictNo, const COdictEntry& entry, u32 arraySubIndex, u32 dimIndex, u32 length,
                         void* buffer) override;
    int readRawObjectBytes(u32 odictNo, u32 objId, u32 byteSubIndex, u32 dimIndex, u32 length, void* buffer,
                           u32& remaining) override;
    int writeRawObjectBytes(u32 odictNo, u32 objId, u32 byteSubIndex, u32 dimIndex, u32 length, void* buffer,
                            u32& remaining) override;

    // The four typed operations of one value type.
#define Z7_TYPED_ACCESS(Type, Name, unit)                                                                             \
    Type readRawObjectValue##Name(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, bool& ok,                  \
                                  QString& errorText) override                                                        \
    {                                                                                                                 \
        return readValue<Type>(EReadRawAccess, { odictNo, objId, dimIndex, arraySubIndex, unit }, ok, errorText);     \
    }                                                                                                                 \
    void writeRawObjectValue##Name(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, Type value, bool& ok,     \
                                   QString& errorText) override                                                       \
    {                                                                                                                 \
        writeValue(EWriteRawAccess, { odictNo, objId, dimIndex, arraySubIndex, unit }, value, ok, errorText);         \
    }                                                                                                                 \
    Type readObjectValue##Name(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, bool& ok, QString& errorText) \
        override                                                                                                      \
    {                                                                                                                 \
        return readValue<Type>(EReadAccess, { odictNo, objId, dimIndex, arraySubIndex, unit }, ok, errorText);        \
    }                                                                                                                 \
    void writeObjectValue##Name(u32 odictNo, u32 objId, u32 dimIndex, u32 arraySubIndex, Type value, bool& ok,        \
                                QString& errorText) override                                                          \
    {                                                                                                                 \
        writeValue(EWriteAccess, { odictNo, objId, dimIndex, arraySubIndex, unit }, value, ok, errorText);            \
    }

    Z7_TYPED_ACCESS(u8, U8, NUnits::UNIT_U8)
    Z7_TYPED_ACCESS(u16, U16, NUnits::UNIT_U16)
    Z7_TYPED_ACCESS(u32, U32, NUnits::UNIT_U32)
    Z7_TYPED_ACCESS(u64, U64, NUnits::UNIT_U64)
    Z7_TYPED_ACCESS(i8, I8, NUnits::UNIT_I8)
    Z7_TYPED_ACCESS(i16, I16, NUnits::UNIT_I16)
    Z7_TYPED_ACCESS(i32, I32, NUnits::UNIT_I32)
    Z7_TYPED_ACCESS(i64, I64, NUnits::UNIT_I64)
    Z7_TYPED_ACCESS(double, F64, NUnits::UNIT_F64)
#undef Z7_TYPED_ACCESS

private:
    static constexpr u32 mcOdictCount = 10;

    enum EAccessType { EReadAccess, EWriteAccess, EReadRawAccess, EWriteRawAccess };
    static constexpr const char* mAccesTypeStr[] = { "EReadAccess", "EWriteAccess", "EReadRawAccess",
                                                     "EWriteRawAccess" };
    static constexpr bool isRead(EAccessType type)
    {
        return type == EReadAccess || type == EReadRawAccess;
    }

    enum EOffsetType { EByteOffset, ESubIndexOffset };

    enum EPluginInitState { eNew, eStage1, eLoaded, eStage2, eValid, eStage3, eFinished };

    struct SOdictSlot {
        char name[8];
        std::unique_ptr<CShmOdict> pShmOdict; // made with the first use
        EPluginInitState pluginInitState;
        const volatile u32* pDataValid; // object 0: the controller's data are valid when it isn't 0; null until found
        bool hasNoDataValid;            // the dictionary can't have that word, so there is no need to look again
    };

    // One value as the typed operations address it.
    struct SValue {
        u32 odictNo;
        u32 objId;
        u32 dimIndex;
        u32 arraySubIndex;
        NUnits::EObjectUnit unit;
    };

    CShmOdict& view(SOdictSlot& slot);
    int initExistingShmOdict(u32 odictNo);
    int findObject(u32 odictNo, u32 objId, COdictEntry& entry);

    void assignPlugins(u32 odictNo);
    void initPlugins(u32 odictNo);
    void callPlugins(u32 odictNo, ICOdictPlugin::EInitStage stage);
    bool areOdictDataValid(SOdictSlot& slot);
    void findDataValidWord(SOdictSlot& slot);

    int findAndReadWrite(EAccessType type, u32 odictNo, u32 objId, u32 offset, EOffsetType offsetType, u32 dimIndex,
                         u32 length, void* buffer, u32& remaining);
    int readWriteKnown(EAccessType type, u32 odictNo, const COdictEntry& entry, u32 arraySubIndex, u32 dimIndex,
                       u32 length, void* buffer);
    int readWriteData(EAccessType type, u32 odictNo, const COdictEntry& entry, u32 offset, EOffsetType offsetType,
                      u32 dimIndex, u32 length, void* buffer, u32& remaining);
    int readWriteRawData(EAccessType type, u32 odictNo, const COdictEntry& entry, u64 byteOffset, u32 dimIndex,
                         u32 length, void* buffer, u32& remaining);
    int readWritePluginData(EAccessType type, u32 odictNo, const COdictEntry& entry, u64 byteOffset, u32 dimIndex,
                            u32 length, void* buffer, u32& remaining);
    bool isAccessPermitted(EAccessType type, u32 odictNo, const NObjectData::SObjectData& object);

    template<typename T>
    T readValue(EAccessType type, const SValue& place, bool& ok, QString& errorText);
    template<typename T>
    void writeValue(EAccessType type, const SValue& place, T value, bool& ok, QString& errorText);
    bool findObjectAndReadWriteWithUnitCheck(EAccessType type, const SValue& place, u32 length, void* data,
                                             QString& errorText);
    static bool isUsableDouble(const SValue& place, double value, QString& errorText);

    std::array<SOdictSlot, mcOdictCount> mOdicts = {};
    ICLogfile* mpLogfile; // null without one
    u16 mUserLevel;
    COdictPlugMan* mpPlugMan;
};

template<typename T>
T CTargetOdictImpl::readValue(EAccessType type, const SValue& place, bool& ok, QString& errorText)
{
    T value = 0;
    if (!findObjectAndReadWriteWithUnitCheck(type, place, sizeof(value), &value, errorText)) {
        ok = false;
        return value;
    }
    if constexpr (std::is_same_v<T, double>) {
        if (!isUsableDouble(place, value, errorText)) {
            ok = false;
            return 0;
        }
    }
    return value;
}

template<typename T>
void CTargetOdictImpl::writeValue(EAccessType type, const SValue& place, T value, bool& ok, QString& errorText)
{
    if (!findObjectAndReadWriteWithUnitCheck(type, place, sizeof(value), &value, errorText))
        ok = false;
}
