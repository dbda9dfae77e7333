// Tells the operator what happened to a file when no log object is at hand.
#pragma once

class QString;

// Writes the finished text to the system log and to standard error.
void writeSystemLog(const QString& text);
