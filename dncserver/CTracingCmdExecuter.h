// What the executers of all command sets share: the trace file, and the way in which a command is answered or ignored.
#pragma once

#include "CDncTrace.h"
#include "ICCmdExecuter.h"

class Z7_EXPORT CTracingCmdExecuter : public ICCmdExecuter
{
    Q_OBJECT

public:
    void setDncTrace(bool aEnabled) override;

protected:
    // Responses carry the command type of their command with this bit. To answer one would make two servers talk to
    // each other for ever, or one with itself.
    static constexpr int mcResponseBit = 0x80;

    enum ECycle { eShortCycle, eLongCycle }; // of all responses: in long cycle the client acknowledges them

    CTracingCmdExecuter(ICLogfile* log, const QString& traceName, ECycle cycle, bool integrityCheckRequired);

    void takeCommand(CUdpDatagram* cmd); // the first step with each
    // Hands the response over. Afterwards neither it nor the command may be used.
    void respond(const CUdpDatagram& cmd, CUdpDatagram* resp);
    // Afterwards the datagram doesn't exist any more.
    void ignore(const CUdpDatagram& datagram, const QString& reason);
    void ignoreResponse(const CUdpDatagram& response);

    QString className() const;

    ICLogfile* const mpLogfile;
    const bool mIntegrityCheckRequired;

private:
    const ECycle mCycle;
    CDncTrace mTrace;
};
