#include "CDeviceSystemMessage.h"
#include "Fill.h"

#include <QCoreApplication>

namespace {

constexpr int cFirstCode = 1024;
constexpr int cLastCode = 1151;
constexpr int cSignalZero = 1087; // signals follow from here by their number
constexpr int cFirstRealTimeSignal = 1119;

QString translated(const char* text)
{
    return QCoreApplication::translate("CDeviceSystemMessage", text);
}

} // namespace

CDeviceSystemMessage::~CDeviceSystemMessage() = default;

bool CDeviceSystemMessage::isSystemMessage(int code)
{
    return code >= cFirstCode && code <= cLastCode;
}

void CDeviceSystemMessage::text(QString& message, QString& description, int code)
{
    struct STexts {
        int code;
        const char* message;
        const char* description;
    };
    static constexpr STexts cTexts[] = {
        { 1024, QT_TR_NOOP("System: Mount Error"), QT_TR_NOOP("APP partition can not be mounted.") },
        { 1025, QT_TR_NOOP("Hardware not configured"), QT_TR_NOOP("HW.xml not found.") },
        { 1026, QT_TR_NOOP("Too much errors"), QT_TR_NOOP("Application start: execution_counter > 5.") },
        { 1027, QT_TR_NOOP("Critical boot error"),
          QT_TR_NOOP("Critical error discovered on startup. Firmware is not started.\n"
                     "See '/var/log/handleBootError.log' or '/var/log/boot_err'.") },
        { 1088, QT_TR_NOOP("Signal 1: SIGHUP"),
          QT_TR_NOOP("Hangup detected on controlling terminal or death of controlling process") },
        { 1089, QT_TR_NOOP("Signal 2: SIGINT"), QT_TR_NOOP("Interrupt from keyboard.") },
        { 1090, QT_TR_NOOP("Signal 3: SIGQUIT"), QT_TR_NOOP("Quit from keyboard.") },
        { 1091, QT_TR_NOOP("Signal 4: SIGILL"), QT_TR_NOOP("Illegal Instruction.") },
        { 1092, QT_TR_NOOP("Signal 5: SIGTRAP"), QT_TR_NOOP("Trace/breakpoint trap.") },
        { 1093, QT_TR_NOOP("Signal 6: SIGABRT"), QT_TR_NOOP("Program terminated abnormally.") },
        { 1094, QT_TR_NOOP("Signal 7: SIGBUS"), QT_TR_NOOP("Bus error (bad memory access).") },
        { 1095, QT_TR_NOOP("Signal 8: SIGFPE"), QT_TR_NOOP("Floating point exception.") },
        { 1096, QT_TR_NOOP("Signal 9: SIGKILL"), QT_TR_NOOP("Kill signal.") },
        { 1097, QT_TR_NOOP("Signal 10: SIGUSR1"), QT_TR_NOOP("User-defined signal 1.") },
        { 1098, QT_TR_NOOP("Signal 11: SIGSEGV"), QT_TR_NOOP("Invalid memory reference.") },
        { 1099, QT_TR_NOOP("Signal 12: SIGUSR2"), QT_TR_NOOP("User-defined signal 2.") },
        { 1100, QT_TR_NOOP("Signal 13: SIGPIPE"), QT_TR_NOOP("Broken pipe: write to pipe with no readers.") },
        { 1101, QT_TR_NOOP("Signal 14: SIGALRM"), QT_TR_NOOP("Timer signal from alarm().") },
        { 1102, QT_TR_NOOP("Signal 15: SIGTERM"), QT_TR_NOOP("Termination signal.") },
        { 1103, QT_TR_NOOP("Signal 16: SIGSTKFLT"), QT_TR_NOOP("Stack fault on coprocessor (unused).") },
        { 1104, QT_TR_NOOP("Signal 17: SIGCHLD"), QT_TR_NOOP("Child stopped or terminated.") },
        { 1105, QT_TR_NOOP("Signal 18: SIGCONT"), QT_TR_NOOP("Continue if stopped.") },
        { 1106, QT_TR_NOOP("Signal 19: SIGSTOP"), QT_TR_NOOP("Stop process.") },
        { 1107, QT_TR_NOOP("Signal 20: SIGTSTP"), QT_TR_NOOP("Stop typed at terminal.") },
        { 1108, QT_TR_NOOP("Signal 21: SIGTTIN"), QT_TR_NOOP("Terminal input for background process.") },
        { 1109, QT_TR_NOOP("Signal 22: SIGTTOU"), QT_TR_NOOP("Terminal output for background process.") },
        { 1110, QT_TR_NOOP("Signal 23: SIGURG"), QT_TR_NOOP("Urgent condition on socket.") },
        { 1111, QT_TR_NOOP("Signal 24: SIGXCPU"), QT_TR_NOOP("CPU time limit exceeded.") },
        { 1112, QT_TR_NOOP("Signal 25: SIGXFSZ"), QT_TR_NOOP("File size limit exceeded.") },
        { 1113, QT_TR_NOOP("Signal 26: SIGVTALRM"), QT_TR_NOOP("Virtual alarm clock.") },
        { 1114, QT_TR_NOOP("Signal 27: SIGPROF"), QT_TR_NOOP("Profiling timer expired.") },
        { 1115, QT_TR_NOOP("Signal 28: SIGWINCH"), QT_TR_NOOP("Window resize signal.") },
        { 1116, QT_TR_NOOP("Signal 29: SIGPOLL"), QT_TR_NOOP("Pollable event.") },
        { 1117, QT_TR_NOOP("Signal 30: SIGPWR"), QT_TR_NOOP("Power failure.") },
        { 1118, QT_TR_NOOP("Signal 31: SIGSYS"), QT_TR_NOOP("Bad argument to routine.") },
        { 1119, QT_TR_NOOP("Signal 32: SIGRTMIN"), QT_TR_NOOP("Real-time 0.") },
        { 1151, QT_TR_NOOP("Signal 64: SIGRTMAX"), QT_TR_NOOP("Real-time 31 (Max).") },
    };
    for (const STexts& known : cTexts) {
        if (known.code == code) {
            message = translated(known.message);
            description = translated(known.description);
            return;
        }
    }

    if (code > cFirstRealTimeSignal && code < cLastCode) {
        const int realTime = code - cFirstRealTimeSignal;
        message = fill(translated(QT_TR_NOOP("Signal %1: SIGRTMIN+%2")), code - cSignalZero, realTime);
        description = translated(QT_TR_NOOP("Real-time %1.")).arg(realTime);
        return;
    }
    message = QString::number(code);
    description = QString();
}

QString CDeviceSystemMessage::message(int code)
{
    QString message;
    QString description;
    text(message, description, code);
    return message;
}

QString CDeviceSystemMessage::description(int code)
{
    QString message;
    QString description;
    text(message, description, code);
    return description;
}

QString CDeviceSystemMessage::message(const QString& code)
{
    bool ok = false;
    const int number = code.toInt(&ok, 16);
    return ok ? message(number) : QString();
}

QString CDeviceSystemMessage::description(const QString& code)
{
    bool ok = false;
    const int number = code.toInt(&ok, 16);
    return ok ? description(number) : QString();
}
