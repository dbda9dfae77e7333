// Texts for the messages of a device's operating system: conditions at start, and signals that ended the application.
#pragma once

#include "z7Export.h"

#include <QString>

class Z7_EXPORT CDeviceSystemMessage
{
public:
    virtual ~CDeviceSystemMessage();

    static bool isSystemMessage(int code); // 1024 to 1151; not all of them have texts

    // A short message and a longer description. A code without texts gives its number and an empty description.
    static void text(QString& message, QString& description, int code);
    static QString message(int code);
    static QString description(int code);

    // The code as a hexadecimal text. Empty when it isn't one.
    static QString message(const QString& code);
    static QString description(const QString& code);
};
