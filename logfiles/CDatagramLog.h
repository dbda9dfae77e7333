// The log of whatever handles datagrams, in a server or a client. Anybody on the network can send as many as he likes:
// some lines are written in any ten seconds and the others counted, so that nobody fills the disk. Whoever switches a
// trace on gets every line.
#pragma once

#include "CAbstractLogfile.h"

#include <QElapsedTimer>
#include <QMutex>

class Z7_EXPORT CDatagramLog : public CAbstractLogfile<ICLogfile>
{
public:
    explicit CDatagramLog(ICLogfile& log) : mLog(log) { }
    ~CDatagramLog() override;

    void startLimit(); // before it, at the start, every line is written

    QString fileName() const override { return mLog.fileName(); }
    bool doTrace(unsigned int mask) const override { return mLog.doTrace(mask); }
    unsigned int mode() const override { return mLog.mode(); }
    void setNewMode(unsigned int mode) override { mLog.setNewMode(mode); }

    void writeText(const QString& text) override { offerText(text); }
    bool offerText(const QString& text) override;
    void traceAsciiData(const unsigned char* data, quint16 length, QString prefix) override;
    void postText(const QString& text) override { mLog.postText(text); }

private:
    bool mayWrite();
    void tellLeftOut();

    ICLogfile& mLog;
    QMutex mMutex;        // guards the lines counted: the trace is switched by another thread
    QElapsedTimer mSince; // invalid: without limit
    int mLines = 0;
};
