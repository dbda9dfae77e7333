// How writer, reader and size of a message follow from the list of its fields. Included by the .cpp of each family,
// behind which the compiler makes them for every message of the family's list (MessageLists.h).
#pragma once

#include "CMsgBody.h"
#include "CWire.h"

template<class Message, class Header, int CmdType>
void CMsgBody<Message, Header, CmdType>::writeToLittleEndianStream(QDataStream& stream) const
{
    Header::writeToLittleEndianStream(stream);
    CWireWriter wire(stream);
    Message::body(wire, static_cast<const Message&>(*this));
}

template<class Message, class Header, int CmdType>
bool CMsgBody<Message, Header, CmdType>::readFromLittleEndianStream(QDataStream& stream, QString& errText)
{
    if (!Header::readFromLittleEndianStream(stream, errText))
        return false;
    CWireReader wire(stream, errText);
    Message::body(wire, static_cast<Message&>(*this));
    return wire.ok();
}

template<class Message, class Header, int CmdType>
int CMsgBody<Message, Header, CmdType>::size() const
{
    CWireSizer wire;
    Message::body(wire, static_cast<const Message&>(*this));
    return Header::size() + wire.size();
}

template<class Message, class Header, int CmdType>
QString CMsgBody<Message, Header, CmdType>::msgStr() const
{
    return QString::fromLatin1(Message::mcName);
}
