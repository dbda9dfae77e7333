// A log object that writes into another one and puts a prefix before each line, to tell its users apart.
#pragma once

#include "ICLogfile.h"

class Z7_EXPORT ICPreLogfile : public ICLogfile
{
public:
    // The caller deletes the new object; `target` stays the caller's and must outlive it.
    static ICPreLogfile* createPreLogfile(ICLogfile* target, QString prefix);

    virtual QString prefix() const = 0;
};
