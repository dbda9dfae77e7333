// Asks each installed library for one thing, beside the running controller.
#include <CDeviceFileSystem.h>
#include <COrderId.h>
#include <CParameterFileHelper.h>
#include <CPartitionTable.h>
#include <CStr.h>
#include <ICDncClient.h>
#include <ICIso15745.h>
#include <ICLogfile.h>
#include <ICOrderList.h>
#include <ICXmlSettings.h>
#include <NMacIp.h>
#include <z7tOdict.h>

#include <QCoreApplication>
#include <QTextStream>

#include <memory>

namespace {

constexpr u16 cObjectServerPort = 0x3603;
constexpr u32 cTestObject = 0x0B1F;
constexpr int cPatienceMs = 60000;

template<class T>
std::unique_ptr<T> owned(T* object)
{
    return std::unique_ptr<T>(object);
}

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    QTextStream out(stdout);
    out << "z7eCore: " << CStr::strToU32(0, "ff", 16) << '\n';

    const auto log = owned(ICLogfile::createLogfile(ICLogfile::E_FileLog, "/tmp/outside.log", eUsualMode));
    out << "z7eLogfiles: " << log->fileName() << '\n';

    u16 port = 0;
    owned(ICXmlSettings::createXmlSettings(QString("/opt/QUILLON/etc/conf/vx3Dnc.xml"), "1.0"))
        ->getValue("UDP", "Port", port);
    out << "z7eXml: " << port << '\n';

    u32 value = 0;
    shm_readObject(0, cTestObject, 0, 0, sizeof value, &value);
    out << "z7tOdict: " << value << '\n';

    int length = value = 0;
    owned(ICDncClient::createClient(log.get()))
        ->getArrayValueByIndexRaw({}, QHostAddress::LocalHost, cObjectServerPort, cTestObject, 0, 0, &value,
                                  sizeof value, true, cPatienceMs, length);
    out << "z7eDncClient: " << value << '\n';

    QByteArray emptyDisk(34 * 512, 0);
    out << "z7eConsole: " << CPartitionTable(emptyDisk.data(), emptyDisk.size(), log.get()).error() << '\n';
    out << "z7eDeviceCore: " << CDeviceFileSystem::optQNDeviceConfPath("laser") << '\n';
    out << "z7eDncData: " << COrderId(QHostAddress::LocalHost, cObjectServerPort, 26).toStr() << '\n';
    out << "z7eDncServer: " << owned(ICOrderList::createOrderList(5, cPatienceMs, log.get()))->maxOrderCnt() << '\n';
    out << "z7eParameter: " << CParameterFileHelper::fileTypeToStr(Nz7eGlobal::E_PARAM_COMPENSATION) << '\n';
    out << "z7eNetwork: " << NMacIp::ipToStr(0x0201A8C0) << '\n';

    QString error;
    owned(ICIso15745::create())->load("/tmp/missing.xdd", error);
    out << "z7eIso15745Xml: " << error << '\n';
}
