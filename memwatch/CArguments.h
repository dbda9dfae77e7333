// Reads the arguments of a command one after the other. Each one that is missing or wrong is reported to the user.
#pragma once

#include <QStringList>

#include "CStr.h"
#include "CTui.h"
#include "Fill.h"
#include "NTypes.h"

class CArguments
{
public:
    CArguments(const QString& command, const QStringList& arguments) : mCommand(command), mArguments(arguments) { }

    // The name is the one that messages call the argument by.
    QString text(const char* name)
    {
        QString value;
        mAreGood &= CTui::getNeededStrArg(mCommand, mArguments, mNext++, value, name);
        return value;
    }
    u32 number(const char* name)
    {
        u32 value = 0;
        mAreGood &= CTui::getNeededU32Arg(mCommand, mArguments, mNext++, value, name);
        return value;
    }
    u32 number(const char* name, u32 defaultValue)
    {
        u32 value = 0;
        mAreGood &= CTui::getDefaultU32Arg(mCommand, mArguments, mNext++, value, name, defaultValue);
        return value;
    }

    // Of up to 64 bits, signed or not, and in decimal: whether it fits is known only with the object.
    QString integer(const char* name)
    {
        const QString typed = mArguments.value(mNext);
        u64 bits = 0;
        if (!CStr::strToInteger(typed, sizeof(bits), bits))
            return toText(number(name)); // tells what is wrong
        ++mNext;
        return typed.startsWith('-') ? toText(static_cast<i64>(bits)) : toText(bits);
    }

    // To be asked before anything is done: a command with a wrong argument changes nothing.
    bool areGood() const { return mAreGood; }

private:
    const QString& mCommand;
    const QStringList& mArguments;
    int mNext = 0;
    bool mAreGood = true;
};
