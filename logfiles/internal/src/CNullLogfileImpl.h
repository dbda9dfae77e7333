// The log object that writes no lines and only keeps the message board.
#pragma once

#include "CAbstractLogfile.h"
#include "CMessageBoard.h"

class CNullLogfileImpl final : public CAbstractLogfile<ICLogfile>
{
public:
    QString fileName() const override { return {}; }
    bool doTrace(unsigned int) const override { return false; }
    unsigned int mode() const override { return 0; }
    void setNewMode(unsigned int) override { }
    void vprintf(QString, va_list) override { }
    void traceAsciiData(const unsigned char*, quint16, QString) override { }
    void writeText(const QString&) override { }
    void postText(const QString& text) override { CMessageBoard::post(text); }
};
