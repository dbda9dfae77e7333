// Start and release of the library. It needs a Qt application, whatever the host is written with:
//
//   the host has          the library
//   none                  makes one, and runs it in a thread of its own
//   a QApplication        puts the window into that one's thread, and leaves its loop to the host
//   another application   runs without a window
#include "CPQ2_CyclicThread.h"
#include "CPQ2_Data.h"
#include "CProduct.h"
#include "CWindowOwner.h"
#include "Desktop.h"
#include "ICLogfile.h"
#include "z7tScannerCard.h"

#include <QApplication>
#include <QPixmapCache>

#include <clocale>
#include <future>
#include <thread>

namespace {

struct SStartOptions {
    QByteArrayList arguments;
    QString dataPath;
    bool guiRequest;
    int cncType; // 0: as configured
};

void watchForExit();

const char* yesOrNo(int flag)
{
    return flag ? "yes" : "no";
}

void applyOptions(const SStartOptions& options, SConfiguration& configuration)
{
    if (options.guiRequest)
        configuration.EnableGUI = 1;
    print("\nGuiThreadFunction(). gui enabled: %s", yesOrNo(configuration.EnableGUI));
    if (options.cncType != 0)
        configuration.CncType = options.cncType;

    const QByteArrayList& arguments = options.arguments;
    for (int i = 0; i < arguments.size(); ++i) {
        if (arguments[i] == "-gui" || arguments[i] == "-nogui")
            configuration.EnableGUI = arguments[i] == "-gui";
        else if (arguments[i] == "-ip" && i + 1 < arguments.size())
            configuration.IP_Address = QString::fromUtf8(arguments[++i]);
    }
    print("\nCPQ2_Interface::GuiThreadFunction(). gui enabled: %s", yesOrNo(configuration.EnableGUI));
}

// Qt aborts the process when it finds no display. It tries the platforms of this list in turn; a "-platform" of the
// host comes later on the command line, and wins.
QByteArray platforms()
{
    QByteArrayList names = { qgetenv("QT_QPA_PLATFORM") };
    if (!qEnvironmentVariableIsEmpty("DISPLAY"))
        names += "xcb";
    if (!qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY"))
        names += "wayland";
    names += "offscreen";
    names.removeAll({});
    return names.join(';');
}

class CPQ2_Interface
{
public:
    explicit CPQ2_Interface(const SStartOptions& options);
    ~CPQ2_Interface();

    bool ownsCallingThread() const;
    bool belongsToThisProcess() const { return mProcess == QCoreApplication::applicationPid(); } // not after fork()
    void endGui();

private:
    void GuiThreadFunction(const SStartOptions& options, std::promise<void> isUp);
    void setUp(const SStartOptions& options);
    void storePlaceOfWindow() const;
    void freezeApplication();

    const qint64 mProcess = QCoreApplication::applicationPid();
    bool mIsFrozen = false;
    std::thread mGuiThread; // only for an application of our own
    CWindowOwner* mpWindow = nullptr;
};

CPQ2_Interface::CPQ2_Interface(const SStartOptions& options)
{
    print("\nPQ2_initializeLibrary(). waiting on initialisation .");
    print("\nCPQ2_Interface::GuiThreadFunction(). creating application ...");
    if (QCoreApplication::instance()) {
        setUp(options);
        return;
    }
    std::promise<void> isUp;
    const std::future<void> setUpDone = isUp.get_future();
    mGuiThread = std::thread(&CPQ2_Interface::GuiThreadFunction, this, options, std::move(isUp));
    setUpDone.wait();
}

void CPQ2_Interface::GuiThreadFunction(const SStartOptions& options, std::promise<void> isUp)
{
    // The application changes its arguments, and how the C library writes numbers. Both are the host's.
    QByteArrayList arguments = { options.arguments.value(0, "PQ2"), "-platform", platforms() };
    arguments += options.arguments.mid(1);
    std::vector<char*> argv;
    for (QByteArray& argument : arguments)
        argv.push_back(argument.data());
    int argc = int(argv.size());
    argv.push_back(nullptr);
    const QByteArray numbers = std::setlocale(LC_NUMERIC, nullptr);
    QApplication application(argc, argv.data());
    std::setlocale(LC_NUMERIC, numbers.constData());
    QApplication::setQuitOnLastWindowClosed(false);

    setUp(options);
    isUp.set_value();
    QApplication::exec();
    if (mpWindow)
        mpWindow->close();
}

void CPQ2_Interface::setUp(const SStartOptions& options)
{
    CPQ2_Data& data = pq2Data();
    data.init({}, options.dataPath);
    data.configuration.change([&](SConfiguration& configuration) { applyOptions(options, configuration); });
    const SConfiguration configuration = data.configuration.get();

    const std::shared_ptr<ICLogfile> log(
        ICLogfile::createLogfile(ICLogfile::E_FileLog, data.installationPath() + "etc/log/PQ2.log", eUsualMode));
    data.catalogue.loadMessageFile(data.installationPath() + "etc/txt/" + configuration.MessageFileName);
    data.cyclicThread.set(std::make_shared<CPQ2_CyclicThread>(log));
    data.engine.set(std::make_shared<CProduct>());

    if (qobject_cast<QApplication*>(QCoreApplication::instance())) {
        data.guiActive = configuration.EnableGUI != 0;
        mpWindow = CWindowOwner::open(data.cyclicThread.get(), data.engine.get(), watchForExit);
    }
}

void CPQ2_Interface::storePlaceOfWindow() const
{
    if (const std::optional<QRect> place = mpWindow ? mpWindow->geometry() : std::nullopt) {
        pq2Data().configuration.change([&](SConfiguration& configuration) {
            configuration.WINDOW = { place->x(), place->y(), place->width(), place->height() };
        });
    }
}

// First every thread ends, then things are deleted, each by the last one who holds it. The engine ends while there is
// still a connection, so that it can cancel the motion of the stage.
CPQ2_Interface::~CPQ2_Interface()
{
    storePlaceOfWindow();
    CPQ2_Data& data = pq2Data();
    data.writeConfiguration();
    const auto cyclicThread = data.cyclicThread.get();
    const auto engine = data.engine.get();
    cyclicThread->endWaits();
    engine->stop();
    cyclicThread->disconnectFromController();
    data.guiActive = false;
    data.engine.set({});
    data.cyclicThread.set({});

    if (mIsFrozen) {
        mGuiThread.detach();
    } else if (mGuiThread.joinable()) {
        QMetaObject::invokeMethod(qApp, &QCoreApplication::quit, Qt::QueuedConnection);
        mGuiThread.join();
    } else if (mpWindow) {
        mpWindow->close();
    }
    if (data.configuration.get().CncType > eStandardMachine)
        free_rtc5_dll();
}

bool CPQ2_Interface::ownsCallingThread() const
{
    return std::this_thread::get_id() == mGuiThread.get_id()
           || QThread::currentThread() == pq2Data().engine.get().get();
}

// For the end of the program. Qt makes its tables at their first use, so exit() destroys some of them before it gets to
// us. Neither painting nor the end of a window or an application survives that.
void CPQ2_Interface::endGui()
{
    pq2Data().guiActive = false;
    if (mGuiThread.joinable()) {
        freezeApplication();
    } else if (mpWindow) {
        storePlaceOfWindow();
        std::exchange(mpWindow, nullptr)->closeAtExit();
    }
}

// Our own can't end any more: its thread stops for good.
void CPQ2_Interface::freezeApplication()
{
    if (std::this_thread::get_id() == mGuiThread.get_id() || std::exchange(mIsFrozen, true))
        return;
    const auto stands = std::make_shared<std::promise<void>>();
    const std::future<void> frozen = stands->get_future();
    QMetaObject::invokeMethod(qApp, [stands] {
        QPixmapCache::clear(); // its timer belongs to this thread
        stands->set_value();
        for (;;)
            std::this_thread::sleep_for(std::chrono::hours(1));
    });
    frozen.wait();
}

std::mutex lifeMutex;
CPQ2_Interface* library = nullptr;

// --- A program that ends without a release must not leave threads running in a Qt that is being torn down. ---

// Only the window: the connection stays for the host's own exit handlers.
void endGui()
{
    if (library && library->belongsToThisProcess())
        library->endGui();
}

struct SExitWatch {
    ~SExitWatch() { endGui(); }
};

// The first thing that exit() does is to destroy the variables of its thread. For another thread than main()'s there is
// only a handler, which must be younger than what the window has made.
void watchForExit()
{
    if (Desktop::isMainThread()) {
        thread_local const SExitWatch watch;
    }
    std::atexit(endGui);
}

void unload()
{
    if (!library || !library->belongsToThisProcess())
        return;
    library->endGui();
    if (library->ownsCallingThread()) {
        pq2Data().writeConfiguration();
        return;
    }
    PQ2_releaseLibrary();
}

// After most of Qt's tables, so it runs before they go. The threads that a release ends need the one of the timers.
bool registerUnload()
{
    const std::unique_ptr<QThread> thread(QThread::create([] { QObject().startTimer(0); }));
    thread->start();
    thread->wait();
    return std::atexit(unload) == 0;
}

} // namespace

// Does nothing while the library is up; after a release it starts anew.
int PQ2_initializeLibrary(int argc, char** argv, void*, const char* dataPath, uint8_t gui, int8_t cncType)
{
    const std::lock_guard lock(lifeMutex);
    if (library)
        return PQ2_OK;
    SStartOptions options = { {}, QString::fromUtf8(dataPath), gui != 0, cncType };
    for (int i = 0; argv && i < argc; ++i)
        options.arguments.append(argv[i]);
    library = new CPQ2_Interface(options);

    watchForExit();
    [[maybe_unused]] static const bool isRegistered = registerUnload();
    print("\nPQ2_initializeLibrary(). 'PQ2_Interface library' successfully loaded.");
    return PQ2_OK;
}

int PQ2_releaseLibrary()
{
    const std::lock_guard lock(lifeMutex);
    delete std::exchange(library, nullptr);
    return PQ2_OK;
}
