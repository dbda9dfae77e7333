// The one place where the library gets its window.
#pragma once

#include <memory>

class CPQ2_CyclicThread;
class CProduct;
class QWidget;

// Called in the application's thread, also when the window will never be shown. The caller places and shows it, and
// deletes it before the two objects. All else that a window needs is in pq2Data() and the exported functions.
std::unique_ptr<QWidget> createTestWindow(CPQ2_CyclicThread& cyclicThread, CProduct& engine);
