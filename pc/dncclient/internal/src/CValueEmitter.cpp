#include "CValueEmitter.h"

#include "CDelivery.h"
#include "ICClientOrder.h"
#include "ICFtpClient.h"

#include <QMetaMethod>

using NZor7Comm::EZor7Error;

void registerMetaTypes()
{
    [[maybe_unused]] static const bool cOnce = [] {
        qRegisterMetaType<EZor7Error>();
        qRegisterMetaType<NTypes::u32>("NTypes::u32");
        qRegisterMetaType<QHostAddress>("QHostAddress");
        qRegisterMetaType<CClientCallback>();
        qRegisterMetaType<CUdpDatagram*>();
        qRegisterMetaType<ICDncClient::CPingResult>();
        qRegisterMetaType<QList<ICDncClient::CPingResult>>();
        qRegisterMetaType<QList<QUrlInfo>>();
        qRegisterMetaType<NZor7Comm::EFtpUser>();
        qRegisterMetaType<CFTPath::EEntryPoint>("CFTPath::EEntryPoint");
        return true;
    }();
}

void connectEmitter(QObject& emitter, QObject* target, const char* slot, Qt::ConnectionType type)
{
    if (!target || !slot)
        return;
    registerMetaTypes();
    const QMetaObject& meta = *emitter.metaObject();
    const QByteArray signal = QByteArray::number(QSIGNAL_CODE) + meta.method(meta.methodOffset()).methodSignature();
    QObject::connect(&emitter, signal.constData(), target, slot, type);
}

void CValueEmitter::emitStatus(QObject* target, const char* slot, EZor7Error status, unsigned int index,
                               Qt::ConnectionType type)
{
    emit CDelivery<CStatusEmitter>(target, slot, type)->statusAvailabe(status, index);
}

void CValueEmitter::emitArrayValue(QObject* target, const char* slot, EZor7Error status, const QByteArray& value,
                                   unsigned int index, Qt::ConnectionType type)
{
    emit CDelivery<CArrayValueEmitter>(target, slot, type)->valueAvailabe(status, value, index);
}

void CValueEmitter::emitWRObjResult(QObject* target, const char* slot, EZor7Error status, EZor7Error wStatus,
                                    EZor7Error rStatus, const QByteArray& rValue, Qt::ConnectionType type)
{
    emit CDelivery<CWRObjResultEmitter>(target, slot, type)->resultAvailabe(status, wStatus, rStatus, rValue);
}

void CValueEmitter::emitPingResult(QObject* target, const char* slot, EZor7Error status,
                                   ICDncClient::CPingResult result, Qt::ConnectionType type)
{
    emit CDelivery<CPingResultEmitter>(target, slot, type)->statusAvailabe(status, std::move(result));
}

void CValueEmitter::emitPingResultList(QObject* target, const char* slot, EZor7Error status,
                                       const QList<ICDncClient::CPingResult>& results, Qt::ConnectionType type)
{
    emit CDelivery<CPingResultListEmitter>(target, slot, type)->statusAvailabe(status, results);
}

void CValueEmitter::emitUrlList(QObject* target, const char* slot, EZor7Error status, const QList<QUrlInfo>& entries,
                                Qt::ConnectionType type)
{
    emit CDelivery<CUrlListEmitter>(target, slot, type)->urlListAvailabe(status, entries);
}
