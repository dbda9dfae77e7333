// A host for commissioning: the library's test window with a pendant. It ends when the window is closed.
//
//   pq2window [-ip ADDRESS]
#include "CPendant.h"
#include "PQ2_Interface.h"

#include <QApplication>

int main(int argc, char** argv)
{
    const QApplication application(argc, argv);
    PQ2_initializeLibrary(argc, argv, nullptr, nullptr, 1, 0);
    CPendant* const pendant = CPendant::attach();
    if (pendant) {
        pendant->window()->setAttribute(Qt::WA_QuitOnClose);
        pendant->connectToController();
    }
    const int status = pendant ? QApplication::exec() : EXIT_FAILURE;
    PQ2_releaseLibrary();
    return status;
}
