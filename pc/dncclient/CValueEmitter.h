// Hands one result to a slot that is named by its text. The slot takes the leading arguments of the emitter's signal.
#pragma once

#include "ICDncClient.h"
#include "QUrlInfo.h"

#include <QObject>

class CStatusEmitter : public QObject
{
    Q_OBJECT
signals:
    void statusAvailabe(NZor7Comm::EZor7Error aStatus, NTypes::u32 aIndex);
};

class CArrayValueEmitter : public QObject
{
    Q_OBJECT
signals:
    void valueAvailabe(NZor7Comm::EZor7Error aStatus, QByteArray aValue, NTypes::u32 aIndex);
};

class CWRObjResultEmitter : public QObject
{
    Q_OBJECT
signals:
    void resultAvailabe(NZor7Comm::EZor7Error aStatus, NZor7Comm::EZor7Error wStatus, NZor7Comm::EZor7Error rStatus,
                        const QByteArray& aRValue);
};

class CPingResultEmitter : public QObject
{
    Q_OBJECT
signals:
    void statusAvailabe(NZor7Comm::EZor7Error aStatus, ICDncClient::CPingResult aResult);
};

class CPingResultListEmitter : public QObject
{
    Q_OBJECT
signals:
    void statusAvailabe(NZor7Comm::EZor7Error aStatus, QList<ICDncClient::CPingResult> aResultList);
};

class CUrlListEmitter : public QObject
{
    Q_OBJECT
signals:
    void urlListAvailabe(NZor7Comm::EZor7Error aStatus, QList<QUrlInfo> aDirList);
};

// From any thread. Without a target or a slot nothing happens.
class Z7_EXPORT CValueEmitter
{
public:
    static void emitStatus(QObject* target, const char* slot, NZor7Comm::EZor7Error status, unsigned int index,
                           Qt::ConnectionType type);
    static void emitArrayValue(QObject* target, const char* slot, NZor7Comm::EZor7Error status, const QByteArray& value,
                               unsigned int index, Qt::ConnectionType type);
    static void emitWRObjResult(QObject* target, const char* slot, NZor7Comm::EZor7Error status,
                                NZor7Comm::EZor7Error wStatus, NZor7Comm::EZor7Error rStatus, const QByteArray& rValue,
                                Qt::ConnectionType type);
    static void emitPingResult(QObject* target, const char* slot, NZor7Comm::EZor7Error status,
                               ICDncClient::CPingResult result, Qt::ConnectionType type);
    static void emitPingResultList(QObject* target, const char* slot, NZor7Comm::EZor7Error status,
                                   const QList<ICDncClient::CPingResult>& results, Qt::ConnectionType type);
    static void emitUrlList(QObject* target, const char* slot, NZor7Comm::EZor7Error status,
                            const QList<QUrlInfo>& entries, Qt::ConnectionType type);
};
