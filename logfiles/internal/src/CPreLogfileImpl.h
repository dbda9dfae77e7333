// Hands everything to another log object, behind a prefix.
#pragma once

#include "CAbstractLogfile.h"

class CPreLogfileImpl final : public CAbstractLogfile<ICPreLogfile>
{
public:
    CPreLogfileImpl(ICLogfile* target, const QString& prefix) : mpTarget(target), mPrefix(prefix) { }

    QString prefix() const override { return mPrefix; }
    QString fileName() const override { return mpTarget->fileName(); }
    bool doTrace(unsigned int mask) const override { return mpTarget->doTrace(mask); }
    unsigned int mode() const override { return mpTarget->mode(); }
    void setNewMode(unsigned int mode) override { mpTarget->setNewMode(mode); }
    void traceAsciiData(const unsigned char* data, quint16 length, QString prefix) override
    {
        mpTarget->traceAsciiData(data, length, mPrefix + prefix);
    }
    void writeText(const QString& text) override { mpTarget->writeText(mPrefix + text); }
    void postText(const QString& text) override { mpTarget->postText(mPrefix + text); }

private:
    ICLogfile* const mpTarget; // not owned
    const QString mPrefix;
};
