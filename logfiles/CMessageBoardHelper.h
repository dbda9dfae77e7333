// The message board: problems that the user of a program should see, posted through a log object.
#pragma once

#include "z7Export.h"

#include <QString>

#include <functional>

class ICLogfile;

// Texts are finished ones: a percent sign in them is written as it is, line breaks become blanks. A null log object
// does nothing. The file and standard-error logs also write each posted text as a line, so that it isn't lost in
// programs that show no message board.
class Z7_EXPORT CMessageBoardHelper
{
public:
    // Posted when the mask is 0 or the log object traces all its bits.
    static void setCritical(const QString& text, ICLogfile* log, unsigned int mask = 0); // "Error, " + text
    static void setWarning(const QString& text, ICLogfile* log, unsigned int mask = 0);  // "Warning, " + text
    static void setInfo(const QString& text, ICLogfile* log, unsigned int mask = 0);     // "Info, " + text

    // Posted when the log object traces debugging (0x40000000).
    static void setDebugCritical(const QString& text, ICLogfile* log);
    static void setDebugWarning(const QString& text, ICLogfile* log);

    // Posted when the log object traces the debugging of forms (0x20000000).
    static void setFormDebugWarning(const QString& text, ICLogfile* log);

    // Whoever shows the message board of this process. The observer gets every text posted on any log object, the
    // null log included, in the thread that posts it and one at a time. An empty function ends it; afterwards the
    // former observer isn't called any more.
    using Observer = std::function<void(const QString& text)>;
    static void setObserver(Observer observer);
};
