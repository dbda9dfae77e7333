#include "CDncTrace.h"

#include "CDatagramPrinter.h"
#include "CStr.h"
#include "ICLogfile.h"

CDncTrace::CDncTrace(const QString& name) : mName(name) { }

CDncTrace::~CDncTrace() = default;

std::unique_ptr<ICLogfile> CDncTrace::createFile(const QString& name)
{
    return std::unique_ptr<ICLogfile>(
        ICLogfile::createLogfile(ICLogfile::E_FileLog, CStr::createLogFileName(name, false), eShowTime));
}

void CDncTrace::setEnabled(bool enabled)
{
    const QMutexLocker lock(&mMutex);
    mpLogfile.reset(); // closed before the same file is opened again
    if (enabled)
        mpLogfile = createFile(mName);
}

void CDncTrace::command(const CUdpDatagram* cmd)
{
    const QMutexLocker lock(&mMutex);
    if (mpLogfile)
        CDatagramPrinter::toLog(cmd, mpLogfile.get(), QStringLiteral("<Cmd  %1> ").arg(++mCount));
}

void CDncTrace::response(const CUdpDatagram* resp)
{
    const QMutexLocker lock(&mMutex);
    if (mpLogfile)
        CDatagramPrinter::toLog(resp, mpLogfile.get(), QStringLiteral("<Resp %1> ").arg(mCount));
}
