// The log lines of one class: translated in its context, and put together only when the log wants them.
#pragma once

#include "CDatagramPrinter.h"
#include "CUdpDatagram.h"
#include "Fill.h"
#include "ICLogfile.h"

#include <QCoreApplication>
#include <QHostAddress>

// What the client traces, besides the bits of ELogMode.
constexpr unsigned int cTraceRequests = 0x10; // requests, outcomes, repeats
constexpr unsigned int cTraceDebugRequests = eTraceDebug | cTraceRequests;
constexpr unsigned int cTraceDumps = 0x80000010;
constexpr unsigned int cTraceFtp = 0x100;
constexpr unsigned int cTraceFtpSteps = cTraceFtp | eTraceItems;
constexpr unsigned int cTraceFtpData = cTraceFtp | eTraceDebug;

// Values that become a text only when their line is written.
struct SPortText {
    quint16 port;
};

inline QString toText(SPortText value)
{
    return hex(value.port, 4);
}

inline QString toText(const QHostAddress& host)
{
    return host.toString();
}

inline QString toText(const CUdpDatagram* datagram)
{
    return datagram->msgStr();
}

namespace NZor7Comm {
inline QString toText(EZor7Error status)
{
    return CDatagramPrinter::EZor7ErrorAsStr(status);
}
} // namespace NZor7Comm

constexpr const char* trueOrFalse(bool value)
{
    return value ? "true" : "false";
}

class CTrace
{
public:
    CTrace(ICLogfile* log, const char* context, const char* prefix = "")
        : mpLogfile(log), mpContext(context), mpPrefix(prefix)
    {
    }

    ICLogfile* log() const { return mpLogfile; }
    bool wants(unsigned int mask) const { return traces(mpLogfile, mask); }

    template<class... Values>
    void always(const char* text, const Values&... values) const
    {
        QString line = QCoreApplication::translate(mpContext, text);
        if constexpr (sizeof...(values) > 0)
            line = fill(line, values...);
        logText(mpLogfile, mpPrefix + line);
    }

    template<class... Values>
    void operator()(unsigned int mask, const char* text, const Values&... values) const
    {
        if (wants(mask))
            always(text, values...);
    }

private:
    ICLogfile* mpLogfile;
    const char* mpContext;
    const char* mpPrefix;
};
