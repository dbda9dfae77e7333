// vx2Dnc: lets the PC tools of the older drive family reach the drives on the controller's bus.

#include "CConsoleDncServer.h"
#include "CVx2CmdExecuter.h"
#include "NServerPorts.h"
#include "ServerMain.h"

namespace {

constexpr NDncServer::SUdpConfig cDefaultConfig = { NServerPorts::cGateway, 250, 100, 2, false };

class CVx2CmdExecFactory : public ICCmdExecFactory
{
public:
    ICCmdExecuter* create(ICLogfile* log, const NDncServer::SUdpConfig& config) override
    {
        return new CVx2CmdExecuter(log, config);
    }
};

} // namespace

int main(int argc, char* argv[])
{
    CVx2CmdExecFactory factory;
    return NDncServer::serverMain(argc, argv, [&](ICLogfile* log) {
        return std::make_unique<CConsoleDncServer>("vx2Dnc.xml", cDefaultConfig, log, &factory);
    });
}
