// The library in a new installation, with and without a controller.
#pragma once

#include "CPQ2_CyclicThread.h"
#include "CPQ2_Data.h"
#include "CProduct.h"
#include "DncClientSettings.h"
#include "Eventually.h"
#include "StagePeer.h"
#include "Vx3Dnc.h"

#include <QTemporaryDir>

#include <gmock/gmock.h>

class Installation : public testing::Test
{
protected:
    Installation()
    {
        qputenv("PUBLIC", mPublic.path().toUtf8());
        requireChecksums(false);
        setUpDncClient();
    }
    ~Installation() override
    {
        PQ2_releaseLibrary();
        PQ2_installOemCallBackFunctions(nullptr);
        setMessageLog({});
    }

    QString path(const QString& below) const { return mPublic.path() + "/QN_AG/PQ2/" + below; }
    QString configurationFile() const { return path("etc/conf/PQ2_Configuration.xml"); }

    static void initialize(QByteArrayList arguments = { "-nogui" })
    {
        arguments.prepend("host");
        std::vector<char*> argv;
        for (QByteArray& argument : arguments)
            argv.push_back(argument.data());
        ASSERT_EQ(PQ2_initializeLibrary(int(argv.size()), argv.data(), nullptr, nullptr, 0, 0), PQ2_OK);
    }

    // Without the four seconds of PQ2_connect.
    static void connect()
    {
        PQ2_setCycleTime(2);
        bePatient(true);
        pq2Data().cyclicThread.get()->turnTo(QHostAddress::LocalHost);
        ASSERT_TRUE(eventually([] { return pq2Data().online && pq2Data().images.get().with(NLxc40::eFLG_Init); }));
    }

    // On a busy machine an answer takes its time, and that is no lost connection. Where one is lost, the usual time counts.
    static void bePatient(bool isPatient)
    {
        pq2Data().cyclicThread.get()->setTimeOut(std::chrono::milliseconds(isPatient ? cPatienceMs : 200));
    }

    // Takes the place of the window's message log.
    void collectErrors()
    {
        setMessageLog([this](int level, const QString& text) {
            if (level == eError)
                mErrors.change([&](std::string& errors) { errors += text.toStdString(); });
        });
    }
    std::string takeErrors() { return mErrors.set({}); }

    int load(CProduct& engine, const QByteArray& drillFile, int swapXY = 0, int nx = 0, int ny = 0, double step = 0)
    {
        writeFile(mPublic.filePath("board.gbx"), drillFile);
        return engine.loadGerberFile("board.gbx", mPublic.path(), swapXY, nx, ny, step, step);
    }

private:
    QTemporaryDir mPublic;
    Guarded<std::string> mErrors;
};

class WithController : public Installation
{
protected:
    WithController() { startServer(); }
    ~WithController() override { PQ2_releaseLibrary(); }

    void startServer() { server.emplace(QStringList { QStringLiteral("-f=") + StagePeer::mcDictionary }); }

    // The host is waiting for drive 1 then.
    template<typename Wait>
    void loseNetworkDuring(Wait wait)
    {
        bePatient(false);
        server.reset();
        EXPECT_EQ(wait(2), PQ2_NO_CONNECTION);
        startServer();
        bePatient(true);
    }

    void letCyclesPass(u32 count)
    {
        const u32 end = peer.cycles + count;
        ASSERT_TRUE(eventually([&] { return peer.cycles >= end; }));
    }

    StagePeer peer;
    std::optional<Vx3Dnc> server;
};

class Connected : public WithController
{
protected:
    Connected()
    {
        initialize();
        collectErrors();
        connect();
    }
};
