// What every server shows its operator: a settings file, keys on the console, signals, statistics and the trace switch.
#pragma once

#include "ICLogfile.h"
#include "ICXmlSettings.h"

#include <QObject>
#include <QTextStream>

#include <memory>

class Z7_EXPORT CServerConsole : public QObject
{
    Q_OBJECT

public:
    // For the process that waits for the start of a daemon.
    virtual int initResult() = 0;
    virtual QString initError() = 0;
    virtual bool isListening() = 0; // without its port a server is of no use

public slots:
    void onPortChange(unsigned short aPort);
    void quitServer();
    void toggleDncTrace();
    virtual void statisticInfos() = 0;
    virtual void StdInReceived(QChar aChar);
    void handleDaemonControl(int aSigNum); // 1 statistics, 2 trace on or off, any other ends the server

protected:
    // The settings file lies in the constant configuration directory. The log must outlive the object.
    CServerConsole(const QString& settingsFileName, ICLogfile* log);

    // A value that can't be read stays as it is, and the log tells of it under `name`.
    template<class Value>
    void readSetting(const char* group, const char* key, Value& value, const char* name)
    {
        if (!mpSettings->getValue(group, key, value))
            logText(mpLogfile, translated("Reding settings value \"%1\" failed. Using defaults.").arg(name));
    }
    void readLogSettings();
    void writeLogSettings(); // and saves the file
    void applyLogMode();

    virtual void dncTrace() = 0; // hands mTraceEnabled to the server, and tells of it with reportDncTrace()
    void reportDncTrace(const QString& who);
    void showKeys();
    void print(const QString& line);

    ICLogfile* const mpLogfile;
    std::unique_ptr<ICXmlSettings> mpSettings;
    bool mTraceEnabled = false;

private:
    QString translated(const char* text) const; // in the context of the server's own class

    const QString mSettingsFile;
    QTextStream mConsole;
    u32 mLogMode = eUsualMode;
};
