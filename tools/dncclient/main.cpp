// A small client of the object server: reads and writes one object of a controller, by index or by name.

#include "CDatagramPrinter.h"
#include "Fill.h"
#include "ICDncClient.h"
#include "ICLogfile.h"
#include "NServerPorts.h"
#include "Value.h"

#include <QCoreApplication>
#include <QTextStream>

#include <memory>

using namespace NZor7Comm;

namespace {

constexpr int cTimeoutMs = 2000;

enum EExitStatus { eDone = 0, eFailed = 1, eWrongUsage = 2 };

constexpr char cUsage[] =
    "dncclient HOST ping                 which device is it?\n"
    "dncclient HOST read  OBJECT         the whole value\n"
    "dncclient HOST write OBJECT VALUE   a number, or bytes: hex:0102ff\n"
    "\n"
    "HOST    IP address of the controller, or ADDRESS:PORT for another port than 0x%1\n"
    "OBJECT  its index (0x100), or its name as it stands in the dictionary (\"[0100]SerialNumber\")\n";

int fail(const QString& text, int status = eFailed)
{
    QTextStream(stderr) << "dncclient: " << text << '\n';
    return status;
}

// The commands; each returns the exit status.
class Controller
{
public:
    Controller(const QHostAddress& host, u16 port) : mHost(host), mPort(port) { }

    // Before any command: the answer to a ping tells whether the server works with checksums.
    int greet()
    {
        if (const EZor7Error status = mpClient->ping(mHost, mPort, 0, mServer, cTimeoutMs))
            return fail(reason(status));
        mChecksums = mServer.deviceInfos.value(0).integrityCheckRequired();
        return eDone;
    }

    int describe()
    {
        mOut << mServer.idString << '\n';
        for (const CPingDevInfo& device : qAsConst(mServer.deviceInfos)) {
            mOut << "serial number " << device.mSerialNo << ", " << device.mSubIdCount << " drives"
                 << (device.integrityCheckRequired() ? ", checksums required" : "") << '\n';
        }
        return eDone;
    }

    int read(const QString& object)
    {
        QByteArray value;
        if (const EZor7Error status = get(object, value))
            return fail(object + ": " + reason(status));
        mOut << object << " = " << valueToText(value) << '\n';
        return eDone;
    }

    int write(const QString& object, const QString& text)
    {
        QByteArray before; // how long is it?
        if (const EZor7Error status = get(object, before))
            return fail(object + ": " + reason(status));
        QByteArray value;
        if (!valueFromText(text, before.size(), value))
            return fail(fill("%1 has %2 bytes, \"%3\" is no value for it", object, before.size(), text), eWrongUsage);
        if (const EZor7Error status = set(object, value))
            return fail(object + ": " + reason(status));
        return read(object);
    }

private:
    EZor7Error get(const QString& object, QByteArray& value)
    {
        bool isIndex = false;
        u32 index = object.toUInt(&isIndex, 0);
        return isIndex ? mpClient->getArrayValueByIndex({}, mHost, mPort, index, 0, 0, mChecksums, cTimeoutMs, value)
                       : mpClient->getArrayValueByName({}, mHost, mPort, object, 0, 0, mChecksums, cTimeoutMs, value,
                                                       index);
    }

    EZor7Error set(const QString& object, const QByteArray& value)
    {
        bool isIndex = false;
        u32 index = object.toUInt(&isIndex, 0);
        return isIndex
                   ? mpClient->setArrayValueByIndex({}, mHost, mPort, index, 0, value, mChecksums, cTimeoutMs)
                   : mpClient->setArrayValueByName({}, mHost, mPort, object, 0, value, mChecksums, cTimeoutMs, index);
    }

    QString reason(EZor7Error status) const
    {
        if (status == E_CLIENT_TIMEOUT)
            return fill("no answer from %1, port 0x%2", mHost.toString(), hex(mPort, 4));
        return (status < E_CLIENT_HOST_ADR ? "the server refuses: " : "the exchange failed: ")
               + CDatagramPrinter::EZor7ErrorAsStr(status);
    }

    const QHostAddress mHost;
    const u16 mPort;
    const std::unique_ptr<ICLogfile> mpLog { ICLogfile::createLogfile(ICLogfile::E_NullLog, {}, 0) };
    const std::unique_ptr<ICDncClient> mpClient { ICDncClient::createClient(mpLog.get()) };
    ICDncClient::CPingResult mServer;
    bool mChecksums = false;
    QTextStream mOut { stdout };
};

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
    const u16 port = host.size() > 1 ? host.value(1).toUShort(&portIsValid, 0) : NServerPorts::cObjectServer;
    if (!isValid || address.isNull() || !portIsValid) {
        QTextStream(stderr) << fill(cUsage, hex(NServerPorts::cObjectServer, 4));
        return eWrongUsage;
    }

    Controller controller(address, port);
    if (const int status = controller.greet())
        return status;
    if (command == "ping")
        return controller.describe();
    return command == "read" ? controller.read(arguments.at(2)) : controller.write(arguments.at(2), arguments.at(3));
}
