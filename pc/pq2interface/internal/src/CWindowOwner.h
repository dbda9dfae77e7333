// Makes and deletes the test window in the application's thread, whichever thread starts and ends the library.
#pragma once

#include "Guarded.h"

#include <QRect>
#include <QWidget>

#include <memory>
#include <optional>

class CPQ2_CyclicThread;
class CProduct;

class CWindowOwner : public QObject
{
public:
    // From another thread than the application's, both happen when its loop gets to them: it is never waited for.
    // `watchForExit` is called there whenever the window has made something of Qt that the end of the program destroys.
    static CWindowOwner* open(std::shared_ptr<CPQ2_CyclicThread> cyclicThread, std::shared_ptr<CProduct> engine,
                              void (*watchForExit)());
    void close();
    void closeAtExit(); // waits for the loop, unless that is blocked: then the window stays

    std::optional<QRect> geometry() const { return mGeometry.get(); } // from any thread

private:
    CWindowOwner() = default;
    ~CWindowOwner() override;

    void createWindow();
    bool eventFilter(QObject* watched, QEvent* event) override;

    Guarded<std::optional<QRect>> mGeometry;
    std::shared_ptr<CPQ2_CyclicThread> mpCyclicThread; // what the window works on lives as long as it does
    std::shared_ptr<CProduct> mpEngine;
    void (*mWatchForExit)() = nullptr;
};
