#include "CPublicWait.h"

#include <QThread>

void CPublicWait::msleep(unsigned long ms)
{
    QThread::msleep(ms);
}
