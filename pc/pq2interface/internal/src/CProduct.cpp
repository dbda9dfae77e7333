//           start              a pending command, once the lists have run out
//   idle ----------> running ------------------------------------------------> paused
//     ^----- done -----' ^------------------ decision "resume" -----------------' |
//     '---------------------- any other decision; "rewind" starts anew -----------'
#include "CProduct.h"

#include "CPQ2_Data.h"
#include "CProcess.h"
#include "Fill.h"
#include "errorcodes.h"

#include <QFile>

#include <cmath>

namespace {

// Far beyond every machine: they only keep nonsense from taking all memory.
constexpr double cMaxHoles = 5e7;
constexpr double cMaxExtent = 1e5; // mm

constexpr u16 cLastKnownState = 4;

bool isReasonable(size_t holes, int nx, int ny, std::initializer_list<double> lengths)
{
    return double(holes) * (std::max(nx, 0) + 1.0) * (std::max(ny, 0) + 1.0) <= cMaxHoles
           && std::all_of(lengths.begin(), lengths.end(), [](double length) { return std::abs(length) <= cMaxExtent; });
}

// The operator may have entered the same in the window, so such a file is drilled all the same. A scale of 0 means that
// the file has none.
void reportUnapplied(const SDrillFileAttributes& file)
{
    const auto report = [](const char* what, double x, double y) {
        showMessage(eError, fill("the file's %1 isn't applied. x: %2, y: %3", what, x, y));
    };
    if (file.offsetX != 0 || file.offsetY != 0)
        report("offset", file.offsetX, file.offsetY);
    if ((file.scaleX != 0 && file.scaleX != 1) || (file.scaleY != 0 && file.scaleY != 1))
        report("scale", file.scaleX, file.scaleY);
    if (file.mirrorX || file.mirrorY)
        report("mirror", file.mirrorX, file.mirrorY);
    if (file.rotation != 0)
        showMessage(eError, fill("the file's rotation isn't applied. angle: %1", file.rotation));
}

void reportDropped(const CGerberReader& file)
{
    const auto report = [](const char* what, int number) {
        if (number != 0)
            showMessage(eError, fill("the file's %1 aren't drilled. number: %2", what, number));
    };
    report("holes outside 0 to 200 mm", file.holesOutside);
    report("lines drawn with D01", file.lines);
}

bool isAccepted(u16 command, u16 state)
{
    switch (command) {
    case PQ2_START:
        return state == PQ2_IDLE || state == PQ2_PAUSED;
    case PQ2_PAUSE:
        return state == PQ2_RUNNING;
    case PQ2_RESUME:
        return state == PQ2_PAUSED;
    case PQ2_ABORT:
    case PQ2_REWIND:
        return state == PQ2_RUNNING || state == PQ2_PAUSED;
    default:
        return true;
    }
}

const char* nameOf(int decision)
{
    constexpr const char* cNames[] = { nullptr, "start", nullptr, "abort", "resume", "restart" };
    return size_t(decision) < std::size(cNames) ? cNames[decision] : "undefined";
}

} // namespace

CProduct::CProduct()
{
    mLayout.set(std::make_shared<SLayout>());
    pq2Data().productLoaded = false;
    start();
}

CProduct::~CProduct()
{
    stop();
}

void CProduct::stop()
{
    {
        const std::lock_guard lock(mMutex);
        mStopped = true;
        mChanged.notify_all();
    }
    wait();
}

// --- Loading ---

int CProduct::loadGerberFile(const QString& fileName, const QString& directory, int swapXY, int nx, int ny,
                             double stepX, double stepY)
{
    if (!beginLoading())
        return eERR_SG_CmdBusy;
    pq2Data().productLoaded = false;
    showMessage(eInformation, "reading gerber file: " + fileName + " ...");
    QFile file(directory + "/" + fileName);
    const QByteArray data = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    if (file.error() != QFile::NoError || data.size() < file.size()) {
        showMessage(eInformation, "open error");
        return eERR_FileNotFound;
    }

    CGerberReader reader(data, swapXY != 0);
    int result = reader.parseGerber();
    const SProgramSettings program = pq2Data().configuration.get().PROGRAMM;
    if (result == 0
        && !isReasonable(reader.holes.size(), nx, ny, { nx * stepX, ny * stepY, program.OFFSET_X, program.OFFSET_Y })) {
        showMessage(eError, "the product is too large");
        result = eERR_ParameterError;
    }
    mAttributes.set(reader.attributes);
    if (result != 0) {
        showProduct({}, {});
        return result;
    }

    showMessage(eInformation, fill("n_x: %1, n_y: %2, o_x: %3, o_y: %4", nx, ny, stepX, stepY));
    stepAndRepeat(reader.holes, stepX, stepY, nx, ny);
    transformProduct(reader.holes, program.OFFSET_X, program.OFFSET_Y, program.ANGLE);
    SLayout layout = makeLayout(std::move(reader.holes), cStripeWidth);
    showMessage(eInformation, fill("no of holes: %1", layout.plotX.size()));
    showProduct(std::move(layout), reader.diameters);
    pq2Data().productLoaded = true;
    mIsStartable = true;
    showMessage(eInformation, "gerber file successfully loaded ...");
    reportUnapplied(reader.attributes); // behind all else, where the log shows it
    reportDropped(reader);
    if (!reader.hasEnd)
        showMessage(eError, "the file has no end (M02): holes may be missing");
    return 0;
}

// From here on nothing can start until a product is loaded. A rewind is idle for a moment, too.
bool CProduct::beginLoading()
{
    const std::lock_guard lock(mMutex);
    if (mState == PQ2_RUNNING || mState == PQ2_PAUSED || mPending == PQ2_REWIND)
        return false;
    mIsStartable = false;
    return true;
}

// What the host has entered for a tool stays.
void CProduct::showProduct(SLayout layout, const std::map<int, double>& diameters)
{
    for (tPQ2_Tool& tool : pq2Data().tools)
        tool.defined = 0;
    for (const auto& [number, diameter] : diameters) {
        tPQ2_Tool& tool = pq2Data().tools[size_t(number)];
        tool.defined = 1;
        tool.number = u16(number);
        tool.diameter = diameter;
    }
    mLayout.set(std::make_shared<SLayout>(std::move(layout)));
    emit layoutChanged();
}

// --- States and commands ---

// The host was told that its abort or rewind is accepted. In a pause its callback decides, if there is one.
bool CProduct::isToEnd() const
{
    const bool decides = mState == PQ2_RUNNING || (mState == PQ2_PAUSED && !pq2Data().callbacks.get().userBreak);
    return decides && (mPending == PQ2_ABORT || mPending == PQ2_REWIND);
}

int CProduct::doProgramCommand(u16 command)
{
    if (command > PQ2_REWIND)
        return PQ2_UNKNOWN_COMMAND;
    std::unique_lock lock(mMutex);
    if ((mIsBreakOver || isToEnd()) && (command == PQ2_START || command == PQ2_RESUME))
        return PQ2_WRONG_STATE;
    if (command == PQ2_START)
        mPending = PQ2_CLEAR;
    if (!isAccepted(command, mState) || (command == PQ2_START && !mIsStartable))
        return PQ2_WRONG_STATE;

    mChanged.notify_all();
    if (command != PQ2_START) {
        mPending = command;
    } else if (mState == PQ2_PAUSED) {
        mPending = PQ2_RESUME;
    } else {
        mState = PQ2_RUNNING;
        lock.unlock();
        showButtons(programState());
    }
    return PQ2_OK;
}

void CProduct::changeState(tPQ2_u16 aState)
{
    std::unique_lock lock(mMutex);
    if (mState.exchange(aState) == aState)
        return;
    mIsBreakOver = false;
    mChanged.notify_all();
    lock.unlock();
    showButtons(aState);
}

void CProduct::showButtons(u16 state)
{
    if (!pq2Data().productLoaded)
        emit updateButtons(0, eLoadButton);
    else if (state == PQ2_RUNNING)
        emit updateButtons(eStartButton, eStartButton);
    else if (state == PQ2_PAUSED)
        emit updateButtons(0, eStartButton | eRewindButton);
    else if (state <= cLastKnownState)
        emit updateButtons(0, eStartButton | eRewindButton | eLoadButton);
    else
        print("\nchangeState() default");
}

void CProduct::pauseUnlessCommanded()
{
    const std::lock_guard lock(mMutex);
    if (mPending == PQ2_CLEAR)
        mPending = PQ2_PAUSE;
}

// The host's callback decides; only without one the pending command does.
int CProduct::askForDecision()
{
    changeState(PQ2_PAUSED);
    const auto callback = pq2Data().callbacks.get().userBreak;
    int decision = callback ? callback() : 0;
    {
        const std::lock_guard lock(mMutex);
        if (!callback && mPending >= PQ2_ABORT)
            decision = mPending;
        if (decision != 0)
            mPending = decision == PQ2_ABORT || decision == PQ2_REWIND ? u16(decision) : 0;
        mIsBreakOver = decision != 0;
    }
    if (const char* name = nameOf(decision))
        print("\ndoUserBreak(). %s .............", name);
    if (decision == PQ2_START || decision == PQ2_RESUME)
        changeState(PQ2_RUNNING);
    return decision;
}

void CProduct::endBreak()
{
    const std::lock_guard lock(mMutex);
    mIsBreakOver = true;
}

// --- The thread ---

void CProduct::run()
{
    while (waitForStart()) {
        const int result = CProcess(*this).process();
        print("\nrun().finished. return: %d", result);
        changeState(PQ2_IDLE);
    }
}

// False when the thread shall end.
bool CProduct::waitForStart()
{
    std::unique_lock lock(mMutex);
    const auto rewinds = [&] { return mState == PQ2_IDLE && mPending == PQ2_REWIND; };
    mChanged.wait(lock, [&] { return mStopped || mState == PQ2_RUNNING || rewinds(); });
    if (!mStopped && rewinds()) {
        mPending = PQ2_CLEAR;
        mState = PQ2_RUNNING;
        lock.unlock();
        showButtons(PQ2_RUNNING);
    }
    return !mStopped;
}

void CProduct::rest(std::chrono::microseconds time)
{
    std::unique_lock lock(mMutex);
    mChanged.wait_for(lock, time, [&] { return isStopped(); });
}

// --- For the host ---

int PQ2_doProgramCommand(uint16_t command)
{
    const auto engine = pq2Data().engine.get();
    return engine ? engine->doProgramCommand(command) : PQ2_WRONG_STATE;
}

int PQ2_getProgramState()
{
    const auto engine = pq2Data().engine.get();
    return engine ? engine->programState() : int(PQ2_IDLE);
}

int PQ2_installOemCallBackFunctions(const tPQ2_Callbacks* table)
{
    print("\nPQ2_installOemCallBackFunctions. install");
    pq2Data().callbacks.set(table ? *table : tPQ2_Callbacks {});
    return PQ2_OK;
}

int PQ2_setFlyVelocity(double velocity)
{
    if (!std::isfinite(velocity))
        return PQ2_WRONG_VALUE;
    pq2Data().configuration.change([&](SConfiguration& values) { values.V_FLY = velocity; });
    showMessage(eInformation, fill("set 'processing velocity' to %1 mm/s", velocity));
    return PQ2_OK;
}

uint16_t PQ2_getNumberOfHeads()
{
    return u16(pq2Data().configuration.get().NoOfHeads);
}

tPQ2_Tool* PQ2_getToolParameter(uint16_t tool)
{
    return tool < cMaxTools ? &pq2Data().tools[tool] : nullptr;
}
