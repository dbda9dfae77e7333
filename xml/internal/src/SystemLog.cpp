#include "SystemLog.h"

#include <QString>

#include <syslog.h>

#include <cstdio>

void writeSystemLog(const QString& text)
{
    const QByteArray line = "[z7eXml] " + text.toLocal8Bit();
    syslog(LOG_USER | LOG_ERR, "%s", line.constData());
    std::fprintf(stderr, "%s\n", line.constData());
}
