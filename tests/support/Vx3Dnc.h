// The running object server, and its files.
#pragma once

#include "RunningProgram.h"
#include "UdpPeer.h"

constexpr char cSettingsFile[] = "/opt/QUILLON/etc/conf/vx3Dnc.xml";
constexpr char cLogFile[] = "/QUILLON/log/vx3Dnc.log";

inline void requireChecksums(bool on)
{
    writeFile(cSettingsFile, QByteArray("<C_SETTINGS_FORMAT Version='1.0'><UDP><IntegrityCheckRequired "
                                        "Type='BOOLEAN'>")
                                 + (on ? "TRUE" : "FALSE") + "</IntegrityCheckRequired></UDP></C_SETTINGS_FORMAT>");
}

class Vx3Dnc : public RunningServer
{
public:
    explicit Vx3Dnc(const QStringList& arguments) : RunningServer("vx3Dnc", arguments) { }

    static QByteArray output() { return outputOf("vx3Dnc"); }
};
