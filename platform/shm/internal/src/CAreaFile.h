// The file of an area in /dev/shm, open and locked. Whoever maps the area, removes its name or changes its blocks holds
// this lock. It lies on the file itself, so only those who may use the area can take it, and it is the kernel's: it ends
// with a process that is killed, and no stray write can spoil it.
#pragma once

#include "NTypes.h"

#include <string>

class CAreaFile
{
public:
    enum EState {
        eLocked,
        eMissing,
        eRefused // can't be opened or locked, or somebody else may have put it there; standard error says which
    };
    enum EUnnamed { eUnnamed };

    explicit CAreaFile(u32 areaId);
    // A new file, which nobody finds before giveName().
    CAreaFile(u32 areaId, EUnnamed);
    ~CAreaFile();
    CAreaFile(const CAreaFile&) = delete;
    CAreaFile& operator=(const CAreaFile&) = delete;

    EState state() const { return mState; }
    int descriptor() const { return mDescriptor; }
    u64 size() const { return mSize; }

    bool giveName() const; // false with errno EEXIST when another was faster
    bool removeName() const;
    void keepOpen() { mStaysOpen = true; } // but not locked

private:
    EState openAndLock();
    EState refuse(const char* reason) const;
    bool setLock(short type) const;

    const u32 mAreaId;
    const std::string mPath; // empty for a number that is no name's id
    int mDescriptor = -1;
    u64 mSize = 0;
    bool mStaysOpen = false;
    EState mState = eMissing;
};
