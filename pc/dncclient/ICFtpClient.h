// What a PC program reaches a controller's files with. Names are relative to an entry point of the controller's tree;
// one that begins with "/" is so only in listDir. Whole files pass in memory.
//
// One command runs at a time; another one meanwhile gets E_SERVER_BUSY. The connection stays open for the next command,
// and is made anew once if it turns out to be lost. All operations may be called from any thread.
//
//   E_SERVER_ACCESS_DENIED   nobody listens on the port       E_CLIENT_NOT_IMPL        the server refuses, see statusText()
//   E_CLIENT_HOST_ADR        no such host                     E_CLIENT_NOT_CONNECTED   the connection was lost
//   E_CLIENT_TIMEOUT         not done in time                 E_CLIENT_INIT            no password in "ftpUsers.xml"
#pragma once

#include "CFTPath.h"
#include "NZor7Comm.h"
#include "QUrlInfo.h"

#include <QHostAddress>
#include <QList>
#include <QMap>

class ICLogfile;

namespace NZor7Comm {
// Their passwords stand in "ftpUsers.xml" beside the library.
enum EFtpUser : int {
    E_FTP_USER_WB3 = 0,
    E_FTP_USER_ROOT = 1,
    E_FTP_USER_ADMIN = 2,
    E_FTP_USER_OEM = 3,
    E_FTP_USER_USER = 4,
};
} // namespace NZor7Comm

Q_DECLARE_METATYPE(NZor7Comm::EFtpUser)

class Z7_EXPORT ICFtpClient
{
public:
    // The caller deletes the client; the log has to outlive it. Switches the system's proxy off for the whole program.
    static ICFtpClient* createClient(ICLogfile* log);
    static QMap<NZor7Comm::EFtpUser, QString> availableFtpUser();

    virtual ~ICFtpClient() = default; // a command that runs gets no result

    // For owners that share a client; it begins at 1 and governs nothing. True when no user is left.
    virtual void incUseCount() = 0;
    virtual bool decUseCount() = 0;

    virtual QHostAddress actConnectedHost() = 0; // null without a connection
    virtual void disconnect() = 0;               // a command that runs gets no result
    virtual QString statusText() = 0;            // "Ok.", or why the last command failed

    // For the commands that follow. With an unknown user the logins go on as before.
    virtual NZor7Comm::EFtpUser user() = 0;
    virtual void setUser(NZor7Comm::EFtpUser user) = 0;

    // ---- Non-blocking: the result reaches `slot` of `target` in the target's thread, see CValueEmitter.h. ----

    // (EZor7Error, QByteArray). After a failure the bytes are its text, a QString in a QDataStream.
    virtual void getFile(const QHostAddress& host, CFTPath::EEntryPoint entryPoint, const QString& fileName,
                         QObject* target, const char* slot, int timeoutMs) = 0;
    virtual void putFile(const QHostAddress& host, CFTPath::EEntryPoint entryPoint, const QString& fileName,
                         const QByteArray& data, QObject* target, const char* slot, int timeoutMs) = 0;
    // (EZor7Error, QList<QUrlInfo>)
    virtual void listDir(const QHostAddress& host, CFTPath::EEntryPoint entryPoint, const QString& dirName,
                         QObject* target, const char* slot, int timeoutMs) = 0;
    // (EZor7Error)
    virtual void makeDir(const QHostAddress& host, CFTPath::EEntryPoint entryPoint, const QString& dirPath,
                         QObject* target, const char* slot, int timeoutMs) = 0;
    virtual void removeFile(const QHostAddress& host, CFTPath::EEntryPoint entryPoint, const QString& fileName,
                            QObject* target, const char* slot, int timeoutMs) = 0;
    virtual void removeDir(const QHostAddress& host, CFTPath::EEntryPoint entryPoint, const QString& dirName,
                           QObject* target, const char* slot, int timeoutMs) = 0;

    // ---- Blocking, one call after the other, each for its time-out plus a second at most. ----

    virtual NZor7Comm::EZor7Error getFileBlocking(const QHostAddress& host, CFTPath::EEntryPoint entryPoint,
                                                  const QString& fileName, int timeoutMs, QByteArray& data) = 0;
    virtual NZor7Comm::EZor7Error putFileBlocking(const QHostAddress& host, CFTPath::EEntryPoint entryPoint,
                                                  const QString& fileName, const QByteArray& data, int timeoutMs) = 0;
    virtual NZor7Comm::EZor7Error listDirBlocking(const QHostAddress& host, CFTPath::EEntryPoint entryPoint,
                                                  const QString& dirName, int timeoutMs, QList<QUrlInfo>& entries) = 0;
    virtual NZor7Comm::EZor7Error makeDirBlocking(const QHostAddress& host, CFTPath::EEntryPoint entryPoint,
                                                  const QString& dirPath, int timeoutMs) = 0;
    virtual NZor7Comm::EZor7Error removeFileBlocking(const QHostAddress& host, CFTPath::EEntryPoint entryPoint,
                                                     const QString& fileName, int timeoutMs) = 0;
    virtual NZor7Comm::EZor7Error removeDirBlocking(const QHostAddress& host, CFTPath::EEntryPoint entryPoint,
                                                    const QString& dirName, int timeoutMs) = 0;
};
