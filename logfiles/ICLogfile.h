// The log object through which libraries, daemons and PC libraries write: one line an entry, safe from all threads.
#pragma once

#include "z7Export.h"

#include <QString>

#include <cstdarg>

class QHostAddress;

// The mode word of a log object selects what is written. Its lowest two bits choose what stands before each line
// (0x1 the process id, 0x2 the time), all others are trace bits that callers test with doTrace().
class Z7_EXPORT ICLogfile
{
public:
    enum ELogType {
        E_NullLog = 0, // writes no lines, passes message-board texts on
        E_FileLog = 1,
        E_StdErrLog = 2
    };

    // A new log object that the caller deletes. A file log begins its file anew; a file name without a directory
    // goes to the log directory.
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
};

// Write a finished text: one that is already translated and filled, or holds anything from a file, a peer or a user.
// It reaches the log unchanged whatever percent signs it holds; only line breaks become blanks, since an entry is one
// line. A null log does nothing. With a mask the text is written only when the log traces it.
Z7_EXPORT void logText(ICLogfile* log, const QString& text);
Z7_EXPORT void logText(ICLogfile* log, unsigned int mask, const QString& text);
