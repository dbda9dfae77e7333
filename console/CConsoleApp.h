// Base of console programs: their work starts from the event loop, their texts reach log and console in one call.
#pragma once

#include "z7Export.h"

#include <QObject>
#include <QTextStream>

class ICLogfile;

class Z7_EXPORT CConsoleApp : public QObject
{
    Q_OBJECT

public:
    // A log that is handed in stays the caller's and must outlive the object; without one nothing is logged.
    CConsoleApp(ICLogfile* log, QObject* parent);
    ~CConsoleApp() override;

public slots:
    virtual void startDeferred(); // run() follows as soon as the event loop runs
    virtual void run() = 0;

public:
    virtual ICLogfile* logfilePtr() const;
    virtual QTextStream* stdOut() const;
    virtual QTextStream* stdErr() const;
    virtual QTextStream* stdIn() const;
    virtual bool isQuiet() const;
    virtual void setQuiet(bool quiet); // no console copies of debug() and terror()
    virtual void setLogfile(ICLogfile* log);

    virtual void log(unsigned int mask, const QString& text) const; // log only
    virtual void debug(const QString& text) const;                  // log and standard output
    virtual void error(const QString& text) const;                  // log and standard error, in quiet mode too
    virtual void terror(const QString& text) const;                 // terminal errors: log and standard output

private:
    bool mOwnLogfile = false;
    bool mQuiet = false;
    ICLogfile* mpLogfile = nullptr;
    QTextStream* mpStdOut;
    QTextStream* mpStdErr;
    QTextStream* mpStdIn;
};
