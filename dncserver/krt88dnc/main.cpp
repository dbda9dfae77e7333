// krt88Dnc: lets a CNC on the network read and write the markers through which it commands the drives.

#include "CConsoleKrt88Server.h"
#include "ServerMain.h"

int main(int argc, char* argv[])
{
    return NDncServer::serverMain(argc, argv,
                                  [](ICLogfile* log) { return std::make_unique<CConsoleKrt88Server>(log); });
}
