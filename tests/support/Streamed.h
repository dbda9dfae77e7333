// Values to the bytes that other programs receive, and back.
#pragma once

#include <QByteArray>
#include <QDataStream>

template<class... T>
QByteArray streamed(const T&... values)
{
    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    (stream << ... << values);
    return bytes;
}

template<class T>
T fromStream(const QByteArray& bytes)
{
    T value;
    QDataStream stream(bytes);
    stream >> value;
    return value;
}
