// The trace file of a server: every command and its response as text, behind a common number.
#pragma once

#include "z7Export.h"

#include <QMutex>
#include <QString>

#include <memory>

class CUdpDatagram;
class ICLogfile;

// Switched by one thread while another writes.
class Z7_EXPORT CDncTrace
{
public:
    explicit CDncTrace(const QString& name); // "vx3DncTrace": its file in the log directory, without extension
    ~CDncTrace();

    static std::unique_ptr<ICLogfile> createFile(const QString& name); // for a server with lines of its own

    void setEnabled(bool enabled); // each switching-on begins the file anew; the numbers go on

    void command(const CUdpDatagram* cmd);
    void response(const CUdpDatagram* resp); // gets the number of the last command

private:
    const QString mName;
    QMutex mMutex;
    std::unique_ptr<ICLogfile> mpLogfile; // null while switched off
    int mCount = 0;
};
