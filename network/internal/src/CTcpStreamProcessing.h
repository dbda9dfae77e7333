// Turns the bytes of one TCP connection into telegrams and back. All numbers are big-endian:
//
//   | magic number (4) | block length (4) | type (4) | payload |
//                                         '--- block length ---'
//
// The receiver hunts for the magic number byte by byte, so it finds its way back after anything that isn't a block.
#pragma once

#include "TcpTrace.h"

#include <QBuffer>
#include <QCoreApplication>
#include <QDataStream>
#include <QElapsedTimer>

class QTcpSocket;

// Wherever there is `msecs`, 0 means: don't wait.
class CTcpStreamProcessing
{
public:
    CTcpStreamProcessing(ICLogfile* log, u32 magic, QString name);
    virtual ~CTcpStreamProcessing() = default;

    // Also for a new connection on the same socket: a block that has begun is forgotten. Null unbinds.
    void setSocket(QTcpSocket* socket);

    // Begins a block; the caller writes the payload into the stream and calls sendStream().
    QDataStream& prepareOutputStream(u32 type);
    bool sendStream(int msecs);
    bool sendBlock(const char* data, qint64 len, int msecs); // as they are, without a frame

    // Hands every complete telegram to dataReceived(), and tells how many there were.
    int doProcessing(int msecs);

protected:
    // The stream holds the payload and nothing else. False if the telegram wasn't understood.
    virtual bool dataReceived(u32 type, int length, QDataStream& stream);

    ICLogfile* log() const { return mLog; }

private:
    // The states below eLength count the bytes of the magic number that have been read.
    enum EState { eHunting = 0, eLength = 4, eBlock = 5 };

    bool send(const char* operation, const char* data, qint64 length, int msecs);
    qint64 bytesNeeded() const;
    bool waitForDataAvailable(qint64 count, int msecs);
    void abandonOverdueBlock();
    void readMagicByte();
    void readBlockLength();
    void readBlock();

    // %1 is the name. The text is only translated and filled if the log wants it.
    template<typename... Values>
    void trace(unsigned int mask, const char* text, Values... values) const
    {
        if (traces(mLog, mask))
            logText(mLog, fill(QCoreApplication::translate("CTcpStreamProcessing", text), mName, values...));
    }

    ICLogfile* const mLog;
    const u32 mMagic;
    const QString mName;
    QTcpSocket* mSocket = nullptr;

    QBuffer mSendBuffer;
    QDataStream mSendStream;

    int mState = eHunting;
    qint32 mBlockLength = 0;
    QElapsedTimer mBlockTimer; // since the first byte of the block
};
