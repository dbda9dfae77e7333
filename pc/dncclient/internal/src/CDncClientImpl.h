// The client: its settings, its thread, and how a request gets to the server and its outcome back.
#pragma once

#include "CDelivery.h"
#include "COutcomeRelay.h"
#include "ICClientUdpThread.h"
#include "Requests.h"

#include <QDeadlineTimer>

class CDncClientImpl : public ICDncClient
{
public:
    explicit CDncClientImpl(ICLogfile* apLogfile);

    void incUseCount() override { mUseCount++; }
    bool decUseCount() override { return --mUseCount < 1; }
    void setDncTraceFile(QString aFileName) override { mpUdpThread->setDncTraceFile(aFileName); }

    void pingBroadcast(const QHostAddress& host, quint16 port, QObject* target, const char* slot,
                       int timeoutMs) override;
    void ping(const QHostAddress& host, quint16 port, quint16 deviceOffset, QObject* target, const char* slot,
              int timeoutMs) override;
    void getArrayValueByName(const CSubDeviceAddress& address, const QHostAddress& host, quint16 port,
                             const QString& name, int subIndex, int sizeWanted, QObject* target, const char* slot,
                             bool integrityCheck, int timeoutMs) override;
    void getArrayValueByIndex(const CSubDeviceAddress& address, const QHostAddress& host, quint16 port, quint32 index,
                              int subIndex, int sizeWanted, QObject* target, const char* slot, bool integrityCheck,
                              int timeoutMs) override;
    void setArrayValueByName(const CSubDeviceAddress& address, const QHostAddress& host, quint16 port,
                             const QString& name, int subIndex, const QByteArray& data, QObject* target,
                             const char* slot, bool integrityCheck, int timeoutMs) override;
    void setArrayValueByIndex(const CSubDeviceAddress& address, const QHostAddress& host, quint16 port, quint32 index,
                              int subIndex, const QByteArray& data, QObject* target, const char* slot,
                              bool integrityCheck, int timeoutMs) override;
    void setAndGetArrayValuesByIndex(const CSubDeviceAddress& address, const QHostAddress& host, quint16 port,
                                     quint32 wIndex, int wSubIndex, const QByteArray& wData, quint32 rIndex,
                                     int rSubIndex, int rSizeWanted, QObject* target, const char* slot,
                                     bool integrityCheck, int timeoutMs) override;
    NZor7Comm::EZor7Error ping(const QHostAddress& host, quint16 port, quint16 deviceOffset, CPingResult& result,
                               int timeoutMs) override;
    NZor7Comm::EZor7Error getArrayValueByName(const CSubDeviceAddress& address, const QHostAddress& host, quint16 port,
                                              const QString& name, int subIndex, int sizeWanted, bool integrityCheck,
                                              int timeoutMs, QByteArray& value, quint32& index) override;
    NZor7Comm::EZor7Error getArrayValueByIndex(const CSubDeviceAddress& address, const QHostAddress& host, quint16 port,
                                               quint32 index, int subIndex, int sizeWanted, bool integrityCheck,
                                               int timeoutMs, QByteArray& value) override;
    NZor7Comm::EZor7Error setArrayValueByName(const CSubDeviceAddress& address, const QHostAddress& host, quint16 port,
                                              const QString& name, int subIndex, const QByteArray& data,
                                              bool integrityCheck, int timeoutMs, quint32& index) override;
    NZor7Comm::EZor7Error setArrayValueByIndex(const CSubDeviceAddress& address, const QHostAddress& host, quint16 port,
                                               quint32 index, int subIndex, const QByteArray& data, bool integrityCheck,
                                               int timeoutMs) override;
    NZor7Comm::EZor7Error setAndGetArrayValuesByIndex(const CSubDeviceAddress& address, const QHostAddress& host,
                                                      quint16 port, quint32 wIndex, int wSubIndex,
                                                      const QByteArray& wData, quint32 rIndex, int rSubIndex,
                                                      int rSizeWanted, bool integrityCheck, int timeoutMs,
                                                      NZor7Comm::EZor7Error& wStatus, NZor7Comm::EZor7Error& rStatus,
                                                      QByteArray& rData) override;
    NZor7Comm::EZor7Error getArrayValueByIndexRaw(const CSubDeviceAddress& address, const QHostAddress& host,
                                                  quint16 port, quint32 index, int subIndex, int sizeWanted,
                                                  void* buffer, int bufferSize, bool integrityCheck, int timeoutMs,
                                                  int& bytesCopied) override;
    NZor7Comm::EZor7Error setArrayValueByIndexRaw(const CSubDeviceAddress& address, const QHostAddress& host,
                                                  quint16 port, quint32 index, int subIndex, const char* data,
                                                  int length, bool integrityCheck, int timeoutMs) override;
    NZor7Comm::EZor7Error setAndGetArrayValuesByIndexRaw(const CSubDeviceAddress& address, const QHostAddress& host,
                                                         quint16 port, quint32 wIndex, int wSubIndex, const char* wData,
                                                         int wLength, quint32 rIndex, int rSubIndex, int rSizeWanted,
                                                         void* rBuffer, int rBufferSize, bool integrityCheck,
                                                         int timeoutMs, NZor7Comm::EZor7Error& wStatus,
                                                         NZor7Comm::EZor7Error& rStatus, int& bytesCopied) override;

private:
    void loadSettings();
    void traceRequest(const char* operation, const char* objectLabel, const SServer& server, const SObject& object,
                      int size, int timeoutMs) const;
    void traceWriteRead(const char* form, const SServer& server, const SObject& written, int size, const SObject& read,
                        int sizeWanted, int timeoutMs) const;

    // Non-blocking
    struct SRunningTransfer {
        std::shared_ptr<CTransfer> transfer;
        SServer server;
        QDeadlineTimer deadline;
        const char* stepText; // for the log
        std::function<void()> deliver;
    };
    void send(const SServer& server, std::unique_ptr<CUdpDatagram> command, int timeoutMs,
              COutcomeRelay::Completion completion, bool isBroadcast = false);
    void startRead(const char* operation, const SServer& server, const SObject& object, int sizeWanted, QObject* target,
                   const char* slot, int timeoutMs);
    void startWrite(const char* operation, const SServer& server, const SObject& object, const QByteArray& data,
                    QObject* target, const char* slot, int timeoutMs);
    void sendStep(const SRunningTransfer& running, std::unique_ptr<CUdpDatagram> command, int timeoutMs);
    void stepCompleted(const SRunningTransfer& running, NZor7Comm::EZor7Error status, const CUdpDatagram* response);

    // Blocking
    NZor7Comm::EZor7Error exchange(const SServer& server, std::unique_ptr<CUdpDatagram> command, int timeoutMs,
                                   std::unique_ptr<CUdpDatagram>& response);
    void carryOut(CTransfer& transfer, const SServer& server, const char* stepText, int timeoutMs);
    NZor7Comm::EZor7Error read(const char* operation, const SServer& server, SObject& object, int sizeWanted,
                               int timeoutMs, QByteArray& value);
    NZor7Comm::EZor7Error write(const char* operation, const SServer& server, SObject& object, const QByteArray& data,
                                int timeoutMs);

    const CTrace mTrace;
    NClientUdpHandler::SConfig mUdpConfig;
    NClientOrder::SConfig mOrderConfig;
    int mUseCount = 1;
    COutcomeRelay mRelay;
    std::unique_ptr<ICClientUdpThread> mpUdpThread; // last: it ends before what it uses
};
