// The orders that are on their way, by the counter of their command. The list owns them.
#pragma once

#include "z7Export.h"

class ICClientOrder;
class ICLogfile;

class Z7_EXPORT ICClientOrderList
{
public:
    static ICClientOrderList* createOrderList(ICLogfile* logfile); // the caller deletes it

    virtual ~ICClientOrderList() = default;

    virtual void addOrder(ICClientOrder* apOrder) = 0;
    virtual void delOrder(unsigned int okCnt) = 0;
    virtual ICClientOrder* order(unsigned int okCnt) = 0; // null when there is none
};
