#include "odictReport.h"

#include <cstdarg>
#include <cstdio>

#include <syslog.h>
#include <unistd.h>

#include "ICLogfile.h"

namespace {

// Long enough for every line: names of areas and functions are short.
struct SLine {
    char text[512];

    SLine(const char* format, va_list arguments) { vsnprintf(text, sizeof(text), format, arguments); }
};

} // namespace

void reportError(ICLogfile* log, const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    const SLine line(format, arguments);
    va_end(arguments);

    if (log && !log->offerText(QString::fromUtf8(line.text)))
        return;
    printf("[z7tOdict][%i] ERR  %s \n", getpid(), line.text);
    syslog(LOG_USER | LOG_ERR, "[z7tOdict][%i] %s", getpid(), line.text);
}

void trace(ICLogfile* log, unsigned mask, const char* format, ...)
{
    if (!traces(log, mask))
        return;

    va_list arguments;
    va_start(arguments, format);
    const SLine line(format, arguments);
    va_end(arguments);
    logText(log, QString::fromUtf8(line.text));
}
