#include "CommandLine.h"

#include "CStr.h"

#include <QTextStream>

bool SCommandLine::read(const QStringList& arguments)
{
    for (const QString& argument : arguments.mid(1))
        if (request != eNone || !readArgument(argument))
            return false;
    return true;
}

bool SCommandLine::readArgument(const QString& argument)
{
    const auto isOption = [&](const char* shortName, const char* longName) {
        return argument == QLatin1String(shortName) || argument == QLatin1String(longName);
    };
    const auto isValue = [&](const char* name, QString& value) {
        if (!argument.startsWith(QLatin1String(name)))
            return false;
        value = argument.mid(int(qstrlen(name)));
        return true;
    };

    QString number;
    if (isOption("-k", "--kill")) {
        request = eKill;
    } else if (isOption("-t", "--toggle")) {
        request = eToggleTrace;
    } else if (isOption("-s", "--stat")) {
        request = eStatistics;
    } else if (isOption("-d", "--daemon")) {
        daemon = true;
    } else if (argument == "-dmc") {
        dummy = true;
    } else if (isValue("-u=", number)) {
        return CStr::strToU16(number, userLevel, 0);
    } else if (isValue("-e=", number)) {
        return CStr::strToU32(number, resultCode, 0);
    } else {
        return isValue("-f=", odictFile) || isValue("-v=", debugFile) || isValue("-n=", deviceName)
               || isValue("-t=", deviceType) || isValue("-c=", configurationName);
    }
    return true;
}

void SCommandLine::showUsage()
{
    QTextStream(stdout) << "usage : vx3Dnc [-k|-t|-s]|[-d][-f=<odict>]\n"
                           "  On no option a console user interface is started.\n"
                           "  -d, --daemon  : Start as daemon.\n"
                           "  -v=<filename> : Use <filename> as daemon debug file.\n"
                           "  -f=<odict>    : Use <odict> as the object dictionary file.\n"
                           "  -u=<u16Val>   : Start with user level <u16Val>.\n"
                           "  -dmc          : Dummy Command Execution.\n"
                           "  -n=<name>     : DMC: Use <name> as displayed device name.\n"
                           "  -t=<type>     : DMC: Use <type> as displayed device type.\n"
                           "  -c=<config>   : DMC: Use <config> as displayed config name.\n"
                           "  -e=<error>    : DMC: User <error> as odict result code..\n"
                           "  The following options interact the running instance via IPC:\n"
                           "  -k, --kill    : Kill the running instance.\n"
                           "  -t, --toggle  : Toggle dnc trace output of the running instance.\n"
                           "  -s, --stat    : Statistic output of the running instance.\n";
}
