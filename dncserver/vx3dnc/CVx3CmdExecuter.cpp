#include "CVx3CmdExecuter.h"

#include "CStr.h"
#include "CWriteSemaphore.h"
#include "Fill.h"
#include "ICDncServerRemoteReceiver.h"
#include "ICLogfile.h"
#include "ICTargetOdict.h"
#include "ICTargetOdictLoader.h"

#include <malloc.h>
#include <syslog.h>

using namespace NZor7Comm;

namespace {

constexpr u32 cZeroWord = 0; // what the fixed objects read before they are found

constexpr int cMachineNameSize = 64;
constexpr int cObjectsMissing = 30; // result of a start without the fixed objects

} // namespace

CVx3CmdExecuter::CVx3CmdExecuter(ICLogfile* log, bool integrityCheckRequired, u16 port, const QString& odictFile,
                                 u32 odictId, u16 userLevel)
    : CZor7CmdExecuter(log, integrityCheckRequired),
      mpObjDictClass(&cZeroWord),
      mpSerialNumber(&cZeroWord),
      mpNoOfDrives(&cZeroWord),
      mUserLevel(userLevel),
      mOdictId(odictId),
      mpOdict(ICTargetOdict::create(userLevel, log))
{
    loadOdict(odictFile);
    ::malloc_trim(0); // the file took much more memory than the dictionary that is left of it
    startRemoteReceiver(port);
}

CVx3CmdExecuter::~CVx3CmdExecuter()
{
    mpRemoteReceiver.reset();
    logText(mpLogfile, eTraceStart,
            QStringLiteral("CVx3CmdExecuter::CVx3CmdExecuter() : ICDncServerRemoteReceiver deleted."));
}

void CVx3CmdExecuter::loadOdict(const QString& odictFile)
{
    const std::unique_ptr<ICTargetOdictLoader> loader(ICTargetOdictLoader::create(mpOdict.get(), mpLogfile));
    mInitResult = loader->initOdictInShm(odictFile, mOdictId, mInitError);
    if (mInitResult != 0) {
        syslog(LOG_DAEMON | LOG_ERR, "[CVx3CmdExecuter] Faild to create odict : %s",
               mInitError.toLocal8Bit().constData());
        return;
    }
    mObjIndexByName = loader->indexByNameMap();
    mObjValuesInitialized = initObjectAddresses();
    if (mObjValuesInitialized)
        CWriteSemaphore::clear(*mpOdict, mOdictId);
    mInitResult = mObjValuesInitialized ? 0 : cObjectsMissing;
    mInitError = mObjValuesInitialized ? tr("Odict successfully loaded.") : mOdictError;
}

bool CVx3CmdExecuter::initObjectAddresses()
{
    void* objDictClass = nullptr;
    void* serialNumber = nullptr;
    void* noOfDrives = nullptr;
    void* machineName = nullptr;
    if (!getObjAddr(0x0000, sizeof(u32), objDictClass) || !getObjAddr(0x0100, sizeof(u32), serialNumber)
        || !getObjAddr(0x0105, sizeof(u32), noOfDrives) || !getObjAddr(0x0300, cMachineNameSize, machineName))
        return false;
    mpObjDictClass = static_cast<const u32*>(objDictClass);
    mpSerialNumber = static_cast<const u32*>(serialNumber);
    mpNoOfDrives = static_cast<const u32*>(noOfDrives);
    mpMachineName = static_cast<const u16*>(machineName);
    return true;
}

bool CVx3CmdExecuter::getObjAddr(u32 index, u32 size, void*& address)
{
    constexpr u32 cDimension = 0;
    NTargetOdict::SObjectAddress found = {};
    const int code = mpOdict->getObjAddress(mOdictId, index, 0, cDimension, found);
    if (code != 0) {
        mOdictError = fill(tr("ODICT ERROR: Cannot get address of object with index %1 and dimension %2: "
                              "NShmOdict::getObjectAddr()=\"%3\" (%4) -> %5"),
                           index, cDimension, odictErrorStr(code), code, odictErrorText(code));
    } else if (found.size != size) {
        mOdictError = fill(tr("ODICT ERROR: Size of object with index %1 and dimension %2 is %3, but %4 was expected."),
                           index, cDimension, found.size, size);
    } else {
        address = found.address;
        if (traces(mpLogfile, eTraceStart)) {
            logText(mpLogfile,
                    fill(tr("CVx3CmdExecuter::getObjAddr() : Object with index = %1 and dimension = %2 : address = "
                            "0x%3, size = %4."),
                         QString::number(index).rightJustified(5), cDimension, hex(address, 8), size));
        }
        return true;
    }
    logText(mpLogfile, "CVx3CmdExecuter::getObjAddr() " + mOdictError);
    return false;
}

// The controller may make its shared memory after the start of the server. A dictionary that this server couldn't load
// isn't used, even if an older one is still there.
void CVx3CmdExecuter::prepareForCommand()
{
    if (!mObjValuesInitialized && (mInitResult == 0 || mInitResult == cObjectsMissing))
        mObjValuesInitialized = initObjectAddresses();
}

EZor7Error CVx3CmdExecuter::checkObjects(const char* operation, const COrderId& id)
{
    if (mObjValuesInitialized && *mpObjDictClass != 0)
        return E_NONE;
    const QString reason =
        mObjValuesInitialized ? tr("The object values are not initialized yet.") : tr("The odict is not valid.");
    logText(mpLogfile, fill(tr("CVx3CmdExecuter::%1(%2) ERROR : %3"), operation, id.toStr(), reason));
    return E_SERVER_ODICT_NOT_VALID;
}

// ---- Server commands ----

QString CVx3CmdExecuter::identification() const
{
    if (!mObjValuesInitialized)
        return tr("VX3 Dnc Server. Odict is not valid !");
    if (*mpObjDictClass == 0)
        return tr("VX3 Dnc Server. Object values are not initialized !");
    return CStr::fromUtf16(mpMachineName, cMachineNameSize);
}

CPingDevInfo CVx3CmdExecuter::deviceInfo() const
{
    if (*mpObjDictClass == 0)
        return { 0, 1, 0 };
    return { *mpSerialNumber, static_cast<u8>(*mpNoOfDrives), 0 };
}

bool CVx3CmdExecuter::executeOwnSrvCmd(const CZor7SrvMsg& cmd)
{
    switch (cmd.cmdType()) {
    case CZor7SrvCmdSetUserLevel::mcCmdType: {
        logText(mpLogfile, eTraceCommand, QStringLiteral("CVx3CmdExecuter::executeZor7SrvCmdSetUserLevel()"));
        setUserLevel(static_cast<const CZor7SrvCmdSetUserLevel&>(cmd).userLevel());
        respond(cmd, new CZor7SrvRespSetUserLevel);
        return true;
    }
    case CZor7SrvCmdGetUserLevel::mcCmdType: {
        logText(mpLogfile, eTraceCommand, QStringLiteral("CVx3CmdExecuter::executeZor7SrvCmdGetUserLevel()"));
        auto resp = std::make_unique<CZor7SrvRespGetUserLevel>();
        resp->setUserLevel(mUserLevel);
        respond(cmd, resp.release());
        return true;
    }
    default:
        return false;
    }
}

// One level for all clients.
void CVx3CmdExecuter::setUserLevel(u16 level)
{
    mUserLevel = level;
    mpOdict->setUserLevel(level);
}

// ---- Objects ----

EZor7Error CVx3CmdExecuter::indexByName(const QString& name, u32& index) const
{
    const auto found = mObjIndexByName.constFind(name);
    if (found == mObjIndexByName.constEnd()) {
        if (traces(mpLogfile, eTraceDebug)) {
            logText(mpLogfile,
                    "CVx3CmdExecuter::indexByName() : " + tr("Object \"%1\" does not exist in odict.").arg(name));
        }
        return E_SERVER_OBJ_NOT_FOUND;
    }
    index = *found;
    return E_NONE;
}

EZor7Error CVx3CmdExecuter::readObjData(u8 dimension, u32 index, u32 offset, u16 sizeWanted, u32& next,
                                        QByteArray& data)
{
    const int wanted = readLimit(sizeWanted);
    data.resize(wanted);
    u32 remaining = 0;
    const int count = mpOdict->readObjectBytes(mOdictId, index, offset, dimension, u32(wanted), data.data(), remaining);
    if (count <= 0) {
        data.clear();
        next = 0;
        return logAccessError("readObjData", "shm_readObjectBytes", dimension, index, offset, count);
    }
    data.truncate(count);
    next = remaining != 0 ? offset + u32(count) : 0;
    if (traces(mpLogfile, eTraceDebug)) {
        mpLogfile->printf("CVx3CmdExecuter::readObjData(Dimension = %i, ObjIndex = %i, ObjByteOffset = %i) : Bytes "
                          "read = %i, Bytes wanted = %i, NextSubIndex = %i",
                          dimension, index, offset, count, wanted, next);
    }
    return E_NONE;
}

EZor7Error CVx3CmdExecuter::writeObjData(u8 dimension, u32 index, u32 offset, QByteArray data, u32& next)
{
    next = 0;
    if (data.isEmpty()) {
        logText(mpLogfile, fill("CVx3CmdExecuter::writeObjData ERROR(Dimension = %1, ObjIndex = %2, "
                                "ObjByteOffset = %3) : 0 Bytes to write !",
                                dimension, index, offset));
        return E_SERVER_CMD_SIZE;
    }
    u32 remaining = 0;
    const int count = [&] {
        const CWriteSemaphore semaphore(*mpOdict, mOdictId, index); // not while the log is written
        return mpOdict->writeObjectBytes(mOdictId, index, offset, dimension, u32(data.size()), data.data(), remaining);
    }();
    if (count <= 0)
        return logAccessError("writeObjData", "shm_writeObjectBytes", dimension, index, offset, count);
    next = remaining != 0 ? offset + u32(count) : 0;
    if (traces(mpLogfile, eTraceDebug)) {
        mpLogfile->printf("CVx3CmdExecuter::writeObjData(Dimension = %i, ObjIndex = %i, ObjByteOffset = %i) : Bytes "
                          "written = %i, Bytes wanted = %i, NextSubIndex = %i",
                          dimension, index, offset, count, data.size(), next);
    }
    return E_NONE;
}

EZor7Error CVx3CmdExecuter::logAccessError(const char* operation, const char* call, u8 dimension, u32 index, u32 offset,
                                           int code)
{
    logText(mpLogfile,
            fill("CVx3CmdExecuter::%1 ERROR(Dimension = %2, ObjIndex = %3, ObjByteOffset = %4) : "
                 "%5() returns %6: \"%7\", %8",
                 operation, dimension, index, offset, call, code, odictErrorStr(code), odictErrorText(code)));
    return ShmErrorToEZor7Error(code);
}

// ---- Remote receiver ----

void CVx3CmdExecuter::startRemoteReceiver(u16 port)
{
    mpRemoteReceiver.reset(ICDncServerRemoteReceiver::create(port));
    logText(mpLogfile, eTraceStart,
            QStringLiteral("CVx3CmdExecuter::CVx3CmdExecuter() : ICDncServerRemoteReceiver created for Socket 0x%1.")
                .arg(hex(port, 4)));
    qRegisterMetaType<NTypes::u16>("NTypes::u16"); // the receiver may work in a thread of its own
    connect(mpRemoteReceiver.get(), &ICDncServerRemoteReceiver::errorMessage, this,
            &CVx3CmdExecuter::remoteErrorMessage);
    connect(mpRemoteReceiver.get(), &ICDncServerRemoteReceiver::setUserLevel, this,
            &CVx3CmdExecuter::remoteSetUserLevel);
    connect(mpRemoteReceiver.get(), &ICDncServerRemoteReceiver::reloadOdict, this, &CVx3CmdExecuter::remoteReloadOdict);
    mpRemoteReceiver->start();
    logText(mpLogfile, eTraceStart,
            QStringLiteral("CVx3CmdExecuter::CVx3CmdExecuter() : ICDncServerRemoteReceiver started."));
}

void CVx3CmdExecuter::remoteErrorMessage(QString aError)
{
    logText(mpLogfile, QStringLiteral("CVx3CmdExecuter::remoteErrorMessage() : %1.").arg(aError));
}

void CVx3CmdExecuter::remoteSetUserLevel(u16 aUserLevel)
{
    logText(mpLogfile,
            QStringLiteral("CVx3CmdExecuter::remoteSetUserLevel() : Setting User Level to %1.").arg(aUserLevel));
    setUserLevel(aUserLevel);
}

void CVx3CmdExecuter::remoteReloadOdict(QString aOdictFileName)
{
    logText(mpLogfile, QStringLiteral("CVx3CmdExecuter::remoteReloadOdict() : %1.").arg(aOdictFileName));
    logText(mpLogfile, QStringLiteral("CVx3CmdExecuter::remoteReloadOdict() ERROR: Not implemented yet !"));
}
