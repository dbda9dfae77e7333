#include "CWindowOwner.h"

#include "CPQ2_Data.h"
#include "TestWindow.h"

#include <QApplication>
#include <QThread>

namespace {

// There is one in a process. Only the application's thread touches it.
QWidget* window = nullptr;

void deleteWindow()
{
    delete std::exchange(window, nullptr);
}

} // namespace

CWindowOwner* CWindowOwner::open(std::shared_ptr<CPQ2_CyclicThread> cyclicThread, std::shared_ptr<CProduct> engine)
{
    auto* const owner = new CWindowOwner;
    owner->mpCyclicThread = std::move(cyclicThread);
    owner->mpEngine = std::move(engine);
    owner->moveToThread(qApp->thread());
    QMetaObject::invokeMethod(owner, &CWindowOwner::createWindow);
    return owner;
}

void CWindowOwner::close()
{
    if (!QCoreApplication::instance() || thread() == QThread::currentThread())
        delete this;
    else
        deleteLater();
}

CWindowOwner::~CWindowOwner()
{
    qRemovePostRoutine(deleteWindow);
    deleteWindow();
}

void CWindowOwner::createWindow()
{
    window = createTestWindow(*mpCyclicThread, *mpEngine).release();
    qAddPostRoutine(deleteWindow); // a host may end its application before it releases the library

    const auto [x, y, width, height] = pq2Data().configuration.get().WINDOW;
    if (x >= 0)
        window->setGeometry(x, y, width, height);
    mGeometry.set(window->geometry());
    window->installEventFilter(this);
    window->setAttribute(Qt::WA_QuitOnClose, false);
    if (pq2Data().guiActive)
        window->show();
}

bool CWindowOwner::eventFilter(QObject*, QEvent* event)
{
    if (window && (event->type() == QEvent::Move || event->type() == QEvent::Resize))
        mGeometry.set(window->geometry());
    return false;
}
