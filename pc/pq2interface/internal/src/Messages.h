// The three ways in which the library tells something: standard output for the developer, the message log of the
// window for the operator, the last message for the host. All are safe from every thread.
#pragma once

#include <QString>

#include <functional>

// To standard output, at once. Most lines begin with their line feed.
void print(const char* format, ...) __attribute__((format(printf, 1, 2)));

enum EMessageLevel { eInformation = 0, eError = 3 };

// To the message log; without one the text is dropped.
void showMessage(int level, const QString& text);

// Whoever is the message log says so, and takes it back with an empty function: after that it gets no more calls.
using MessageLog = std::function<void(int level, const QString& text)>;
void setMessageLog(MessageLog log);

QString lastMessage();
void clearLastMessage();
void appendLastMessage(const QString& text);

// Appends the text of the number and the detail to the last message, prints that, and returns the number.
int refuse(int number, const QString& detail = {});
