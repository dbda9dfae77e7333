#include "CWindowOwner.h"

#include "CPQ2_Data.h"
#include "TestWindow.h"

#include <QApplication>
#include <QOpenGLContext>
#include <QPainter>
#include <QThread>

#include <future>

namespace {

constexpr auto cLongestPause = std::chrono::seconds(1); // of an event loop that isn't blocked

// Qt makes these tables when it paints the window, and exit() destroys the youngest first. They must outlive a static
// application of the host, which still uses them, and a loop that runs on while another thread ends the program.
[[maybe_unused]] const bool areTablesMade = [] {
    QImage image(1, 1, QImage::Format_ARGB32_Premultiplied);
    QPainter painter(&image);
    painter.fillRect(image.rect(), QLinearGradient());
    painter.fillRect(image.rect(), Qt::Dense6Pattern);
    return QOpenGLContext::currentContext() == nullptr;
}();

// There is one in a process. Only the application's thread touches it.
QWidget* window = nullptr;

void deleteWindow()
{
    delete std::exchange(window, nullptr);
}

} // namespace

CWindowOwner* CWindowOwner::open(std::shared_ptr<CPQ2_CyclicThread> cyclicThread, std::shared_ptr<CProduct> engine,
                                 void (*watchForExit)())
{
    auto* const owner = new CWindowOwner;
    owner->mWatchForExit = watchForExit;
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

void CWindowOwner::closeAtExit()
{
    if (!QCoreApplication::instance() || thread() == QThread::currentThread()) {
        delete this;
        return;
    }
    const auto closed = std::make_shared<std::promise<void>>(); // the loop may get to it after we have given up
    const std::future<void> isClosed = closed->get_future();
    QMetaObject::invokeMethod(qApp, [this, closed] {
        delete this;
        closed->set_value();
    });
    if (isClosed.wait_for(cLongestPause) != std::future_status::ready)
        qRemovePostRoutine(deleteWindow);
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
    mWatchForExit();
}

bool CWindowOwner::eventFilter(QObject*, QEvent* event)
{
    if (window && (event->type() == QEvent::Move || event->type() == QEvent::Resize))
        mGeometry.set(window->geometry());
    if (event->type() == QEvent::WindowBlocked) // by a dialog
        mWatchForExit();
    return false;
}
