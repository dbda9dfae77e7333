// What anybody on the network could send: good datagrams with some bytes changed, often to an extreme, and plain rubbish.
#pragma once

#include <QByteArray>

#include <random>
#include <vector>

class DatagramStorm
{
public:
    // As hexadecimal texts. An empty one stands for rubbish.
    DatagramStorm(std::initializer_list<const char*> samples)
    {
        for (const char* sample : samples)
            mSamples.push_back(QByteArray::fromHex(sample));
    }

    QByteArray next()
    {
        QByteArray datagram = mSamples[mRandom() % mSamples.size()];
        if (datagram.isEmpty())
            datagram = QByteArray(int(mRandom() % 100), anyByte());
        for (auto changes = mRandom() % 4; changes > 0 && !datagram.isEmpty(); changes--)
            datagram[int(mRandom() % unsigned(datagram.size()))] = anyByte();
        return datagram;
    }

    // With port 9 for the answer, where nobody listens: a port that is drawn may be the test's own.
    QByteArray nextForNobody()
    {
        QByteArray datagram = next();
        return datagram.size() < 2 ? datagram : datagram.replace(0, 2, "\x09\x00", 2);
    }

private:
    char anyByte()
    {
        constexpr char cExtremes[] = "\x00\x7f\x80\xff";
        return mRandom() % 2 ? cExtremes[mRandom() % 4] : char(mRandom());
    }

    std::vector<QByteArray> mSamples;
    std::mt19937 mRandom { 20261226 };
};
