// A small client of the object server: reads and writes one object of a controller, by index or by name.

#include "CDatagramPrinter.h"
#include "CZor7DncMsg.h"
#include "CZor7SrvMsg.h"
#include "Client.h"
#include "Fill.h"
#include "Value.h"

#include <QCoreApplication>
#include <QTextStream>

namespace {

constexpr u16 objectServerPort = 0x3603;

enum EExitStatus { eDone = 0, eFailed = 1, eWrongUsage = 2 };

constexpr char usage[] =
    "dncclient HOST ping                 which device is it?\n"
    "dncclient HOST read  OBJECT         the whole value\n"
    "dncclient HOST write OBJECT VALUE   a number, or bytes: hex:0102ff\n"
    "\n"
    "HOST    IP address of the controller, or ADDRESS:PORT for another port than 0x3603\n"
    "OBJECT  its index (0x100), or its name as it stands in the dictionary (\"[0100]SerialNumber\")\n";

int fail(const QString& text, int status = eFailed)
{
    QTextStream(stderr) << "dncclient: " << text << '\n';
    return status;
}

// An object of the device; each operation is one exchange or several, and false when it failed.
class Object
{
public:
    Object(Client& client, const QString& text) : mClient(client), mName(text.toLatin1())
    {
        mIndex = text.toUInt(&mIsIndex, 0);
    }

    bool read(QByteArray& value)
    {
        u32 next = 0;
        do {
            if (!(mIsIndex ? readPart<CZor7DncCmdReadObjValByIndex, CZor7DncRespReadObjValByIndex>(next, value)
                           : readPart<CZor7DncCmdReadObjValByName, CZor7DncRespReadObjValByName>(next, value)))
                return false;
        } while (next != 0);
        return true;
    }

    bool write(const QByteArray& value)
    {
        int written = 0;
        while (written < value.size()) {
            const int part = mIsIndex ? writePart<CZor7DncCmdWriteObjValByIndex>(written, value.mid(written))
                                      : writePart<CZor7DncCmdWriteObjValByName>(written, value.mid(written));
            if (part == 0)
                return false;
            written += part;
        }
        return true;
    }

    QString error() const { return mError; }

private:
    void address(CZor7DncCmdReadObjValByIndex& command) const { command.setIndex(mIndex); }
    void address(CZor7DncCmdWriteObjValByIndex& command) const { command.setIndex(mIndex); }
    void address(CZor7DncCmdReadObjValByName& command) const { command.setName(mName.constData()); }
    void address(CZor7DncCmdWriteObjValByName& command) const { command.setName(mName.constData()); }

    template<class Command, class Response>
    bool readPart(u32& next, QByteArray& value)
    {
        Command command;
        address(command);
        command.setSubIndex(next);
        const std::unique_ptr<CUdpDatagram> answer = ask(command);
        const auto* response = dynamic_cast<const Response*>(answer.get());
        if (!response)
            return false;
        value += response->data();
        next = response->nextSubIndex();
        if (next == 0 || !response->data().isEmpty())
            return true;
        mError = "the server promises more data and sends none";
        return false;
    }

    template<class Command>
    int writePart(int offset, const QByteArray& data)
    {
        Command command;
        address(command);
        command.setSubIndex(u32(offset));
        const int size = command.setData(data);
        return ask(command) ? size : 0;
    }

    std::unique_ptr<CUdpDatagram> ask(CUdpDatagram& command)
    {
        std::unique_ptr<CUdpDatagram> answer = mClient.ask(command);
        const auto* header = dynamic_cast<const CZor7DncRespHdr*>(answer.get());
        if (header && header->status() == NZor7Comm::E_NONE)
            return answer;
        mError = header   ? "the server refuses: " + CDatagramPrinter::EZor7ErrorAsStr(header->status())
                 : answer ? "unexpected answer: " + answer->msgStr()
                          : mClient.error();
        return nullptr;
    }

    Client& mClient;
    const QByteArray mName;
    u32 mIndex = 0;
    bool mIsIndex = false;
    QString mError;
};

int ping(Client& client, QTextStream& out)
{
    CZor7SrvCmdPing command;
    const std::unique_ptr<CUdpDatagram> answer = client.ask(command);
    const auto* response = dynamic_cast<const CZor7SrvRespPing*>(answer.get());
    if (!response)
        return fail(answer ? "unexpected answer: " + answer->msgStr() : client.error());
    out << response->idString() << '\n';
    for (const CPingDevInfo& device : response->deviceInfos()) {
        out << "serial number " << device.mSerialNo << ", " << device.mSubIdCount << " drives"
            << (device.integrityCheckRequired() ? ", checksums required" : "") << '\n';
    }
    return eDone;
}

int read(Object& object, const QString& name, QTextStream& out)
{
    QByteArray value;
    if (!object.read(value))
        return fail(name + ": " + object.error());
    out << name << " = " << valueToText(value) << '\n';
    return eDone;
}

int write(Object& object, const QString& name, const QString& text, QTextStream& out)
{
    QByteArray before; // how long is it?
    if (!object.read(before))
        return fail(name + ": " + object.error());
    QByteArray value;
    if (!valueFromText(text, before.size(), value))
        return fail(fill("%1 has %2 bytes, \"%3\" is no value for it", name, before.size(), text), eWrongUsage);
    if (!object.write(value))
        return fail(name + ": " + object.error());
    return read(object, name, out);
}

} // namespace

int main(int argc, char* argv[])
{
    QCoreApplication application(argc, argv);
    const QStringList arguments = application.arguments().mid(1);
    const QString command = arguments.value(1);
    const bool isValid = (command == "ping" && arguments.size() == 2) || (command == "read" && arguments.size() == 3)
                         || (command == "write" && arguments.size() == 4);
    const QStringList host = arguments.value(0).split(':');
    const QHostAddress address(host.value(0));
    bool portIsValid = true;
    const u16 port = host.size() > 1 ? host.value(1).toUShort(&portIsValid, 0) : objectServerPort;
    if (!isValid || address.isNull() || !portIsValid) {
        QTextStream(stderr) << usage;
        return eWrongUsage;
    }

    QTextStream out(stdout);
    Client client(address, port);
    if (command == "ping")
        return ping(client, out);
    const QString name = arguments.at(2);
    Object object(client, name);
    return command == "read" ? read(object, name, out) : write(object, name, arguments.at(3), out);
}
