// Single key presses of the terminal as signals, for servers that run in the foreground.
#pragma once

#include "z7Export.h"

#include <QSemaphore>
#include <QThread>

#include <atomic>
#include <termios.h>

class ICLogfile;

// While it lives the terminal neither echoes nor waits for the end of a line. When standard input is no terminal, no
// thread is started and no character ever comes. A program in the background gets none until it comes to the front.
class Z7_EXPORT CConsoleStdInThread : public QThread
{
    Q_OBJECT

public:
    explicit CConsoleStdInThread(ICLogfile* log); // the log is required and must outlive the object
    ~CConsoleStdInThread() override;              // stops the thread and gives the terminal its settings back

    bool enable_cbreak();
    bool restore_cbreak();
    int myGetch(); // the next byte, or 0 when none came within half a second

signals:
    void sigCharReceived(QChar aChar); // printable characters only (0x20 to 0x7F)

protected:
    void run() override;

private:
    void stop();

    termios mOrgTermios = {};
    bool mTermiosSaved = false;
    std::atomic<bool> mStop { false };
    QSemaphore mStopRequest; // wakes a thread that waits because its terminal is gone
    ICLogfile* const mpLogfile;
};
