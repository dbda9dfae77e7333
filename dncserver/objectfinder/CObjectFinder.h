// Finds objects of dictionary 0, which the object server has loaded. What goes wrong is logged and kept as a text.
#pragma once

#include "ICTargetOdict.h"

#include <QString>

#include <memory>

// All elements of an object, in the shared memory. They needn't be aligned.
struct SFoundObject {
    u8* address = nullptr; // null: not found
    u32 size = 0;          // of an element
    u32 arrayLength = 0;
    u32 dimCount = 0;
    u32 dimSize = 0;

    u8* element(u32 dimension, u32 subIndex) const { return address + dimension * dimSize + subIndex * size; }
};

class CObjectFinder
{
public:
    CObjectFinder(const char* owner, ICLogfile* log); // the class in whose name it logs and translates

    bool findReadyWord();
    bool areValuesReady() const; // the controller has filled the objects; it takes that back when it ends

    // Of the first element, which must have that size. Null when it fails.
    void* getObjAddr(u32 index, u32 size);
    // `name` is for the error text.
    SFoundObject findObject(u32 index, u32 size, const char* name);

    QString lastError() const { return mLastError; }

private:
    void* elementAddress(u32 index, u32 subIndex, u32 dimension, u32 size);
    void fail(const char* operation, const QString& error);
    QString tr(const char* text) const;

    const char* const mOwner;
    ICLogfile* const mpLogfile;
    // Not the one behind the plain functions: that one would tell the system log of each failure, without a limit.
    const std::unique_ptr<ICTargetOdict> mpOdict;
    const u32* mpReadyWord = nullptr;
    QString mLastError;
};
