// Through this object the maker's service programs reach a running command server from outside.
//
// This stand-in opens no port and never emits anything by itself. Tests find the receiver of a server by its port and
// emit its signals, from any thread.
#pragma once

#include "NTypes.h"
#include "z7Export.h"

#include <QObject>
#include <QString>

class Z7_EXPORT ICDncServerRemoteReceiver : public QObject
{
    Q_OBJECT

public:
    static ICDncServerRemoteReceiver* create(unsigned short port); // the caller deletes it

    virtual void start() = 0; // once, after the signals are connected

    static ICDncServerRemoteReceiver* started(unsigned short port); // null: there is none

signals:
    void errorMessage(QString aError);
    void setUserLevel(NTypes::u16 aUserLevel);
    void reloadOdict(QString aOdictFileName);
};
