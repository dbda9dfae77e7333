// Lets the calling thread sleep.
#pragma once

#include "z7Export.h"

class Z7_EXPORT CPublicWait
{
public:
    static void msleep(unsigned long ms);
};
