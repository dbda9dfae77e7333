// The files of the EtherCAT bus, and made-up content for them.
#pragma once

#include "TestFiles.h"

inline const QString cBusFiles = "/QUILLON/param/EC_BusConfiguration";
inline const QString cXml = cBusFiles + ".xml";
inline const QString cCache = cBusFiles + ".7ec";

// All without any white space between the elements.
inline QByteArray element(const QByteArray& name, const QByteArray& content)
{
    return '<' + name + '>' + content + "</" + name + '>';
}

inline QByteArray entry(int index, int subIndex, int bits)
{
    return element("Entry", element("Index", "#x" + QByteArray::number(index, 16)) + element("Name", "a b")
                                + element("SubIndex", QByteArray::number(subIndex))
                                + element("BitLen", QByteArray::number(bits)));
}

inline QByteArray entries(int count, int bits)
{
    QByteArray all;
    for (int n = 1; n <= count; ++n)
        all += entry(0x9000, n, bits);
    return all;
}

inline QByteArray inputSlave(const QByteArray& itsEntries)
{
    return element("EtherCATInfo", "<Sm ControlByte='#x20'/>" + element("TxPdo", itsEntries));
}

inline QByteArray busOf(const QByteArray& slaves)
{
    return element("EtherCATInfoList", slaves);
}
