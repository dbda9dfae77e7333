#include "CConsoleApp.h"

#include "ICLogfile.h"

#include <QTimer>

namespace {

void writeLine(QTextStream* stream, const QString& text)
{
    *stream << text << Qt::endl;
}

} // namespace

CConsoleApp::CConsoleApp(ICLogfile* log, QObject* parent)
    : QObject(parent),
      mpStdOut(new QTextStream(stdout, QIODevice::WriteOnly)),
      mpStdErr(new QTextStream(stderr, QIODevice::WriteOnly)),
      mpStdIn(new QTextStream(stdin, QIODevice::ReadOnly))
{
    CConsoleApp::setLogfile(log);
}

CConsoleApp::~CConsoleApp()
{
    delete mpStdIn;
    delete mpStdOut;
    delete mpStdErr;
    if (mOwnLogfile)
        delete mpLogfile;
}

void CConsoleApp::startDeferred()
{
    QTimer::singleShot(0, this, &CConsoleApp::run);
}

ICLogfile* CConsoleApp::logfilePtr() const
{
    return mpLogfile;
}

QTextStream* CConsoleApp::stdOut() const
{
    return mpStdOut;
}

QTextStream* CConsoleApp::stdErr() const
{
    return mpStdErr;
}

QTextStream* CConsoleApp::stdIn() const
{
    return mpStdIn;
}

bool CConsoleApp::isQuiet() const
{
    return mQuiet;
}

void CConsoleApp::setQuiet(bool quiet)
{
    mQuiet = quiet;
}

void CConsoleApp::setLogfile(ICLogfile* log)
{
    if (mOwnLogfile)
        delete mpLogfile;
    mOwnLogfile = log == nullptr;
    mpLogfile = log ? log : ICLogfile::createLogfile(ICLogfile::E_NullLog, QString(), 0);
}

void CConsoleApp::log(unsigned int mask, const QString& text) const
{
    logText(logfilePtr(), mask, text);
}

void CConsoleApp::debug(const QString& text) const
{
    log(eTraceDebug, text);
    if (!isQuiet())
        writeLine(stdOut(), text);
}

void CConsoleApp::error(const QString& text) const
{
    log(0, text);
    writeLine(stdErr(), text);
}

void CConsoleApp::terror(const QString& text) const
{
    log(eTraceConsole, text);
    if (!isQuiet())
        writeLine(stdOut(), text);
}
