// What the object server needs of a controller, played by the test: one block of data and the file that describes it.
#pragma once

#include "Vx3Dnc.h"
#include "z7tShm.h"

#include <cstring>

class SmallMachine : public testing::Test
{
protected:
    static constexpr char mcDictionary[] = "/tmp/dictionary.xml";
    static constexpr int mcSemaphore = 12;

    explicit SmallMachine(const QByteArray& moreObjects = {})
    {
        for (const u32 mailbox : { 52, 56 })
            shmMu_allocBlock(shm_getHandleByName("GLOBAL"), mailbox, 16);
        poke<u32>(0, 1); // the objects are filled
        poke<u32>(4, 4711);
        poke<u32>(8, 2);
        std::memcpy(mpBlock + 16, u"Mill", 8);
        writeFile(mcDictionary,
                  "<Zor7ObjectServerConfig version='1.0'><Dictionary id='0'><SharedMemory id='GLOBAL'>"
                  "<Block id='7'>"
                      + object("0000", "ObjDictClass", 0, "UNIT_U32") + object("0100", "SerialNumber", 4, "UNIT_U32")
                      + object("0105", "NoOfDrives", 8, "UNIT_U32") + object("0300", "MachineName", 16, "UNIT_STRING32")
                      + object("0b00", "%3%1%n", 100, "UNIT_U16") + object("0b01", "Protected", 104, "UNIT_U16", 1, 5)
                      + object("3801", "Commands", 200, "UNIT_U32", 40) + object("3802", "Answers", 400, "UNIT_U32", 40)
                      + object("0a03", "WriteSemaphor", mcSemaphore, "UNIT_U8") + moreObjects
                      + "</Block><Block id='56'>" + object("1310", "StageMailbox", 0, "UNIT_U8", 16)
                      + "</Block><Block id='52'>" + object("1410", "CncMailbox", 0, "UNIT_U8", 16)
                      + "</Block></SharedMemory></Dictionary></Zor7ObjectServerConfig>");
        requireChecksums(false);
    }

    template<class T>
    void poke(int offset, T value)
    {
        std::memcpy(mpBlock + offset, &value, sizeof value);
    }
    template<class T>
    T peek(int offset) const
    {
        T value;
        std::memcpy(&value, mpBlock + offset, sizeof value);
        return value;
    }
    u8 semaphore() const { return __atomic_load_n(mpBlock + mcSemaphore, __ATOMIC_ACQUIRE); }

    static QByteArray object(const QByteArray& index, const QByteArray& name, int offset, const QByteArray& unit,
                             int arrayLength = 1, int level = 1)
    {
        return "<Object id='0x" + index + "' r='1' w='" + QByteArray::number(level) + "'><Name>[" + index + "]" + name
               + "</Name><Link offset='" + QByteArray::number(offset) + "'/><Unit>" + unit + "</Unit><ArrayLength>"
               + QByteArray::number(arrayLength) + "</ArrayLength></Object>";
    }

private:
    const int mRemoved = shm_remove("GLOBAL"); // of the test before, when several run on one machine
    u8* const mpBlock =
        static_cast<u8*>(shmMu_allocBlock(shmMu_initialize("GLOBAL", 8192, SHM_ALLOC_PERSISTANT), 7, 4096));
};
