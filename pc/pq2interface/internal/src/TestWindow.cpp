// A window that is only the message log.
#include "TestWindow.h"

#include "CMessageBox.h"

std::unique_ptr<QWidget> createTestWindow(CPQ2_CyclicThread&, CProduct&)
{
    return std::make_unique<CMessageBox>("MessageBox", nullptr);
}
