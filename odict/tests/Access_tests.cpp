// Reading and writing objects: addresses, limits, user levels and types.
#include <cmath>

#include "OdictTest.h"

using namespace NTargetOdict;
using namespace NUnits;

class OdictAccess : public OdictTest
{
protected:
    SObjectAddress address = {};
    u32 remaining = 0;
    unsigned char buffer[64] = {};
};

TEST_F(OdictAccess, FindsTheAddressOfEveryElementAndOfNothingElse)
{
    NObjectData::SObjectData elsewhere = object(3, UNIT_U32, 0);
    elsewhere.shmId = 4711;
    NObjectData::SObjectData nowhere = object(4, UNIT_U32, 0);
    nowhere.blockId = 8;
    NObjectData::SObjectData distant = object(5, UNIT_U64, 16, 1, 3);
    distant.dimSize = 0x80000000;
    fill({ object(0, UNIT_U32, 0), object(1, UNIT_U32, 100, 10, 2), object(2, UNIT_U16, 0, 0xFFFFFFFF), elsewhere,
           nowhere, distant, object(6, UNIT_U32, mcBlockSize - 6, 2) });

    const struct {
        u32 objId, subIndex, dimIndex;
        int result;
        u32 offset, size;
    } elements[] = {
        { 1, 0, 0, 0, 100, 4 },
        { 1, 9, 1, 0, 176, 4 },
        { 1, 10, 0, SHM_ERR_INVALID_SUBINDEX, 0, 0 },
        { 1, 0x40000000, 0, SHM_ERR_INVALID_SUBINDEX, 0, 0 }, // byte 0 in 32 bits
        { 1, 0, 2, SHM_ERR_INVALID_DIMENSION, 0, 0 },
        { 1, 10, 2, SHM_ERR_INVALID_DIMENSION, 0, 0 },
        { 2, 0x80000000, 0, SHM_ERR_INVALID_SUBINDEX, 0, 0 },
        { 2, mcBlockSize / 2 - 1, 0, 0, mcBlockSize - 2, 2 }, // the object is longer than the block
        { 2, mcBlockSize / 2, 0, SHM_ERR_INVALID_BLOCK, 0, 0 },
        { 3, 0, 0, SHM_ERR_INVALID_AREA, 0, 0 },
        { 4, 0, 0, SHM_ERR_INVALID_BLOCK, 0, 0 },
        { 5, 0, 2, SHM_ERR_INVALID_SUBINDEX, 0, 0 }, // offset 16 in 32 bits
        { 6, 0, 0, 0, mcBlockSize - 6, 4 },
        { 6, 1, 0, SHM_ERR_INVALID_BLOCK, 0, 0 },
        { 7, 0, 0, SHM_ODICT_ERR_NOTFOUND, 0, 0 },
    };
    for (const auto& row : elements) {
        address = {};
        EXPECT_EQ(odict->getObjAddress(0, row.objId, row.subIndex, row.dimIndex, address), row.result)
            << row.objId << ' ' << row.subIndex << ' ' << row.dimIndex;
        EXPECT_EQ(address.address, row.result == 0 ? block + row.offset : nullptr);
        EXPECT_EQ(address.size, row.size);
    }
}

TEST_F(OdictAccess, CutsTransfersAtTheEndOfTheDimension)
{
    fill({ object(0, UNIT_U32, 0), object(1, UNIT_U16, 8, 4, 2) });
    for (u32 i = 0; i < 24; i++)
        block[8 + i] = static_cast<unsigned char>(i);

    EXPECT_EQ(odict->readObjectBytes(0, 1, 0, 0, sizeof(buffer), buffer, remaining), 8);
    EXPECT_EQ(remaining, 0u);
    EXPECT_EQ(buffer[8], 0) << "the next dimension begins here";
    EXPECT_EQ(odict->readObjectBytes(0, 1, 3, 1, 1, buffer, remaining), 1);
    EXPECT_EQ(remaining, 4u);
    EXPECT_EQ(buffer[0], 8 + 3);
    EXPECT_EQ(odict->readObject(0, 1, 3, 1, sizeof(buffer), buffer), 2);
    EXPECT_EQ(buffer[0], 8 + 6);
    EXPECT_EQ(odict->readObjectBytes(0, 1, 8, 0, 1, buffer, remaining), SHM_ERR_INVALID_SUBINDEX);
    EXPECT_EQ(odict->readObject(0, 1, 0x80000000, 0, 2, buffer), SHM_ERR_INVALID_SUBINDEX);
    EXPECT_EQ(odict->readObject(0, 1, 4, 2, 2, buffer), SHM_ERR_INVALID_DIMENSION);

    std::memset(buffer, 0xEE, sizeof(buffer));
    EXPECT_EQ(odict->writeObject(0, 1, 2, 0, sizeof(buffer), buffer), 4);
    EXPECT_EQ(odict->writeObjectBytes(0, 1, 7, 1, 9, buffer, remaining), 1);
    EXPECT_EQ(peek<u64>(8), 0xEEEEEEEE03020100u);
    EXPECT_EQ(peek<u64>(16), 0xEE0E0D0C0B0A0908u);
    EXPECT_EQ(block[24], 16);
}

TEST_F(OdictAccess, ComparesTheUserLevelWithTheObject)
{
    NObjectData::SObjectData limited = object(1, UNIT_U32, 8);
    limited.readLevel = 2;
    limited.writeLevel = 3;
    fill({ object(0, UNIT_U32, 0), limited });

    const struct {
        u16 level;
        int read, written;
    } levels[] = {
        { 1, SHM_ODICT_ACCESS_DENIED, SHM_ODICT_ACCESS_DENIED },
        { 2, 4, SHM_ODICT_ACCESS_DENIED },
        { 3, 4, 4 },
        { 0xFFFF, 4, 4 },
    };
    for (const auto& row : levels) {
        odict->setUserLevel(row.level);
        EXPECT_EQ(odict->readObject(0, 1, 0, 0, 4, buffer), row.read);
        EXPECT_EQ(odict->writeObject(0, 1, 0, 0, 4, buffer), row.written);
        EXPECT_EQ(odict->readRawObjectBytes(0, 1, 0, 0, 4, buffer, remaining), row.read);
        EXPECT_EQ(odict->writeRawObjectBytes(0, 1, 0, 0, 4, buffer, remaining), row.written);
    }
}

TEST_F(OdictAccess, TakesAnEntryThatTheCallerKnows)
{
    fill({ object(0, UNIT_U32, 0), object(1, UNIT_U32, 8, 3) });
    poke<u32>(12, 0x12345678);
    COdictEntry entry;
    ASSERT_EQ(odict->getObject(0, 1, entry), 0);
    EXPECT_EQ(odict->readKnownObject(0, entry, 1, 0, 4, buffer), 4);
    EXPECT_EQ(odict->writeKnownObject(0, entry, 2, 0, 4, buffer), 4);
    EXPECT_EQ(peek<u32>(16), 0x12345678u);

    EXPECT_EQ(odict->readKnownObject(1, entry, 0, 0, 4, buffer), SHM_ODICT_ERR_INIT) << "never opened";
    EXPECT_EQ(odict->firstObjId(1), static_cast<u32>(SHMODICT_ERR_SHM));
    EXPECT_EQ(odict->readKnownObject(1, entry, 0, 0, 4, buffer), SHM_ODICT_ERR_INIT) << "could not be opened";
    EXPECT_EQ(odict->writeKnownObject(10, entry, 0, 0, 4, buffer), SHM_ODICT_NOT_FOUND);
}

TEST_F(OdictAccess, ReadsTypedValuesOnlyFromObjectsThatStoreTheType)
{
    fill({ object(0, UNIT_U32, 0), object(1, UNIT_U_POS, 8), object(2, UNIT_I_FRAC, 16, 3, 2),
           object(3, UNIT_FAULT, 32) });
    bool ok = true;
    QString errors;

    odict->writeObjectValueF64(0, 1, 0, 0, -1.5, ok, errors);
    EXPECT_EQ(peek<double>(8), -1.5);
    EXPECT_EQ(odict->readObjectValueF64(0, 1, 0, 0, ok, errors), -1.5);
    poke<i16>(26, -7); // element 2 of dimension 1
    EXPECT_EQ(odict->readObjectValueI16(0, 2, 1, 2, ok, errors), -7) << "dimension first, then the element";
    odict->writeRawObjectValueU32(0, 3, 0, 0, 0xFFFFFFFF, ok, errors);
    EXPECT_EQ(odict->readRawObjectValueU32(0, 3, 0, 0, ok, errors), 0xFFFFFFFF);
    EXPECT_TRUE(ok);
    EXPECT_EQ(errors, "");

    EXPECT_EQ(odict->readObjectValueI64(0, 1, 0, 0, ok, errors), 0);
    odict->readObjectValueU32(0, 3, 0, 0, ok, errors);
    EXPECT_FALSE(ok) << "a success never mends an earlier failure";
    EXPECT_EQ(errors, "Reading Object (Odict=0,Object=1) as UNIT_I64 failed. Object has base unit UNIT_F64 !");
}

TEST_F(OdictAccess, ExplainsEveryTypedFailure)
{
    NObjectData::SObjectData secret = object(2, UNIT_U8, 16);
    secret.readLevel = 9;
    NObjectData::SObjectData unknown = object(3, UNIT_U8, 16);
    unknown.unit = 126;
    fill({ object(0, UNIT_U32, 0), object(1, UNIT_F64, 8), secret, unknown, object(4, UNIT_U64, mcBlockSize - 4) });
    poke(8, std::nan(""));

    const auto textOf = [](auto read) {
        bool ok = true;
        QString text;
        EXPECT_EQ(read(ok, text), 0);
        EXPECT_FALSE(ok);
        return text;
    };
    EXPECT_EQ(textOf([&](bool& ok, QString& text) { return odict->readObjectValueF64(0, 1, 0, 0, ok, text); }),
              "Reading Object (Odict=0,Object=1,SubIndex=0,Dim=0) as f64 failed : Invalid f64 value !");
    EXPECT_EQ(textOf([&](bool& ok, QString& text) { return odict->readObjectValueU8(0, 2, 0, 0, ok, text); }),
              "Reading Object (Odict=0,Object=2,SubIndex=0,Dim=0) as UNIT_U8 returned ( SHM_ODICT_ACCESS_DENIED ):  "
              "Odict Error: Access denied. User level is too low. !");
    EXPECT_EQ(textOf([&](bool& ok, QString& text) { return odict->readObjectValueU8(0, 3, 0, 0, ok, text); }),
              "Reading Object (Odict=0,Object=3) as UNIT_U8 failed. Object has base unit UNIT_UNKNOWN !");
    EXPECT_EQ(textOf([&](bool& ok, QString& text) { return odict->readObjectValueU64(0, 4, 0, 0, ok, text); }),
              "Reading Object (Odict=0,Object=4,SubIndex=0,Dim=0) as UNIT_U64 failed : Only 4 bytes read but 8 should "
              "be !");
    EXPECT_EQ(textOf([&](bool& ok, QString& text) { return odict->readObjectValueU8(0, 5, 0, 0, ok, text); }),
              "Searching Object 5 in Odict 0 returned ( SHM_ODICT_ERR_NOTFOUND ):  getObject Error: The object is not "
              "found in the odict. !");
}
