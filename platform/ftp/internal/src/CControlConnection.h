// The connection on which commands go out as lines, and replies come back.
#pragma once

#include <QTcpSocket>

class CControlConnection : public QTcpSocket
{
    Q_OBJECT

public:
    explicit CControlConnection(QObject* parent);

    void connectAnew(const QString& host, quint16 port);
    void sendLine(const QString& line);

signals:
    void reply(int code, const QString& text); // whole, however many lines it has
    void endlessReply();                       // the receiver ends the connection

private:
    void readReplies();
    void takeLine(QString line);

    QString mReply;         // the lines so far, with the code of the first
    qint64 mReplyBytes = 0; // as they came
};
