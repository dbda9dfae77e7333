// memwatch: the console tool with which a service engineer looks into the memory of a running machine.
//
//   memwatch                     prompts for commands; "?" lists them
//   memwatch list "info 10"      runs these command lines and ends

#include <QCoreApplication>

#include <memory>

#include "CMemwatch.h"
#include "ICTargetOdict.h"

int main(int argc, char* argv[])
{
    QCoreApplication application(argc, argv);
    QStringList commandLines = application.arguments();

    CTui tui(commandLines.takeFirst(), "memwatch");
    CMemwatch::addCommands(tui);
    const std::unique_ptr<ICTargetOdict> odict(ICTargetOdict::create(1, nullptr));
    CMemwatch::mpOdict = odict.get();
    tui.exec(commandLines);
    return 0;
}
