// The log object through which libraries, daemons and PC libraries write: one line an entry, safe from all threads.
#pragma once

#include "z7Export.h"

#include <QString>

#include <cstdarg>

class QHostAddress;

// The bits of a log object's mode word: what stands before each line, and what is written besides errors. A mask of
// several bits needs all of them.
enum ELogMode : unsigned int {
    eShowProcessId = 0x1,
    eShowTime = 0x2,
    eTraceStart = 0x4,             // what is started, opened and ended
    eUsualMode = 0x7,              // of the servers
    eTraceItems = 0x8,             // single files, objects, partitions
    eTraceSteps = 0xC,             // of starting and stopping
    eTraceClient = 0x18,           // each datagram
    eTraceCommand = 0x20,          // each command that a server executes
    eTraceStatistics = 0x10000000, // each minute
    eTraceTiming = 0x10000010,     // each response
    eTraceForms = 0x20000000,      // debugging of forms
    eTraceDebug = 0x40000000,
    eTraceDebugItems = 0x40000008,
    eTraceConsole = 0x80000000, // each key, and the errors that the console shows
};

class Z7_EXPORT ICLogfile
{
public:
    enum ELogType {
        E_NullLog = 0, // writes no lines, passes message-board texts on
        E_FileLog = 1,
        E_StdErrLog = 2
    };

    // A new log object that the caller deletes. A file log begins its file anew, and again at 20 MB, when the full one
    // is renamed to ".old"; a file name without a directory goes to the log directory.
    static ICLogfile* createLogfile(ELogType type, QString fileName, unsigned int mode);

    virtual ~ICLogfile();

    virtual bool isPreLogfile() const = 0;

    // "192.168.0.7:0x3603"
    virtual QString ipString(const QHostAddress& host, quint16 port) const = 0;
    virtual QString fileName() const = 0;

    // True when every bit of the mask is set in the mode word. Takes no lock; the null log always answers false.
    virtual bool doTrace(unsigned int mask) const = 0;
    virtual unsigned int mode() const = 0;
    virtual void setNewMode(unsigned int mode) = 0;

    // True printf: `format` is a text of our own code, never one that was translated and filled or that came from
    // outside (see logText). "%s" takes UTF-8 characters (qPrintable), not a QString.
    virtual void printf(QString format, ...) = 0;
    virtual void printf(unsigned int mask, QString format, ...) = 0; // only when doTrace(mask)
    virtual void vprintf(QString format, va_list arguments) = 0;

    // Hexadecimal and ASCII dump, 16 bytes a line, each line behind the prefix; lines of others never come between.
    virtual void traceAsciiData(const unsigned char* data, quint16 length, QString prefix) = 0;

    // Posts on the message board (see CMessageBoardHelper.h); a true printf as well.
    virtual void printfMessageBoard(QString format, ...) = 0;

    // Finished texts, taken as they are. Callers use logText() and CMessageBoardHelper, which allow a null log.
    virtual void writeText(const QString& text) = 0;
    virtual void postText(const QString& text) = 0;

    // As writeText(), but false when a log that limits its lines has left this one out: then it goes nowhere else either.
    virtual bool offerText(const QString& text)
    {
        writeText(text);
        return true;
    }
};

// Write a finished text: one that is already translated and filled, or holds anything from a file, a peer or a user.
// It reaches the log unchanged whatever percent signs it holds; only line breaks become blanks, since an entry is one
// line. A null log does nothing. With a mask the text is written only when the log traces it.
Z7_EXPORT void logText(ICLogfile* log, const QString& text);
Z7_EXPORT void logText(ICLogfile* log, unsigned int mask, const QString& text);

// For texts that cost time to put together; logText() tests the mask as well.
inline bool traces(const ICLogfile* log, unsigned int mask)
{
    return log && log->doTrace(mask);
}
