// The buttons with which a person commands the drives. The test window only shows them: commanding is a host's
// business, and like every host this knows nothing of the library but its header. Beside them stands how the last
// product ended.
#pragma once

#include <QThreadPool>
#include <QToolBar>

#include <atomic>
#include <functional>

class QLabel;

class CPendant : public QToolBar
{
public:
    // Into the window of the initialised library, which deletes it at the release. Null when there is none.
    static CPendant* attach();
    ~CPendant() override;

    void connectToController(); // in the background, like all that the buttons do

private:
    using Job = std::function<int()>; // answers a message number

    CPendant();

    void addCommand(const QString& name, const std::function<Job()>& makeJob);
    void addJogging();
    void addProductState();
    void start(const QString& name, const Job& job);
    void showState(const QString& text, bool isFree);

    QList<QAction*> mCommands; // one at a time
    QLabel* const mpState;
    bool mWasStopped = false; // since the last command began
    std::atomic<bool> mPlotKnowsMachine { false };
    QThreadPool mThreads; // last, so that it waits for the jobs before anything else is gone
};
