// What all messages with a regular body share. Such a message names itself and lists the fields of its body once, in
// the order of the wire (`body`, in the .cpp of its family). Writer, reader and size follow from that list.
#pragma once

#include "CUdpDatagram.h"

template<class Message, class Header, int CmdType>
class Z7_EXPORT CMsgBody : public Header
{
public:
    static constexpr int mcCmdType = CmdType;

    void writeToLittleEndianStream(QDataStream& stream) const override;
    bool readFromLittleEndianStream(QDataStream& stream, QString& errText) override;
    int size() const override;
    QString msgStr() const override;
    int cmdType() const override { return CmdType; }

protected:
    template<class Wire, class Msg>
    static void body(Wire&, Msg&)
    {
        // a message that lists nothing has no body
    }
};
