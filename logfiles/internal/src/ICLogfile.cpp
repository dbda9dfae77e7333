// Making log objects, and writing finished texts to one that may be missing.
#include "CNullLogfileImpl.h"
#include "CPreLogfileImpl.h"
#include "CStreamLogfileImpl.h"

ICLogfile::~ICLogfile() = default;

ICLogfile* ICLogfile::createLogfile(ELogType type, QString fileName, unsigned int mode)
{
    switch (type) {
    case E_FileLog:
        return CStreamLogfileImpl::openFile(fileName, mode);
    case E_StdErrLog:
        return CStreamLogfileImpl::openStdErr(mode);
    default:
        return new CNullLogfileImpl;
    }
}

ICPreLogfile* ICPreLogfile::createPreLogfile(ICLogfile* target, QString prefix)
{
    return new CPreLogfileImpl(target, prefix);
}

void logText(ICLogfile* log, const QString& text)
{
    if (log)
        log->writeText(text);
}

void logText(ICLogfile* log, unsigned int mask, const QString& text)
{
    if (traces(log, mask))
        log->writeText(text);
}
