// Gives clients access to the objects of the controller, through the dictionary in shared memory.
//
// The server loads the dictionary when it starts. The controller may start later: until it has filled its objects
// (object 0 says so), object commands are refused.
#pragma once

#include "CZor7CmdExecuter.h"

#include <QMap>

#include <memory>

class ICDncServerRemoteReceiver;
class ICTargetOdict;

class CVx3CmdExecuter : public CZor7CmdExecuter
{
    Q_OBJECT

public:
    CVx3CmdExecuter(ICLogfile* log, bool integrityCheckRequired, u16 port, const QString& odictFile, u32 odictId,
                    u16 userLevel);
    ~CVx3CmdExecuter() override;

    int initResult() override { return mInitResult; }
    QString initError() override { return mInitError; }

protected:
    void prepareForCommand() override;
    NZor7Comm::EZor7Error checkObjects(const char* operation, const COrderId& id) override;
    u32 serialNumber() const override { return *mpSerialNumber; }
    QString identification() const override;
    CPingDevInfo deviceInfo() const override;
    bool executeOwnSrvCmd(const CZor7SrvMsg& cmd) override;

    NZor7Comm::EZor7Error indexByName(const QString& name, u32& index) const override;
    NZor7Comm::EZor7Error readObjData(u8 dimension, u32 index, u32 offset, u16 sizeWanted, u32& next,
                                      QByteArray& data) override;
    NZor7Comm::EZor7Error writeObjData(u8 dimension, u32 index, u32 offset, QByteArray data, u32& next) override;

private slots:
    void remoteErrorMessage(QString aError);
    void remoteSetUserLevel(u16 aUserLevel);
    void remoteReloadOdict(QString aOdictFileName);

private:
    void loadOdict(const QString& odictFile);
    bool initObjectAddresses();
    bool getObjAddr(u32 index, u32 size, void*& address);
    void startRemoteReceiver(u16 port);
    void setUserLevel(u16 level);
    NZor7Comm::EZor7Error logAccessError(const char* operation, const char* call, u8 dimension, u32 index, u32 offset,
                                         int code);

    // Objects that the server itself reads. The controller changes them at any time.
    const volatile u32* mpObjDictClass; // 0 until the controller has filled its objects
    const volatile u32* mpSerialNumber;
    const volatile u32* mpNoOfDrives;
    const u16* mpMachineName = nullptr; // 32 units
    bool mObjValuesInitialized = false; // all four were found

    u16 mUserLevel;
    const u32 mOdictId;
    const std::unique_ptr<ICTargetOdict> mpOdict;
    QMap<QString, u32> mObjIndexByName;

    int mInitResult = 0;
    QString mInitError;
    QString mOdictError; // of the last object that wasn't found

    std::unique_ptr<ICDncServerRemoteReceiver> mpRemoteReceiver;
};
