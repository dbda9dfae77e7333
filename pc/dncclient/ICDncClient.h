// What a PC program reads and writes a controller's objects with. It keeps no connection: each request names its server.
//
// A request comes in two forms. The blocking one returns the status and may be called from any thread. The other
// returns at once, and its one outcome reaches `slot` of `target` later (SLOT(...), with the leading arguments of the
// signal named below, see CValueEmitter.h); for that, the thread that made the client has to run an event loop. A target
// that is deleted meanwhile gets nothing, and neither does any when the client is deleted.
//
// The program needs a QCoreApplication. With this library loaded it is a PC program: its settings and logs lie in the
// user's own directory (CPath::appdataPath()).
#pragma once

#include "CPingDevInfo.h"
#include "CSubDeviceAddress.h"
#include "NZor7Comm.h"
#include "z7Export.h"

#include <QHostAddress>
#include <QList>

class ICLogfile;

class Z7_EXPORT ICDncClient
{
public:
    struct CPingResult {
        QHostAddress host; // who answered
        quint16 port = 0;
        NZor7Comm::EServerType serverType = NZor7Comm::E_TYPE_UNKNOWN;
        QString idString;
        quint16 nextDevOffset = 0; // for the next ping when not all devices fitted into the answer, else 0
        QList<CPingDevInfo> deviceInfos;
    };

    // The caller deletes the client; the log has to outlive it. Repeats and times are read from "dncClient.xml".
    static ICDncClient* createClient(ICLogfile* apLogfile);

    virtual ~ICDncClient() = default;

    // For owners that share a client; it begins at 1 and governs nothing. True when no user is left.
    virtual void incUseCount() = 0;
    virtual bool decUseCount() = 0;

    // Writes all commands and responses to a file of this name in the log directory; an empty name ends that.
    virtual void setDncTraceFile(QString aFileName) = 0;

    // In all requests the sub-index is the byte of the value at which the access begins, and a wanted size of 0 reads
    // to the end. What is written beyond the end of an object is lost, with E_NONE. Long values take several datagrams,
    // and the time-out is for all of them together; a silent server is given up after 0.3 s, whatever the time-out.
    //
    // `integrityCheck` sends and demands checksums. Pass what a ping says (CPingDevInfo::integrityCheckRequired()): a
    // server that requires them ignores commands without. Any other answers without, so a command that demands them is
    // carried out and yet reported as a time-out.

    // ---- Non-blocking. A time-out below 1 is the default of the settings, for one datagram. ----

    // All answers that come within the time: (EZor7Error, QList<ICDncClient::CPingResult>)
    virtual void pingBroadcast(const QHostAddress& host, quint16 port, QObject* target, const char* slot,
                               int timeoutMs) = 0;
    // (EZor7Error, ICDncClient::CPingResult)
    virtual void ping(const QHostAddress& host, quint16 port, quint16 deviceOffset, QObject* target, const char* slot,
                      int timeoutMs) = 0;

    // (EZor7Error, QByteArray value, NTypes::u32 index)
    virtual void getArrayValueByName(const CSubDeviceAddress& address, const QHostAddress& host, quint16 port,
                                     const QString& name, int subIndex, int sizeWanted, QObject* target,
                                     const char* slot, bool integrityCheck, int timeoutMs) = 0;
    virtual void getArrayValueByIndex(const CSubDeviceAddress& address, const QHostAddress& host, quint16 port,
                                      quint32 index, int subIndex, int sizeWanted, QObject* target, const char* slot,
                                      bool integrityCheck, int timeoutMs) = 0;

    // (EZor7Error, NTypes::u32 index)
    virtual void setArrayValueByName(const CSubDeviceAddress& address, const QHostAddress& host, quint16 port,
                                     const QString& name, int subIndex, const QByteArray& data, QObject* target,
                                     const char* slot, bool integrityCheck, int timeoutMs) = 0;
    virtual void setArrayValueByIndex(const CSubDeviceAddress& address, const QHostAddress& host, quint16 port,
                                      quint32 index, int subIndex, const QByteArray& data, QObject* target,
                                      const char* slot, bool integrityCheck, int timeoutMs) = 0;

    // Writes one object and reads another, with one datagram each way; data that don't fit are refused with
    // E_SERVER_CMD_SIZE. (EZor7Error, EZor7Error of the write, EZor7Error of the read, QByteArray value)
    virtual void setAndGetArrayValuesByIndex(const CSubDeviceAddress& address, const QHostAddress& host, quint16 port,
                                             quint32 wIndex, int wSubIndex, const QByteArray& wData, quint32 rIndex,
                                             int rSubIndex, int rSizeWanted, QObject* target, const char* slot,
                                             bool integrityCheck, int timeoutMs) = 0;

    // ---- Blocking. Calls of several threads wait for each other; alone, each returns 100 ms after its time-out at the
    // latest. Without an answer the results stay untouched. A read that fails halfway hands out what it has. ----

    virtual NZor7Comm::EZor7Error ping(const QHostAddress& host, quint16 port, quint16 deviceOffset,
                                       CPingResult& result, int timeoutMs) = 0;
    virtual NZor7Comm::EZor7Error getArrayValueByName(const CSubDeviceAddress& address, const QHostAddress& host,
                                                      quint16 port, const QString& name, int subIndex, int sizeWanted,
                                                      bool integrityCheck, int timeoutMs, QByteArray& value,
                                                      quint32& index) = 0;
    virtual NZor7Comm::EZor7Error getArrayValueByIndex(const CSubDeviceAddress& address, const QHostAddress& host,
                                                       quint16 port, quint32 index, int subIndex, int sizeWanted,
                                                       bool integrityCheck, int timeoutMs, QByteArray& value) = 0;
    virtual NZor7Comm::EZor7Error setArrayValueByName(const CSubDeviceAddress& address, const QHostAddress& host,
                                                      quint16 port, const QString& name, int subIndex,
                                                      const QByteArray& data, bool integrityCheck, int timeoutMs,
                                                      quint32& index) = 0;
    virtual NZor7Comm::EZor7Error setArrayValueByIndex(const CSubDeviceAddress& address, const QHostAddress& host,
                                                       quint16 port, quint32 index, int subIndex,
                                                       const QByteArray& data, bool integrityCheck, int timeoutMs) = 0;
    virtual NZor7Comm::EZor7Error setAndGetArrayValuesByIndex(const CSubDeviceAddress& address,
                                                              const QHostAddress& host, quint16 port, quint32 wIndex,
                                                              int wSubIndex, const QByteArray& wData, quint32 rIndex,
                                                              int rSubIndex, int rSizeWanted, bool integrityCheck,
                                                              int timeoutMs, NZor7Comm::EZor7Error& wStatus,
                                                              NZor7Comm::EZor7Error& rStatus, QByteArray& rData) = 0;

    // ---- Blocking, on plain memory. What is read is cut to the buffer; a failed read copies nothing. ----

    virtual NZor7Comm::EZor7Error getArrayValueByIndexRaw(const CSubDeviceAddress& address, const QHostAddress& host,
                                                          quint16 port, quint32 index, int subIndex, int sizeWanted,
                                                          void* buffer, int bufferSize, bool integrityCheck,
                                                          int timeoutMs, int& bytesCopied) = 0;
    virtual NZor7Comm::EZor7Error setArrayValueByIndexRaw(const CSubDeviceAddress& address, const QHostAddress& host,
                                                          quint16 port, quint32 index, int subIndex, const char* data,
                                                          int length, bool integrityCheck, int timeoutMs) = 0;
    virtual NZor7Comm::EZor7Error setAndGetArrayValuesByIndexRaw(const CSubDeviceAddress& address,
                                                                 const QHostAddress& host, quint16 port, quint32 wIndex,
                                                                 int wSubIndex, const char* wData, int wLength,
                                                                 quint32 rIndex, int rSubIndex, int rSizeWanted,
                                                                 void* rBuffer, int rBufferSize, bool integrityCheck,
                                                                 int timeoutMs, NZor7Comm::EZor7Error& wStatus,
                                                                 NZor7Comm::EZor7Error& rStatus, int& bytesCopied) = 0;
};

Q_DECLARE_METATYPE(ICDncClient::CPingResult)
